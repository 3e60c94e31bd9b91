/*
 * Holds tables that give lines, arcs, splines, polylines, planar shapes and meshes their named
 * properties: a row joins a name to a function that reads the value and, where editing is
 * possible, one that writes it. List rows such as Coordinates instead have a count, a reader and a
 * writer for one item. Many readers return an empty value where there is nothing to show, and
 * writers return eOutOfRange for numbers they refuse. Lists of points are converted to and from
 * the user's coordinate system here, while single points are handed over unconverted. Fitted
 * polylines and smoothed polygon meshes are computed again after a vertex has moved.
 */
#include "core/variables.h"
#include "editor/coordinates.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/ellipse.h"
#include "entities/face.h"
#include "entities/helix.h"
#include "entities/line.h"
#include "entities/mline.h"
#include "entities/point.h"
#include "entities/polyline.h"
#include "entities/polyline2d.h"
#include "entities/polyline3d.h"
#include "entities/ray.h"
#include "entities/shape.h"
#include "entities/solid.h"
#include "entities/spline.h"
#include "entities/vertex.h"
#include "entities/xline.h"
#include "objects/object_access.h"
#include "solids/polyface_mesh.h"
#include "solids/polygon_mesh.h"
#include "solids/sub_d_mesh.h"

namespace {

std::optional<double> areaOf(const OdDbCurve& curve) {
  double area = 0;
  return curve.getArea(area) == eOk ? std::optional(area) : std::nullopt;
}
// The length is the distance from the start to the end parameter. eOk counts as false, hence the
// negations, and && keeps getDistAtParam from using an end parameter that couldn't be determined.
std::optional<double> lengthOf(const OdDbCurve& curve) {
  double end = 0, length = 0;
  return !curve.getEndParam(end) && !curve.getDistAtParam(end, length) ? std::optional(length) : std::nullopt;
}
std::optional<OdGePoint3d> startOf(const OdDbCurve& curve) {
  OdGePoint3d point;
  return curve.getStartPoint(point) == eOk ? std::optional(point) : std::nullopt;
}
std::optional<OdGePoint3d> endOf(const OdDbCurve& curve) {
  OdGePoint3d point;
  return curve.getEndPoint(point) == eOk ? std::optional(point) : std::nullopt;
}
std::vector<double> inUcs(const OdGePoint3d& point) {
  const OdGePoint3d ucs = kvdbWcs2Ucs(point);
  return {ucs.x, ucs.y, ucs.z};
}
// Needs at least three numbers. Further ones, such as the weight of a control point, are ignored.
OdGePoint3d fromUcs(const std::vector<double>& numbers) {
  return kvdbUcs2Wcs(OdGePoint3d(numbers[0], numbers[1], numbers[2]));
}

// ---- Lines, circles and arcs ----

const Rows<OdDbLine> line{{L"Thickness", &OdDbLine::thickness, &OdDbLine::setThickness},
                          {L"StartPoint", &OdDbLine::startPoint, &OdDbLine::setStartPoint},
                          {L"EndPoint", &OdDbLine::endPoint, &OdDbLine::setEndPoint},
                          {L"Delta", [](const OdDbLine& l) { return l.endPoint() - l.startPoint(); }},
                          {L"Length", [](const OdDbLine& l) { return l.startPoint().distanceTo(l.endPoint()); }},
                          {L"Angle", [](const OdDbLine& l) {
                             // The angle is measured in the XY plane of the user's coordinate
                             // system, as z isn't used. atan2 gives -π to π, so negative results
                             // are raised by a turn: the direction (0, -1) gives -π/2 and is shown
                             // as 3π/2.
                             const OdGeVector3d along = kvdbWcs2Ucs(l.endPoint() - l.startPoint());
                             const double angle = std::atan2(along.y, along.x);
                             return angle < 0 ? angle + Oda2PI : angle;
                           }}};

// Existing radii may be 0, but users can't enter 0.
template <class Round>
OdResult resize(Round& object, double radius) {
  // The test is written so that it also refuses negative numbers and NaN. The diameter and
  // circumference of a circle come here as well, after their conversion to a radius.
  return radius > 0 ? object.setRadius(radius) : eOutOfRange;
}

// The end angle within one turn, for display: the stored one exceeds a full turn if the arc crosses the zero direction.
template <class Round>
double endInTurn(const Round& object) {
  const double end = object.endAngle();
  // Without the tolerance, an end at 2π with a small rounding error would be shown as almost 0. An
  // end at 5π/2 is shown as π/2, whereas one at exactly 2π stays. Only the display changes;
  // setEndAngle gets the number entered.
  return end > Oda2PI + 1e-9 ? end - Oda2PI : end;
}

// The total angle comes from the length divided by the radius: a length of π at radius 2 gives
// π/2. Radius 0 can occur in existing arcs and would divide by zero, so it gives 0.
const Rows<OdDbArc> arc{
    {L"Thickness", &OdDbArc::thickness, &OdDbArc::setThickness},
    {L"StartPoint", startOf},
    {L"Center", &OdDbArc::center, &OdDbArc::setCenter},
    {L"EndPoint", endOf},
    {L"Radius", &OdDbArc::radius, resize<OdDbArc>},
    {L"StartAngle", &OdDbArc::startAngle, &OdDbArc::setStartAngle},
    {L"EndAngle", endInTurn<OdDbArc>, &OdDbArc::setEndAngle},
    {L"TotalAngle", [](const OdDbArc& a) { return a.radius() > 0 ? *lengthOf(a) / a.radius() : 0; }},
    {L"ArcLength", lengthOf},
    {L"Area", areaOf},
    {L"Normal", &OdDbArc::normal}};

// Diameter, circumference and area are edited through the radius: a diameter of 10 sets the radius
// 5, an area of 9π the radius 3. The area is tested before the square root is taken, because the
// root of a negative number would be NaN.
const Rows<OdDbCircle> circle{
    {L"Thickness", &OdDbCircle::thickness, &OdDbCircle::setThickness},
    {L"Center", &OdDbCircle::center, &OdDbCircle::setCenter},
    {L"Radius", &OdDbCircle::radius, resize<OdDbCircle>},
    {L"Diameter", [](const OdDbCircle& c) { return 2 * c.radius(); },
     [](OdDbCircle& c, double diameter) { return resize(c, diameter / 2); }},
    {L"Circumference", [](const OdDbCircle& c) { return Oda2PI * c.radius(); },
     [](OdDbCircle& c, double length) { return resize(c, length / Oda2PI); }},
    {L"Area", areaOf,
     [](OdDbCircle& c, double area) { return area > 0 ? c.setRadius(std::sqrt(area / OdaPI)) : eOutOfRange; }},
    {L"Normal", &OdDbCircle::normal}};

// Takes both radii because the ellipse is defined by its major axis and a ratio: changing one
// radius must adapt the ratio so that the other stays. With radii 10 and 5, a new major radius of
// 20 gives the ratio 0.25.
OdResult setRadii(OdDbEllipse& e, double major, double minor) {
  if (major <= 0 || minor <= 0 || minor > major) return eOutOfRange;
  // The axis is brought to length 1 before scaling, so it keeps its direction. Start and end are
  // passed as parameters, not angles, so an elliptical arc keeps its parameter range when its
  // radii change.
  return e.setParametric(e.center(), e.normal(), e.majorAxis().normal() * major, minor / major, e.startParam(),
                         e.endParam());
}
const Rows<OdDbEllipse> ellipse{{L"StartPoint", startOf},
                                {L"Center", &OdDbEllipse::center, &OdDbEllipse::setCenter},
                                {L"EndPoint", endOf},
                                {L"MajorRadius", &OdDbEllipse::majorRadius,
                                 [](OdDbEllipse& e, double radius) { return setRadii(e, radius, e.minorRadius()); }},
                                {L"MinorRadius", &OdDbEllipse::minorRadius,
                                 [](OdDbEllipse& e, double radius) { return setRadii(e, e.majorRadius(), radius); }},
                                {L"RadiusRatio", &OdDbEllipse::radiusRatio, &OdDbEllipse::setRadiusRatio},
                                {L"StartAngle", &OdDbEllipse::startAngle, &OdDbEllipse::setStartAngle},
                                {L"EndAngle", endInTurn<OdDbEllipse>, &OdDbEllipse::setEndAngle},
                                {L"MajorAxis", [](const OdDbEllipse& e) { return OdGeVector3d(e.majorAxis()); }},
                                {L"MinorAxis", &OdDbEllipse::minorAxis},
                                {L"Length", lengthOf},
                                {L"Area", areaOf}};

// Rays and construction lines have the same functions, so one template makes both tables. The
// second point isn't stored but lies one unit from the base point: with the base at the origin,
// entering (3, 4) sets the direction and reads back as (0.6, 0.8). Moving the base point moves the
// second point along.
template <class T>
Rows<T> unbounded() {
  return {{L"BasePoint", &T::basePoint, &T::setBasePoint},
          {L"SecondPoint", [](const T& l) { return l.basePoint() + l.unitDir(); },
           [](T& l, const OdGePoint3d& point) { return l.setUnitDir(point - l.basePoint()); }},
          {L"Direction", &T::unitDir, &T::setUnitDir}};
}
const Rows<OdDbRay> ray = unbounded<OdDbRay>();
const Rows<OdDbXline> xline = unbounded<OdDbXline>();

// ---- Splines ----

bool isHelix(const OdDbSpline& spline) { return spline.isKindOf(OdDbHelix::desc()); }
// Spline rows also meet helices, since OdDbHelix is a kind of OdDbSpline; their spline data gives
// an empty value. The argument is computed before the test, so it must be something that can be
// read from a helix too.
template <class V>
std::optional<V> unlessHelix(const OdDbSpline& spline, V value) {
  return isHelix(spline) ? std::nullopt : std::optional(value);
}
std::optional<OdGeVector3d> tangentOf(const OdDbSpline& spline, bool atEnd) {
  OdGeVector3d start, end;
  if (isHelix(spline) || !spline.hasFitData() || spline.getFitTangents(start, end) != eOk) return std::nullopt;
  return atEnd ? end : start;
}
// A closed spline has the same tangent at its start and end.
OdResult setTangent(OdDbSpline& spline, const OdGeVector3d& tangent, bool atEnd) {
  const bool both = spline.isClosed();
  // setFitTangents wants both tangents, so the one that isn't edited is read and passed back. On
  // an open spline, a new end tangent goes with the old start tangent; on a closed one the new
  // tangent goes to both places.
  return spline.setFitTangents(atEnd && !both ? *tangentOf(spline, false) : tangent,
                               atEnd || both ? tangent : *tangentOf(spline, true));
}
// A helix gets empty values for single properties, but 0 items for lists, so there is no item to
// ask for. Length and Area have no such test and are given for a helix too.
const Rows<OdDbSpline> spline{
    {L"NumberOfControlPoints", [](const OdDbSpline& s) { return unlessHelix(s, s.numControlPoints()); }},
    {L"ControlPoints", [](const OdDbSpline& s) { return isHelix(s) ? 0 : s.numControlPoints(); },
     [](const OdDbSpline& s, int i) {
       OdGePoint3d point;
       s.getControlPointAt(i, point);
       std::vector<double> numbers = inUcs(point);
       numbers.push_back(s.isRational() ? s.weightAt(i) : 1);
       return numbers;
     },
     [](OdDbSpline& s, int i, const std::vector<double>& numbers) {
       if (numbers[3] <= 0) return eOutOfRange;
       // For a spline without weights, 1 counts as unchanged, so moving a point doesn't touch the
       // weights. A different weight is set on its own; the coordinates are used only if the
       // weight is the stored one.
       if (numbers[3] != (s.isRational() ? s.weightAt(i) : 1)) return s.setWeightAt(i, numbers[3]);
       return s.setControlPointAt(i, fromUcs(numbers));
     },
     nullptr},
    {L"NumberOfFitPoints",
     [](const OdDbSpline& s) { return s.hasFitData() ? unlessHelix(s, s.numFitPoints()) : std::nullopt; }},
    {L"FitPoints", [](const OdDbSpline& s) { return isHelix(s) || !s.hasFitData() ? 0 : s.numFitPoints(); },
     [](const OdDbSpline& s, int i) {
       OdGePoint3d point;
       s.getFitPointAt(i, point);
       return inUcs(point);
     },
     [](OdDbSpline& s, int i, const std::vector<double>& numbers) { return s.setFitPointAt(i, fromUcs(numbers)); },
     nullptr},
    {L"Degree", [](const OdDbSpline& s) { return unlessHelix(s, s.degree()); }},
    {L"Closed", [](const OdDbSpline& s) { return unlessHelix(s, s.isClosed()); }},
    {L"StartPoint", [](const OdDbSpline& s) { return isHelix(s) ? std::nullopt : startOf(s); }},
    {L"EndPoint", [](const OdDbSpline& s) { return isHelix(s) ? std::nullopt : endOf(s); }},
    {L"StartTangent", [](const OdDbSpline& s) { return tangentOf(s, false); },
     [](OdDbSpline& s, const OdGeVector3d& tangent) { return setTangent(s, tangent, false); }},
    {L"EndTangent", [](const OdDbSpline& s) { return tangentOf(s, true); },
     [](OdDbSpline& s, const OdGeVector3d& tangent) { return setTangent(s, tangent, true); }},
    {L"FitTolerance",
     [](const OdDbSpline& s) { return s.hasFitData() ? unlessHelix(s, s.fitTolerance()) : std::nullopt; },
     &OdDbSpline::setFitTol},
    {L"Length", lengthOf},
    {L"Area", areaOf}};

const Rows<OdDbHelix> helix{
    {L"Position", &OdDbHelix::axisPoint, [](OdDbHelix& h, const OdGePoint3d& point) { return h.setAxisPoint(point); }},
    {L"Height", &OdDbHelix::height, &OdDbHelix::setHeight},
    {L"Turns", &OdDbHelix::turns, &OdDbHelix::setTurns},
    {L"TurnHeight", &OdDbHelix::turnHeight, &OdDbHelix::setTurnHeight},
    {L"BaseRadius", &OdDbHelix::baseRadius, &OdDbHelix::setBaseRadius},
    {L"TopRadius", &OdDbHelix::topRadius, &OdDbHelix::setTopRadius},
    {L"Twist", [](const OdDbHelix& h) { return int(h.twist()); },
     [](OdDbHelix& h, int twist) { return h.setTwist(twist); }},
    {L"Constrain", &OdDbHelix::constrain, &OdDbHelix::setConstrain}};

// ---- Polylines ----

const Rows<OdDbPolyline> polyline{{L"Thickness", &OdDbPolyline::thickness, &OdDbPolyline::setThickness},
                                  {L"Coordinates", &OdDbPolyline::numVerts,
                                   [](const OdDbPolyline& p, int i) {
                                     OdGePoint3d point;
                                     double start = 0, end = 0;
                                     p.getPointAt(i, point);
                                     p.getWidthsAt(i, start, end);
                                     const OdGePoint3d ucs = kvdbWcs2Ucs(point);
                                     return std::vector<double>{ucs.x, ucs.y, start, end};
                                   },
                                   [](OdDbPolyline& p, int i, const std::vector<double>& numbers) {
                                     if (numbers[2] < 0 || numbers[3] < 0) return eOutOfRange;
                                     OdGePoint3d point;
                                     p.getPointAt(i, point);
                                     if (OdResult result = p.setWidthsAt(i, numbers[2], numbers[3])) return result;
                                     // Only x and y are entered, so the place in the polyline's
                                     // plane is found from them together with the present point
                                     // and the normal. This matters if the user's coordinate
                                     // system is tilted against the polyline.
                                     const OdGePoint3d place = placeInPlane(numbers[0], numbers[1], point, p.normal());
                                     // Vertices are stored in the polyline's own 2D system, so the
                                     // point is converted from world coordinates and loses its z,
                                     // which the elevation holds for the whole polyline.
                                     return p.setPointAt(i, kvdbWcs2Ecs(place, p.normal()).convert2d());
                                   },
                                   nullptr},
                                  {L"ConstantWidth",
                                   [](const OdDbPolyline& p) {
                                     double width = 0;
                                     return p.getConstantWidth(width) == eOk ? PropertyValue(width) : PropertyValue();
                                   },
                                   [](OdDbPolyline& p, const PropertyValue& value) {
                                     const auto width = fromProperty<double>(value);
                                     return width && *width >= 0 ? p.setConstantWidth(*width) : eOutOfRange;
                                   }},
                                  {L"Elevation", &OdDbPolyline::elevation, &OdDbPolyline::setElevation},
                                  {L"Length", lengthOf},
                                  {L"Area", areaOf},
                                  {L"Closed", &OdDbPolyline::isClosed, &OdDbPolyline::setClosed},
                                  {L"LinetypeGeneration", &OdDbPolyline::hasPlinegen, &OdDbPolyline::setPlinegen}};

// Leaves out the points computed for a fitted curve. The item number in Coordinates refers to this
// filtered list, so its count, reader and writer must all use it: with the vertex types 1, 2, 2,
// 1, item 1 is the fourth vertex. The pointers are those of the polyline's own list.
template <class Polyline, class Vertex>
std::vector<Vertex*> givenVertices(const Polyline& polyline) {
  std::vector<Vertex*> found;
  for (Vertex* vertex : polyline.vertices()) {
    const int type = vertex->vertexType();
    if (type == 0 || type == 1) found.push_back(vertex);  // simple vertices, or control vertices of a fitted curve
  }
  return found;
}
std::vector<OdDb2dVertex*> givenVertices(const OdDb2dPolyline& p) {
  return givenVertices<OdDb2dPolyline, OdDb2dVertex>(p);
}
std::vector<OdDb3dPolylineVertex*> givenVertices(const OdDb3dPolyline& p) {
  return givenVertices<OdDb3dPolyline, OdDb3dPolylineVertex>(p);
}

const Rows<OdDb2dPolyline> polyline2d{
    {L"Thickness", &OdDb2dPolyline::thickness, &OdDb2dPolyline::setThickness},
    {L"Coordinates", [](const OdDb2dPolyline& p) { return givenVertices(p).size(); },
     [](const OdDb2dPolyline& p, int i) {
       const OdDb2dVertex& vertex = *givenVertices(p)[size_t(i)];
       const OdGePoint3d ucs = kvdbWcs2Ucs(p.vertexPosition(vertex));
       return std::vector<double>{ucs.x, ucs.y, vertex.startWidth(), vertex.endWidth()};
     },
     [](OdDb2dPolyline& p, int i, const std::vector<double>& numbers) {
       if (numbers[2] < 0 || numbers[3] < 0) return eOutOfRange;
       OdDb2dVertex& shown = *givenVertices(p)[size_t(i)];
       const OdGePoint3d wanted = placeInPlane(numbers[0], numbers[1], p.vertexPosition(shown), p.normal());
       const auto stored = p.openVertex(shown.objectId(), OdDb::kForWrite);
       OdDb2dVertex& vertex = stored ? *stored : shown;
       vertex.setStartWidth(numbers[2]);
       vertex.setEndWidth(numbers[3]);
       OdGePoint3d place = kvdbWcs2Ecs(wanted, p.normal());
       place.z = vertex.position().z;
       vertex.setPosition(place);
       // Converting to the type that it already has computes the curve anew from the moved control
       // vertex. A simple polyline has no computed points, so nothing is left to do.
       return p.polyType() == OdDb::k2dSimplePoly ? eOk : p.convertToPolyType(p.polyType());
     },
     nullptr},
    {L"ConstantWidth",
     [](const OdDb2dPolyline& p) {
       const auto vertices = p.vertices();
       // Compares both widths of each vertex with the start width of the first. An empty list
       // passes this test without a comparison, which is why isEmpty is asked before the first
       // vertex is read.
       const bool isSame = std::all_of(vertices.begin(), vertices.end(), [&](const OdDb2dVertex* v) {
         return v->startWidth() == vertices[0]->startWidth() && v->endWidth() == vertices[0]->startWidth();
       });
       return isSame && !vertices.isEmpty() ? PropertyValue(vertices[0]->startWidth()) : PropertyValue();
     },
     [](OdDb2dPolyline& p, const PropertyValue& value) {
       const auto width = fromProperty<double>(value);
       if (!width || *width < 0) return eOutOfRange;
       // Unlike Coordinates, this goes through the computed points as well; otherwise a fitted
       // curve would keep its old widths there and the reader, which compares them too, would find
       // no common width.
       for (OdDb2dVertex* shown : p.vertices()) {
         const auto stored = p.openVertex(shown->objectId(), OdDb::kForWrite);
         OdDb2dVertex& vertex = stored ? *stored : *shown;
         vertex.setStartWidth(*width);
         vertex.setEndWidth(*width);
       }
       p.setDefaultStartWidth(*width);
       return p.setDefaultEndWidth(*width);
     }},
    {L"Elevation", &OdDb2dPolyline::elevation, &OdDb2dPolyline::setElevation},
    {L"Length", lengthOf},
    {L"Area", areaOf},
    {L"Closed", &OdDb2dPolyline::isClosed,
     [](OdDb2dPolyline& p, bool closed) { return closed ? p.makeClosed() : p.makeOpen(); }},
    {L"LinetypeGeneration", &OdDb2dPolyline::isLinetypeGenerationOn,
     [](OdDb2dPolyline& p, bool on) { return on ? p.setLinetypeGenerationOn() : p.setLinetypeGenerationOff(); }},
    {L"PolyType", &OdDb2dPolyline::polyType,
     [](OdDb2dPolyline& p, OdDb::Poly2dType type) { return type == p.polyType() ? eOk : p.convertToPolyType(type); }}};

// Vertices have three numbers and no widths. For PolyType, a stored 1 is shown as 2, and entering
// 2 stores 1. Entering 1, the type that 3D polylines lack, gives 0, the simple type, as 0 itself
// does.
const Rows<OdDb3dPolyline> polyline3d{
    {L"Coordinates", [](const OdDb3dPolyline& p) { return givenVertices(p).size(); },
     [](const OdDb3dPolyline& p, int i) { return inUcs(givenVertices(p)[size_t(i)]->position()); },
     [](OdDb3dPolyline& p, int i, const std::vector<double>& numbers) {
       OdDb3dPolylineVertex& shown = *givenVertices(p)[size_t(i)];
       const auto stored = p.openVertex(shown.objectId(), OdDb::kForWrite);
       (stored ? *stored : shown).setPosition(fromUcs(numbers));
       return p.polyType() == OdDb::k3dSimplePoly ? eOk : p.convertToPolyType(p.polyType());
     },
     nullptr},
    {L"Length", lengthOf},
    {L"Area", areaOf},
    {L"Closed", &OdDb3dPolyline::isClosed,
     [](OdDb3dPolyline& p, bool closed) { return closed ? p.makeClosed() : p.makeOpen(); }},
    // The type numbers are those of 2D polylines, which have one more type.
    {L"PolyType", [](const OdDb3dPolyline& p) { return p.polyType() ? int(p.polyType()) + 1 : 0; },
     [](OdDb3dPolyline& p, int type) { return p.convertToPolyType(OdDb::Poly3dType(type ? type - 1 : 0)); }}};

const Rows<OdDbVertex> vertex{{L"Position", &OdDbVertex::position, &OdDbVertex::setPosition}};

// The caps are stored as suppressed, so both directions negate: a cap is shown as on when its
// suppression is off.
const Rows<OdDbMline> mline{
    {L"Coordinates", &OdDbMline::numVertices, [](const OdDbMline& m, int i) { return inUcs(m.vertexAt(i)); },
     [](OdDbMline& m, int i, const std::vector<double>& numbers) { return m.moveVertexAt(i, fromUcs(numbers)); },
     nullptr},
    {L"StyleName", &OdDbMline::style},
    {L"Justification", &OdDbMline::justification, &OdDbMline::setJustification},
    {L"MLineScale", &OdDbMline::scale, &OdDbMline::setScale},
    {L"Closed", &OdDbMline::closedMline, &OdDbMline::setClosedMline},
    {L"StartCaps", [](const OdDbMline& m) { return !m.supressStartCaps(); },
     [](OdDbMline& m, bool on) { return m.setSupressStartCaps(!on); }},
    {L"EndCaps", [](const OdDbMline& m) { return !m.supressEndCaps(); },
     [](OdDbMline& m, bool on) { return m.setSupressEndCaps(!on); }}};

// ---- Points and planar areas ----

const Rows<OdDbPoint> point{{L"Thickness", &OdDbPoint::thickness, &OdDbPoint::setThickness},
                            {L"Coordinates", &OdDbPoint::position, &OdDbPoint::setPosition}};

// The access functions are template arguments and only the corner number is captured. It is
// captured by value, because the row outlives this call. A corner that can't be read gives an
// empty value.
template <class T, OdResult (T::*get)(int, OdGePoint3d&) const, OdResult (T::*set)(int, const OdGePoint3d&)>
Row<T> corner(const wchar_t* name, int i) {
  return {name,
          [i](const T& shape) {
            OdGePoint3d point;
            return (shape.*get)(i, point) == eOk ? std::optional(point) : std::nullopt;
          },
          [i](T& shape, const OdGePoint3d& point) { return (shape.*set)(i, point); }};
}
template <class T>
Rows<T> filled() {
  const auto at = [](const wchar_t* name, int i) {
    return Row<T>(
        name,
        [i](const T& shape) {
          OdGePoint3d point;
          shape.getPointAt(i, point);
          return point;
        },
        [i](T& shape, const OdGePoint3d& point) { return shape.setPointAt(i, point); });
  };
  return {{L"Thickness", &T::thickness, &T::setThickness},
          at(L"Point1", 0),
          at(L"Point2", 1),
          at(L"Point3", 2),
          at(L"Point4", 3)};
}
const Rows<OdDbSolid> solid = filled<OdDbSolid>();
const Rows<OdDbTrace> trace = filled<OdDbTrace>();

Row<OdDbFace> faceEdge(const wchar_t* name, int i) {
  return {name, [i](const OdDbFace& face) { return face.isEdgeVisibleAt(i); },
          [i](OdDbFace& face, bool visible) { return face.setEdgeVisibleAt(i, visible); }};
}
constexpr auto faceCorner = corner<OdDbFace, &OdDbFace::getVertexAt, &OdDbFace::setVertexAt>;
const Rows<OdDbFace> face{faceCorner(L"Point1", 0), faceCorner(L"Point2", 1), faceCorner(L"Point3", 2),
                          faceCorner(L"Point4", 3), faceEdge(L"Edge1", 0),    faceEdge(L"Edge2", 1),
                          faceEdge(L"Edge3", 2),    faceEdge(L"Edge4", 3)};

const Rows<OdDbShape> shape{{L"Thickness", &OdDbShape::thickness, &OdDbShape::setThickness},
                            {L"InsertionPoint", &OdDbShape::position, &OdDbShape::setPosition},
                            {L"Size", &OdDbShape::size, &OdDbShape::setSize},
                            {L"ShapeName", [](const OdDbShape& s) { return OdString(s.name()); }},
                            {L"Rotation", &OdDbShape::rotation, &OdDbShape::setRotation},
                            {L"WidthFactor", &OdDbShape::widthFactor, &OdDbShape::setWidthFactor},
                            {L"Oblique", &OdDbShape::oblique, &OdDbShape::setOblique}};

// ---- Meshes ----

template <class Mesh>
Row<Mesh> meshVertices(int (*count)(const Mesh&)) {
  // The item number is used directly in the mesh's list of vertices, so the given count must cover
  // a run from its start. The caller supplies it because a smoothed polygon mesh shows only a part
  // of that list.
  return {L"Coordinates", count, [](const Mesh& mesh, int i) { return inUcs(mesh.vertices()[size_t(i)]->position()); },
          [](Mesh& mesh, int i, const std::vector<double>& numbers) {
            auto* shown = mesh.vertices()[size_t(i)];
            const auto stored = open<std::decay_t<decltype(*shown)>>(shown->objectId(), OdDb::kForWrite);
            (stored ? *stored : *shown).setPosition(fromUcs(numbers));
            // The constexpr test keeps this from being compiled for polyface meshes, which have no
            // smoothing type. The conversion to the present type computes the smoothed surface
            // from the moved vertex.
            if constexpr (std::is_same_v<Mesh, OdDbPolygonMesh>) {
              if (mesh.polyMeshType() != OdDb::kSimpleMesh) return mesh.convertToPolyMeshType(mesh.polyMeshType());
            }
            return eOk;
          },
          nullptr};
}
// For a smoothed mesh the number of control vertices, which come first.
int givenMeshVertices(const OdDbPolygonMesh& mesh) {
  // The smaller number wins, so that an index stays valid even if fewer vertices are stored than
  // the sizes promise: 4 by 3 gives 12, but 10 if only 10 are stored.
  return std::min(mesh.mSize() * mesh.nSize(), mesh.vertices().length());
}
// The position in this table is the number shown. The simple type stands at 0 and 1, so both can
// be entered, but the search finds the first and shows 0.
constexpr OdDb::PolyMeshType meshTypes[] = {OdDb::kSimpleMesh, OdDb::kSimpleMesh, OdDb::kQuadSurfaceMesh,
                                            OdDb::kCubicSurfaceMesh, OdDb::kBezierSurfaceMesh};

const Rows<OdDbPolygonMesh> polygonMesh{
    meshVertices<OdDbPolygonMesh>(givenMeshVertices),
    {L"MSize", &OdDbPolygonMesh::mSize},
    {L"NSize", &OdDbPolygonMesh::nSize},
    {L"MClosed", &OdDbPolygonMesh::isMClosed,
     [](OdDbPolygonMesh& m, bool on) { return on ? m.makeMClosed() : m.makeMOpen(); }},
    {L"NClosed", &OdDbPolygonMesh::isNClosed,
     [](OdDbPolygonMesh& m, bool on) { return on ? m.makeNClosed() : m.makeNOpen(); }},
    {L"PolyMeshType",
     [](const OdDbPolygonMesh& m) { return int(std::ranges::find(meshTypes, m.polyMeshType()) - meshTypes); },
     [](OdDbPolygonMesh& m, int type) {
       // These limits belong to the five entries of meshTypes and must change with them, because
       // the number is used as an index. A type missing from the table is shown as 5, which can't
       // be entered.
       return type < 0 || type > 4 ? eOutOfRange : m.convertToPolyMeshType(meshTypes[type]);
     }}};

const Rows<OdDbPolyFaceMesh> polyfaceMesh{
    meshVertices<OdDbPolyFaceMesh>([](const OdDbPolyFaceMesh& mesh) { return mesh.vertices().length(); }),
    {L"NumVertices", [](const OdDbPolyFaceMesh& mesh) { return mesh.vertices().length(); }},
    {L"NumFaces", [](const OdDbPolyFaceMesh& mesh) { return mesh.faceRecords().length(); }}};

bool isWatertight(const OdDbSubDMesh& mesh) {
  bool closed = false;
  return mesh.isWatertight(closed) == eOk && closed;
}
std::optional<double> measured(const OdDbSubDMesh& mesh, OdResult (OdDbSubDMesh::*measure)(double&) const) {
  double value = 0;
  return (mesh.*measure)(value) == eOk ? std::optional(value) : std::nullopt;
}

// The volume is computed only for a watertight mesh, as an open one encloses no space; the surface
// area needs no such test. NumFaces counts the subdivided faces, so it depends on the smoothness.
const Rows<OdDbSubDMesh> smoothMesh{
    {L"Smoothness", &OdDbSubDMesh::subDLevel, &OdDbSubDMesh::setSubDLevel},
    {L"NumFaces", &OdDbSubDMesh::numOfSubDividedFaces},
    {L"Watertight", isWatertight},
    {L"SurfaceArea", [](const OdDbSubDMesh& mesh) { return measured(mesh, &OdDbSubDMesh::computeSurfaceArea); }},
    {L"Volume", [](const OdDbSubDMesh& mesh) {
       return isWatertight(mesh) ? measured(mesh, &OdDbSubDMesh::computeVolume) : std::nullopt;
     }}};

}  // namespace
