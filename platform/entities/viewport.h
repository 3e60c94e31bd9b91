#pragma once
#include <optional>
#include <span>

#include "database/follow_up.h"
#include "database/styles/view_values.h"
#include "entities/entity.h"

class OdDbAnnotationScale;

namespace OdDb {
enum StandardScale { kScaleToFit = 0, kCustomScale = 1, k1_1 = 2 };
enum ShadePlotType {
  kAsDisplayed = 0,
  kShadeWireframe = 1,
  kShadeHidden = 2,
  kShadeRendered = 3,
  kShadeVisualStyle = 4
};
}  // namespace OdDb

// A viewport on a layout, which shows model space. The first one of each layout, number 1, represents the layout
// itself.
class OdDbViewport : public OdDbEntity, public Follower, public SharingCopy {
  ODRX_CLASS(OdDbViewport, OdDbEntity)
 public:
  using View = ViewValues;  // shared with the viewports of the Model tab
  using Settings = ViewportValues;

  OdDbViewport() = default;

  // ---- Frame on the layout ----
  const OdGePoint3d& centerPoint() const { return center_; }
  OdResult setCenterPoint(const OdGePoint3d& center);
  double width() const { return width_; }
  OdResult setWidth(double width);
  double height() const { return height_; }
  OdResult setHeight(double height);
  // The visible model stays in place on the layout.
  OdResult reframe(const OdGePoint3d& center, double width, double height);
  int number() const;  // position among the layout's viewports, from 1; 0 if free or off
  bool isPaperSpaceViewport() const;
  bool isOn() const { return on_; }
  OdResult setOn() { return change(on_, true); }
  OdResult setOff() { return change(on_, false); }

  // ---- View of the model ----
  const View& view() const { return view_; }
  OdResult setView(const View& view);
  const OdGeVector3d& viewDirection() const { return view_.direction; }
  OdResult setViewDirection(const OdGeVector3d& direction);  // from the target to the camera
  OdResult setViewDirection(OdDb::OrthographicView view);
  const OdGePoint3d& viewTarget() const { return view_.target; }
  OdResult setViewTarget(const OdGePoint3d& target) { return change(view_.target, target); }
  OdGePoint2d viewCenter() const { return view_.center; }  // in display coordinates
  OdResult setViewCenter(OdGePoint2d center) { return change(view_.center, center); }
  double viewHeight() const { return view_.height; }
  OdResult setViewHeight(double height);
  double twistAngle() const { return view_.twist; }
  OdResult setTwistAngle(double angle);  // rotates the view about the centre of the frame
  double lensLength() const { return view_.lensLength; }
  OdResult setLensLength(double length) { return change(view_.lensLength, length); }
  OdGeExtents3d modelExtents() const;  // of the visible model, in display coordinates
  void showWholeModel();               // keeps the view direction, zooms to fit
  OdGeMatrix3d modelToPaper() const;   // position of the model on the layout; only for parallel views

  // While the viewport is maximized for editing, the layout keeps its previous view. That view is plotted and saved,
  // and is restored when the command that leaves the maximized viewport ends.
  bool isMaximized() const { return kept_.has_value(); }
  OdResult maximize();
  OdResult minimize();

  double customScale() const { return height_ / view_.height; }  // paper units per drawing unit
  OdResult setCustomScale(double scale);                         // changes the view height
  OdDb::StandardScale standardScale() const { return standardScale_; }
  OdResult setStandardScale(OdDb::StandardScale scale);
  std::unique_ptr<OdDbAnnotationScale> annotationScale() const;  // null: 1:1
  OdResult setAnnotationScale(const OdDbAnnotationScale* scale);

  // ---- UCS of the viewport ----
  void getUcs(OdGePoint3d& origin, OdGeVector3d& xAxis, OdGeVector3d& yAxis) const;
  OdResult setUcs(const OdGePoint3d& origin, const OdGeVector3d& xAxis, const OdGeVector3d& yAxis);
  OdResult setUcs(OdDbObjectId ucs);
  OdResult setUcs(OdDb::OrthographicView view, const OdDbDatabase* database = nullptr);
  bool isUcsOrthographic(OdDb::OrthographicView& view) const;
  OdDbObjectId ucsName() const { return view_.ucsId; }
  OdResult setUcsIconVisible() { return change(settings_.iconOn, true); }
  OdResult setUcsIconInvisible() { return change(settings_.iconOn, false); }
  bool isUcsIconVisible() const { return settings_.iconOn; }
  OdResult setUcsIconAtOrigin() { return change(settings_.iconAtOrigin, true); }
  OdResult setUcsIconAtCorner() { return change(settings_.iconAtOrigin, false); }
  bool isUcsIconAtOrigin() const { return settings_.iconAtOrigin; }

  // ---- Layers frozen in this viewport ----
  OdResult freezeLayersInViewport(const OdDbObjectIdArray& layers);
  OdResult thawLayersInViewport(const OdDbObjectIdArray& layers);
  const OdDbObjectIdArray& getFrozenLayerList() const { return frozenLayers_; }
  bool isLayerFrozenInViewport(OdDbObjectId layer) const { return frozenLayers_.contains(layer); }

  // The clipping object of a non-rectangular viewport: a closed entity on the layout whose shape the frame follows. If
  // it is erased, the viewport becomes rectangular. When clipping is off, the object stays linked as long as the frame
  // fits it (files may contain wrong links), and clipping can be switched on again.
  OdDbObjectId nonRectClipEntityId() const;
  OdResult setNonRectClipEntityId(OdDbObjectId id);
  bool isNonRectClipOn() const { return clipOn_ && clipEntity_.isResident(); }
  OdResult setNonRectClipOn();
  OdResult setNonRectClipOff() { return change(clipOn_, false); }

  // ---- Display settings ----
  const Settings& settings() const { return settings_; }
  OdResult setSettings(const Settings& settings);
  bool isLocked() const { return locked_; }                     // the view can't be changed
  bool holdsView() const { return locked_ && !isMaximized(); }  // zooming is allowed while maximized
  OdResult setLocked() { return change(locked_, true); }
  OdResult setUnlocked() { return change(locked_, false); }
  OdDbObjectId visualStyle() const { return view_.visualStyle; }
  OdResult setVisualStyle(OdDbObjectId id);
  int renderMode() const { return view_.renderMode; }  // an OdGsView::RenderMode
  OdResult setRenderMode(int mode) { return change(view_.renderMode, mode); }
  OdDb::ShadePlotType shadePlot() const { return shadePlot_; }
  OdDbObjectId shadePlotId() const { return shadePlotId_; }
  OdResult setShadePlot(OdDb::ShadePlotType type, OdDbObjectId style = {});
  int circleSides() const { return settings_.circleSides; }
  OdResult setCircleSides(int sides);

  void matchProperties(const OdDbEntity& source, uint32_t flags) override;
  void setDatabaseDefaults(OdDbDatabase* database = nullptr, bool doSubents = false) override;
  bool cloneMeForDragging() const override { return false; }
  double elevation() const override { return center_.z; }
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;  // the corners
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getStretchPoints(OdGePoint3dArray& points) const override { return getGripPoints(points); }
  OdResult moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override {
    return moveGripPointsAt(indices, offset);
  }
  OdResult getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint, const OdGePoint3d& lastPoint,
                          const OdGeMatrix3d& worldToEye, OdGePoint3dArray& points) const override;
  OdResult setXData(const OdResBufList& data) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;
  void modified(const OdDbObject* notifier) override;
  void erased(const OdDbObject* notifier, bool erasing) override;
  void followUp() override;
  void copiedFrom(const OdDbObject& source) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;         // draws only the frame; the renderer draws the model
  void describe(Facts& facts) const override;
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;
  void subAppended() override;

 private:
  template <class T>
  OdResult change(T& member, const T& value) {
    assertWriteEnabled();
    member = value;
    return eOk;
  }
  OdGePoint3dArray outline() const;
  void clipByOutline(const OdGePoint3dArray& corners);
  View viewInLayout() const;
  OdResBufList oldestForm() const;
  void readOldestForm(std::span<const OdResBuf> data);
  void findFrozenLayers();
  int flags() const;
  void setFlags(int flags);
  template <class Self, class Row>
  static void storedValues(Self& s, View& view, const Row& row);

  OdGePoint3d center_;
  double width_ = 1, height_ = 1;
  View view_;
  std::optional<View> kept_;  // the layout's view while maximized
  Settings settings_;
  OdDbObjectId clipEntity_, shadePlotId_;
  OdDbObjectId annotationScale_;  // until it is stored in a drawing
  OdDbObjectIdArray frozenLayers_;
  std::vector<OdString> frozenNames_;  // as read, until the drawing is known
  OdDb::StandardScale standardScale_ = OdDb::kCustomScale;
  OdDb::ShadePlotType shadePlot_ = OdDb::kAsDisplayed;
  bool on_ = true, locked_ = false, clipOn_ = false;
  int otherFlags_ = 0;  // unknown flags from the file, written back unchanged
};

// Applies to the current viewport of the working drawing, on the Model tab or a layout.
OdResult kvdbSetViewportVisualStyle(OdDbObjectId style);

// Adds viewport number 1, which represents the layout, to a layout's block if it is missing.
void addPaperSpaceViewport(OdDbObjectId layoutBlock);

// Copies view, UCS and settings between viewports of layouts and of the Model tab, in any combination.
class OdDbAbstractViewportData : public OdRxObject {
  ODRX_DECLARE(OdDbAbstractViewportData)
 public:
  virtual OdResult setView(OdDbObject* destination, const OdDbObject* source) const = 0;
  virtual OdResult setUcs(OdDbObject* destination, const OdDbObject* source) const = 0;
  virtual OdResult setProps(OdDbObject* destination, const OdDbObject* source) const = 0;
};
