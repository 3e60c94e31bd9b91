#pragma once
#include "entities/unbounded_line.h"

// A construction line: unbounded in both directions. The base point is any point on it.
class OdDbXline : public UnboundedLine {
  ODRX_CLASS(OdDbXline, OdDbCurve)
 public:
  OdDbXline() = default;
  OdDbXline(const OdGePoint3d& basePoint, const OdGeVector3d& direction) : UnboundedLine(basePoint, direction) {}
  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;

 protected:
  const wchar_t* subclassMarker() const override { return L"AcDbXline"; }
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  Range range() const override;
  std::unique_ptr<OdDbCurve> piece(double from, double to) const override;
};
