// Planar areas with holes, bounded by any curves.
#pragma once
#include "entities/entity.h"
#include "geometry/curve3d.h"
#include "geometry/plane.h"
#include "geometry/same_place.h"

namespace OdDb {
enum BoolOperType { kBoolUnite = 0, kBoolIntersect = 1, kBoolSubtract = 2 };
}

class OdDbRegion : public OdDbEntity {
  ODRX_CLASS(OdDbRegion, OdDbEntity)
 public:
  // Edges of the world, head to tail. Outlines run counter-clockwise about the normal, holes clockwise. Edges are
  // never changed in place: copies of a region share them.
  using Edge = std::shared_ptr<const OdGeCurve3d>;
  using Loop = std::vector<Edge>;

  // One region for each area that the curves enclose, wherever they cross; what lies inside is not cut out. Closed
  // curves, chains in any order, faces, 2D solids and traces serve; an object may be named more than once. Without an
  // enclosed area, or when the curves don't lie in one plane, there are no regions and a result code says so.
  static OdResult createFromCurves(const OdArray<const OdDbEntity*>& curves,
                                   OdArray<std::unique_ptr<OdDbRegion>>& regions);

  static std::unique_ptr<OdDbRegion> fromLoops(const OdGePlane& plane, std::vector<Loop> loops);

  bool isNull() const { return loops_.empty(); }  // without any area
  const std::vector<Loop>& loops() const { return loops_; }
  OdResult getPlane(OdGePlane& plane) const;  // fails for an empty region
  OdGeVector3d normal() const override { return plane_.normal(); }

  OdResult getArea(double& area) const;
  OdResult getPerimeter(double& perimeter) const;  // holes included
  // In the coordinates of a frame in the region's plane.
  struct AreaProperties {
    double perimeter = 0, area = 0;
    OdGePoint2d centroid;
    double moments[2] = {0, 0};           // of y² and x², about the axes of the frame
    double product = 0;                   // of xy
    double principalMoments[2] = {0, 0};  // about the centroid, the smaller one first
    OdGeVector2d principalAxes[2];
    double radii[2] = {0, 0};
    OdGePoint2d extentsLow, extentsHigh;
  };
  OdResult getAreaProp(const OdGePoint3d& origin, const OdGeVector3d& xAxis, const OdGeVector3d& yAxis,
                       AreaProperties& properties) const;

  // Changes this region; the other one is empty afterwards. Regions of different planes are refused, and both stay.
  // A stored region that became empty erases itself when it is closed.
  OdResult booleanOper(OdDb::BoolOperType operation, OdDbRegion& other);

  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  // The boundary curves; several separate outlines come as one region each.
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
  std::shared_ptr<const std::string> file_;  // as it was read, until it changes
};

// Planes that were calculated from edges agree less exactly than given ones, and far from the edges not at all.
inline bool areCoplanar(const OdGePlane& a, const OdGePlane& b) {
  const OdGeTol tol(slackAt(a.pointOnPlane()), 1e-8);
  return a.isCoplanarTo(b, tol) || b.isCoplanarTo(a, tol);
}
