// Annotation scales. OdDbScale objects store them in the drawing; annotative objects have a representation
// for each of their scales.
#pragma once
#include "database/object.h"

class OdDbDictionary;

constexpr const wchar_t* ODDB_ANNOTATIONSCALES_COLLECTION = L"ACDB_ANNOTATIONSCALES";

class OdDbScale : public OdDbObject {
  ODRX_CLASS(OdDbScale, OdDbObject)
 public:
  const OdString& scaleName() const { return name_; }
  void setScaleName(const OdString& name);
  double paperUnits() const { return paperUnits_; }
  void setPaperUnits(double units);
  double drawingUnits() const { return drawingUnits_; }
  void setDrawingUnits(double units);
  double factor() const { return paperUnits_ / drawingUnits_; }
  bool isUnitScale() const { return paperUnits_ == 1 && drawingUnits_ == 1; }
  bool isTemporaryScale() const { return temporary_; }

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  OdString name_;
  double paperUnits_ = 1, drawingUnits_ = 1;
  bool temporary_ = false;
};

// Returns an unused key for the scale list. Entries are sorted by key, so the new scale comes last.
OdString freeScaleKey(const OdDbDictionary& scales);

inline constexpr wchar_t suffixOfReferenceScales[] = L"_XREF";  // name suffix of scales copied from external references

// An annotation scale as a value. Its identifier is the id of the OdDbScale; null if it isn't stored in a drawing.
class OdDbAnnotationScale {
 public:
  OdDbAnnotationScale() = default;
  OdDbAnnotationScale(const OdString& name, double paperUnits, double drawingUnits)
      : name_(name), paperUnits_(paperUnits), drawingUnits_(drawingUnits) {}
  explicit OdDbAnnotationScale(const OdDbScale& scale);

  const OdString& getName() const { return name_; }
  OdString trueName() const;  // the actual ratio if the name states another one: 1:190 may be named "1:200"
  void setName(const OdString& name) { name_ = name; }
  OdResult getScale(double& factor) const;  // paper units per drawing unit
  // If the name is just the ratio, such as "1:100" or 1/4" = 1'-0", and true at the full size `from`, adapts the scale
  // to the full size `to`. Leaves 1:1 alone, which layouts need for their own annotative objects.
  bool changeFullSize(double from, double to);
  double getPaperUnits() const { return paperUnits_; }
  void setPaperUnits(double units) { paperUnits_ = units; }
  double getDrawingUnits() const { return drawingUnits_; }
  void setDrawingUnits(double units) { drawingUnits_ = units; }
  OdDbObjectId uniqueIdentifier() const { return id_; }

 private:
  OdString name_ = L"1:1";
  double paperUnits_ = 1, drawingUnits_ = 1;
  OdDbObjectId id_;
};

// The scale list of a drawing.
class OdDbObjectContextCollection {
 public:
  explicit OdDbObjectContextCollection(OdDbDatabase* database) : database_(database) {}
  std::vector<OdDbAnnotationScale> contexts() const;                            // in the order of the scale list
  std::unique_ptr<OdDbAnnotationScale> getContext(const OdString& name) const;  // case-sensitive; null if there is none
  bool hasContext(const OdString& name) const { return getContext(name) != nullptr; }
  OdResult addContext(const OdDbAnnotationScale& scale);  // eDuplicateKey if the name is taken
  OdResult removeContext(const OdString& name);
  // Moves these to the beginning of the list. The others keep their order.
  void setOrder(const OdDbObjectIdArray& scales);

 private:
  OdDbDatabase* database_;
};

// False if the file had no scale list, which then only contains the default 1:1.
bool hasStoredScaleList(const OdDbDatabase& drawing);

// The scale at which a layout viewport shows annotative objects. Null: that of model space.
OdDbObjectId annotationScaleOf(const OdDbObject& viewport);
OdResult setAnnotationScaleOf(OdDbObject& viewport, OdDbObjectId scale);
// The scale of the Model tab. In a layout, OdDbDatabase::cannoscale() is the scale of the current viewport instead.
OdDbObjectId modelAnnotationScale(const OdDbDatabase& drawing);
std::unique_ptr<OdDbAnnotationScale> modelScale(const OdDbDatabase& drawing);  // initial scale of new viewports
// Makes the objects in model space show their representation for the current scale, or else for that of the Model tab.
// Called when the current scale or viewport has changed. Does nothing while a drawing is being read, or during a
// temporary switch that isn't recorded for undo.
void showCurrentScale(OdDbDatabase& drawing);

class OdDbObjectContextManager {
 public:
  explicit OdDbObjectContextManager(OdDbDatabase* database) : scales_(database) {}
  OdDbObjectContextCollection* contextCollection(std::wstring_view name);  // null for an unknown name

 private:
  OdDbObjectContextCollection scales_;
};
