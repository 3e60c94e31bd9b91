// Finds the areas that edges enclose: boundaries of hatches, areas and regions. One evaluation serves many queries.
#pragma once
#include <functional>

#include "geometry/hatch_loop.h"

struct OdGeHatchInterrupt {
  virtual ~OdGeHatchInterrupt() = default;
  virtual bool isInterrupted(int index) = 0;  // asked about once a millisecond; true stops the evaluation
};

class OdGeHatchBuilder {
 public:
  // Planar: edges are cut where they cross, and the loops go round the cells between them. Otherwise whole edges are
  // joined end to end. Free ends no further apart than the gap tolerance are joined by a segment; when planar, those
  // that are left are joined with the edge that they almost reach.
  explicit OdGeHatchBuilder(bool planar = false, double gapTolerance = 0, double pixelSize = 1e-6);
  ~OdGeHatchBuilder();
  OdGeHatchBuilder(OdGeHatchBuilder&&) noexcept;
  OdGeHatchBuilder& operator=(OdGeHatchBuilder&&) noexcept;

  // Points are in the coordinates of the plane. The tag names the object that an edge belongs to; it may be null.
  void addLineSeg(OdGePoint2d start, OdGePoint2d end, OdDbObjectId tag = {});
  void addLine(OdGePoint2d base, OdGeVector2d direction, OdDbObjectId tag = {});  // unbounded both ways
  void addRay(OdGePoint2d base, OdGeVector2d direction, OdDbObjectId tag = {});
  void addCircle(OdGePoint2d center, double radius, OdDbObjectId tag = {});
  void addCirArc(OdGePoint2d start, OdGePoint2d onArc, OdGePoint2d end, OdDbObjectId tag = {});
  // Only the directions of the axes count; the minor one may lie on either side.
  void addEllipArc(OdGePoint2d center, OdGeVector2d majorAxis, OdGeVector2d minorAxis, double majorRadius,
                   double minorRadius, double startAng, double endAng, OdDbObjectId tag = {});
  void addNurb(int degree, const OdGeDoubleArray& knots, const OdGePoint2dArray& points, const OdGeDoubleArray& weights,
               bool periodic, OdDbObjectId tag = {});  // weights only when rational
  // Bulges: none, or one for each point. A closed polyline repeats its first point.
  void addPolyline(const OdGePoint2dArray& points, const OdGeDoubleArray& bulges, OdDbObjectId tag = {});
  void addCurve(const OdGeCurve2d& curve, OdDbObjectId tag = {});  // any of these
  // One object, head to tail: where it comes round it is a loop of its own.
  void addChain(OdArray<OdGeCurve2dPtr> curves, OdDbObjectId tag = {});
  // One of those that bound an area together, numbered from 0. Lines close its gaps.
  void addLoop(OdArray<OdGeCurve2dPtr> curves);

  // How far apart points that are one may have come: edges brought near the origin are less exact than they look.
  void setSlack(double slack);

  size_t edgeCount() const;
  // Widens the box by all edges; unbounded ones count with their base point.
  void getGeoExtents(OdGePoint2d& min, OdGePoint2d& max) const;

  void setInterruptCallback(OdGeHatchInterrupt* interrupt);  // for the next evaluation only; without it Esc stops it
  bool evaluateHatch();     // true also without any edges. A stopped evaluation may be started again.
  bool isBadHatch() const;  // the last evaluation was interrupted, or there were too many crossings

  // All loops, in the order of their earliest edges: the outline of each cell when planar, else closed and open chains.
  OdArray<OdGeHatchLoop> getLoops() const;
  // The cell around a point: its outer contour first, then the islands, then what lies inside those. Without a cell
  // there (anything but `inside`) no loops. Only for planar builders.
  OdGeLocation getLoops(OdGePoint2d point, OdArray<OdGeHatchLoop>& loops) const;

  // The edges of the filled cells, with these on their left. Asked is on a walk from the outside through all cells,
  // which tells of each loop that it enters or leaves. Only for planar builders.
  std::vector<OdArray<OdGeCurve2dPtr>> getFilled(const std::function<void(int loop)>& cross,
                                                 const std::function<bool()>& isFilled) const;

  // Whether a point lies in a single loop, by the even-odd rule. An open one is closed by a straight edge.
  static OdGeLocation pointOnFace(OdGePoint2d point, const OdArray<OdGeCurve2dPtr>& loop);

 private:
  struct Contents;
  std::unique_ptr<Contents> contents_;
};
