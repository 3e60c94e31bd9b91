// Access to polylines for FILLET, CHAMFER and similar commands: one curve for intersections, plus the mapping from its
// segments to polyline vertices.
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
  // In world coordinates. The parameter is the segment index plus a fraction. Segments of zero length are omitted.
  const OdGeCompositeCurve3d& AcGePolyline() const { return curve_; }
  double paramOf(const OdGePoint3d& point, const OdGeTol& tol = OdGeContext::gTol) const;
  // Splits a parameter into segment index and fraction. At a vertex returns the segment that starts there, at the end
  // the last one.
  double globalToLocalParam(double param, int& segment) const;
  bool GetPolylineVert(int segment, int& vertex) const;  // index of the segment's start vertex

 protected:
  // If `carrier` is given, extends the straight end segments of an open polyline until they meet that line.
  OdResult setCurve(const PlanarPolyline* polyline, const OdGeLine3d* carrier);

 private:
  OdGeCompositeCurve3d curve_;
  std::vector<int> vertices_;  // start vertex per segment
};

class KvedLwPolyLine : public KvedPolyLine {
 public:
  OdResult Set(const OdDbPolyline* polyline, const OdGeLine3d* carrier = nullptr);
};

// Reads and writes a simple 2D polyline by vertex index, with points in world coordinates. Changes apply to the
// vertices immediately.
class Kved2dPolyLine : public KvedPolyLine {
 public:
  OdResult Set(OdDb2dPolyline* polyline, const OdGeLine3d* carrier = nullptr);

  int numVerts() const;
  bool isClosed() const;
  OdResult segType(int index, int& type) const;  // `type` is an OdDbPolyline::SegType
  OdResult getLineSegAt(int index, OdGeLineSeg3d& segment) const;
  OdResult getArcSegAt(int index, OdGeCircArc3d& arc) const;  // always about the polyline's normal
  OdResult getBulgeAt(int index, double& bulge) const;
  OdResult setBulgeAt(int index, double bulge);
  OdResult getWidthsAt(int index, double& startWidth, double& endWidth) const;
  OdResult setWidthsAt(int index, double startWidth, double endWidth);
  OdResult getPointAt(int index, OdGePoint3d& point) const;
  OdResult setPointAt(int index, const OdGePoint3d& point, double bulge, double startWidth, double endWidth);
  OdResult addVertexAt(int index, const OdGePoint3d& point, double bulge, double startWidth, double endWidth);
  OdResult removeVertexAt(int index);
  OdDb2dVertex* getVertexAt(int index) const;  // null if out of range

 private:
  template <class Change>
  OdResult changeVertex(int index, Change change);

  OdDb2dPolyline* polyline_ = nullptr;
};
