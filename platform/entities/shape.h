#pragma once
#include "entities/entity.h"
#include "entities/extruded.h"
#include "geometry/point_in_plane.h"

// A symbol from a shape file (.shx).
class OdDbShape : public Extruded<OdDbEntity> {
  ODRX_CLASS(OdDbShape, OdDbEntity)
 public:
  OdDbShape() = default;

  // Fails unless a loaded shape file defines the name. The entity must already be in a drawing.
  OdResult setName(const OdString& name);
  const OdString& name() const { return name_; }
  int shapeNumber() const;       // within its file; 0 if no file defines the shape
  OdDbObjectId styleId() const;  // of the text style record that loads the shape file
  const OdGePoint3d& position() const { return position_; }
  OdResult setPosition(const OdGePoint3d& position);
  double size() const { return size_; }
  OdResult setSize(double size);
  double rotation() const { return rotation_; }
  OdResult setRotation(double angle);
  double widthFactor() const { return widthFactor_; }
  OdResult setWidthFactor(double factor);
  double oblique() const { return oblique_; }
  OdResult setOblique(double angle);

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
  OdString name_;  // files store only the name; the drawing's shape files define the geometry
  PointInPlane position_;
  double size_ = 1, rotation_ = 0, widthFactor_ = 1, oblique_ = 0;
};
