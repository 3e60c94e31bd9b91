// Sources that run through space: 3D polylines, splines and helices.
#include "editor/current_space.h"
#include "editor/output.h"
#include "entities/helix.h"
#include "entities/line.h"
#include "entities/polyline2d.h"
#include "entities/polyline3d.h"
#include "trim/join.h"
#include "trim/joined_splines.h"

namespace {

constexpr Text askObjects{24161, L"\n选择要合并到源的对象:  "};
constexpr const wchar_t* polylinesJoined = L"\n已将 %d 条三维多段线合并到源";
constexpr const wchar_t* somePolylinesJoined = L"\n已将 %d 条三维多段线合并到源，操作中放弃了 %d 个对象";
constexpr Text askSplines{24151, L"\n选择要合并到源的样条曲线或螺旋: "};
constexpr Text splinesJoined{24149, L"\n已将 %d 条样条曲线合并到源"};
constexpr Text someSplinesJoined{24150, L"\n已将 %d 条样条曲线合并到源，操作中放弃了 %d 个对象"};

// The points that a piece contributes, from its start to its end. Arcs of polylines become straight.
OdGePoint3dArray pointsOf(const OdDbCurve& curve) {
  OdGePoint3dArray points;
  if (const auto* spatial = castTo<OdDb3dPolyline>(&curve)) {
    for (const auto* vertex : spatial->vertices()) points.append(vertex->position());
    return points;
  }
  if (const auto* flat = dynamic_cast<const PlanarPolyline*>(&curve)) {
    flat->getGripPoints(points);
    return points;
  }
  if (curve.isA() != OdDbLine::desc()) {
    std::unique_ptr<OdDbSpline> spline;
    std::unique_ptr<OdDbCurve> polyline;
    if (curve.getSpline(spline) || spline->toPolyline(polyline)) return points;
    return pointsOf(*polyline);
  }
  points.resize(2);
  curve.getStartPoint(points[0]), curve.getEndPoint(points[1]);
  return points;
}

bool joinPoints(OdDbObjectId source, const OdDbCurve& piece) {
  OdGePoint3dArray points = pointsOf(piece);
  auto polyline = open<OdDb3dPolyline>(source, OdDb::kForWrite);
  OdGePoint3d start, end;
  if (!polyline || points.length() < 2 || piece.isClosed() || polyline->getStartPoint(start) ||
      polyline->getEndPoint(end)) {
    return false;
  }
  const bool atEnd = end.isEqualTo(points.first()) || end.isEqualTo(points.last());
  if (!atEnd && !start.isEqualTo(points.first()) && !start.isEqualTo(points.last())) return false;
  if (!(atEnd ? end : start).isEqualTo(points.first())) points.reverse();
  const bool bringsJoint =
      piece.isA() == OdDbLine::desc() || castTo<OdDb2dPolyline>(&piece) || castTo<OdDb3dPolyline>(&piece);
  for (int i = bringsJoint ? 0 : 1; i < points.length(); ++i) {
    auto vertex = std::make_unique<OdDb3dPolylineVertex>(points[i]);
    atEnd ? polyline->appendVertex(std::move(vertex)) : polyline->insertVertexAt(nullptr, std::move(vertex));
  }
  return true;
}

}  // namespace

HostStatus joining::joinTo3dPolyline(OdDbObjectId source) {
  OdDbObjectIdArray pieces = askForObjects(L":$:R:L", askObjects, nullptr);
  if (pieces.isEmpty()) return RTERROR;
  const int given = pieces.length();
  std::erase(pieces, source);
  const int joined = joinInPasses(pieces, [&](OdDbObjectId id) {
    auto piece = open<OdDbCurve>(id, OdDb::kForWrite);
    return piece && joinPoints(source, *piece);
  });
  joined == given ? kvedPromptF(polylinesJoined, joined) : kvedPromptF(somePolylinesJoined, joined, given - joined);
  return RTNORM;
}

HostStatus joining::joinToSpline(OdDbObjectId source) {
  OdDbObjectIdArray pieces = askForObjects(L":L:R:$", askSplines, L"SPLINE,HELIX");
  if (pieces.isEmpty()) return RTNORM;
  const int given = pieces.length();
  std::erase(pieces, source);
  const int joined = joinInPasses(pieces, [&](OdDbObjectId id) {
    auto piece = open<OdDbSpline>(id, OdDb::kForWrite);
    auto spline = open<OdDbSpline>(source, OdDb::kForWrite);
    if (!piece || !spline || piece->isClosed() || spline->isClosed()) return false;
    OdDbSpline further(piece->curve());
    if (!castTo<OdDbHelix>(spline.get())) return joinSplinePair(*spline, further);
    auto plain = std::make_unique<OdDbSpline>(spline->curve());  // a helix can't go on as something else
    if (!joinSplinePair(*plain, further)) return false;
    plain->setPropertiesFrom(spline.get());
    return spline->handOverTo(std::move(plain)) == eObjectToBeDeleted;
  });
  joined == given ? kvutPrintf(splinesJoined, joined) : kvutPrintf(someSplinesJoined, joined, given - joined);
  return RTNORM;
}
