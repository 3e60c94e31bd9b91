#pragma once
#include "entities/unbounded_line.h"

// A line that starts at its base point and is unbounded in one direction.
class OdDbRay : public UnboundedLine {
  ODRX_CLASS(OdDbRay, OdDbCurve)
 public:
  OdDbRay() = default;
  OdDbRay(const OdGePoint3d& basePoint, const OdGeVector3d& direction) : UnboundedLine(basePoint, direction) {}
  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;

 protected:
  const wchar_t* subclassMarker() const override { return L"AcDbRay"; }
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  Range range() const override;
  std::unique_ptr<OdDbCurve> piece(double from, double to) const override;
  OdResult setRange(double start, double end) override;  // can only move the base point
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;
};
