// Containment tests between closed loops.
#pragma once
#include <set>

#include "geometry/edge_tree.h"
#include "geometry/hatch_loop.h"
#include "geometry/planar_shape.h"

class InterruptPoll;

class OdGeBooleanEdge {
 public:
  explicit OdGeBooleanEdge(const OdGeCurve2d& curve, double tol = 1e-6);  // copies the curve
  const OdGeCurve2d& curve() const { return *curve_; }
  const PlanarShape& shape() const { return shape_; }
  const OdGeBoundBlock2d& box() const { return box_; }
  double tolerance() const { return tol_; }

 private:
  OdGeCurve2dPtr curve_;
  PlanarShape shape_;  // refers to *curve_
  OdGeBoundBlock2d box_;
  double tol_;
};

// Consecutive edges. An open loop is closed by a straight edge.
class OdGeBooleanLoop {
 public:
  OdGeBooleanLoop() = default;
  explicit OdGeBooleanLoop(const OdArray<OdGeCurve2dPtr>& edges, double tol = 1e-6);
  bool isEmpty() const { return edges_.isEmpty(); }
  const OdGeExtents3d& extents() const { return extents_; }  // with z = 0

  // True if the other loop is completely inside this one or on its edges.
  bool contains(const OdGeBooleanLoop& other) const;
  // Also returns the distance to the nearest edge, whether the point is inside or outside.
  OdGeLocation pointLocation(OdGePoint2d point, double& distance) const;

 private:
  void append(const OdGeCurve2d& curve, double tol);
  bool holds(OdGePoint2d point) const;  // inside or on an edge

  OdArray<OdGeBooleanEdge> edges_;
  EdgeTree tree_;  // boxes of the edges
  OdGeExtents3d extents_;
};

class OdGeBooleanHatch {
 public:
  // Sorts the indices of the loops by the number of loops that contain them: none, one, more. Of two equal loops the
  // later one counts as inside the earlier. Loops that cross don't contain each other. False if a loop is empty.
  static bool sortLoops(const OdArray<OdGeBooleanLoop>& loops, std::set<int>& outer, std::set<int>& firstLevel,
                        std::set<int>& deeper, InterruptPoll* poll = nullptr);
  static OdArray<int> depths(const OdArray<OdGeBooleanLoop>& loops, InterruptPoll* poll = nullptr);
};
