// Finds the areas that edges enclose: boundaries of hatches, areas and regions. After one evaluation the result can be
// queried many times.
#pragma once
#include <functional>

#include "geometry/hatch_loop.h"

struct OdGeHatchInterrupt {
  virtual ~OdGeHatchInterrupt() = default;
  virtual bool isInterrupted(int index) = 0;  // called about once a millisecond; true cancels the evaluation
};

class OdGeHatchBuilder {
 public:
  // If planar, edges are split at their intersections and each loop bounds a cell. Otherwise whole edges are joined end
  // to end. Free ends no further apart than the gap tolerance are joined by a segment; if planar, the remaining ones
  // are joined with an edge within that distance.
  explicit OdGeHatchBuilder(bool planar = false, double gapTolerance = 0, double pixelSize = 1e-6);
  ~OdGeHatchBuilder();
  OdGeHatchBuilder(OdGeHatchBuilder&&) noexcept;
  OdGeHatchBuilder& operator=(OdGeHatchBuilder&&) noexcept;

  // Points are in plane coordinates. The tag is the object that an edge belongs to; it may be null.
  void addLineSeg(OdGePoint2d start, OdGePoint2d end, OdDbObjectId tag = {});
  void addLine(OdGePoint2d base, OdGeVector2d direction, OdDbObjectId tag = {});  // unbounded in both directions
  void addRay(OdGePoint2d base, OdGeVector2d direction, OdDbObjectId tag = {});
  void addCircle(OdGePoint2d center, double radius, OdDbObjectId tag = {});
  void addCirArc(OdGePoint2d start, OdGePoint2d onArc, OdGePoint2d end, OdDbObjectId tag = {});
  // Only the directions of the axes matter; the minor axis may be on either side.
  void addEllipArc(OdGePoint2d center, OdGeVector2d majorAxis, OdGeVector2d minorAxis, double majorRadius,
                   double minorRadius, double startAng, double endAng, OdDbObjectId tag = {});
  void addNurb(int degree, const OdGeDoubleArray& knots, const OdGePoint2dArray& points, const OdGeDoubleArray& weights,
               bool periodic, OdDbObjectId tag = {});  // weights are empty if not rational
  // Bulges are empty, or one for each point. A closed polyline repeats its first point.
  void addPolyline(const OdGePoint2dArray& points, const OdGeDoubleArray& bulges, OdDbObjectId tag = {});
  void addCurve(const OdGeCurve2d& curve, OdDbObjectId tag = {});  // any of the above
  // Consecutive curves of one object. A closed chain becomes a loop of its own.
  void addChain(OdArray<OdGeCurve2dPtr> curves, OdDbObjectId tag = {});
  // One of several loops that bound an area together, numbered from 0 for getFilled(). Gaps are closed by lines.
  void addLoop(OdArray<OdGeCurve2dPtr> curves);

  // Distance up to which points are considered equal. Needed if the edges were moved near the origin: they are less
  // exact than their coordinates suggest.
  void setSlack(double slack);

  size_t edgeCount() const;
  const OdGeCurve2d& edge(size_t i) const;  // in the order in which they were added
  // Extends the box by all edges; unbounded ones only by their base point.
  void getGeoExtents(OdGePoint2d& min, OdGePoint2d& max) const;

  void setInterruptCallback(OdGeHatchInterrupt* interrupt);  // only for the next evaluation; by default Esc cancels it
  bool evaluateHatch();     // Also true without any edges. A cancelled evaluation can be repeated.
  bool isBadHatch() const;  // whether the last evaluation was cancelled or had too many intersections

  // All loops, ordered by their earliest edges: one per cell if planar, else closed and open chains.
  OdArray<OdGeHatchLoop> getLoops() const;
  // The cell that contains a point: its outer contour, then the islands, then what is inside those. No loops unless the
  // result is `inside`. Only for planar builders.
  OdGeLocation getLoops(OdGePoint2d point, OdArray<OdGeHatchLoop>& loops) const;

  // The boundaries of the filled cells, with the filled side on their left. Walks through all cells from the outside:
  // calls cross() for each loop that it enters or leaves, then isFilled() for each new cell. Only for planar builders.
  std::vector<OdArray<OdGeCurve2dPtr>> getFilled(const std::function<void(int loop)>& cross,
                                                 const std::function<bool()>& isFilled) const;

  // Whether a point is inside a single loop, by the even-odd rule. An open loop is closed by a straight edge.
  static OdGeLocation pointOnFace(OdGePoint2d point, const OdArray<OdGeCurve2dPtr>& loop);

 private:
  struct Contents;
  std::unique_ptr<Contents> contents_;
};
