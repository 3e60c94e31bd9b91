#include "array/classic_builder.h"

#include "array/classic_base_point.h"
#include "core/variables.h"
#include "database/database.h"
#include "editor/coordinates.h"
#include "editor/document.h"
#include "editor/input.h"
#include "editor/selection.h"
#include "entities/entity.h"

namespace {

constexpr double degree = OdaPI / 180;

HostStatus copyTo(const RxSelectSet& objects, const OdGeMatrix3d& place) {
  if (kvedUsrBrk()) return RTCAN;
  OdDbObjectIdArray copies;
  if (objects.deepClone(curDatabase()->currentSpaceId(), copies, place) != eOk) return RTERROR;
  return copies.isEmpty() ? RTNONE : RTNORM;
}

OdGePoint3d turningPoint(const RxSelectSet& objects, const PolarArray& array) {
  if (!array.basePointFromObjects) return array.basePoint;
  OdGePoint3d point = array.center;
  if (auto last = open<OdDbEntity>(objects.objectIdAt(objects.length() - 1))) getBasePoint(*last, point);
  return point;
}

}  // namespace

HostStatus buildArray(const RxSelectSet& objects, const RectangularArray& array) {
  double turn = realVariable(L"SNAPANG");
  if (array.angleGiven) turn = array.angle * (shortVariable(L"ANGDIR") == 1 ? -1 : 1);
  for (int row = 0; row < array.rows; ++row) {
    for (int column = row == 0 ? 1 : 0; column < array.columns; ++column) {
      OdGeVector3d offset(column * array.columnSpacing, row * array.rowSpacing, 0);
      offset.rotateBy(turn, OdGeVector3d::kZAxis);
      const HostStatus status = copyTo(objects, OdGeMatrix3d::translation(kvdbUcs2Wcs(offset)));
      if (status != RTNORM) return status;
    }
  }
  return RTNORM;
}

HostStatus buildArray(const RxSelectSet& objects, const PolarArray& array) {
  if (objects.isEmpty()) return RTNONE;
  const OdGePoint3d base = array.rotateItems ? array.center : turningPoint(objects, array);
  for (int item = 1; item < array.itemCount; ++item) {
    const double angle = item * array.itemAngle * degree;
    OdGeMatrix3d place = OdGeMatrix3d::rotation(angle, ucsNormalVector(), kvdbUcs2Wcs(array.center));
    if (!array.rotateItems) {
      const OdGePoint3d there = OdGePoint3d(base).rotateBy(angle, OdGeVector3d::kZAxis, array.center);
      place = OdGeMatrix3d::translation(kvdbUcs2Wcs(there - base));
    }
    const HostStatus status = copyTo(objects, place);
    if (status != RTNORM) return status;
  }
  return RTNORM;
}
