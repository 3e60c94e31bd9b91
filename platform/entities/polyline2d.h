#pragma once
#include "entities/owned_entities.h"
#include "entities/planar_polyline.h"
#include "entities/vertex.h"

namespace OdDb {
enum Poly2dType { k2dSimplePoly = 0, k2dCurveFitPoly = 1, k2dQuadraticPoly = 2, k2dCubicPoly = 3 };
}

// A planar polyline whose vertices are database objects. A curve-fit or spline-fit one contains both its original
// vertices and those created by fitting; parameters refer to the ones that are drawn.
class OdDb2dPolyline : public PlanarPolyline {
  ODRX_CLASS(OdDb2dPolyline, OdDbCurve)
 public:
  OdDb2dPolyline() = default;
  // Points are in the ECS. `bulges` is empty or has one value per point.
  OdDb2dPolyline(OdDb::Poly2dType type, const OdGePoint3dArray& points, double elevation = 0, bool closed = false,
                 double startWidth = 0, double endWidth = 0, const OdGeDoubleArray& bulges = {});

  OdDb::Poly2dType polyType() const { return type_; }
  OdResult convertToPolyType(OdDb::Poly2dType type);  // repeats the fit; SPLINESEGS segments per vertex
  OdResult straighten();                              // removes fit vertices, bulges and tangents
  void keepFit();                                     // turns the fit result into an ordinary polyline
  // Changes the shape of a curve-fit polyline, which stays fitted. Remaining vertices keep their types and tangents.
  OdResult setFittedShape(const OdGiPolyline& shape);
  // Arcs that respect the tangents of the vertices.
  OdResult curveFit() { return convertToPolyType(OdDb::k2dCurveFitPoly); }

  OdResult makeClosed() { return setClosed(true); }
  OdResult makeOpen() { return setClosed(false); }
  bool isLinetypeGenerationOn() const { return plinegen_; }  // the dash pattern continues through the vertices
  OdResult setLinetypeGenerationOn() { return setLinetypeGeneration(true); }
  OdResult setLinetypeGenerationOff() { return setLinetypeGeneration(false); }
  double defaultStartWidth() const { return startWidth_; }
  OdResult setDefaultStartWidth(double width);
  double defaultEndWidth() const { return endWidth_; }
  OdResult setDefaultEndWidth(double width);

  // The vertices that aren't erased, in order. Use these for reading only; to change a stored polyline use
  // openVertex().
  OdArray<OdDb2dVertex*> vertices() const { return vertices_.as<OdDb2dVertex>(); }
  Opened<OdDb2dVertex> openVertex(OdDbObjectId id, OdDb::OpenMode mode) const { return open<OdDb2dVertex>(id, mode); }
  OdDbObjectId appendVertex(std::unique_ptr<OdDb2dVertex> vertex);
  OdDbObjectId insertVertexAt(const OdDb2dVertex* after, std::unique_ptr<OdDb2dVertex> vertex);  // null: at the front
  std::unique_ptr<OdDb2dVertex> removeVertex(OdDb2dVertex* vertex);  // for a stored polyline: erases it, returns null
  OdGePoint3d vertexPosition(const OdDb2dVertex& vertex) const;      // WCS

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
  OdArray<OdDb2dVertex*> ownVertices() const;    // without those created by fitting
  OdArray<OdDb2dVertex*> drawnVertices() const;  // those created by fitting, if any
  void removeMadeVertices();
  void fitArcs();
  void fitSpline();
  void changeVertices(const std::function<void(OdDb2dVertex&)>& change);

  OwnedEntities vertices_;
  double startWidth_ = 0, endWidth_ = 0;
  OdDb::Poly2dType type_ = OdDb::k2dSimplePoly;
};

inline std::unique_ptr<OdDb2dVertex> kvdbRemoveVertext(OdDb2dPolyline* polyline, OdDb2dVertex* vertex) {
  return polyline ? polyline->removeVertex(vertex) : nullptr;
}
