// Annotation scales: stored as OdDbScale objects, used as contexts of annotative objects.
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

// For the keys of the scale list: their order is that of the list.
OdString freeScaleKey(const OdDbDictionary& scales);

inline constexpr wchar_t suffixOfReferenceScales[] = L"_XREF";  // of those that came with a reference

// A scale as a value. Its identifier is the id of its OdDbScale; null for one that is in no drawing.
class OdDbAnnotationScale {
 public:
  OdDbAnnotationScale() = default;
  OdDbAnnotationScale(const OdString& name, double paperUnits, double drawingUnits)
      : name_(name), paperUnits_(paperUnits), drawingUnits_(drawingUnits) {}
  explicit OdDbAnnotationScale(const OdDbScale& scale);

  const OdString& getName() const { return name_; }
  OdString trueName() const;  // the ratio itself where the name is another one: 1:190 may be called "1:200"
  void setName(const OdString& name) { name_ = name; }
  OdResult getScale(double& factor) const;  // paper units per drawing unit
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

// The scales of a drawing.
class OdDbObjectContextCollection {
 public:
  explicit OdDbObjectContextCollection(OdDbDatabase* database) : database_(database) {}
  std::vector<OdDbAnnotationScale> contexts() const;                            // in the order of the scale list
  std::unique_ptr<OdDbAnnotationScale> getContext(const OdString& name) const;  // exact case; null when missing
  bool hasContext(const OdString& name) const { return getContext(name) != nullptr; }
  OdResult addContext(const OdDbAnnotationScale& scale);  // eDuplicateKey when the name is taken
  OdResult removeContext(const OdString& name);
  // These come first in the list, then the others as they stood.
  void setOrder(const OdDbObjectIdArray& scales);

 private:
  OdDbDatabase* database_;
};

bool cameWithScales(const OdDbDatabase& drawing);  // else its list holds 1:1 for want of any

// The scale at which a viewport of a sheet shows annotative objects; null: the one of the model.
OdDbObjectId annotationScaleOf(const OdDbObject& viewport);
OdResult setAnnotationScaleOf(OdDbObject& viewport, OdDbObjectId scale);
// That of the Model tab. Elsewhere OdDbDatabase::cannoscale() is the scale of the viewport at work.
OdDbObjectId modelAnnotationScale(const OdDbDatabase& drawing);
std::unique_ptr<OdDbAnnotationScale> modelScale(const OdDbDatabase& drawing);  // new viewports begin with it
// The data of the objects in model space are their looks at the scale that one works at, or else at that of the Model
// tab. Called when another scale is at work, or another viewport. Nobody works in a drawing that is being read, and a
// glance elsewhere, which undo doesn't know, leaves the objects as they are.
void showScaleAtWork(OdDbDatabase& drawing);
extern void (*showModelSpaceAt)(OdDbDatabase& drawing, OdDbObjectId scale);  // set by the annotation

class OdDbObjectContextManager {
 public:
  explicit OdDbObjectContextManager(OdDbDatabase* database) : scales_(database) {}
  OdDbObjectContextCollection* contextCollection(std::wstring_view name);  // null for an unknown one

 private:
  OdDbObjectContextCollection scales_;
};
