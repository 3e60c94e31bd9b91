#pragma once
#include "entities/owned_entities.h"
#include "entities/planar_polyline.h"
#include "entities/vertex.h"

namespace OdDb {
enum Poly2dType { k2dSimplePoly = 0, k2dCurveFitPoly = 1, k2dQuadraticPoly = 2, k2dCubicPoly = 3 };
}

// A planar polyline whose vertices are objects. A fitted one also holds the vertices that it was made from: parameters
// count the drawn ones.
class OdDb2dPolyline : public PlanarPolyline {
  ODRX_CLASS(OdDb2dPolyline, OdDbCurve)
 public:
  OdDb2dPolyline() = default;
  // Points in the ECS. Bulges: none or one per point.
  OdDb2dPolyline(OdDb::Poly2dType type, const OdGePoint3dArray& points, double elevation = 0, bool closed = false,
                 double startWidth = 0, double endWidth = 0, const OdGeDoubleArray& bulges = {});

  OdDb::Poly2dType polyType() const { return type_; }
  OdResult convertToPolyType(OdDb::Poly2dType type);  // refits: SPLINESEGS pieces per segment
  OdResult straighten();                              // back to simple vertices without bulges and tangents
  void keepFit();  // what fitting made becomes its own: an ordinary polyline that looks the same
  // Of a curve-fit one: it stays fitted, and the vertices that are still there keep their kinds and tangents.
  OdResult setFittedShape(const OdGiPolyline& shape);
  OdResult curveFit() { return convertToPolyType(OdDb::k2dCurveFitPoly); }  // arcs that honour the vertex tangents

  OdResult makeClosed() { return setClosed(true); }
  OdResult makeOpen() { return setClosed(false); }
  bool isLinetypeGenerationOn() const { return plinegen_; }  // dashes run on through the vertices
  OdResult setLinetypeGenerationOn() { return setLinetypeGeneration(true); }
  OdResult setLinetypeGenerationOff() { return setLinetypeGeneration(false); }
  double defaultStartWidth() const { return startWidth_; }
  OdResult setDefaultStartWidth(double width);
  double defaultEndWidth() const { return endWidth_; }
  OdResult setDefaultEndWidth(double width);

  // Live vertices in order. Those of a stored polyline are read here and changed through openVertex.
  OdArray<OdDb2dVertex*> vertices() const { return vertices_.as<OdDb2dVertex>(); }
  Opened<OdDb2dVertex> openVertex(OdDbObjectId id, OdDb::OpenMode mode) const { return open<OdDb2dVertex>(id, mode); }
  OdDbObjectId appendVertex(std::unique_ptr<OdDb2dVertex> vertex);
  OdDbObjectId insertVertexAt(const OdDb2dVertex* after, std::unique_ptr<OdDb2dVertex> vertex);  // null: the first
  std::unique_ptr<OdDb2dVertex> removeVertex(OdDb2dVertex* vertex);  // from a stored polyline: erased, null comes back
  OdGePoint3d vertexPosition(const OdDb2dVertex& vertex) const;      // in the world

  OdGiPolyline shape() const override;
  OdResult setShape(const OdGiPolyline& shape) override;
  std::unique_ptr<PlanarPolyline> withShape(const OdGiPolyline& shape) const override;
  OdResult reverseCurve() override;
  OdResult getSpline(std::unique_ptr<OdDbSpline>& spline) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  void forEachOwned(const std::function<void(OdDbEntity&)>& change) override { vertices_.change(change); }
  int segmentCount() const override;
  PathSegment segment(int index) const override;
  bool firstPoint(OdGePoint3d& point) const override;
  OdResult setRange(double start, double end) override;
  void subAppended() override { vertices_.store(*this); }
  void subClose() override { vertices_.store(*this); }
  std::unique_ptr<OdDbObject> keptState() const override;

 private:
  OdResult setClosed(bool closed);
  OdResult setLinetypeGeneration(bool on);
  bool isSplineFit() const { return type_ >= OdDb::k2dQuadraticPoly; }
  OdArray<OdDb2dVertex*> ownVertices() const;    // without those that fitting made
  OdArray<OdDb2dVertex*> drawnVertices() const;  // those alone, where there are any
  void removeMadeVertices();
  void fitArcs();
  void fitSpline();
  void changeVertices(const std::function<void(OdDb2dVertex&)>& change);

  OwnedEntities vertices_;
  double startWidth_ = 0, endWidth_ = 0;
  OdDb::Poly2dType type_ = OdDb::k2dSimplePoly;
};

// Takes a vertex out of a free polyline.
inline std::unique_ptr<OdDb2dVertex> kvdbRemoveVertext(OdDb2dPolyline* polyline, OdDb2dVertex* vertex) {
  return polyline ? polyline->removeVertex(vertex) : nullptr;
}
