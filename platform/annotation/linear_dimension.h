// Linear dimensions: distances between two points, in a given direction or aligned with the points.
#pragma once
#include "annotation/dimension.h"

class DimensionPath;

class LinearDimension : public OdDbDimension {
 public:
  const OdGePoint3d& xLine1Point() const { return xLine1_; }
  OdResult setXLine1Point(const OdGePoint3d& point) { return change(xLine1_, point); }
  const OdGePoint3d& xLine2Point() const { return xLine2_; }
  OdResult setXLine2Point(const OdGePoint3d& point) { return change(xLine2_, point); }
  // Any point on the dimension line. After an update it is the intersection with the second extension line.
  const OdGePoint3d& dimLinePoint() const { return dimLine_; }
  OdResult setDimLinePoint(const OdGePoint3d& point) { return change(dimLine_, point); }
  OdGeVector3d alongLine() const;  // unit vector in world coordinates
  // Angle between dimension line and extension lines; 0 means perpendicular.
  double oblique() const { return oblique_; }
  OdResult setOblique(double angle) { return change(oblique_, angle); }
  bool jogSymbolOn() const { return hasJog_; }
  OdResult setJogSymbolOn(bool on) { return change(hasJog_, on); }
  OdResult setJogSymbolPosition(const OdGePoint3d& point) { return change(jog_, point); }

  double measurement() const override;
  const OdGePoint3d* associationPoint(int index) const override;
  OdResult setAssociationPoint(int index, const OdGePoint3d& point) override;

 protected:
  virtual OdGeVector2d direction() const = 0;  // of the dimension line, in plane coordinates
  std::vector<OdGePoint3d*> points() override { return {&dimLine_, &xLine1_, &xLine2_}; }
  OdGePoint3d* pointOfLine() override { return &dimLine_; }
  void drawParts(DimensionDrawing& drawing) const override;
  void updateDerivedPoints() override;
  RelativePlacement relativePlacement() const override;
  void restorePlacement(const RelativePlacement& before) override;
  void turn(const OdGeMatrix3d& matrix, const PlaneImage& image, const OdGeVector3d& oldNormal) override;
  void addRest(OdResBufList& items) const override;
  void readRest(const OdString& name, const OdResBuf& value) override;
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);

  OdGePoint3d dimLine_, xLine1_, xLine2_, jog_;
  double oblique_ = 0;
  bool hasJog_ = false;

 private:
  struct Feet {
    OdGeVector2d along, extension;
    OdGePoint2d from[2], at[2];  // start points of the extension lines, and their intersections with the dimension line
  };
  Feet feet() const;
  DimensionPath path(const Feet& feet) const;
  static int outside(const Feet& feet, const DimensionPath& path);
};

class OdDbRotatedDimension : public LinearDimension {
  ODRX_CLASS(OdDbRotatedDimension, OdDbDimension)
 public:
  double rotation() const { return rotation_; }  // of the dimension line, from the ECS X axis
  OdResult setRotation(double angle) { return change(rotation_, angle); }
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  Kind kind() const override { return kRotated; }
  OdGeVector2d direction() const override { return {std::cos(rotation_), std::sin(rotation_)}; }
  void turn(const OdGeMatrix3d& matrix, const PlaneImage& image, const OdGeVector3d& oldNormal) override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  double rotation_ = 0;
};

class OdDbAlignedDimension : public LinearDimension {
  ODRX_CLASS(OdDbAlignedDimension, OdDbDimension)
 public:
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  Kind kind() const override { return kAligned; }
  OdGeVector2d direction() const override;
  RelativePlacement relativePlacement() const override;
  void restorePlacement(const RelativePlacement& before) override;
};
