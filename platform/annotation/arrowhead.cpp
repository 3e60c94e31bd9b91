#include "annotation/arrowhead.h"

#include "blocks/block_contents.h"
#include "blocks/block_reference.h"
#include "entities/solid.h"

OdDbEntityArray arrowheadParts(const OdGePoint3d& tip, const OdGeVector3d& pointing, const OdGeVector3d& normal,
                               double size, OdDbObjectId block) {
  OdDbEntityArray parts;
  const OdGeVector3d across = normal.crossProduct(pointing) * size;
  if (openToShow(block)) {
    auto arrow = std::make_unique<OdDbBlockReference>(tip, block);
    arrow->setBlockTransform(OdGeMatrix3d::coordSystem(tip, pointing * size, across, normal * size));
    parts.append(std::move(arrow));
    return parts;
  }
  const OdGePoint3d back = tip - pointing * size;
  const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(normal);
  auto arrow = std::make_unique<OdDbSolid>(toPlane * (back + across / 6), toPlane * (back - across / 6), toPlane * tip);
  arrow->setNormal(normal);
  parts.append(std::move(arrow));
  return parts;
}
