#include "database/styles/view_records.h"

#include "database/filer.h"
#include "database/orthographic.h"
#include "database/styles/shown_view.h"

ODRX_DEFINE(OdDbUCSTableRecord, OdDbSymbolTableRecord, L"UCS")
ODRX_DEFINE_ABSTRACT(OdDbAbstractViewTableRecord, OdDbSymbolTableRecord)
ODRX_DEFINE(OdDbViewTableRecord, OdDbAbstractViewTableRecord, L"VIEW")
ODRX_DEFINE(OdDbViewportTableRecord, OdDbAbstractViewTableRecord, L"VPORT")

// ---- Coordinate systems ----

void OdDbUCSTableRecord::setOrigin(const OdGePoint3d& origin) { change(origin_, origin); }
void OdDbUCSTableRecord::setXAxis(const OdGeVector3d& axis) { change(xAxis_, axis.normal()); }
void OdDbUCSTableRecord::setYAxis(const OdGeVector3d& axis) { change(yAxis_, axis.normal()); }

OdGePoint3d OdDbUCSTableRecord::ucsBaseOrigin(OdDb::OrthographicView view) const {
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
void OdDbAbstractViewTableRecord::setVisualStyle(OdDbObjectId id) { assertWriteEnabled(), takeVisualStyle(view_, id); }

OdResult OdDbAbstractViewTableRecord::setViewDirection(OdDb::OrthographicView view) {
  const OrthographicAxes* axes = orthographicAxes(view);
  if (!axes) return eInvalidInput;
  setViewDirection(axes->direction());
  return eOk;
}

bool OdDbAbstractViewTableRecord::isViewOrthographic(OdDb::OrthographicView& view) const {
  return (view = orthographicView(view_.direction)) != OdDb::kNonOrthoView;
}

void OdDbAbstractViewTableRecord::getUcs(OdGePoint3d& origin, OdGeVector3d& xAxis, OdGeVector3d& yAxis) const {
  origin = view_.ucsOrigin, xAxis = view_.ucsXAxis, yAxis = view_.ucsYAxis;
}

bool OdDbAbstractViewTableRecord::isUcsOrthographic(OdDb::OrthographicView& view) const {
  return (view = view_.ucsView) != OdDb::kNonOrthoView;
}

void OdDbAbstractViewTableRecord::setUcs(const OdGePoint3d& origin, const OdGeVector3d& xAxis,
                                         const OdGeVector3d& yAxis) {
  assertWriteEnabled();
  view_.ucsOrigin = origin, view_.ucsXAxis = xAxis.normal(), view_.ucsYAxis = yAxis.normal();
  view_.ucsView = OdDb::kNonOrthoView;
  view_.ucsId = {};
}

OdResult OdDbAbstractViewTableRecord::setUcs(OdDb::OrthographicView view) {
  const OrthographicAxes* axes = orthographicAxes(view);
  if (!axes) return eInvalidInput;
  setUcs({}, axes->x, axes->y);
  view_.ucsView = view;
  return eOk;
}

OdResult OdDbAbstractViewTableRecord::setUcs(OdDbObjectId id) {
  auto ucs = open<OdDbUCSTableRecord>(id);
  if (!ucs) return ucs.status();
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
void OdDbViewTableRecord::setThumbnail(std::vector<uint8_t> bitmap) { change(thumbnail_, std::move(bitmap)); }

// ---- Viewports of the Model tab ----

bool OdDbViewportTableRecord::isValidName(const OdString& name) const {
  return equalNoCase(name, L"*Active") || OdDbSymbolTableRecord::isValidName(name);
}

int OdDbViewportTableRecord::number() const {
  auto table = open<OdDbViewportTable>(ownerId());
  if (!table) return 2;
  int number = 2;
  for (OdDbObjectId id : table->newIterator()) {
    if (id == objectId()) return number;
    auto other = open<OdDbViewportTableRecord>(id);
    number += equalNoCase(other->getName(), getName());
  }
  return number;
}

void OdDbViewportTableRecord::setSettings(const Settings& settings) { change(settings_, settings); }
void OdDbViewportTableRecord::setCircleSides(int sides) { change(settings_.circleSides, std::clamp(sides, 1, 20000)); }
void OdDbViewportTableRecord::setIconEnabled(bool enabled) { change(settings_.iconOn, enabled); }
void OdDbViewportTableRecord::setIconAtOrigin(bool atOrigin) { change(settings_.iconAtOrigin, atOrigin); }
void OdDbViewportTableRecord::setCorners(OdGePoint2d lowerLeft, OdGePoint2d upperRight) {
  assertWriteEnabled();
  settings_.lowerLeft = lowerLeft, settings_.upperRight = upperRight;
}

// ---- Groups ----

OdResult OdDbUCSTableRecord::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbSymbolTableRecord::dxfOutFields(filer)) return result;
  wrHead(filer, L"AcDbUCSTableRecord", 0);
  filer.wrPoint3d(10, origin_);
  filer.wrVector3d(11, xAxis_);
  filer.wrVector3d(12, yAxis_);
  filer.wrInt16(79, 0);
  filer.wrDouble(146, 0);
  for (int i = 0; i < 6; ++i) {
    if (baseOrigins_[i] == OdGePoint3d()) continue;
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
    switch (group) {
      case 2:
        rdName(filer);
        break;
      case 10:
        origin_ = filer.rdPoint3d();
        break;
      case 11:
        xAxis_ = filer.rdVector3d();
        break;
      case 12:
        yAxis_ = filer.rdVector3d();
        break;
      case 71:
        view = filer.rdInt16();
        break;
      case 13:
        if (view >= 1 && view <= 6) baseOrigins_[view - 1] = filer.rdPoint3d();
        break;
    }
  }
  return eOk;
}

int OdDbAbstractViewTableRecord::viewMode() const {
  return view_.perspective | view_.frontClipOn << 1 | view_.backClipOn << 2 | !view_.frontClipAtEye << 4;
}

void OdDbAbstractViewTableRecord::setViewMode(int mode) {
  view_.perspective = mode & 1, view_.frontClipOn = mode & 2, view_.backClipOn = mode & 4;
  view_.frontClipAtEye = !(mode & 16);
}

void OdDbAbstractViewTableRecord::wrUcs(OdDbDxfFiler& filer) const {
  filer.wrPoint3d(110, view_.ucsOrigin);
  filer.wrVector3d(111, view_.ucsXAxis);
  filer.wrVector3d(112, view_.ucsYAxis);
  filer.wrInt16(79, int16_t(view_.ucsView));
  filer.wrDouble(146, view_.ucsElevation);
  if (view_.ucsId.isResident()) filer.wrObjectId(view_.ucsView ? 346 : 345, view_.ucsId);
}

// The groups that views and viewports share.
bool OdDbAbstractViewTableRecord::rdViewGroup(int group, const OdDbDxfFiler& filer) {
  switch (group) {
    case 2:
      return rdName(filer), true;
    case 42:
      return view_.lensLength = filer.rdDouble(), true;
    case 43:
      return view_.frontClip = filer.rdDouble(), true;
    case 44:
      return view_.backClip = filer.rdDouble(), true;
    case 71:
      return setViewMode(filer.rdInt16()), true;
    case 281:
      return view_.renderMode = filer.rdInt16(), true;
    case 348:
      return view_.visualStyle = filer.rdObjectId(), true;
    case 110:
      return view_.ucsOrigin = filer.rdPoint3d(), true;
    case 111:
      return view_.ucsXAxis = filer.rdVector3d(), true;
    case 112:
      return view_.ucsYAxis = filer.rdVector3d(), true;
    case 79:
      return view_.ucsView = OdDb::OrthographicView(std::clamp(filer.rdInt16(), 0, 6)), true;
    case 146:
      return view_.ucsElevation = filer.rdDouble(), true;
    case 345:
    case 346:
      return view_.ucsId = filer.rdObjectId(), true;
  }
  return false;
}

OdResult OdDbViewTableRecord::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbSymbolTableRecord::dxfOutFields(filer)) return result;
  wrHead(filer, L"AcDbViewTableRecord", paperSpace_);
  const View& v = view();
  filer.wrDouble(40, v.height);
  filer.wrPoint2d(10, v.center);
  filer.wrDouble(41, v.width);
  filer.wrVector3d(11, v.direction);
  filer.wrPoint3d(12, v.target);
  filer.wrDouble(42, v.lensLength);
  filer.wrDouble(43, v.frontClip);
  filer.wrDouble(44, v.backClip);
  filer.wrAngle(50, v.twist);
  filer.wrInt16(71, int16_t(viewMode()));
  filer.wrInt8(281, int8_t(v.renderMode));
  filer.wrInt16(72, hasUcs_);
  if (hasUcs_) wrUcs(filer);
  if (v.visualStyle.isResident()) filer.wrObjectId(348, v.visualStyle);
  return eOk;
}

OdResult OdDbViewTableRecord::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbSymbolTableRecord::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbViewTableRecord")) return eBadDxfSequence;
  View& v = viewToRead();
  while (int group = filer.nextItem()) {
    if (rdViewGroup(group, filer)) continue;
    switch (group) {
      case 70:
        paperSpace_ = filer.rdInt16() & 1;
        break;
      case 40:
        v.height = filer.rdDouble();
        break;
      case 41:
        v.width = filer.rdDouble();
        break;
      case 10:
        v.center = filer.rdPoint2d();
        break;
      case 11:
        v.direction = filer.rdVector3d();
        break;
      case 12:
        v.target = filer.rdPoint3d();
        break;
      case 50:
        v.twist = filer.rdAngle();
        break;
      case 72:
        hasUcs_ = filer.rdBool();
        break;
    }
  }
  return eOk;
}
// What the groups of a view have no place for is written as extended data.
static constexpr const wchar_t* viewData = L"CAD_VIEW";

bool OdDbViewTableRecord::hasMore() const {
  return !layout_.handle().isNull() || !scale_.handle().isNull() || !category_.empty() || !layerState_.empty() ||
         !thumbnail_.empty();
}

void OdDbViewTableRecord::subClose() {
  if (hasMore()) registerApplication(database(), viewData);
}

OdResBufList OdDbViewTableRecord::xData(const OdString& application) const {
  OdResBufList data = OdDbAbstractViewTableRecord::xData(application);
  if (!hasMore() || !(application.empty() || equalNoCase(application, viewData))) return data;
  data.insert(data.end(), {{1001, viewData},
                           {1000, category_},
                           {1000, layerState_},
                           {1005, layout_.handle().ascii()},
                           {1005, scale_.handle().ascii()}});
  constexpr size_t longest = 127;
  for (size_t i = 0; i < thumbnail_.size(); i += longest) {
    const uint8_t* begin = thumbnail_.data() + i;
    data.push_back({1004, std::vector<uint8_t>(begin, begin + std::min(longest, thumbnail_.size() - i))});
  }
  return data;
}

OdResult OdDbViewTableRecord::setXData(const OdResBufList& data) {
  OdResBufList others;
  int place = -1;  // among our items
  assertWriteEnabled();
  for (const OdResBuf& item : data) {
    if (item.type == 1001) {
      place = equalNoCase(item.text(), viewData) ? 0 : -1;
      if (!place) thumbnail_.clear();
    } else if (place >= 0) {
      ++place;
    }
    if (place < 0) others.push_back(item);
    if (place == 1) category_ = item.text();
    if (place == 2) layerState_ = item.text();
    if (place == 3) layout_ = {{}, OdDbHandle(item.text())};
    if (place == 4) scale_ = {{}, OdDbHandle(item.text())};
    if (auto* bytes = std::get_if<std::vector<uint8_t>>(&item.value); bytes && place > 4) {
      thumbnail_.insert(thumbnail_.end(), bytes->begin(), bytes->end());
    }
  }
  return OdDbAbstractViewTableRecord::setXData(others);
}

OdResult OdDbViewportTableRecord::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbSymbolTableRecord::dxfOutFields(filer)) return result;
  wrHead(filer, L"AcDbViewportTableRecord", 0);
  const View& v = view();
  const Settings& s = settings_;
  filer.wrPoint2d(10, s.lowerLeft);
  filer.wrPoint2d(11, s.upperRight);
  filer.wrPoint2d(12, v.center);
  filer.wrPoint2d(13, s.snapBase);
  filer.wrPoint2d(14, s.snapSpacing);
  filer.wrPoint2d(15, s.gridSpacing);
  filer.wrVector3d(16, v.direction);
  filer.wrPoint3d(17, v.target);
  filer.wrDouble(40, v.height);
  filer.wrDouble(41, v.height > 0 ? v.width / v.height : 1);
  filer.wrDouble(42, v.lensLength);
  filer.wrDouble(43, v.frontClip);
  filer.wrDouble(44, v.backClip);
  filer.wrAngle(50, s.snapAngle);
  filer.wrAngle(51, v.twist);
  filer.wrInt16(71, int16_t(viewMode() | s.ucsFollows << 3));
  filer.wrInt16(72, int16_t(s.circleSides));
  filer.wrInt16(73, 1);
  filer.wrInt16(74, int16_t(s.iconOn | s.iconAtOrigin << 1));
  filer.wrInt16(75, s.snapOn);
  filer.wrInt16(76, s.gridOn);
  filer.wrInt16(77, s.isometricSnap);
  filer.wrInt16(78, int16_t(s.snapPair));
  filer.wrInt8(281, int8_t(v.renderMode));
  filer.wrInt16(65, s.ucsPerViewport);
  wrUcs(filer);
  filer.wrInt16(60, int16_t(s.gridFlags));
  filer.wrInt16(61, int16_t(s.gridMajor));
  if (v.visualStyle.isResident()) filer.wrObjectId(348, v.visualStyle);
  return eOk;
}

OdResult OdDbViewportTableRecord::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbSymbolTableRecord::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbViewportTableRecord")) return eBadDxfSequence;
  View& v = viewToRead();
  Settings& s = settings_;
  double aspect = 1;
  while (int group = filer.nextItem()) {
    if (rdViewGroup(group, filer)) {
      if (group == 71) s.ucsFollows = filer.rdInt16() & 8;
      continue;
    }
    switch (group) {
      case 10:
        s.lowerLeft = filer.rdPoint2d();
        break;
      case 11:
        s.upperRight = filer.rdPoint2d();
        break;
      case 12:
        v.center = filer.rdPoint2d();
        break;
      case 13:
        s.snapBase = filer.rdPoint2d();
        break;
      case 14:
        s.snapSpacing = filer.rdPoint2d();
        break;
      case 15:
        s.gridSpacing = filer.rdPoint2d();
        break;
      case 16:
        v.direction = filer.rdVector3d();
        break;
      case 17:
        v.target = filer.rdPoint3d();
        break;
      case 40:
        v.height = filer.rdDouble();
        break;
      case 41:
        aspect = filer.rdDouble();
        break;
      case 50:
        s.snapAngle = filer.rdAngle();
        break;
      case 51:
        v.twist = filer.rdAngle();
        break;
      case 72:
        s.circleSides = filer.rdInt16();
        break;
      case 74:
        s.iconOn = filer.rdInt16() & 1, s.iconAtOrigin = filer.rdInt16() & 2;
        break;
      case 75:
        s.snapOn = filer.rdBool();
        break;
      case 76:
        s.gridOn = filer.rdBool();
        break;
      case 77:
        s.isometricSnap = filer.rdBool();
        break;
      case 78:
        s.snapPair = filer.rdInt16();
        break;
      case 65:
        s.ucsPerViewport = filer.rdBool();
        break;
      case 60:
        s.gridFlags = filer.rdInt16();
        break;
      case 61:
        s.gridMajor = filer.rdInt16();
        break;
    }
  }
  v.width = v.height * aspect;
  return eOk;
}
