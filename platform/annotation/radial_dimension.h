// Radial and diametric dimensions of circles and arcs.
#pragma once
#include "annotation/dimension.h"

class RoundDimension : public OdDbDimension {
 public:
  const OdGePoint3d& chordPoint() const { return chord_; }  // end of the dimension line on the arc
  OdResult setChordPoint(const OdGePoint3d& point) { return change(chord_, point); }
  // Adds an extension arc from the measured arc to the dimension line.
  void extendAlong(double start, double end, const OdGeVector3d& normal);
  bool isExtended() const { return arcStart_ != arcEnd_; }
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;

 protected:
  void drawRound(DimensionDrawing& drawing, OdGePoint2d from, OdGePoint2d center, bool isDiameter) const;
  void drawArc(DimensionDrawing& drawing, OdGePoint2d center) const;
  void turnToText(const OdGePoint3d& center);
  void turn(const OdGeMatrix3d& matrix, const PlaneImage& image, const OdGeVector3d& oldNormal) override;
  void addRest(OdResBufList& items) const override;
  void readRest(const OdString& name, const OdResBuf& value) override;
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);

  OdGePoint3d chord_;
  double arcStart_ = 0, arcEnd_ = 0;
};

class OdDbRadialDimension : public RoundDimension {
  ODRX_CLASS(OdDbRadialDimension, OdDbDimension)
 public:
  const OdGePoint3d& center() const { return center_; }
  OdResult setCenter(const OdGePoint3d& point) { return change(center_, point); }

  double measurement() const override { return center_.distanceTo(chord_) * lengthFactor(); }
  bool followCircle(const OdGePoint3d& center, double radius) override;
  const OdGePoint3d* associationPoint(int index) const override;
  OdResult setAssociationPoint(int index, const OdGePoint3d& point) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  Kind kind() const override { return kRadial; }
  const wchar_t* measuredSign() const override { return L"R"; }
  std::vector<OdGePoint3d*> points() override { return {&center_, &chord_}; }
  void updateDerivedPoints() override {
    if (isTextJustMoved()) turnToText(center_);
  }
  void drawParts(DimensionDrawing& drawing) const override;

 private:
  OdGePoint3d center_;
};

class OdDbDiametricDimension : public RoundDimension {
  ODRX_CLASS(OdDbDiametricDimension, OdDbDimension)
 public:
  OdResult setFarChordPoint(const OdGePoint3d& point) { return change(far_, point); }

  double measurement() const override { return far_.distanceTo(chord_) * lengthFactor(); }
  double elevation() const override;
  bool followCircle(const OdGePoint3d& center, double radius) override;
  const OdGePoint3d* associationPoint(int index) const override;
  OdResult setAssociationPoint(int index, const OdGePoint3d& point) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  Kind kind() const override { return kDiametric; }
  const wchar_t* measuredSign() const override { return L"\u00D8"; }
  std::vector<OdGePoint3d*> points() override { return {&far_, &chord_}; }
  void updateDerivedPoints() override;
  void drawParts(DimensionDrawing& drawing) const override;

 private:
  OdGePoint3d far_;
  mutable OdGePoint3d middle_;  // returned by reference from associationPoint()
};

// A jogged radial dimension, for a centre that is far away: the dimension line starts at another point and has a jog.
class OdDbRadialDimensionLarge : public RoundDimension {
  ODRX_CLASS(OdDbRadialDimensionLarge, OdDbDimension)
 public:
  const OdGePoint3d& center() const { return center_; }
  OdResult setCenter(const OdGePoint3d& point) { return change(center_, point); }
  const OdGePoint3d& overrideCenter() const { return override_; }  // start of the dimension line
  OdResult setOverrideCenter(const OdGePoint3d& point) { return change(override_, point); }
  const OdGePoint3d& jogPoint() const { return jog_; }
  OdResult setJogPoint(const OdGePoint3d& point) { return change(jog_, point); }
  double jogAngle() const { return jogAngle_; }  // between the jog and the dimension line
  OdResult setJogAngle(double angle) { return change(jogAngle_, angle); }

  double measurement() const override { return center_.distanceTo(chord_) * lengthFactor(); }
  bool followCircle(const OdGePoint3d& center, double radius) override;
  const OdGePoint3d* associationPoint(int index) const override;
  OdResult setAssociationPoint(int index, const OdGePoint3d& point) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  Kind kind() const override { return kRadial; }
  const wchar_t* measuredSign() const override { return L"R"; }
  std::vector<OdGePoint3d*> points() override { return {&center_, &chord_, &override_, &jog_}; }
  void drawParts(DimensionDrawing& drawing) const override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  OdGePoint3d center_, override_, jog_;
  double jogAngle_ = OdaPI / 4;
};
