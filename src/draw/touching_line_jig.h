#pragma once
#include <optional>

#include "editor/jig.h"
#include "editor/snap.h"
#include "entities/curve.h"
#include "entities/line.h"
#include "geometry/arc3d.h"

// An object that a segment touches or meets at right angles.
class TouchedCurve {
 public:
  TouchedCurve(const OdDbCurve& curve, Snap how);
  bool isTangent() const { return how_ == Snap::kTangent; }
  bool isRound() const { return round_.has_value(); }
  const OdGeCircArc3d& round() const { return *round_; }

  // Unit, of a linear one.
  OdGeVector3d direction() const;
  // Of the perpendicular from p, on the carrier of a linear one.
  OdGePoint3d foot(const OdGePoint3d& p) const;
  // Where lines through p touch a round one; none from inside.
  OdGePoint3dArray tangentPoints(const OdGePoint3d& p) const;
  // The two ends of the diameter along a direction.
  OdGePoint3dArray diameter(const OdGeVector3d& along) const;
  bool holds(const OdGePoint3d& p) const;  // arcs only within their ends
  std::optional<OdGePoint3d> nearest(const OdGePoint3d& reference, const OdGePoint3dArray& candidates) const;

 private:
  const OdDbCurve& curve_;
  Snap how_;
  std::optional<OdGeCircArc3d> round_;
};

// Drags a segment whose start slides along the object that was picked first, so that it stays tangent or perpendicular.
class KvSpecialLineJig final : public KvEdJig {
 public:
  static bool canTouch(const DeferredSnap& snap);

  // WCS; canTouch holds.
  KvSpecialLineJig(const OdString& question, const OdGePoint3d& picked, const DeferredSnap& first);
  int run();  // kNormal with both points, the number of a keyword, kNull or kCancel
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
  void refuse() const;

  OdGePoint3d picked_, end_;
  TouchedCurve first_;
  bool possible_ = false;  // the last end point has a start
  OdString typed_;
  mutable OdDbLine preview_;
};
