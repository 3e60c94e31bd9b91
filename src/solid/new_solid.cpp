#include "solid/new_solid.h"

#include "app/command_services.h"

std::unique_ptr<OdDb3dSolid> solidAt(const BodyShape& body, const OdGePoint3d& center, const OdGeVector3d& x,
                                     const OdGeVector3d& z) {
  auto solid = std::make_unique<OdDb3dSolid>();
  if (!body || solid->setShape(body) != eOk) return nullptr;
  const OdGeVector3d up = z.normal(), ahead = up.crossProduct(x).normal();
  if (solid->transformBy(OdGeMatrix3d::coordSystem(center, ahead.crossProduct(up), ahead, up)) != eOk) return nullptr;
  return solid;
}

HostStatus addSolid(std::unique_ptr<OdDb3dSolid> solid, bool recordsHistory) {
  if (!solid) return RTERROR;
  solid->setRecordHistory(recordsHistory);
  return appendEntityToCurrentSpace(std::move(solid)).isNull() ? RTERROR : RTNORM;
}
