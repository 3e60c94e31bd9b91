// Polylines as the corner commands see them: one curve, whose segments lead back to vertices.
#pragma once
#include "geometry/composite3d.h"

class OdDb2dPolyline;
class OdDb2dVertex;
class OdDbPolyline;
class OdGeCircArc3d;
class OdGeLine3d;
class OdGeLineSeg3d;
class PlanarPolyline;

class KvedPolyLine {
 public:
  // In the world; the parameter is the number of the segment plus a fraction. Segments without length have no number.
  const OdGeCompositeCurve3d& AcGePolyline() const { return curve_; }
  double paramOf(const OdGePoint3d& point, const OdGeTol& tol = OdGeContext::gTol) const;
  // A vertex belongs to the segment that starts there, the far end to the last one.
  double globalToLocalParam(double param, int& segment) const;
  bool GetPolylineVert(int segment, int& vertex) const;  // the vertex that starts it

 protected:
  // With a line, straight end segments of an open polyline reach as far as it takes to meet that line.
  OdResult setCurve(const PlanarPolyline* polyline, const OdGeLine3d* carrier);

 private:
  OdGeCompositeCurve3d curve_;
  std::vector<int> vertices_;  // per segment
};

class KvedLwPolyLine : public KvedPolyLine {
 public:
  OdResult Set(const OdDbPolyline* polyline, const OdGeLine3d* carrier = nullptr);
};

// Reads and writes a simple 2D polyline by vertex number, points in the world. Writes go to the vertices at once.
class Kved2dPolyLine : public KvedPolyLine {
 public:
  OdResult Set(OdDb2dPolyline* polyline, const OdGeLine3d* carrier = nullptr);

  int numVerts() const;
  bool isClosed() const;
  OdResult segType(int index, int& type) const;  // an OdDbPolyline::SegType
  OdResult getLineSegAt(int index, OdGeLineSeg3d& segment) const;
  OdResult getArcSegAt(int index, OdGeCircArc3d& arc) const;  // about the polyline's normal, whatever the bulge's sign
  OdResult getBulgeAt(int index, double& bulge) const;
  OdResult setBulgeAt(int index, double bulge);
  OdResult getWidthsAt(int index, double& startWidth, double& endWidth) const;
  OdResult setWidthsAt(int index, double startWidth, double endWidth);
  OdResult getPointAt(int index, OdGePoint3d& point) const;
  OdResult setPointAt(int index, const OdGePoint3d& point, double bulge, double startWidth, double endWidth);
  OdResult addVertexAt(int index, const OdGePoint3d& point, double bulge, double startWidth, double endWidth);
  OdResult removeVertexAt(int index);
  OdDb2dVertex* getVertexAt(int index) const;  // null outside

 private:
  template <class Change>
  OdResult changeVertex(int index, Change change);

  OdDb2dPolyline* polyline_ = nullptr;
};
