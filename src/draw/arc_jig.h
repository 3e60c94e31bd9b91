// The preview and prompts of the ARC command. Every variant results in a start point, a centre and an included angle.
// Holding Ctrl reverses the direction.
#pragma once
#include "editor/jig.h"
#include "entities/arc.h"

class ArxArcJig final : public KvEdJig {
 public:
  // What to ask for. Besides the start point, the following must be known:
  enum Wanted {
    kThirdPoint,  // … the second point
    kEndPoint,
    kAngleAtCenter,
    kChord,  // … the centre
    kCenterPoint,
    kAngleToEnd,
    kTangent,
    kRadius,      // … the end point
    kTangentEnd,  // … the tangent at the start
  };

  explicit ArxArcJig(const OdGePoint3d& start);  // in WCS, like all points here
  int ask(Wanted wanted, const OdString& prompt, const OdString& keywords = {});

  OdGePoint3d start, second, end, center;
  OdGeVector3d tangent;  // at the start point

  bool isArc() const { return sweep_ != 0; }
  double sweep() const { return sweep_; }  // negative if clockwise
  const OdDbArc& arc() const { return preview_; }
  // End point and end direction of the arc as drawn. For a clockwise arc the end point is the entity's start point.
  OdGePoint3d lastPoint() const;
  OdGeVector3d lastDirection() const;

 private:
  int sampler() override;
  bool update() override;
  OdDbEntity* entity() const override { return isArc() ? &preview_ : nullptr; }

  int acquireSignedAngle(const OdGePoint3d& from);
  double answeredSweep();  // 0 if the answer gives no arc
  double sweepThroughSecond();
  double sweepOfChord() const;
  double sweepOfRadius() const;
  double sweepAlongTangent() const;

  Wanted wanted_ = kThirdPoint;
  const OdGeVector3d normal_;
  double value_ = 0;  // the angle, chord length or radius entered
  double sweep_ = 0;
  mutable OdDbArc preview_;
};
