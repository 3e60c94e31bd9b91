#include "entities/xline.h"

#include "entities/line.h"
#include "entities/ray.h"
#include "geometry/linear3d.h"
#include "graphics/draw.h"

ODRX_DEFINE(OdDbXline, OdDbCurve, L"XLINE")

std::unique_ptr<OdGeCurve3d> OdDbXline::getGeCurve() const { return std::make_unique<OdGeLine3d>(base_, direction_); }

OdDbCurve::Range OdDbXline::range() const { return {-INFINITY, INFINITY}; }

// A ray starts at the cut and leads away from it.
std::unique_ptr<OdDbCurve> OdDbXline::piece(double from, double to) const {
  if (std::isinf(from) && std::isinf(to)) return std::make_unique<OdDbXline>(base_, direction_);
  if (std::isinf(from)) return std::make_unique<OdDbRay>(pointAt(to), -direction_);
  if (std::isinf(to)) return std::make_unique<OdDbRay>(pointAt(from), direction_);
  return std::make_unique<OdDbLine>(pointAt(from), pointAt(to));
}

bool OdDbXline::subWorldDraw(OdGiWorldDraw* draw) const {
  draw->geometry().xline(base_, base_ + direction_);
  return true;
}
