// Creates the entity for a piece of geometry: OdDbCurve::fromGeCurve().
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/ellipse.h"
#include "entities/line.h"
#include "entities/plane_image.h"
#include "entities/polyline.h"
#include "entities/polyline3d.h"
#include "entities/polyline_shape.h"
#include "entities/ray.h"
#include "entities/spline.h"
#include "entities/xline.h"
#include "geometry/composite3d.h"
#include "geometry/nurbs3d.h"

namespace {
// Prefers the wanted normal over its opposite. Reversing the normal also reverses the direction of
// the arc, so the old end point becomes the start.
std::unique_ptr<OdDbCurve> fromArc(const OdGeCircArc3d& arc, const OdGeVector3d& wanted) {
  const bool turned = arc.normal().isParallelTo(wanted) && arc.normal().dotProduct(wanted) < 0;
  const OdGeVector3d normal = turned ? -arc.normal() : arc.normal();
  const double sweep = arc.endAng() - arc.startAng();
  if (sweep >= Oda2PI - 1e-12) return std::make_unique<OdDbCircle>(arc.center(), normal, arc.radius());
  // Example: an arc about -Z from +X through 90 degrees ends at -Y. About +Z it starts there, at
  // 270 degrees, and the unchanged sweep leads to 360.
  const double start = ecsAngle(arc.evalPoint(turned ? arc.endAng() : arc.startAng()) - arc.center(), normal);
  return std::make_unique<OdDbArc>(arc.center(), normal, arc.radius(), start, start + sweep);
}

// The major axis is kept when the normal is reversed, so 30 to 90 degrees becomes -90 to -30.
std::unique_ptr<OdDbCurve> fromEllipse(const OdGeEllipArc3d& arc, const OdGeVector3d& wanted) {
  const bool turned = arc.normal().isParallelTo(wanted) && arc.normal().dotProduct(wanted) < 0;
  const OdGeVector3d normal = turned ? -arc.normal() : arc.normal();
  // Written as a negation so that NaN is refused as well as zero.
  if (!(arc.minorRadius() > 0)) return nullptr;
  auto ellipse = std::make_unique<OdDbEllipse>();
  // If the normal is reversed, the parameters run backwards.
  double start = turned ? -arc.endAng() : arc.startAng(), end = turned ? -arc.startAng() : arc.endAng();
  if (end - start >= Oda2PI - 1e-9) {  // a full ellipse always starts at the major axis
    start = 0;
    end = Oda2PI;
  }
  // The minor radius is passed as a ratio: radii 4 and 2 give 0.5. A nonzero result is an error,
  // and no entity is made.
  if (ellipse->setParametric(arc.center(), normal, arc.majorAxis() * arc.majorRadius(),
                             arc.minorRadius() / arc.majorRadius(), start, end)) {
    return nullptr;
  }
  return ellipse;
}

// Tries a flat polyline first, then a 3D polyline if the pieces are straight, and otherwise a
// spline.
std::unique_ptr<OdDbCurve> fromChain(const OdGeCompositeCurve3d& chain, const OdGeVector3d& wanted) {
  OdGePlane plane;
  OdGeVector3d normal = wanted;
  // A straight chain has no plane of its own and keeps the wanted normal. So does a planar chain
  // whose normal is merely the opposite one.
  if (!chain.isLinear() && chain.isPlanar(plane) && !plane.normal().isParallelTo(wanted)) normal = plane.normal();
  if (std::optional<OdGiPolyline> shape = shapeOf(chain, normal)) {
    auto polyline = std::make_unique<OdDbPolyline>();
    polyline->setShape(*shape);
    return polyline;
  }
  OdGePoint3dArray points;
  for (int i = 0; i < chain.numPieces(); ++i) {
    if (chain.piece(i).type() != OdGeType::lineSeg) {
      // One curved piece turns the whole chain into a spline; the points gathered so far are
      // dropped.
      const OdGeNurbCurve3d spline = OdGeNurbCurve3d::fromCurve(chain);
      return spline.numControlPoints() ? std::make_unique<OdDbSpline>(spline) : nullptr;
    }
    points.append(chain.evalPoint(i));
  }
  if (points.isEmpty()) return nullptr;
  const bool closed = chain.isClosed();
  // A closed chain ends where it began, so three pieces give three vertices if closed and four if
  // open.
  if (!closed) points.append(chain.evalPoint(chain.numPieces()));
  return std::make_unique<OdDb3dPolyline>(OdDb::k3dSimplePoly, points, closed);
}
}  // namespace

// Returns null for other curve types and for geometry that can't be converted. Rays and xlines
// ignore the normal.
std::unique_ptr<OdDbCurve> OdDbCurve::fromGeCurve(const OdGeCurve3d& curve, const OdGeVector3d& normal) {
  switch (curve.type()) {
    case OdGeType::lineSeg: {
      const auto& segment = static_cast<const OdGeLineSeg3d&>(curve);
      auto line = std::make_unique<OdDbLine>(segment.startPoint(), segment.endPoint());
      line->setNormal(normal);
      return line;
    }
    case OdGeType::ray: {
      const auto& ray = static_cast<const OdGeRay3d&>(curve);
      return std::make_unique<OdDbRay>(ray.pointOnLine(), ray.direction());
    }
    case OdGeType::line: {
      const auto& line = static_cast<const OdGeLine3d&>(curve);
      return std::make_unique<OdDbXline>(line.pointOnLine(), line.direction());
    }
    case OdGeType::circArc:
      return fromArc(static_cast<const OdGeCircArc3d&>(curve), normal);
    case OdGeType::ellipArc:
      return fromEllipse(static_cast<const OdGeEllipArc3d&>(curve), normal);
    case OdGeType::nurbCurve:
      return std::make_unique<OdDbSpline>(static_cast<const OdGeNurbCurve3d&>(curve));
    // The cast requires that curves of both types are composite curves.
    case OdGeType::polyline:
    case OdGeType::compositeCurve:
      return fromChain(static_cast<const OdGeCompositeCurve3d&>(curve), normal);
    default:
      return nullptr;
  }
}
