#pragma once
#include <optional>

#include "editor/jig.h"
#include "editor/snap.h"
#include "entities/curve.h"
#include "entities/line.h"
#include "geometry/arc3d.h"

// An object to which a line segment is tangent or perpendicular.
class TouchedCurve {
 public:
  TouchedCurve(const OdDbCurve& curve, Snap how);
  bool isTangent() const { return how_ == Snap::kTangent; }
  bool isRound() const { return round_.has_value(); }
  const OdGeCircArc3d& round() const { return *round_; }

  // Unit vector; only for lines.
  OdGeVector3d direction() const;
  // Foot of the perpendicular from p; for lines also on their extension.
  OdGePoint3d foot(const OdGePoint3d& p) const;
  // Points of tangency of the lines through p; none if p is inside the circle.
  OdGePoint3dArray tangentPoints(const OdGePoint3d& p) const;
  // The two end points of the diameter in this direction.
  OdGePoint3dArray diameter(const OdGeVector3d& along) const;
  bool holds(const OdGePoint3d& p) const;  // whether the point is on it; for arcs between their ends
  std::optional<OdGePoint3d> nearest(const OdGePoint3d& reference, const OdGePoint3dArray& candidates) const;

 private:
  const OdDbCurve& curve_;
  Snap how_;
  std::optional<OdGeCircArc3d> round_;
};

// Previews a segment whose start slides along the first picked object, so that it stays tangent or perpendicular to it.
class KvSpecialLineJig final : public KvEdJig {
 public:
  static bool canTouch(const DeferredSnap& snap);

  // In WCS. canTouch(first) must be true.
  KvSpecialLineJig(const OdString& question, const OdGePoint3d& picked, const DeferredSnap& first);
  int run();  // returns kNormal, the number of a keyword, kNull or kCancel
  const OdGePoint3d& startPoint() const { return preview_.startPoint(); }
  const OdGePoint3d& endPoint() const { return preview_.endPoint(); }

 private:
  int sampler() override;
  bool update() override;
  OdDbEntity* entity() const override { return &preview_; }

  std::optional<OdGePoint3d> startFor(const OdGePoint3d& end) const;
  bool takeTypedLength();
  bool touchSecond(const DeferredSnap& snap);
  bool takeCommonTangent(const TouchedCurve& second);
  bool take(std::optional<OdGePoint3d> start, std::optional<OdGePoint3d> end);
  void printMissed() const;

  OdGePoint3d picked_, end_;
  TouchedCurve first_;
  bool possible_ = false;  // there is a start point for the last end point
  OdString typed_;
  mutable OdDbLine preview_;
};
