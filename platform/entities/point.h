/*
 * Declares the point entity, which adds a position and a symbol rotation to the inherited normal
 * and thickness.
 */
#pragma once
#include "entities/entity.h"
#include "entities/extruded.h"

class OdGiGeometry;

// A point entity, drawn as the symbol selected by PDMODE and PDSIZE.
class OdDbPoint : public Extruded<OdDbEntity> {
  ODRX_CLASS(OdDbPoint, OdDbEntity)
 public:
  OdDbPoint() = default;
  explicit OdDbPoint(const OdGePoint3d& position) : position_(position) {}

  const OdGePoint3d& position() const { return position_; }
  OdResult setPosition(const OdGePoint3d& position);
  double ecsRotation() const { return rotation_; }  // rotation of the symbol
  // The angle is in radians, from the X axis that ecsDirection() derives from the normal.
  OdResult setEcsRotation(double angle);

  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint, const OdGePoint3d& lastPoint,
                          const OdGeMatrix3d& worldToEye, OdGePoint3dArray& points) const override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void subViewportDraw(OdGiViewportDraw* draw) const override;
  void describe(Facts& facts) const override;

 private:
  // Such points are drawn as dots whatever PDMODE says.
  bool isDefinitionPoint() const;
  // `size` is the full width of the circle or square in drawing units and must already be
  // positive: subWorldDraw() passes PDSIZE, and subViewportDraw() a share of the view height.
  void drawMark(OdGiGeometry& geometry, int mode, double size) const;

  OdGePoint3d position_;
  // Has a meaning only together with the normal, so subTransformBy() recomputes it.
  double rotation_ = 0;
};
