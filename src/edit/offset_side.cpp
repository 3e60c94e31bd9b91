#include "edit/offset_side.h"

#include "edit/polyline_vertices.h"
#include "editor/coordinates.h"
#include "entities/line.h"
#include "entities/xline.h"
#include "geometry/plane.h"

namespace {

// At a corner the two directions together; where the way turns straight back, how it bends tells the side.
OdGeVector3d directionAtCorner(const std::vector<PathSegment>& segments, int corner, bool isClosed) {
  const int count = int(segments.size());
  const auto next = [&](int i, int step) -> const PathSegment* {
    for (int tries = 0; tries < count; ++tries, i += step) {
      if (isClosed) i = (i + count) % count;
      if (i < 0 || i >= count) return nullptr;
      if (!segments[size_t(i)].isCoincident()) return &segments[size_t(i)];
    }
    return nullptr;
  };
  const PathSegment* before = next(corner - 1, -1);
  const PathSegment* behind = next(corner, 1);
  const auto bend = [](const PathSegment& segment, double at) {
    const OdGeVector3d first = segment.derivativeAt(at, 1);
    return segment.derivativeAt(at, 2) / first.dotProduct(first);
  };
  if (!before && !behind) return {};
  if (!before) return behind->derivativeAt(0, 1).normal();
  if (!behind) return before->derivativeAt(1, 1).normal();
  const OdGeVector3d in = before->derivativeAt(1, 1).normal(), out = behind->derivativeAt(0, 1).normal();
  return std::abs(in.dotProduct(out) + 1) < 1e-6 ? bend(*behind, 0) - bend(*before, 1) : in + out;
}

bool directionAt(const OdDbCurve& curve, const OdGePoint3d& point, OdGeVector3d& direction) {
  double param = 0;
  const std::vector<PathSegment> segments = segmentsOf(curve);
  if (!segments.empty() && curve.getParamAtPoint(point, param) == eOk && std::abs(param - std::round(param)) < 1e-6) {
    direction = directionAtCorner(segments, int(std::round(param)), curve.isClosed());
    return true;
  }
  return curve.getFirstDeriv(point, direction) == eOk;
}

bool isAtOpenEnd(const OdDbCurve& curve, const OdGePoint3d& point) {
  OdGePoint3d start, end;
  if (curve.isClosed()) return false;
  const bool hasStart = curve.getStartPoint(start) == eOk, hasEnd = curve.getEndPoint(end) == eOk;
  if (hasStart && hasEnd && start == end) return false;
  return (hasStart && start == point) || (hasEnd && end == point);
}

}  // namespace

bool findOffsetPlane(const OdDbCurve& curve, const OdGeVector3d& viewDirection, OdGePlane& plane) {
  OdDb::Planarity planarity = OdDb::kNonPlanar;
  if (curve.getPlane(plane, planarity) != eOk || planarity == OdDb::kNonPlanar) return false;
  if (planarity == OdDb::kPlanar) return true;
  OdGePoint3d here;
  OdGeVector3d along;
  if (curve.getPointAtParam(0, here) != eOk || curve.getFirstDeriv(0, along) != eOk || along.isZeroLength())
    return false;
  along = along.normal();
  const OdGeVector3d drawnOn = OdDbLine::cast(&curve) ? curve.normal() : ucsNormalVector();
  for (const OdGeVector3d& up : {drawnOn, viewDirection}) {
    const OdGeVector3d normal = up - along * up.dotProduct(along);
    if (normal.isZeroLength() || std::abs(normal.normal().dotProduct(viewDirection)) < 1e-10) continue;
    plane = OdGePlane(here, normal.normal());
    return true;
  }
  return false;
}

bool findOffsetSide(const OdDbCurve& curve, const OdGePoint3d& point, const OdGeVector3d& viewDirection,
                    OffsetSide& side) {
  OdGePlane plane;
  if (!findOffsetPlane(curve, viewDirection, plane)) return false;
  const OdGeVector3d normal = plane.normal();
  const double slope = viewDirection.dotProduct(normal), height = (point - plane.pointOnPlane()).dotProduct(normal);
  OdGePoint3d seen = point;
  if (std::abs(slope) >= 1e-10) {
    seen -= viewDirection * (height / slope);
  } else if (!seen.isEqualTo(seen - normal * height)) {
    return false;  // seen from the edge there are no sides
  }
  OdGePoint3d closest;
  OdGeVector3d direction;
  if (curve.getClosestPointTo(seen, closest) != eOk || !directionAt(curve, closest, direction)) return false;
  direction = direction.isZeroLength() ? direction : direction.normal();
  const OdGeVector3d away = seen - closest;
  side.isRight = away.crossProduct(direction).dotProduct(normal) >= 0;
  side.distance = isAtOpenEnd(curve, closest) ? away.crossProduct(direction).length() : away.length();
  return true;
}
