// Regions: planar areas with holes, bounded by any curves.
#pragma once
#include "entities/entity.h"
#include "geometry/curve3d.h"
#include "geometry/plane.h"
#include "geometry/tolerances.h"

namespace OdDb {
enum BoolOperType { kBoolUnite = 0, kBoolIntersect = 1, kBoolSubtract = 2 };
}

class OdDbRegion : public OdDbEntity {
  ODRX_CLASS(OdDbRegion, OdDbEntity)
 public:
  // Consecutive edges in world coordinates. Outlines run counter-clockwise about the normal, holes clockwise. Edges are
  // immutable, because copies of a region share them.
  using Edge = std::shared_ptr<const OdGeCurve3d>;
  using Loop = std::vector<Edge>;

  // Creates a region for each area that the curves enclose; the curves may cross each other. Areas inside others aren't
  // subtracted. Accepts closed curves, open ones in any order, faces, 2D solids and traces; duplicates are ignored.
  // Returns an error if nothing is enclosed or the curves aren't coplanar.
  static OdResult createFromCurves(const OdArray<const OdDbEntity*>& curves,
                                   OdArray<std::unique_ptr<OdDbRegion>>& regions);

  static std::unique_ptr<OdDbRegion> fromLoops(const OdGePlane& plane, std::vector<Loop> loops);

  bool isNull() const { return loops_.empty(); }  // has no area
  const std::vector<Loop>& loops() const { return loops_; }
  std::vector<std::vector<Loop>> areas() const;  // the loops of each separate area: its outline, then its holes
  OdResult getPlane(OdGePlane& plane) const;     // fails for an empty region
  OdGeVector3d normal() const override { return plane_.normal(); }

  OdResult getArea(double& area) const;
  OdResult getPerimeter(double& perimeter) const;  // holes included
  // Relative to a coordinate system in the region's plane.
  struct AreaProperties {
    double perimeter = 0, area = 0;
    OdGePoint2d centroid;
    double moments[2] = {0, 0};           // integrals of y² and x²
    double product = 0;                   // integral of xy
    double principalMoments[2] = {0, 0};  // relative to the centroid, the smaller one first
    OdGeVector2d principalAxes[2];
    double radii[2] = {0, 0};
    OdGePoint2d extentsLow, extentsHigh;
  };
  OdResult getAreaProp(const OdGePoint3d& origin, const OdGeVector3d& xAxis, const OdGeVector3d& yAxis,
                       AreaProperties& properties) const;

  // Stores the result in this region and empties the other one. If they aren't coplanar, returns an error and changes
  // neither. A stored region that becomes empty erases itself when it is closed.
  OdResult booleanOper(OdDb::BoolOperType operation, OdDbRegion& other);

  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  // Returns the boundary curves or, if there are several outlines, a region for each.
  OdResult subExplode(OdDbEntityArray& pieces) const override;
  void addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint, const OdGePoint3d& lastPoint,
                          const OdGeMatrix3d& worldToEye, OdGePoint3dArray& points) const override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;
  void subClose() override;

 private:
  void setLoops(const OdGePlane& plane, std::vector<Loop> loops);

  OdGePlane plane_;
  std::vector<Loop> loops_;
  std::shared_ptr<const std::string> file_;  // as read from the file, until the region changes
  OdGeMatrix3d moved_;                       // its transformation since then
};

// Planes computed from edges are less exact than given ones, in particular at a distance from the edges. So checks in
// both directions.
inline bool areCoplanar(const OdGePlane& a, const OdGePlane& b) {
  const OdGeTol tol(pointToleranceAt(a.pointOnPlane()), 1e-8);
  return a.isCoplanarTo(b, tol) || b.isCoplanarTo(a, tol);
}

// Total area of many regions; overlapping parts count once. Returns nothing if cancelled with Esc.
std::optional<double> unitedArea(const std::vector<std::unique_ptr<OdDbRegion>>& regions);
// Unites all regions that are coplanar with `another`, and removes the others from the list. Null if cancelled with
// Esc.
std::unique_ptr<OdDbRegion> together(std::vector<OdDbRegion*>& regions, const OdDbRegion& another);
