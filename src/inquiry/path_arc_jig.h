// The drag of an arc that goes on along a measured path. Whatever is known of it, the arc runs from the start point
// through an included angle, negative clockwise.
#pragma once
#include "editor/jig.h"
#include "editor/kept_point.h"
#include "entities/curve.h"

class PathArcJig final : public KvEdJig {
 public:
  // The answer wanted. Known by then, besides the start point, are …
  enum Wanted {
    kEndAlongTangent,  // … the direction in which it leaves the start point,
    kEndOfAngle,
    kCenterOfAngle,  // … the included angle,
    kEndAroundCenter,
    kAngleAtCenter,
    kChordAtCenter,     // … the centre,
    kEndOfRadius,       // … the radius, negative for the longer way,
    kDirectionOfChord,  // … the radius and the included angle,
    kEndThroughSecond,  // … another point of the arc.
  };

  explicit PathArcJig(const OdGePoint3d& start);  // WCS, as all points
  int ask(Wanted wanted, const OdString& prompt, const OdString& keywords = {});
  void turnChord(double direction);  // the answer to kDirectionOfChord: from the X axis of the UCS

  UcsAngle tangent;
  double angle = 0, radius = 0;
  OdGePoint3d center, second;

  bool isArc() const { return arc_ != nullptr; }
  const OdDbCurve& arc() const { return *arc_; }
  const OdGePoint3d& endPoint() const { return end_; }
  double sweep() const { return sweep_; }

 private:
  int sampler() override;
  bool update() override;
  OdDbEntity* entity() const override { return arc_.get(); }

  double answeredSweep();
  void endAroundCenter(double sweep);

  const OdGePoint3d start_;
  const OdGeVector3d normal_;
  Wanted wanted_ = kEndAlongTangent;
  OdGePoint3d point_, end_;
  double value_ = 0, sweep_ = 0;
  std::unique_ptr<OdDbCurve> arc_;
};

// Through which angle an arc turns that leaves `from` in a direction and ends at `to`; 0 for a straight way. UCS.
double sweepAlongTangent(double direction, const OdGePoint3d& from, const OdGePoint3d& to);
double arcLength(double chord, double sweep);  // the chord itself for 0
