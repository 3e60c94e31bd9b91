/*
 * Draws, transforms and stores a point entity whose symbol lies in the plane given by its normal
 * and rotation. subWorldDraw() draws the symbol when its size is fixed in drawing units; otherwise
 * it returns false and subViewportDraw() computes a size from the view height. Both pass that size
 * to drawMark(). The rotation is relative to an X axis derived from the normal, so the two have to
 * change together.
 */
#include "entities/point.h"

#include "core/variables.h"
#include "database/block_record.h"
#include "database/filer.h"
#include "entities/facts.h"
#include "entities/plane_image.h"
#include "geometry/plane.h"
#include "graphics/draw.h"
#include "graphics/view.h"

ODRX_DEFINE(OdDbPoint, OdDbEntity, L"POINT")

OdResult OdDbPoint::setPosition(const OdGePoint3d& position) { return change(position_, position); }

OdResult OdDbPoint::setEcsRotation(double angle) { return change(rotation_, angle); }

OdResult OdDbPoint::getGeomExtents(OdGeExtents3d& extents) const {
  extents.addPoint(position_);
  // The far end of the extrusion; with thickness 0 it is the same point again.
  extents.addPoint(position_ + normal_ * thickness_);
  return eOk;
}

OdResult OdDbPoint::getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const {
  const OdGeVector3d x = ecsDirection(rotation_, normal_);
  plane = OdGePlane(position_, x, normal_.crossProduct(x));
  planarity = OdDb::kPlanar;
  return eOk;
}

OdResult OdDbPoint::getGripPoints(OdGePoint3dArray& points) const {
  points.append(position_);
  return eOk;
}

OdResult OdDbPoint::getOsnapPoints(OdDb::OsnapMode mode, int, const OdGePoint3d&, const OdGePoint3d&,
                                   const OdGeMatrix3d&, OdGePoint3dArray& points) const {
  if (mode == OdDb::kSnapNode || mode == OdDb::kSnapNearest) points.append(position_);
  return eOk;
}

OdResult OdDbPoint::subTransformBy(const OdGeMatrix3d& matrix) {
  // The symbol's direction must be taken before transformExtrusion() replaces normal_, and is
  // measured again from the new normal below. The position is moved only after that call succeeds,
  // so a failure changes nothing.
  const OdGeVector3d mark = matrix * ecsDirection(rotation_, normal_);
  if (!transformExtrusion(matrix, normal_, thickness_)) return eInvalidInput;
  position_.transformBy(matrix);
  rotation_ = ecsAngle(mark, normal_);
  return eOk;
}

// Some programs store the definition points of a dimension in its block, on layer Defpoints. They are always drawn as
// dots.
bool OdDbPoint::isDefinitionPoint() const {
  // With PDMODE 0 the point is a dot anyway, so the block need not be opened.
  if (!shortVariable(L"PDMODE") || !equalNoCase(layer(), L"Defpoints")) return false;
  const auto block = open<OdDbBlockTableRecord>(blockId());
  // With a prefix in external references, such as "plan|*D1".
  return block && block->getName().upper().find(L"*D") != OdString::npos;
}

// Draws the point symbol in the plane of the point. The low bits of PDMODE select a shape, 32 adds a circle and 64 a
// square. PDSIZE is the size in drawing units; if 0 or negative, it is a percentage of the view height and
// subViewportDraw() draws the symbol.
bool OdDbPoint::subWorldDraw(OdGiWorldDraw* draw) const {
  const int mode = isDefinitionPoint() ? 0 : shortVariable(L"PDMODE");
  const double size = realVariable(L"PDSIZE");
  OdGiGeometry& geometry = draw->geometry();
  // Extents count only the position, not the symbol, whose size may depend on the view. Mode 1
  // draws nothing at all.
  if (mode == 0 || mode == 1 || draw->regenType() == kOdGiForExtents) {
    if (mode != 1) geometry.polyline(std::array{position_}, &normal_);
    return true;
  }
  if (size <= 0) return false;
  drawMark(geometry, mode, size);
  return true;
}

void OdDbPoint::subViewportDraw(OdGiViewportDraw* draw) const {
  const double percent = -realVariable(L"PDSIZE");
  drawMark(draw->geometry(), shortVariable(L"PDMODE"),
           draw->viewport().fieldHeight() * (percent > 0 ? percent : 5) / 100);
}

void OdDbPoint::drawMark(OdGiGeometry& geometry, int mode, double size) const {
  // Both vectors are half the size long. With size 4 the circle has radius 2 and the square has
  // side 4, while the lines of shapes 2 and 3 go twice as far as x and y, beyond the circle.
  const OdGeVector3d x = ecsDirection(rotation_, normal_) * (size / 2), y = normal_.crossProduct(x);
  const auto line = [&](const OdGeVector3d& from, const OdGeVector3d& to) {
    geometry.polyline(std::array{position_ + from, position_ + to}, &normal_);
  };
  // Mode 34 is 32 + 2, a plus sign inside a circle. Shape 1 and unlisted values add no lines.
  switch (mode & 7) {
    case 0:
      geometry.polyline(std::array{position_}, &normal_);
      break;
    case 2:
      line(x * -2, x * 2);
      line(y * -2, y * 2);
      break;
    case 3:
      line((x + y) * -2, (x + y) * 2);
      line((x - y) * 2, (y - x) * 2);
      break;
    case 4:
      line({}, y);
      break;
  }
  if (mode & 32) geometry.circle(position_, size / 2, normal_);
  if (mode & 64) {
    const OdGePoint3d corner = position_ - x - y;
    geometry.polyline(std::array{corner, corner + x * 2, position_ + x + y, corner + y * 2, corner}, &normal_);
  }
}

void OdDbPoint::describe(Facts& facts) const { facts.append({L"at point", pointText(position_)}); }

OdResult OdDbPoint::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbPoint");
  filer.wrPoint3d(10, position_);
  filer.wrDouble(39, thickness_, 0);
  filer.wrVector3d(210, normal_, OdGeVector3d::kZAxis);
  filer.wrAngle(50, rotation_, 0);
  return eOk;
}

OdResult OdDbPoint::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbPoint")) return eBadDxfSequence;
  while (int group = filer.nextItem()) {
    switch (group) {
      case 10:
        position_ = filer.rdPoint3d();
        break;
      case 39:
        thickness_ = filer.rdDouble();
        break;
      case 210:
        // A zero vector leaves the normal as it was, so normal_ keeps unit length.
        unitNormal(filer.rdVector3d(), normal_);
        break;
      case 50:
        rotation_ = filer.rdAngle();
        break;
    }
  }
  return eOk;
}
