// Previews an arc that continues a measured path. Every variant results in a start point and an included angle,
// negative if clockwise.
#pragma once
#include "editor/jig.h"
#include "editor/kept_point.h"
#include "entities/curve.h"

class PathArcJig final : public KvEdJig {
 public:
  // What to ask for. Besides the start point, the following must be known:
  enum Wanted {
    kEndAlongTangent,  // … the tangent at the start
    kEndOfAngle,
    kCenterOfAngle,  // … the included angle
    kEndAroundCenter,
    kAngleAtCenter,
    kChordAtCenter,     // … the centre
    kEndOfRadius,       // … the radius, negative for arcs of more than 180°
    kDirectionOfChord,  // … the radius and the included angle
    kEndThroughSecond,  // … another point on the arc
  };

  explicit PathArcJig(const OdGePoint3d& start);  // in WCS, like all points here
  int ask(Wanted wanted, const OdString& prompt, const OdString& keywords = {});
  void turnChord(double direction);  // the answer to kDirectionOfChord, relative to the UCS X axis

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

// Included angle of the arc that starts tangent to `direction` and ends at `to`; 0 if straight. UCS.
double sweepAlongTangent(double direction, const OdGePoint3d& from, const OdGePoint3d& to);
double arcLength(double chord, double sweep);  // returns the chord length if `sweep` is 0
