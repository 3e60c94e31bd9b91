#include "drag/common_jig.h"

static constexpr double sameValue = 1e-10;

void CKvCommonJig::setBasePointMode(bool on) {
  if (on == useBasePoint_) return;
  useBasePoint_ = on;
  setSpecialCursorType(on ? kDefaultCursor : kNoBaseCursor);
}

int CKvCommonJig::sampler() {
  switch (mode_) {
    case kPoint:
      return acquirePointInput();
    case kDistance:
      return acquireDistInput();
    case kAngle:
      return acquireAngleInput();
    case kString:
      return acquireStringInput();
  }
  return kNormal;
}

int CKvCommonJig::acquirePointInput() {
  OdGePoint3d point;
  if (int status = useBasePoint_ ? acquirePoint(point, basePoint_) : acquirePoint(point)) return status;
  if (point.distanceTo(currentPoint_) < sameValue) return kNoChange;
  currentPoint_ = point;
  return kNormal;
}

int CKvCommonJig::acquireDistInput() {
  double distance = 0;
  if (int status = useBasePoint_ ? acquireDist(distance, basePoint_) : acquireDist(distance)) return status;
  if (std::abs(distance - currentDistance_) <= sameValue) return kNoChange;
  currentDistance_ = distance;
  return kNormal;
}

int CKvCommonJig::acquireAngleInput() {
  double angle = 0;
  if (int status = useBasePoint_ ? acquireAngle(angle, basePoint_) : acquireAngle(angle)) return status;
  if (std::abs(angle - currentAngle_) <= sameValue) return kNoChange;
  currentAngle_ = angle;
  return kNormal;
}

int CKvCommonJig::acquireStringInput() {
  OdString text;
  if (int status = acquireString(text)) return status;
  if (equalNoCase(text, currentString_)) return kNoChange;
  currentString_ = text;
  return kNormal;
}
