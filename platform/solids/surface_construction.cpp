/*
 * Remembers how an extruded or revolved surface was made, so that it can be made again with
 * another angle. The parameters are stored in the surface's extended data together with the square
 * root of its area, and constructionOf() returns them only while that size still matches. Surfaces
 * without such data can get them from the fields that another program left.
 * changeConstructionAngle() finds the profile among the surface's edges, builds and sets a new
 * shape, and only then stores the parameters again.
 */
#include "solids/surface_construction.h"

#include "database/symbol_names.h"
#include "solids/surface.h"

static constexpr wchar_t application[] = L"SURFACE_MAKING";

// Stored with the parameters: if the size differs, the surface was changed in another way.
static double sizeOf(const OdDbBody& surface) { return std::sqrt(modeller().measure(surface.shape()).area); }

// read() takes these items by position, so their order and number must agree in both functions.
// `along` and `start` are vectors stored as points.
static OdResBufList dataOf(const SurfaceConstruction& making, double size) {
  return {{1001, application},
          {1070, int(making.kind)},
          {1010, making.base},
          {1010, making.along.asPoint()},
          {1010, making.start.asPoint()},
          {1040, making.angle},
          {1040, size}};
}

// Sample points on all edges.
static std::vector<OdGePoint3d> pointsOn(const BodyShape& shape) {
  std::vector<OdGePoint3d> points;
  for (const BodyParts::Edge& edge : modeller().parts(shape).edges) {
    const OdGeInterval range = edge.curve->getInterval();
    for (int i = 0; i <= 4; ++i) points.push_back(edge.curve->evalPoint(range.lowerBound() + range.length() * i / 4));
  }
  return points;
}

// Parameters from the data of other programs. These have no point on the profile, so it is searched for on the surface.
static std::optional<SurfaceConstruction> madeElsewhere(const OdDbSurface& surface) {
  const OdString& kind = surface.proxyContent().dxfName;
  const bool isRevolved = kind == L"REVOLVEDSURFACE";
  if (!isRevolved && kind != L"EXTRUDEDSURFACE") return std::nullopt;
  const OdResBufList& groups = surface.proxyContent().groups;
  const auto value = [&](int group) {
    const auto at = std::ranges::find(groups, group, &OdResBuf::type);
    return at == groups.end() ? OdResBuf() : *at;
  };
  const std::vector<OdGePoint3d> points = pointsOn(surface.shape());
  SurfaceConstruction making;
  making.kind = isRevolved ? SurfaceConstruction::kRevolved : SurfaceConstruction::kExtruded;
  making.along = value(isRevolved ? 11 : 10).point().asVector();
  making.angle = value(isRevolved ? 40 : 42).real();
  if (making.along.isZeroLength() || points.empty()) return std::nullopt;
  const OdGeVector3d axis = making.along.normal();
  if (!isRevolved) {  // the lowest point is on the profile
    // For an extrusion `start` is the normal of the profile's plane, here taken as the direction
    // itself.
    making.start = axis;
    making.base =
        *std::ranges::min_element(points, {}, [&](const OdGePoint3d& p) { return p.asVector().dotProduct(axis); });
    return making;
  }
  making.base = value(10).point();
  // The profile is where all other points are ahead, by no more than the angle.
  double least = INFINITY;
  for (const OdGePoint3d& point : points) {
    const auto across = [&](const OdGePoint3d& p) {
      return (p - making.base) - axis * (p - making.base).dotProduct(axis);
    };
    const OdGeVector3d start = across(point);
    // Points on the axis have no direction and can't tell where the profile is.
    if (start.length() < 1e-9) continue;
    double farthest = 0;
    for (const OdGePoint3d& other : points) {
      const OdGeVector3d there = across(other);
      if (there.length() < 1e-9) continue;
      // Angles run in the direction of the revolution, hence the reversed axis for a negative one.
      // With points at 0, 45 and 90 degrees, the farthest is 90 ahead of the first but 315 ahead
      // of the others, so the first is on the profile. Rounding can turn the same direction into
      // nearly a full turn, which counts as 0.
      const double turn = start.angleTo(there, making.angle < 0 ? -axis : axis);
      farthest = std::max(farthest, turn > Oda2PI - 1e-6 ? 0 : turn);
    }
    if (farthest < least - 1e-6) {
      least = farthest;
      making.start = start;
    }
  }
  return making.start.isZeroLength() ? std::nullopt : std::optional(making);
}

static std::optional<SurfaceConstruction> read(const OdDbBody& surface, double& size) {
  const OdResBufList data = surface.xData(application);
  const auto* foreign = castTo<OdDbSurface>(&surface);
  // Own data come first. Without them the present size is returned, so constructionOf() compares
  // the surface with itself.
  if (data.empty() && foreign && surface.shape()) {
    size = sizeOf(surface);
    return madeElsewhere(*foreign);
  }
  if (data.size() != 7 || !surface.shape()) return std::nullopt;
  size = data[6].real();
  return SurfaceConstruction{data[1].integer() ? SurfaceConstruction::kRevolved : SurfaceConstruction::kExtruded,
                             data[2].point(), data[3].point().asVector(), data[4].point().asVector(), data[5].real()};
}

void storeConstruction(OdDbBody& surface, const SurfaceConstruction& making) {
  // Directions of zero length are refused because profileOf() normalizes them. The shape must be
  // set before, as its size is recorded here.
  if (!surface.shape() || making.start.isZeroLength() || making.along.isZeroLength()) return;
  kvdbRegApp(application);
  surface.setXData(dataOf(making, sizeOf(surface)));
}

std::optional<SurfaceConstruction> constructionOf(const OdDbBody& surface) {
  double size = 0;
  const auto making = read(surface, size);
  // The tolerance is relative: a size of 10 may differ by 0.00001.
  return making && std::abs(sizeOf(surface) - size) <= 1e-6 * size ? making : std::nullopt;
}

void transformConstruction(OdDbBody& surface, const OdGeMatrix3d& matrix) {
  double size = 0;
  auto making = read(surface, size);
  if (!making) return;
  making->base.transformBy(matrix);
  const bool isMirrored = matrix.det() < 0;
  making->along.transformBy(matrix);
  making->start.transformBy(matrix);
  // Mirroring reverses the sense of a rotation. Turning the axis round makes up for it, so the
  // angle keeps its sign.
  if (isMirrored && making->kind == SurfaceConstruction::kRevolved) making->along = -making->along;
  kvdbRegApp(application);
  // The size is a length, so doubling everything, with determinant 8, doubles it. Stored sizes are
  // scaled and not measured again, which keeps outdated parameters from becoming valid.
  surface.setXData(dataOf(*making, size * std::cbrt(std::abs(matrix.det()))));
}

// The edges at the position of the profile.
static std::vector<BodyCurve> profileOf(const OdDbBody& surface, const SurfaceConstruction& making) {
  const double tolerance = 1e-6 * std::max(sizeOf(surface), 1.0);
  const bool isRevolved = making.kind == SurfaceConstruction::kRevolved;
  // Normal of the plane that holds the profile. For a revolution this plane contains the axis, and
  // isThere() accepts only the half on the side of `start`: after 180 degrees the end lies in the
  // same plane, but on the other side.
  const OdGeVector3d across = (isRevolved ? making.along.crossProduct(making.start) : making.start).normal();
  const auto isThere = [&](const OdGePoint3d& point) {
    const OdGeVector3d from = point - making.base;
    return std::abs(from.dotProduct(across)) < tolerance &&
           (!isRevolved || from.dotProduct(making.start.normal()) > -tolerance);
  };
  const auto take = [&](const BodyShape& shape) {
    std::vector<BodyCurve> found;
    for (const BodyParts::Edge& edge : modeller().parts(shape).edges) {
      const OdGeInterval range = edge.curve->getInterval();
      bool lies = true;
      for (int i = 0; i <= 4 && lies; ++i)
        lies = isThere(edge.curve->evalPoint(range.lowerBound() + range.length() * i / 4));
      if (lies) found.push_back(edge.curve);
    }
    return found;
  };
  // If the plane has to cut the surface, the section can lie on both sides of the axis; take()
  // keeps the profile's side.
  std::vector<BodyCurve> curves = take(surface.shape());
  // A full revolution has no edge there, so cut the surface.
  if (curves.empty() && isRevolved)
    if (const BodyShape cut = modeller().section(surface.shape(), OdGePlane(making.base, across))) curves = take(cut);
  return curves;
}

bool changeConstructionAngle(OdDbBody& surface, double angle) {
  auto making = constructionOf(surface);
  const std::vector<BodyCurve> curves = making ? profileOf(surface, *making) : std::vector<BodyCurve>();
  const BodyShape profile = curves.empty() ? nullptr : modeller().wire(curves);
  if (!profile) return false;
  const BodyShape made = making->kind == SurfaceConstruction::kRevolved
                             ? modeller().revolve(profile, making->base, making->along, 0, angle)
                             : modeller().extrude(profile, making->along, angle);
  if (!made || surface.setShape(made) != eOk) return false;
  // The new shape is set by now, so its size is stored with the new angle.
  making->angle = angle;
  storeConstruction(surface, *making);
  return true;
}
