// Layouts and their plot settings.
#pragma once
#include "database/insertion_units.h"
#include "database/object.h"

class OdDbPlotSettings : public OdDbObject {
  ODRX_CLASS(OdDbPlotSettings, OdDbObject)
 public:
  enum Flags {
    kPlotViewportBorders = 1,
    kShowPlotStyles = 2,
    kPlotCentered = 4,
    kPlotHidden = 8,
    kUseStandardScale = 16,
    kPlotPlotStyles = 32,
    kScaleLineweights = 64,
    kPrintLineweights = 128,
    kDrawViewportsFirst = 512,
    kModelType = 1024,
    kNeverShown = 8192
  };
  // Lengths are in millimetres, whatever the units. Commands change the settings through the plot validator,
  // which keeps them consistent.
  struct Settings {
    OdString name, device = L"none_device", media, plotViewName, styleSheet;
    double marginLeft = 0, marginBottom = 0, marginRight = 0, marginTop = 0;
    double paperWidth = 0, paperHeight = 0;
    OdGePoint2d origin, imageOrigin, windowMin, windowMax;
    double scaleNumerator = 1, scaleDenominator = 1, standardScaleFactor = 1;
    int flags = kShowPlotStyles | kUseStandardScale | kPlotPlotStyles | kPrintLineweights | kDrawViewportsFirst;
    int paperUnits = 1;  // 0 inches, 1 millimetres, 2 pixels
    int rotation = 0;    // in quarter turns
    int plotType = 5;    // 0 display, 1 extents, 2 limits, 3 view, 4 window, 5 layout
    int standardScale = 16;
    int shadePlotMode = 0, shadePlotResolution = 2, shadePlotDpi = 300;
    OdDbObjectId shadePlotId;
  };
  const Settings& settings() const { return settings_; }
  void setSettings(const Settings& settings);  // all except the kNeverShown flag

  const OdString& getPlotSettingsName() const { return settings_.name; }
  const OdString& getPlotCfgName() const { return settings_.device; }
  const OdString& getCanonicalMediaName() const { return settings_.media; }
  const OdString& getCurrentStyleSheet() const { return settings_.styleSheet; }  // empty if there is none
  void getPlotPaperSize(double& width, double& height) const;
  void getPlotPaperMargins(double& left, double& bottom, double& right, double& top) const;
  void getPlotOrigin(double& x, double& y) const;
  int plotPaperUnits() const { return settings_.paperUnits; }
  OdDb::UnitsValue layoutUnit() const;  // the unit that the layout is drawn in
  double unitsPerMillimetre() const;    // drawing units per millimetre of paper
  int plotRotation() const { return settings_.rotation; }
  bool modelType() const { return settings_.flags & kModelType; }
  // A layout gets its first viewport when it is shown for the first time.
  bool wasShown() const { return !(settings_.flags & kNeverShown); }
  void setShown(bool shown);

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  virtual OdGeVector2d storedPaper() const { return {settings_.paperWidth, settings_.paperHeight}; }
  Settings settings_;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
};

class OdDbLayout : public OdDbPlotSettings {
  ODRX_CLASS(OdDbLayout, OdDbPlotSettings)
 public:
  OdString getLayoutName() const;                // its key in the layout dictionary
  OdResult setLayoutName(const OdString& name);  // eDuplicateKey if it is taken
  // As stored in its own record; some files lack the dictionary entry.
  const OdString& nameInFile() const { return nameInFile_; }
  OdDbObjectId getBlockTableRecordId() const { return block_; }
  void setBlockTableRecordId(OdDbObjectId id);  // also determines whether it is the Model tab or a layout
  int getTabOrder() const { return tabOrder_; }
  void setTabOrder(int order);
  // The layout's own viewport first (number 1), then in the order of creation.
  OdDbObjectIdArray getViewportArray() const;
  OdDbObjectId activeViewportId() const { return activeViewport_; }  // last active viewport
  void setActiveViewportId(OdDbObjectId id);

  // Settings of the layout's space.
  struct Space {
    OdGePoint2d limitsMin, limitsMax{420, 297};
    OdGePoint3d insertionBase, extentsMin{1e20, 1e20, 1e20}, extentsMax{-1e20, -1e20, -1e20};
    double elevation = 0;
    OdGePoint3d ucsOrigin;
    OdGeVector3d ucsXAxis{1, 0, 0}, ucsYAxis{0, 1, 0};
    int ucsView = 0;
    OdDbObjectId ucsId, ucsBaseId;
    bool limitsCheck = false, paperLinetypeScale = true;
  };
  Space space() const;
  void setSpace(const Space& space);
  // The drawing header contains the limits, elevation and base point of model space and of the current layout. When
  // another layout becomes current, these functions save and load them.
  void loadFromHeader();
  void saveToHeader() const;

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, Space& space, const Row& row);
  OdGeVector2d storedPaper() const override;
  OdGeVector2d paperOfLimits() const;

  OdString nameInFile_;
  OdDbObjectId block_, activeViewport_;
  int tabOrder_ = 0;
  Space space_;
};

// The layout of a model space or layout block; for any other block, the current layout.
OdDbObjectId layoutOf(const OdDbDatabase& drawing, OdDbObjectId block);
OdDb::UnitsValue layoutUnit(const OdDbDatabase& drawing);  // unit of the current layout, or of the last one
double fullSizeFactor(const OdDbDatabase& drawing);        // layout units per drawing unit: 1000 in a drawing in metres
// Reads a factor such as 0.01 (layout units per drawing unit) or a ratio on paper such as 1:100.
bool viewScaleFromText(std::wstring_view text, double& factor);
