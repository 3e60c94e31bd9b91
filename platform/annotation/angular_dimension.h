// Angular dimensions, between two lines or at a vertex, and arc length dimensions.
#pragma once
#include "annotation/dimension.h"

class DimensionPath;

class AngularDimension : public OdDbDimension {
 public:
  const OdGePoint3d& arcPoint() const { return arc_; }  // a point on the dimension line
  OdResult setArcPoint(const OdGePoint3d& point) { return change(arc_, point); }
  OdResult setExtArcOn(bool on) { return change(extArcOn_, on); }

  double measurement() const override;

 protected:
  // The sector that contains the arc point. The dimension measures its angle.
  struct Sector {
    OdGePoint2d center;
    double radius = 0, start = 0, sweep = 0;  // sweep: counter-clockwise
    bool isReversed = false;                  // starts at the second extension line
    int side = 0;                             // index of the sector among those that the points define
    OdGePoint2d from[2];                      // start points of the extension lines
    bool hasExtension[2] = {true, true};
  };
  virtual Sector sector() const = 0;
  virtual Sector sectorOn(int side) const = 0;  // the radius isn't set
  // Radius of the measured arc, from which the dimension line keeps its distance.
  virtual double measuredRadius() const { return 0; }
  RelativePlacement relativePlacement() const override;
  void restorePlacement(const RelativePlacement& before) override;
  void restoreSide(const RelativePlacement& before) override;
  virtual bool linesAreExchanged() const { return false; }  // for numbering breaks
  OdGePoint3d* pointOfLine() override { return &arc_; }
  bool measuresAngle() const override { return true; }
  void drawParts(DimensionDrawing& drawing) const override;
  void updateDerivedPoints() override;
  void addRest(OdResBufList& items) const override;
  void readRest(const OdString& name, const OdResBuf& value) override;
  static DimensionPath path(const Sector& sector);
  void moveArcInto(const Sector& sector);  // moves the arc point into the sector, keeping its distance from the centre

  PointInPlane arc_;
  bool extArcOn_ = false;
};

class OdDb2LineAngularDimension : public AngularDimension {
  ODRX_CLASS(OdDb2LineAngularDimension, OdDbDimension)
 public:
  const OdGePoint3d& xLine1Start() const { return ends_[0]; }
  const OdGePoint3d& xLine1End() const { return ends_[1]; }
  const OdGePoint3d& xLine2Start() const { return ends_[2]; }
  const OdGePoint3d& xLine2End() const { return ends_[3]; }
  OdResult setXLine1Start(const OdGePoint3d& point) { return change(ends_[0], point); }
  OdResult setXLine1End(const OdGePoint3d& point) { return change(ends_[1], point); }
  OdResult setXLine2Start(const OdGePoint3d& point) { return change(ends_[2], point); }
  OdResult setXLine2End(const OdGePoint3d& point) { return change(ends_[3], point); }

  const OdGePoint3d* associationPoint(int index) const override {
    return index >= 0 && index < 4 ? &ends_[index] : nullptr;
  }
  OdResult setAssociationPoint(int index, const OdGePoint3d& point) override {
    return index >= 0 && index < 4 ? change(ends_[index], point) : eInvalidIndex;
  }
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  Kind kind() const override { return k2LineAngular; }
  std::vector<OdGePoint3d*> points() override { return {&ends_[3], &ends_[0], &ends_[1], &ends_[2], &arc_}; }
  Sector sector() const override;
  Sector sectorOn(int side) const override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  OdGePoint3d ends_[4];  // start and end of the first line, then of the second
};

// A dimension defined by a vertex and two points.
class ThreePointDimension : public AngularDimension {
 public:
  const OdGePoint3d& centerPoint() const { return center_; }
  OdResult setCenterPoint(const OdGePoint3d& point) { return change(center_, point); }
  const OdGePoint3d& xLine1Point() const { return xLine1_; }
  OdResult setXLine1Point(const OdGePoint3d& point) { return change(xLine1_, point); }
  const OdGePoint3d& xLine2Point() const { return xLine2_; }
  OdResult setXLine2Point(const OdGePoint3d& point) { return change(xLine2_, point); }

  const OdGePoint3d* associationPoint(int index) const override;
  OdResult setAssociationPoint(int index, const OdGePoint3d& point) override;

 protected:
  std::vector<OdGePoint3d*> points() override { return {&arc_, &center_, &xLine1_, &xLine2_}; }
  Sector sector() const override;
  Sector sectorOn(int side) const override;
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);

  OdGePoint3d center_, xLine1_, xLine2_;
};

class OdDb3PointAngularDimension : public ThreePointDimension {
  ODRX_CLASS(OdDb3PointAngularDimension, OdDbDimension)
 public:
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  Kind kind() const override { return k3PointAngular; }
  bool linesAreExchanged() const override { return true; }
};

class OdDbArcDimension : public ThreePointDimension {
  ODRX_CLASS(OdDbArcDimension, OdDbDimension)
 public:
  bool hasLeader() const { return hasLeader_; }  // from the dimension line to the measured arc
  OdResult setHasLeader(bool on) { return change(hasLeader_, on); }
  OdResult setIsPartial(bool partial) { return change(isPartial_, partial); }
  // Which of the two arcs between the points is measured, as seen against the normal. Independent of the
  // position of the dimension line.
  OdResult setRunsClockwise(bool clockwise) { return change(runsClockwise_, clockwise); }

  double measurement() const override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  Sector sector() const override;
  void restorePlacement(const RelativePlacement& before) override;
  void restoreSide(const RelativePlacement& before) override;
  void updateDerivedPoints() override;
  void turn(const OdGeMatrix3d& matrix, const PlaneImage& image, const OdGeVector3d& oldNormal) override;
  double measuredRadius() const override { return xLine1_.distanceTo(center_); }
  Kind kind() const override { return kArcLength; }
  // Arc length dimensions only got a type number of their own in newer versions.
  Kind kindIn(int fileVersion) const override;
  bool measuresAngle() const override { return false; }
  const wchar_t* measuredSign() const override;
  void drawParts(DimensionDrawing& drawing) const override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  static std::array<OdGePoint2d, 2> leader(const Sector& sector);  // its ends at the arc and at the dimension line
  bool hasLeader_ = false, isPartial_ = false;
  // From the first point to the second; files derive it from the position of the dimension line.
  bool runsClockwise_ = false;
};
