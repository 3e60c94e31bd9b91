/*
 * Writes points, curves and lists of entities as short texts that a test can compare with a
 * literal. Numbers go through one rounding function, so tiny differences in the geometry don't
 * show. The entity version tries one class after another, and the two kinds of polyline with
 * bulges and widths share a helper for their vertices. Lists are built by calling the version for
 * a single item.
 */
#include "tests/entities/sketch.h"

#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/ellipse.h"
#include "entities/line.h"
#include "entities/point.h"
#include "entities/polyline.h"
#include "entities/polyline2d.h"
#include "entities/polyline3d.h"
#include "entities/ray.h"
#include "entities/xline.h"

// Rounds to four decimals and cuts what says nothing. "10.0000" becomes "10." and then "10": the
// zeros before the point are kept because the search stops at the point. A tiny negative value
// such as -0.00001 ends as "-0" and is turned into "0", so the sign of a rounding error can't fail
// a comparison.
static std::string number(double value) {
  char text[40];
  snprintf(text, sizeof text, "%.4f", value);
  std::string digits = text;
  digits.erase(digits.find_last_not_of('0') + 1);
  if (digits.back() == '.') digits.pop_back();
  return digits == "-0" ? "0" : digits;
}

std::string sketch(const OdGePoint3d& p) {
  std::string text = number(p.x) + "," + number(p.y);
  // Below half of the fourth decimal z would be written as 0 anyway, so it is dropped.
  return std::abs(p.z) < 5e-5 ? text : text + "," + number(p.z);
}

std::string sketch(const OdGePoint3dArray& points) {
  std::string text;
  for (const OdGePoint3d& point : points) text += (text.empty() ? "" : " ") + sketch(point);
  return text;
}

static std::string degrees(double angle) { return number(angle * 180 / OdaPI); }

// Each vertex brings its own leading space, so the result can follow the name of the kind
// directly. Bulge and widths are compared with exactly 0: a bulge of 0.00001 still appears, as
// "b0". One width is enough to write both, as in "w0..0.5".
static std::string chain(const OdGiPolyline& shape) {
  std::string text;
  for (const auto& vertex : shape.vertices) {
    text += " " + number(vertex.point.x) + "," + number(vertex.point.y);
    if (vertex.bulge) text += " b" + number(vertex.bulge);
    if (vertex.startWidth || vertex.endWidth) text += " w" + number(vertex.startWidth) + ".." + number(vertex.endWidth);
  }
  return text + (shape.closed ? " closed" : "");
}

// A cast also accepts derived classes, so an entity of a class derived from OdDbLine reads as
// "line". A class without a branch gives its name, and null gives "nothing".
std::string sketch(const OdDbEntity* entity) {
  std::string text;
  if (auto* line = OdDbLine::cast(entity)) {
    text = "line " + sketch(line->startPoint()) + " " + sketch(line->endPoint());
  } else if (auto* ray = OdDbRay::cast(entity)) {
    text = "ray " + sketch(ray->basePoint()) + " to " + sketch(ray->unitDir().asPoint());
  } else if (auto* xline = OdDbXline::cast(entity)) {
    text = "xline " + sketch(xline->basePoint()) + " to " + sketch(xline->unitDir().asPoint());
  } else if (auto* circle = OdDbCircle::cast(entity)) {
    text = "circle " + sketch(circle->center()) + " r" + number(circle->radius());
  } else if (auto* arc = OdDbArc::cast(entity)) {
    text = "arc " + sketch(arc->center()) + " r" + number(arc->radius()) + " " + degrees(arc->startAngle()) + ".." +
           degrees(arc->endAngle());
  } else if (auto* ellipse = OdDbEllipse::cast(entity)) {
    // The range is the ellipse's parameter in degrees, which differs from the angle seen from the
    // center except at the axes or when the ratio is 1.
    text = "ellipse " + sketch(ellipse->center()) + " " + sketch(ellipse->majorAxis().asPoint()) + " " +
           number(ellipse->radiusRatio()) + " " + degrees(ellipse->startParam()) + ".." + degrees(ellipse->endParam());
  } else if (auto* polyline = OdDbPolyline::cast(entity)) {
    text = "poly" + chain(polyline->shape());
  } else if (auto* heavy = OdDb2dPolyline::cast(entity)) {
    text = "poly2d" + chain(heavy->shape());
  } else if (auto* spatial = OdDb3dPolyline::cast(entity)) {
    text = "poly3d";
    for (const auto* vertex : spatial->vertices()) text += " " + sketch(vertex->position());
    if (spatial->isClosed()) text += " closed";
  } else if (auto* point = OdDbPoint::cast(entity)) {
    text = "point " + sketch(point->position());
  } else {
    text = entity ? utf8(entity->isA()->name()) : "nothing";
  }
  // A normal along the z axis is left out as the usual case; a flat curve seen from below gets "
  // n0,0,-1".
  if (entity && entity->normal() != OdGeVector3d::kZAxis) text += " n" + sketch(entity->normal().asPoint());
  return text;
}

// The two arrays have different element types, but both offer get(), which leads to the version
// for one entity.
template <class Array>
static std::string joined(const Array& entities) {
  std::string text;
  for (const auto& entity : entities) text += (text.empty() ? "" : " | ") + sketch(entity.get());
  return text;
}
std::string sketch(const OdDbCurveArray& curves) { return joined(curves); }
std::string sketch(const OdDbEntityArray& entities) { return joined(entities); }
