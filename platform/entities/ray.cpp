/*
 * Evaluates and cuts a half-line whose parameter runs from 0 at the base point to infinity; a
 * piece with a finite end becomes a line, one with an infinite end another ray.
 */
#include "entities/ray.h"

#include "entities/line.h"
#include "geometry/linear3d.h"
#include "graphics/draw.h"

ODRX_DEFINE(OdDbRay, OdDbCurve, L"RAY")

std::unique_ptr<OdGeCurve3d> OdDbRay::getGeCurve() const { return std::make_unique<OdGeRay3d>(base_, direction_); }

OdDbCurve::Range OdDbRay::range() const { return {0, INFINITY}; }

std::unique_ptr<OdDbCurve> OdDbRay::piece(double from, double to) const {
  if (std::isinf(to)) return std::make_unique<OdDbRay>(pointAt(from), direction_);
  return std::make_unique<OdDbLine>(pointAt(from), pointAt(to));
}

// Ignores the new end, because a ray has none. The point that had parameter `start` has parameter
// 0 afterwards.
OdResult OdDbRay::setRange(double start, double) {
  base_ = pointAt(start);
  return eOk;
}

void OdDbRay::addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const {
  if (extended) {
    curves.append(std::make_unique<OdGeLine3d>(base_, direction_));
  } else {
    curves.append(getGeCurve());
  }
}

bool OdDbRay::subWorldDraw(OdGiWorldDraw* draw) const {
  draw->geometry().ray(base_, base_ + direction_);
  return true;
}
