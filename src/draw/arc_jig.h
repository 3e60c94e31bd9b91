// The drag of ARC. Whatever is asked for, the arc runs from the start point through an included angle about a centre;
// holding Ctrl leads it the other way round the same circle.
#pragma once
#include "editor/jig.h"
#include "entities/arc.h"

class ArxArcJig final : public KvEdJig {
 public:
  // The answer wanted. Known by then, besides the start point, are …
  enum Wanted {
    kThirdPoint,  // … the second point,
    kEndPoint,
    kAngleAtCenter,
    kChord,  // … the centre,
    kCenterPoint,
    kAngleToEnd,
    kTangent,
    kRadius,      // … the end point,
    kTangentEnd,  // … the tangent at the start.
  };

  explicit ArxArcJig(const OdGePoint3d& start);  // WCS, as all points
  int ask(Wanted wanted, const OdString& prompt, const OdString& keywords = {});

  OdGePoint3d start, second, end, center;
  OdGeVector3d tangent;  // at the start

  bool isArc() const { return sweep_ != 0; }
  double sweep() const { return sweep_; }  // negative clockwise
  const OdDbArc& arc() const { return preview_; }
  // Where the arc was led to, which is its first point when it runs clockwise, and the direction in which it got there.
  OdGePoint3d lastPoint() const;
  OdGeVector3d lastDirection() const;

 private:
  int sampler() override;
  bool update() override;
  OdDbEntity* entity() const override { return isArc() ? &preview_ : nullptr; }

  int acquireSignedAngle(const OdGePoint3d& from);
  double answeredSweep();  // 0 when the answer gives no arc
  double sweepThroughSecond();
  double sweepOfChord() const;
  double sweepOfRadius() const;
  double sweepAlongTangent() const;

  Wanted wanted_ = kThirdPoint;
  const OdGeVector3d normal_;
  double value_ = 0;  // the angle, chord or radius given
  double sweep_ = 0;
  mutable OdDbArc preview_;
};
