// DXF groups that circles and arcs have in common.
#pragma once
#include "database/stored_values.h"
#include "entities/plane_image.h"
#include "geometry/point_in_plane.h"

// Names the groups once for both directions: writeRound() passes a WriteRow and constant values,
// readRound() a ReadRow and the variables to fill. `size` takes the absolute value of a radius, so
// -2.5 becomes 2.5.
template <class Point, class Number, class Vector, class Row>
void storedRound(Point& center, Number& radius, Number& thickness, Vector& normal, const Row& row) {
  const auto size = readBy([](double stored, double& value) { value = std::abs(stored); });
  row(39, thickness, unless(0.0));
  row(10, center);
  row(40, radius, size);
  row(210, normal, unless(OdGeVector3d::kZAxis, readBy(unitNormal)));
}

inline void writeRound(OdDbDxfFiler& filer, const PointInPlane& center, double radius, double thickness,
                       const OdGeVector3d& normal) {
  filer.wrSubclassMarker(L"AcDbCircle");
  const OdGePoint3d inPlane = center.stored(normal);
  storedRound(inPlane, radius, thickness, normal, WriteRow{filer});
}

inline bool readRound(OdDbDxfFiler& filer, PointInPlane& center, double& radius, double& thickness,
                      OdGeVector3d& normal) {
  if (!filer.atSubclassData(L"AcDbCircle")) return false;
  OdGePoint3d inPlane;
  while (int group = filer.nextItem()) storedRound(inPlane, radius, thickness, normal, ReadRow{filer, group});
  // The conversion needs the normal (group 210), which can follow the centre (group 10), so it has
  // to wait until all groups are read.
  center = {inPlane, normal};
  return true;
}
