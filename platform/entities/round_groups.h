// The stored values that circles and arcs begin with.
#pragma once
#include "database/filer.h"
#include "entities/plane_image.h"

inline void writeRound(OdDbDxfFiler& filer, const OdGePoint3d& center, double radius, double thickness,
                       const OdGeVector3d& normal) {
  filer.wrSubclassMarker(L"AcDbCircle");
  filer.wrDouble(39, thickness, 0);
  filer.wrPoint3d(10, OdGeMatrix3d::worldToPlane(normal) * center);
  filer.wrDouble(40, radius);
  filer.wrVector3d(210, normal, OdGeVector3d::kZAxis);
}

inline bool readRound(OdDbDxfFiler& filer, OdGePoint3d& center, double& radius, double& thickness,
                      OdGeVector3d& normal) {
  if (!filer.atSubclassData(L"AcDbCircle")) return false;
  OdGePoint3d inPlane;
  while (int group = filer.nextItem()) {
    switch (group) {
      case 10:
        inPlane = filer.rdPoint3d();
        break;
      case 40:
        radius = std::abs(filer.rdDouble());
        break;
      case 39:
        thickness = filer.rdDouble();
        break;
      case 210:
        unitNormal(filer.rdVector3d(), normal);
        break;
    }
  }
  center = OdGeMatrix3d::planeToWorld(normal) * inPlane;
  return true;
}
