#pragma once
#include "entities/curve.h"
#include "entities/owned_entities.h"
#include "entities/vertex.h"

namespace OdDb {
enum Poly3dType { k3dSimplePoly = 0, k3dQuadraticPoly = 1, k3dCubicPoly = 2 };
}

// Straight segments in space. A spline-fit one also holds the vertices that it was made from.
class OdDb3dPolyline : public OdDbCurve {
  ODRX_CLASS(OdDb3dPolyline, OdDbCurve)
 public:
  OdDb3dPolyline() = default;
  OdDb3dPolyline(OdDb::Poly3dType type, const OdGePoint3dArray& points, bool closed = false);

  OdDb::Poly3dType polyType() const { return type_; }
  OdResult convertToPolyType(OdDb::Poly3dType type);
  OdResult straighten();
  bool isClosed() const override { return closed_; }
  OdResult makeClosed();
  OdResult makeOpen();

  // Live vertices in order. Those of a stored polyline are read here and changed through openVertex.
  OdArray<OdDb3dPolylineVertex*> vertices() const { return vertices_.as<OdDb3dPolylineVertex>(); }
  Opened<OdDb3dPolylineVertex> openVertex(OdDbObjectId id, OdDb::OpenMode mode) const {
    return open<OdDb3dPolylineVertex>(id, mode);
  }
  OdDbObjectId appendVertex(std::unique_ptr<OdDb3dPolylineVertex> vertex);
  OdDbObjectId insertVertexAt(const OdDb3dPolylineVertex* after, std::unique_ptr<OdDb3dPolylineVertex> vertex);
  std::unique_ptr<OdDb3dPolylineVertex> removeVertex(OdDb3dPolylineVertex* vertex);

  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;
  OdResult extend(double newParam) override;
  using OdDbCurve::extend;
  OdResult reverseCurve() override;
  OdResult getSpline(std::unique_ptr<OdDbSpline>& spline) const override;
  OdResult getArea(double& area) const override;
  OdResult getProjectedCurve(const OdGePlane& plane, const OdGeVector3d& direction,
                             std::unique_ptr<OdDbCurve>& projected) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult subExplode(OdDbEntityArray& pieces) const override;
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
  OwnedEntities vertices_;
  OdDb::Poly3dType type_ = OdDb::k3dSimplePoly;
  bool closed_ = false;
};
