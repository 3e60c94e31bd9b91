#pragma once
#include "entities/owned_entities.h"
#include "entities/segmented_curve.h"
#include "entities/vertex.h"

namespace OdDb {
enum Poly3dType { k3dSimplePoly = 0, k3dQuadraticPoly = 1, k3dCubicPoly = 2 };
}

// A 3D polyline with straight segments. A spline-fit one contains both its original vertices and those created by
// fitting; parameters refer to the ones that are drawn.
class OdDb3dPolyline : public SegmentedCurve {
  ODRX_CLASS(OdDb3dPolyline, OdDbCurve)
 public:
  OdDb3dPolyline() = default;
  OdDb3dPolyline(OdDb::Poly3dType type, const OdGePoint3dArray& points, bool closed = false);

  OdDb::Poly3dType polyType() const { return type_; }
  OdResult convertToPolyType(OdDb::Poly3dType type);  // repeats the fit; SPLINESEGS segments per vertex
  OdResult straighten() { return convertToPolyType(OdDb::k3dSimplePoly); }
  bool isClosed() const override { return closed_; }
  OdResult makeClosed() { return setClosed(true); }
  OdResult makeOpen() { return setClosed(false); }

  // The vertices that aren't erased, in order. Use these for reading only; to change a stored polyline use
  // openVertex().
  OdArray<OdDb3dPolylineVertex*> vertices() const { return vertices_.as<OdDb3dPolylineVertex>(); }
  Opened<OdDb3dPolylineVertex> openVertex(OdDbObjectId id, OdDb::OpenMode mode) const {
    return open<OdDb3dPolylineVertex>(id, mode);
  }
  OdDbObjectId appendVertex(std::unique_ptr<OdDb3dPolylineVertex> vertex);
  OdDbObjectId insertVertexAt(const OdDb3dPolylineVertex* after, std::unique_ptr<OdDb3dPolylineVertex> vertex);
  // For a stored polyline: erases the vertex and returns null.
  std::unique_ptr<OdDb3dPolylineVertex> removeVertex(OdDb3dPolylineVertex* vertex);

  OdResult reverseCurve() override;
  OdResult getSpline(std::unique_ptr<OdDbSpline>& spline) const override;
  OdResult getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult getStretchPoints(OdGePoint3dArray& points) const override { return getGripPoints(points); }
  OdResult moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override {
    return moveGripPointsAt(indices, offset);
  }
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;
  void forEachOwned(const std::function<void(OdDbEntity&)>& change) override { vertices_.change(change); }
  std::vector<PathSegment> segments() const override;
  int segmentCount() const override;
  PathSegment segment(int index) const override;
  bool firstPoint(OdGePoint3d& point) const override;
  std::unique_ptr<OdDbCurve> part(double from, double to) const override;
  OdResult setRange(double start, double end) override;
  void subAppended() override { vertices_.store(*this); }
  void subClose() override { vertices_.store(*this); }
  std::unique_ptr<OdDbObject> keptState() const override;

 private:
  OdResult setClosed(bool closed);
  OdArray<OdDb3dPolylineVertex*> ownVertices() const;  // without those created by fitting
  OdGePoint3dArray drawnPoints() const;
  void changeVertices(const std::function<void(OdDb3dPolylineVertex&)>& change);

  OwnedEntities vertices_;
  OdDb::Poly3dType type_ = OdDb::k3dSimplePoly;
  bool closed_ = false;
};
