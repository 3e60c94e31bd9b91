// Sheets and their plot settings.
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
  // Lengths in millimetres whatever the units. The plot validator keeps them in order; commands set them there.
  struct Settings {
    OdString name, device = L"none_device", media, plotViewName, styleSheet;
    double marginLeft = 0, marginBottom = 0, marginRight = 0, marginTop = 0;
    double paperWidth = 0, paperHeight = 0;
    OdGePoint2d origin, imageOrigin, windowMin, windowMax;
    double scaleNumerator = 1, scaleDenominator = 1, standardScaleFactor = 1;
    int flags = kShowPlotStyles | kUseStandardScale | kPlotPlotStyles | kPrintLineweights | kDrawViewportsFirst;
    int paperUnits = 1;  // 0 inches, 1 millimetres, 2 pixels
    int rotation = 0;    // quarter turns
    int plotType = 5;    // 0 display, 1 extents, 2 limits, 3 view, 4 window, 5 layout
    int standardScale = 16;
    int shadePlotMode = 0, shadePlotResolution = 2, shadePlotDpi = 300;
    OdDbObjectId shadePlotId;
  };
  const Settings& settings() const { return settings_; }
  void setSettings(const Settings& settings);  // all but whether it was shown

  const OdString& getPlotSettingsName() const { return settings_.name; }
  const OdString& getPlotCfgName() const { return settings_.device; }
  const OdString& getCanonicalMediaName() const { return settings_.media; }
  const OdString& getCurrentStyleSheet() const { return settings_.styleSheet; }  // empty = none
  void getPlotPaperSize(double& width, double& height) const;
  void getPlotPaperMargins(double& left, double& bottom, double& right, double& top) const;
  void getPlotOrigin(double& x, double& y) const;
  int plotPaperUnits() const { return settings_.paperUnits; }
  OdDb::UnitsValue unitOfSheet() const;  // that it is drawn in
  double unitsPerMillimetre() const;     // on the paper
  int plotRotation() const { return settings_.rotation; }
  bool modelType() const { return settings_.flags & kModelType; }
  // A sheet gets its first viewport when it is shown for the first time.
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
  OdString getLayoutName() const;                             // that the drawing's list of sheets gives it
  OdResult setLayoutName(const OdString& name);               // eDuplicateKey when taken
  const OdString& nameInFile() const { return nameInFile_; }  // of its own record: some lists lack it
  OdDbObjectId getBlockTableRecordId() const { return block_; }
  void setBlockTableRecordId(OdDbObjectId id);  // which makes it the model's or a sheet
  int getTabOrder() const { return tabOrder_; }
  void setTabOrder(int order);
  OdDbObjectIdArray getViewportArray() const;  // the sheet's own first, number 1; then in the order of being made
  OdDbObjectId activeViewportId() const { return activeViewport_; }  // last active one
  void setActiveViewportId(OdDbObjectId id);

  // What belongs to the space of the layout.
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
  // The drawing's header has the limits, elevation and base point of the model and of the sheet at work. A sheet takes
  // them with it when another takes its place, and brings its own.
  void takeFromHeader();
  void giveToHeader() const;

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

// That of the model or a sheet, given by its block; for any other block the one that shows now.
OdDbObjectId layoutOf(const OdDbDatabase& drawing, OdDbObjectId block);
OdDb::UnitsValue unitOfSheet(const OdDbDatabase& drawing);  // of the one at work
OdString countBySheet(const OdDbObjectIdArray& entities);   // "Plan (2), Details (1)"; those in blocks by the block
