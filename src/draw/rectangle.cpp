#include "draw/rectangle.h"

#include "editor/coordinates.h"
#include "editor/new_entity.h"
#include "entities/polyline.h"
#include "geometry/tolerances.h"

Rectangle::Rectangle(const OdGePoint3d& first, double angle)
    : first(first), x(ucsXDir().rotateBy(angle, ucsNormalVector())), y(ucsNormalVector().crossProduct(x)) {}

double Rectangle::sideForArea(double area, double side, const RectangleModes& modes) {
  const double a = modes.chamferA, b = modes.chamferB, r = modes.fillet;
  if (modes.corners == RectangleCorners::kChamfered && side >= a + b && area >= 2 * a * b) area += 2 * a * b;
  if (modes.corners == RectangleCorners::kFilleted && side >= 2 * r && area >= OdaPI * r * r)
    area += (4 - OdaPI) * r * r;
  return area / side;
}

std::unique_ptr<OdDbPolyline> Rectangle::polyline(const RectangleModes& modes) const {
  const OdGeVector3d normal = ucsNormalVector();
  const OdGePoint3d corners[4] = {first, first + x * a, first + x * a + y * b, first + y * b};
  auto rectangle = newEntity<OdDbPolyline>(8);
  rectangle->setElevation(elevation);
  rectangle->setThickness(modes.thickness);
  if (modes.corners == RectangleCorners::kPlain) {
    for (int i = 0; i < 4; ++i) rectangle->addVertexAt(i, kvdbWcs2Ecs(corners[i], normal).convert2d());
  } else {
    const bool round = modes.corners == RectangleCorners::kFilleted;
    const double before = round ? modes.fillet : modes.chamferA, after = round ? modes.fillet : modes.chamferB;
    const bool fits = before + after <= std::min(std::abs(a), std::abs(b)) + pointToleranceAt(first);
    const double bulge = round ? (a * b >= 0 ? 1 : -1) * (std::sqrt(2) - 1) : 0;
    for (int i = 0; i < 4; ++i) {
      const OdGePoint3d& corner = corners[i];
      auto toward = [&](int next, double distance) {
        const OdGePoint3d p = fits ? corner + (corners[next & 3] - corner).normal() * distance : corner;
        return kvdbWcs2Ecs(p, normal).convert2d();
      };
      rectangle->addVertexAt(2 * i, toward(i + 3, before), bulge);
      rectangle->addVertexAt(2 * i + 1, toward(i + 1, after));
    }
  }
  rectangle->setConstantWidth(std::max(modes.width, 0.0));
  rectangle->setClosed(true);
  return rectangle;
}
