// Vertices of 2D and 3D polylines: database objects that belong to the polyline.
#pragma once
#include "entities/entity.h"

namespace OdDb {
enum Vertex2dType { k2dSimpleVertex = 0, k2dControlVertex = 1, k2dSplineVertex = 2, k2dCurveFitVertex = 3 };
enum Vertex3dType { k3dSimpleVertex = 0, k3dControlVertex = 1, k3dSplineVertex = 2 };
}  // namespace OdDb

class OdDbVertex : public OdDbEntity {
  ODRX_DECLARE(OdDbVertex)
 public:
  const OdGePoint3d& position() const { return position_; }
  OdResult setPosition(const OdGePoint3d& position);
  OdResult getGripPoints(OdGePoint3dArray& points) const override;

 protected:
  OdDbVertex() = default;
  explicit OdDbVertex(const OdGePoint3d& position) : position_(position) {}
  void subClose() override;
  void subErase(bool erasing) override;
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;

  OdGePoint3d position_;
};

// A vertex of a 2D polyline. The position is in the ECS of the polyline; OdDb2dPolyline::vertexPosition converts it to
// world coordinates.
class OdDb2dVertex : public OdDbVertex {
  ODRX_CLASS(OdDb2dVertex, OdDbVertex)
 public:
  OdDb2dVertex() = default;
  explicit OdDb2dVertex(const OdGePoint3d& position, double bulge = 0, double startWidth = 0, double endWidth = 0,
                        double tangent = 0, int identifier = 0);

  double bulge() const { return bulge_; }
  OdResult setBulge(double bulge);
  double startWidth() const { return startWidth_; }
  OdResult setStartWidth(double width);
  double endWidth() const { return endWidth_; }
  OdResult setEndWidth(double width);
  double tangent() const { return tangent_; }  // ECS angle, for curve fitting
  OdResult setTangent(double angle);
  bool isTangentUsed() const { return tangentUsed_; }
  OdResult useTangent(bool use = true);
  OdResult ignoreTangent() { return useTangent(false); }
  OdDb::Vertex2dType vertexType() const { return type_; }
  OdResult setVertexType(OdDb::Vertex2dType type);
  int identifier() const { return identifier_; }

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  double bulge_ = 0, startWidth_ = 0, endWidth_ = 0, tangent_ = 0;
  int identifier_ = 0;
  bool tangentUsed_ = false;
  OdDb::Vertex2dType type_ = OdDb::k2dSimpleVertex;
};

// A vertex of a 3D polyline or polygon mesh. If the owner is smoothed, it may be a control vertex.
class SpaceVertex : public OdDbVertex {
 public:
  OdDb::Vertex3dType vertexType() const { return type_; }
  OdResult setVertexType(OdDb::Vertex3dType type);

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  using OdDbVertex::OdDbVertex;
  virtual int ownerFlag() const = 0;  // flag in DXF group 70 for the type of the owner

 private:
  OdDb::Vertex3dType type_ = OdDb::k3dSimpleVertex;
};

class OdDb3dPolylineVertex : public SpaceVertex {
  ODRX_CLASS(OdDb3dPolylineVertex, OdDbVertex)
 public:
  OdDb3dPolylineVertex() = default;
  explicit OdDb3dPolylineVertex(const OdGePoint3d& position) : SpaceVertex(position) {}

 private:
  int ownerFlag() const override { return 32; }
};

OdDbObjectIdArray vertexIdsOf(const OdDbEntity& polyline);  // ordered; empty for other entities
