// Geometric tolerances (feature control frames): rows of boxes with the symbol, the tolerance values and the datums.
#pragma once
#include "annotation/dimension_overrides.h"

class OdDbFcf : public DimensionStyled<OdDbEntity> {
  ODRX_CLASS(OdDbFcf, OdDbEntity)
 public:
  // Up to four lines. "%%v" separates the boxes of a row; a line without it is plain text below. Symbols are characters
  // of the font "gdt": {\Fgdt;j}.
  const OdString& text() const { return text_; }
  OdResult setText(const OdString& text) { return change(text_, text); }
  const OdGePoint3d& location() const { return location_; }  // middle of the left edge of the first row
  OdResult setLocation(const OdGePoint3d& location) { return change(location_, location); }
  double width() const;
  OdGeVector3d normal() const override { return normal_; }
  const OdGeVector3d& direction() const { return direction_; }
  OdResult setOrientation(const OdGeVector3d& normal, const OdGeVector3d& direction);

  OdResult subExplode(OdDbEntityArray& pieces) const override;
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
  void describe(Facts& facts) const override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  template <class T>
  OdResult change(T& field, std::type_identity_t<T> value) {
    assertWriteEnabled();
    field = std::move(value);
    return eOk;
  }
  OdDbEntityArray parts(double* width = nullptr) const;

  OdString text_;
  OdGePoint3d location_;
  OdGeVector3d normal_{0, 0, 1}, direction_{1, 0, 0};
};
