// Ordinate dimensions: the distance of a point from an origin along the X or Y axis.
#pragma once
#include "annotation/dimension.h"

class OdDbOrdinateDimension : public OdDbDimension {
  ODRX_CLASS(OdDbOrdinateDimension, OdDbDimension)
 public:
  const OdGePoint3d& origin() const { return origin_; }
  OdResult setOrigin(const OdGePoint3d& point) { return change(origin_, point); }
  const OdGePoint3d& definingPoint() const { return defining_; }
  OdResult setDefiningPoint(const OdGePoint3d& point) { return change(defining_, point); }
  const OdGePoint3d& leaderEndPoint() const { return leaderEnd_; }
  OdResult setLeaderEndPoint(const OdGePoint3d& point) { return change(leaderEnd_, point); }
  bool isUsingXAxis() const { return usesX_; }  // measures the X coordinate; the leader runs along Y
  OdResult useXAxis() { return change(usesX_, true); }
  OdResult useYAxis() { return change(usesX_, false); }

  double measurement() const override;
  const OdGePoint3d* associationPoint(int index) const override;
  OdResult setAssociationPoint(int index, const OdGePoint3d& point) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  Kind kind() const override { return kOrdinate; }
  std::vector<OdGePoint3d*> points() override { return {&origin_, &defining_, &leaderEnd_}; }
  OdGePoint3d* pointOfLine() override { return &leaderEnd_; }
  bool hasAxes() const override { return true; }
  int typeFlags() const override { return usesX_ ? 64 : 0; }
  void readTypeFlags(int flags) override { usesX_ = flags & 64; }
  void drawParts(DimensionDrawing& drawing) const override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  struct TextPlacement {
    double angle;
    bool isUnderlined;        // the leader continues below the text
    OdGeVector2d fromLeader;  // from the end of the leader to the centre of the text
  };
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  TextPlacement textPlacement(const DimensionDrawing& drawing, OdGeVector2d direction) const;
  OdGeVector2d axis(bool x) const;
  void updateDerivedPoints() override;

  OdGePoint3d origin_, defining_, leaderEnd_;
  bool usesX_ = true;
};
