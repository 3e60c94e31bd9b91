#include "database/current_ucs.h"

#include "core/variables.h"
#include "database/database.h"
#include "database/drawing_state.h"
#include "database/header_variables.h"
#include "database/orthographic.h"
#include "database/styles/view_records.h"

namespace {
// Header variables of a space, such as "UCSORG" or "PUCSORG".
struct Names {
  OdString prefix;
  OdString operator()(const wchar_t* name) const { return prefix + name; }
};
const Names model{L"UCS"}, paper{L"PUCS"};
const Names& current(const OdDbDatabase& drawing) {
  return drawing.currentSpaceId() == drawing.getModelSpaceId() ? model : paper;
}

const wchar_t* originName(OdDb::OrthographicView view) {
  constexpr const wchar_t* names[] = {nullptr,    L"ORGTOP",  L"ORGBOTTOM", L"ORGFRONT",
                                      L"ORGBACK", L"ORGLEFT", L"ORGRIGHT"};
  return view >= 0 && view <= OdDb::kRightView ? names[view] : nullptr;
}

OdGePoint3d pointVar(const OdDbDatabase& drawing, const OdString& name) {
  OdResBuf value;
  drawing.headerVar(name, value);
  return value.point();
}

bool isOrthographic(const OdDbDatabase& drawing, const Names& names, OdDb::OrthographicView& view) {
  OdResBuf value;
  drawing.headerVar(names(L"ORTHOVIEW"), value);
  view = OdDb::OrthographicView(value.integer());
  if (!originName(view)) view = OdDb::kNonOrthoView;  // files may contain invalid values
  return view != OdDb::kNonOrthoView;
}

OdGePoint3d baseOrigin(const OdDbDatabase& drawing, const Names& names, OdDb::OrthographicView view) {
  const wchar_t* name = originName(view);
  return name ? pointVar(drawing, names(name)) : OdGePoint3d();
}

OdResult setBaseOrigin(OdDbDatabase& drawing, const Names& names, const OdGePoint3d& origin,
                       OdDb::OrthographicView view) {
  const wchar_t* name = originName(view);
  return name ? drawing.setHeaderVar(names(name), {RT3DPOINT, origin}) : eInvalidInput;
}

OdResult set(OdDbDatabase& drawing, const OdGePoint3d& origin, const OdGeVector3d& x, const OdGeVector3d& y,
             OdDb::OrthographicView view, const OdString& name) {
  if (!hasRoomAt(origin)) return eOutOfRange;
  if (x.isZeroLength() || y.isZeroLength() || !x.isPerpendicularTo(y)) return eInvalidInput;
  const Names& names = current(drawing);
  drawing.setHeaderVar(names(L"ORG"), {RT3DPOINT, origin});
  drawing.setHeaderVar(names(L"XDIR"), {RT3DPOINT, x.normal().asPoint()});
  drawing.setHeaderVar(names(L"YDIR"), {RT3DPOINT, y.normal().asPoint()});
  drawing.setHeaderVar(names(L"ORTHOVIEW"), {RTSHORT, int(view)});
  return drawing.setHeaderVar(names(L"NAME"), {RTSTR, name});
}
}  // namespace

bool OdDbDatabase::isUcsOrthographic(OdDb::OrthographicView& view) const { return isOrthographic(*this, model, view); }
bool OdDbDatabase::isPucsOrthographic(OdDb::OrthographicView& view) const { return isOrthographic(*this, paper, view); }
OdGePoint3d OdDbDatabase::worldUcsBaseOrigin(OdDb::OrthographicView view) const {
  return baseOrigin(*this, model, view);
}
OdGePoint3d OdDbDatabase::worldPucsBaseOrigin(OdDb::OrthographicView view) const {
  return baseOrigin(*this, paper, view);
}
OdResult OdDbDatabase::setWorldUcsBaseOrigin(const OdGePoint3d& origin, OdDb::OrthographicView view) {
  return setBaseOrigin(*this, model, origin, view);
}
OdResult OdDbDatabase::setWorldPucsBaseOrigin(const OdGePoint3d& origin, OdDb::OrthographicView view) {
  return setBaseOrigin(*this, paper, origin, view);
}

OdResult OdDbDatabase::setCurrentUCS(OdDb::OrthographicView view) {
  const OrthographicAxes* axes = orthographicAxes(view);
  if (!axes) return set(*this, {}, OdGeVector3d::kXAxis, OdGeVector3d::kYAxis, OdDb::kNonOrthoView, {});
  const Names& names = current(*this);
  OdGeMatrix3d base;
  OdGePoint3d origin = baseOrigin(*this, names, view);
  // Relative to this coordinate system instead of the world's.
  if (auto ucs = open<OdDbUCSTableRecord>(headerId(names(L"BASE")))) {
    base =
        OdGeMatrix3d::coordSystem(ucs->origin(), ucs->xAxis(), ucs->yAxis(), ucs->xAxis().crossProduct(ucs->yAxis()));
    origin = base * ucs->ucsBaseOrigin(view);
  }
  return set(*this, origin, base * axes->x, base * axes->y, view, {});
}

OdResult OdDbDatabase::setCurrentUCS(OdDbObjectId id) {
  auto ucs = open<OdDbUCSTableRecord>(id);
  if (!ucs) return ucs.status();
  return set(*this, ucs->origin(), ucs->xAxis(), ucs->yAxis(), OdDb::kNonOrthoView, ucs->getName());
}

OdResult OdDbDatabase::setCurrentUCS(const OdGePoint3d& origin, const OdGeVector3d& xAxis, const OdGeVector3d& yAxis) {
  return set(*this, origin, xAxis, yAxis, OdDb::kNonOrthoView, {});
}

bool hasRoomAt(const OdGePoint3d& origin) {
  constexpr double finest = 0.001;  // smallest length that has to remain distinguishable
  const auto hasRoom = [](double coordinate) { return coordinate + finest > coordinate; };
  return hasRoom(origin.x) && hasRoom(origin.y) && hasRoom(origin.z);
}

// Called for every displayed point, so the variables are accessed by index.
OdGeMatrix3d currentUcs(const OdDbDatabase& drawing) {
  struct Places {
    explicit Places(const Names& names)
        : origin(findHeaderVariable(names(L"ORG"))),
          x(findHeaderVariable(names(L"XDIR"))),
          y(findHeaderVariable(names(L"YDIR"))) {}
    const int origin, x, y;
  };
  static const Places inModel(model), onPaper(paper);
  const Places& places = &current(drawing) == &model ? inModel : onPaper;
  const auto point = [&](int place) { return std::get<OdGePoint3d>(drawing.state().header[size_t(place)]); };
  OdGeVector3d x = point(places.x).asVector(), y = point(places.y).asVector();
  squareAxes(x, y);
  return OdGeMatrix3d::coordSystem(point(places.origin), x, y, x.crossProduct(y));
}
