#pragma once
#include "entities/curve.h"
#include "entities/owned_entities.h"
#include "entities/vertex.h"

namespace OdDb {
enum Poly2dType { k2dSimplePoly = 0, k2dCurveFitPoly = 1, k2dQuadraticPoly = 2, k2dCubicPoly = 3 };
}

// A planar polyline whose vertices are objects. A fitted one also holds the vertices that it was made from: parameters
// count the drawn ones.
class OdDb2dPolyline : public OdDbCurve {
  ODRX_CLASS(OdDb2dPolyline, OdDbCurve)
 public:
  OdDb2dPolyline() = default;
  // Points in the ECS. Bulges: none or one per point.
  OdDb2dPolyline(OdDb::Poly2dType type, const OdGePoint3dArray& points, double elevation = 0, bool closed = false,
                 double startWidth = 0, double endWidth = 0, const OdGeDoubleArray& bulges = {});

  OdDb::Poly2dType polyType() const { return type_; }
  OdResult convertToPolyType(OdDb::Poly2dType type);  // refits: SPLINESEGS pieces per segment
  OdResult straighten();                              // back to simple vertices without bulges and tangents
  OdResult curveFit() { return convertToPolyType(OdDb::k2dCurveFitPoly); }  // arcs that honour the vertex tangents

  bool isClosed() const override { return closed_; }
  OdResult makeClosed();
  OdResult makeOpen();
  bool isLinetypeGenerationOn() const { return plinegen_; }
  OdResult setLinetypeGenerationOn() { return setLinetypeGeneration(true); }
  OdResult setLinetypeGenerationOff() { return setLinetypeGeneration(false); }
  double defaultStartWidth() const { return startWidth_; }
  OdResult setDefaultStartWidth(double width);
  double defaultEndWidth() const { return endWidth_; }
  OdResult setDefaultEndWidth(double width);
  double thickness() const override { return thickness_; }
  OdResult setThickness(double thickness) override;
  double elevation() const override { return elevation_; }
  OdResult setElevation(double elevation) override;
  OdGeVector3d normal() const override { return normal_; }
  OdResult setNormal(const OdGeVector3d& normal) override;

  // Live vertices in order. Those of a stored polyline are read here and changed through openVertex.
  OdArray<OdDb2dVertex*> vertices() const { return vertices_.as<OdDb2dVertex>(); }
  Opened<OdDb2dVertex> openVertex(OdDbObjectId id, OdDb::OpenMode mode) const { return open<OdDb2dVertex>(id, mode); }
  OdDbObjectId appendVertex(std::unique_ptr<OdDb2dVertex> vertex);
  OdDbObjectId insertVertexAt(const OdDb2dVertex* after, std::unique_ptr<OdDb2dVertex> vertex);  // null: the first
  std::unique_ptr<OdDb2dVertex> removeVertex(OdDb2dVertex* vertex);  // from a stored polyline: erased, null comes back
  OdGePoint3d vertexPosition(const OdDb2dVertex& vertex) const;      // in the world

  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;
  OdResult getOffsetCurvesInPlane(const OdGeVector3d& normal, double dist, OdDbCurveArray& curves) const override;
  OdResult extend(double newParam) override;
  using OdDbCurve::extend;
  OdResult reverseCurve() override;
  OdResult getSpline(std::unique_ptr<OdDbSpline>& spline) const override;
  OdResult getArea(double& area) const override;
  OdResult getProjectedCurve(const OdGePlane& plane, const OdGeVector3d& direction,
                             std::unique_ptr<OdDbCurve>& projected) const override;
  OdResult subExplode(OdDbEntityArray& pieces) const override;
  OdResult getTransformedCopy(const OdGeMatrix3d& matrix, std::unique_ptr<OdDbEntity>& copy) const override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getSubentPathsAtGsMarker(OdDb::SubentType type, int marker, const OdGePoint3d& pickPoint,
                                    const OdGeMatrix3d& worldToDisplay,
                                    OdArray<OdDbFullSubentPath>& paths) const override;
  std::unique_ptr<OdDbEntity> subentPtr(const OdDbFullSubentPath& path) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;
  void forEachOwned(const std::function<void(OdDbEntity&)>& change) override;
  Range range() const override;
  OdGePoint3d pointAt(double param) const override;
  OdGeVector3d derivativeAt(double param, int order) const override;
  double nearestParam(const OdGePoint3d& point, bool extend) const override;
  double lengthBetween(double from, double to) const override;
  std::unique_ptr<OdDbCurve> piece(double from, double to) const override;

 private:
  OdResult setLinetypeGeneration(bool on);

  OwnedEntities vertices_;
  OdGeVector3d normal_{0, 0, 1};
  double elevation_ = 0, thickness_ = 0, startWidth_ = 0, endWidth_ = 0;
  OdDb::Poly2dType type_ = OdDb::k2dSimplePoly;
  bool closed_ = false, plinegen_ = false;
};
