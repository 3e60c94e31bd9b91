/*
 * Holds saved coordinate systems, saved views and Model tab viewports, and moves them to and from
 * DXF. Setters go through change() or assertWriteEnabled() before a field is altered, while DXF
 * reading fills the fields directly. Writing and reading of a record share one template that lists
 * groups and fields once: a WriteRow passes through it one time, a ReadRow again for each group
 * that arrives. Base class fields come first, then the subclass marker, then the record's own
 * groups. What a saved view has no group for travels as extended data.
 */
#include "database/styles/view_records.h"

#include "database/orthographic.h"
#include "database/stored_values.h"
#include "database/styles/shown_view.h"

ODRX_DEFINE(OdDbUCSTableRecord, OdDbSymbolTableRecord, L"UCS")
ODRX_DEFINE_ABSTRACT(OdDbAbstractViewTableRecord, OdDbSymbolTableRecord)
ODRX_DEFINE(OdDbViewTableRecord, OdDbAbstractViewTableRecord, L"VIEW")
ODRX_DEFINE(OdDbViewportTableRecord, OdDbAbstractViewTableRecord, L"VPORT")

// ---- Coordinate systems ----

void OdDbUCSTableRecord::setOrigin(const OdGePoint3d& origin) { change(origin_, origin); }
// Each axis is normalised on its own, so (0, 5, 0) is stored as (0, 1, 0) and the other axis isn't
// touched.
void OdDbUCSTableRecord::setXAxis(const OdGeVector3d& axis) { change(xAxis_, axis.normal()); }
void OdDbUCSTableRecord::setYAxis(const OdGeVector3d& axis) { change(yAxis_, axis.normal()); }

OdGePoint3d OdDbUCSTableRecord::ucsBaseOrigin(OdDb::OrthographicView view) const {
  // Orthographic views count from 1 and the array from 0, so view 3 uses index 2. The check on the
  // axes comes first to keep other views away from the index; they get the zero point.
  return orthographicAxes(view) ? baseOrigins_[view - 1] : OdGePoint3d();
}

OdResult OdDbUCSTableRecord::setUcsBaseOrigin(const OdGePoint3d& origin, OdDb::OrthographicView view) {
  if (!orthographicAxes(view)) return eInvalidInput;
  change(baseOrigins_[view - 1], origin);
  return eOk;
}

// ---- Views ----

void OdDbAbstractViewTableRecord::setView(const View& view) { change(view_, view); }
void OdDbAbstractViewTableRecord::setCenterPoint(OdGePoint2d center) { change(view_.center, center); }
void OdDbAbstractViewTableRecord::setHeight(double height) { change(view_.height, height); }
void OdDbAbstractViewTableRecord::setWidth(double width) { change(view_.width, width); }
void OdDbAbstractViewTableRecord::setTarget(const OdGePoint3d& target) { change(view_.target, target); }
void OdDbAbstractViewTableRecord::setViewDirection(const OdGeVector3d& direction) {
  change(view_.direction, direction);
}
void OdDbAbstractViewTableRecord::setViewTwist(double angle) { change(view_.twist, angle); }
void OdDbAbstractViewTableRecord::setLensLength(double length) { change(view_.lensLength, length); }
void OdDbAbstractViewTableRecord::setFrontClipDistance(double distance) { change(view_.frontClip, distance); }
void OdDbAbstractViewTableRecord::setBackClipDistance(double distance) { change(view_.backClip, distance); }
void OdDbAbstractViewTableRecord::setPerspectiveEnabled(bool enabled) { change(view_.perspective, enabled); }
void OdDbAbstractViewTableRecord::setVisualStyle(OdDbObjectId id) {
  assertWriteEnabled();
  takeVisualStyle(view_, id);
}

OdResult OdDbAbstractViewTableRecord::setViewDirection(OdDb::OrthographicView view) {
  const OrthographicAxes* axes = orthographicAxes(view);
  if (!axes) return eInvalidInput;
  // Only the direction changes; target, centre and twist stay as they are.
  setViewDirection(axes->direction());
  return eOk;
}

bool OdDbAbstractViewTableRecord::isViewOrthographic(OdDb::OrthographicView& view) const {
  // The output is assigned in both cases, so a false result leaves kNonOrthoView in it. The answer
  // is worked out from the direction and therefore also covers one that was set as a plain vector.
  return (view = orthographicView(view_.direction)) != OdDb::kNonOrthoView;
}

void OdDbAbstractViewTableRecord::getUcs(OdGePoint3d& origin, OdGeVector3d& xAxis, OdGeVector3d& yAxis) const {
  origin = view_.ucsOrigin;
  xAxis = view_.ucsXAxis;
  yAxis = view_.ucsYAxis;
}

bool OdDbAbstractViewTableRecord::isUcsOrthographic(OdDb::OrthographicView& view) const {
  // Goes by the stored ucsView, not by the axes: the axes of a top view passed to setUcs() as
  // plain vectors still count as non-orthographic.
  return (view = view_.ucsView) != OdDb::kNonOrthoView;
}

void OdDbAbstractViewTableRecord::setUcs(const OdGePoint3d& origin, const OdGeVector3d& xAxis,
                                         const OdGeVector3d& yAxis) {
  // The other overloads and setUcsToWorld() all end up here. Free axes belong to no named or
  // orthographic system, so both marks are cleared, and a caller that knows better sets its mark
  // afterwards.
  assertWriteEnabled();
  view_.ucsOrigin = origin;
  view_.ucsXAxis = xAxis.normal();
  view_.ucsYAxis = yAxis.normal();
  view_.ucsView = OdDb::kNonOrthoView;
  view_.ucsId = {};
}

OdResult OdDbAbstractViewTableRecord::setUcs(OdDb::OrthographicView view) {
  const OrthographicAxes* axes = orthographicAxes(view);
  if (!axes) return eInvalidInput;
  setUcs({}, axes->x, axes->y);
  // Has to follow the call above, which resets ucsView.
  view_.ucsView = view;
  return eOk;
}

OdResult OdDbAbstractViewTableRecord::setUcs(OdDbObjectId id) {
  auto ucs = open<OdDbUCSTableRecord>(id);
  // If the id can't be opened as a coordinate system, the view stays unchanged.
  if (!ucs) return ucs.status();
  // Origin and axes are copied into the view; the id is kept beside them as a link and is set last
  // because this call clears it.
  setUcs(ucs->origin(), ucs->xAxis(), ucs->yAxis());
  view_.ucsId = id;
  return eOk;
}

void OdDbAbstractViewTableRecord::setUcsToWorld() { setUcs({}, OdGeVector3d::kXAxis, OdGeVector3d::kYAxis); }

// ---- Saved views ----

void OdDbViewTableRecord::setIsPaperspaceView(bool paper) { change(paperSpace_, paper); }
void OdDbViewTableRecord::setLayout(OdDbObjectId id) { change(layout_, Reference{id, {}}); }
void OdDbViewTableRecord::setCategoryName(const OdString& name) { change(category_, name); }
void OdDbViewTableRecord::setLayerState(const OdString& name) { change(layerState_, name); }
void OdDbViewTableRecord::associateUcsToView() { change(hasUcs_, true); }
void OdDbViewTableRecord::disassociateUcsFromView() { change(hasUcs_, false); }
void OdDbViewTableRecord::setAnnotationScale(OdDbObjectId scale) { change(scale_, Reference{scale, {}}); }

// ---- Viewports of the Model tab ----

int OdDbViewportTableRecord::number() const {
  auto table = open<OdDbViewportTable>(ownerId());
  // Without a table to search, the number is the same as for the first record of a name.
  if (!table) return 2;
  int number = 2;
  for (OdDbObjectId id : table->newIterator()) {
    // The walk ends at this record, so only earlier ones count. Each earlier record with the same
    // name, ignoring case, adds 1 and others add 0: the third record of a name gets 4, a sole one
    // gets 2.
    if (id == objectId()) return number;
    auto other = open<OdDbViewportTableRecord>(id);
    number += equalNoCase(other->getName(), getName());
  }
  return number;
}

void OdDbViewportTableRecord::setSettings(const Settings& settings) { change(settings_, settings); }
// Out-of-range values are moved to the nearest limit, so 0 becomes 1 and 50000 becomes 20000.
void OdDbViewportTableRecord::setCircleSides(int sides) { change(settings_.circleSides, std::clamp(sides, 1, 20000)); }
void OdDbViewportTableRecord::setIconEnabled(bool enabled) { change(settings_.iconOn, enabled); }
void OdDbViewportTableRecord::setIconAtOrigin(bool atOrigin) { change(settings_.iconAtOrigin, atOrigin); }

// ---- Serialisation ----

template <class Self, class Row>
void OdDbUCSTableRecord::storedValues(Self& s, const Row& row) {
  // Self is const when writing and mutable when reading, which lets one list serve both.
  row(10, s.origin_);
  row(11, s.xAxis_);
  row(12, s.yAxis_);
  // No field stands behind these two groups; they get constants.
  row.derived(79, 0);
  row.derived(146, 0.0);
}

OdResult OdDbUCSTableRecord::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbSymbolTableRecord::dxfOutFields(filer)) return result;
  wrHead(filer, L"AcDbUCSTableRecord", 0);
  storedValues(*this, WriteRow{filer});
  for (int i = 0; i < 6; ++i) {
    // Zero origins are left out, as a new record already has zeros there.
    if (baseOrigins_[i] == OdGePoint3d()) continue;
    // The view number goes before its point because the reader applies group 13 to the last 71 it
    // saw. Index 2 is written as view 3.
    filer.wrInt16(71, int16_t(i + 1));
    filer.wrPoint3d(13, baseOrigins_[i]);
  }
  return eOk;
}

OdResult OdDbUCSTableRecord::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbSymbolTableRecord::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbUCSTableRecord")) return eBadDxfSequence;
  int view = 0;
  while (int group = filer.nextItem()) {
    if (group == 2) rdName(filer);
    if (group == 71) view = filer.rdInt16();
    // A point that comes before any 71, or after a number outside 1 to 6, is passed over, which
    // keeps the index within the array.
    if (group == 13 && view >= 1 && view <= 6) baseOrigins_[view - 1] = filer.rdPoint3d();
    storedValues(*this, ReadRow{filer, group});
  }
  // Needs both axes, so it waits until all groups are read.
  squareAxes(xAxis_, yAxis_);
  return eOk;
}

namespace {

int viewMode(const ViewValues& v) {
  // Bits are 1 perspective, 2 front clip, 4 back clip and 16 for a front clip that is not at the
  // eye. A perspective view with front clipping away from the eye gives 1 + 2 + 16 = 19. Bit 8 is
  // left free for the viewport's ucsFollows.
  return v.perspective | v.frontClipOn << 1 | v.backClipOn << 2 | !v.frontClipAtEye << 4;
}

void setViewMode(ViewValues& v, int mode) {
  v.perspective = mode & 1;
  v.frontClipOn = mode & 2;
  v.backClipOn = mode & 4;
  // This bit is stored inverted, so mode 0 means that the front clip is at the eye.
  v.frontClipAtEye = !(mode & 16);
}

template <class Row>
void storedUcs(ViewValues& v, const Row& row) {
  row(110, v.ucsOrigin);
  row(111, v.ucsXAxis);
  row(112, v.ucsYAxis);
  row(79, v.ucsView, between(OdDb::kNonOrthoView, OdDb::kRightView));
  row(146, v.ucsElevation);
  // The group for the id depends on whether the system is orthographic. A reader may not know
  // ucsView yet when the id arrives, so the next line accepts the other group too.
  row(v.ucsView ? 346 : 345, v.ucsId, unlessErased);
  row.alsoRead(v.ucsView ? 345 : 346, v.ucsId);
}

template <class Row>
void storedView(ViewValues& v, bool& hasUcs, const Row& row) {
  row(40, v.height);
  row(10, v.center);
  row(41, v.width);
  row(11, v.direction);
  row(12, v.target);
  row(42, v.lensLength);
  row(43, v.frontClip);
  row(44, v.backClip);
  row(50, v.twist, angle);
  // One group holds several fields, so the row gets the whole view with a function to pack it and
  // one to unpack it.
  row(71, v, viewMode, setViewMode);
  row(281, v.renderMode);
  row(72, hasUcs);
  // Writing leaves the coordinate system out when none is associated. Reading has to look at these
  // groups regardless, because each call handles a single group.
  if (row.isReading || hasUcs) storedUcs(v, row);
  row(348, v.visualStyle, unlessErased);
}

// These records store the width as a ratio to the height.
template <class Row>
void storedViewport(ViewValues& v, ViewportValues& s, const Row& row) {
  // Several groups mean something else here than in storedView(): 10 is a corner instead of the
  // centre, and 12 is the centre instead of the target. The two lists can't be merged.
  row(10, s.lowerLeft);
  row(11, s.upperRight);
  row(12, v.center);
  row(13, s.snapBase);
  row(14, s.snapSpacing);
  row(15, s.gridSpacing);
  row(16, v.direction);
  row(17, v.target);
  row(40, v.height);
  row(41, v.width);
  row(42, v.lensLength);
  row(43, v.frontClip);
  row(44, v.backClip);
  row(50, s.snapAngle, angle);
  row(51, v.twist, angle);
  // Adds ucsFollows as bit 8 to the shared bits, so mode 24 means that ucsFollows is on and the
  // front clip is not at the eye.
  row(
      71, v, [&](const ViewValues& v) { return viewMode(v) | s.ucsFollows << 3; },
      [&](ViewValues& v, int mode) {
        setViewMode(v, mode);
        s.ucsFollows = mode & 8;
      });
  row(72, s.circleSides);
  row.derived(73, 1);
  row.bits(74, {&s.iconOn, &s.iconAtOrigin});
  row(75, s.snapOn);
  row(76, s.gridOn);
  row(77, s.isometricSnap);
  row(78, s.snapPair, between(0, 2));
  row(281, v.renderMode);
  row(65, s.ucsPerViewport);
  storedUcs(v, row);
  row(60, s.gridFlags);
  row(61, s.gridMajor);
  row(348, v.visualStyle, unlessErased);
}

}  // namespace

OdResult OdDbViewTableRecord::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbSymbolTableRecord::dxfOutFields(filer)) return result;
  wrHead(filer, L"AcDbViewTableRecord", paperSpace_);
  // Copies, because the shared template takes mutable references and this method is const.
  View view = this->view();
  bool hasUcs = hasUcs_;
  storedView(view, hasUcs, WriteRow{filer});
  return eOk;
}

OdResult OdDbViewTableRecord::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbSymbolTableRecord::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbViewTableRecord")) return eBadDxfSequence;
  while (int group = filer.nextItem()) {
    if (group == 2) rdName(filer);
    // Only the lowest bit belongs to this field; other flags in the group are masked off.
    if (group == 70) paperSpace_ = filer.rdInt16() & 1;
    storedView(viewToRead(), hasUcs_, ReadRow{filer, group});
  }
  return eOk;
}

// Properties that have no group are stored as extended data.
static constexpr const wchar_t* viewData = L"CAD_VIEW";

bool OdDbViewTableRecord::hasMore() const {
  // Tests handles instead of ids, so that references just read, which have no id yet, count as
  // well.
  return !layout_.handle().isNull() || !scale_.handle().isNull() || !category_.empty() || !layerState_.empty();
}

void OdDbViewTableRecord::subClose() {
  // Extended data may only name an application that is registered in the drawing.
  if (hasMore()) registerApplication(database(), viewData);
}

OdResBufList OdDbViewTableRecord::xData(const OdString& application) const {
  OdResBufList data = OdDbAbstractViewTableRecord::xData(application);
  // An empty name asks for the data of every application, ours included.
  if (!hasMore() || !(application.empty() || equalNoCase(application, viewData))) return data;
  // The order is fixed and empty values are written too, because setXData() recognises items by
  // their place alone.
  data.insert(data.end(), {{1001, viewData},
                           {1000, category_},
                           {1000, layerState_},
                           {1005, layout_.handle().ascii()},
                           {1005, scale_.handle().ascii()}});
  return data;
}

OdResult OdDbViewTableRecord::setXData(const OdResBufList& data) {
  OdResBufList others;
  int place = -1;  // index among our own items, -1 outside
  assertWriteEnabled();
  for (const OdResBuf& item : data) {
    if (item.type == 1001) {
      // Each 1001 starts the block of another application, so the place restarts at 0 for ours and
      // goes to -1 for others.
      place = equalNoCase(item.text(), viewData) ? 0 : -1;
    } else if (place >= 0) {
      ++place;
    }
    if (place < 0) others.push_back(item);
    if (place == 1) category_ = item.text();
    if (place == 2) layerState_ = item.text();
    // Only the handle is kept here; the id is looked up when somebody asks for it.
    if (place == 3) layout_ = {{}, OdDbHandle(item.text())};
    if (place == 4) scale_ = {{}, OdDbHandle(item.text())};
  }
  // The base class gets the list without our block, which xData() builds anew from the fields.
  return OdDbAbstractViewTableRecord::setXData(others);
}

OdResult OdDbViewportTableRecord::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbSymbolTableRecord::dxfOutFields(filer)) return result;
  wrHead(filer, L"AcDbViewportTableRecord", 0);
  View view = this->view();
  Settings settings = settings_;
  // The ratio goes into the copy, so the record keeps its real width: 396 by 297 is written as
  // 1.333. A height that isn't positive gives 1 instead of a division by zero.
  view.width = view.height > 0 ? view.width / view.height : 1;
  storedViewport(view, settings, WriteRow{filer});
  return eOk;
}

OdResult OdDbViewportTableRecord::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbSymbolTableRecord::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbViewportTableRecord")) return eBadDxfSequence;
  View& view = viewToRead();
  // Holds the ratio during the loop. A file without group 41 therefore gives a width equal to the
  // height.
  view.width = 1;
  while (int group = filer.nextItem()) {
    if (group == 2) rdName(filer);
    storedViewport(view, settings_, ReadRow{filer, group});
  }
  // Done after the loop so that it doesn't matter whether the height or the ratio comes first.
  view.width *= view.height;
  return eOk;
}
