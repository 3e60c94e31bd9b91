// Points and angles that stay valid across several prompts: the user may click into a viewport with another UCS
// meanwhile.
#pragma once
#include "editor/coordinates.h"
#include "editor/input.h"
#include "editor/session.h"

inline HostStatus kvedGetPoint(const UcsPoint* base, const OdString& prompt, UcsPoint& point) {
  const OdGePoint3d from = base ? *base : OdGePoint3d();
  OdGePoint3d answer;
  const HostStatus status = kvedGetPoint(base ? &from : nullptr, prompt, answer);
  if (status == RTNORM) point = answer;
  return status;
}

inline OdGePoint3d operator+(const UcsPoint& point, const OdGeVector3d& offset) { return OdGePoint3d(point) + offset; }
inline OdGeVector3d operator-(const UcsPoint& point, const OdGePoint3d& from) { return OdGePoint3d(point) - from; }

// An angle from the UCS X axis, stored as a WCS direction.
class UcsAngle {
 public:
  UcsAngle(double angle = 0) : direction_(kvdbUcs2Wcs(OdGeVector3d(std::cos(angle), std::sin(angle), 0))) {}
  operator double() const { return kvdbWcs2Ucs(direction_).convert2d().angle(); }
  const OdGeVector3d& direction() const { return direction_; }  // WCS

 private:
  OdGeVector3d direction_;
};
