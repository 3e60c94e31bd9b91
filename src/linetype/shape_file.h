// Shape files as text (.shp): drawn lines become the pen movements of a named shape.
#pragma once
#include "core/array.h"
#include "core/text.h"
#include "geometry/point.h"

// One way of the pen, in drawing units from the insertion point.
using PenWay = OdGePoint2dArray;

struct ShapeCode {
  std::vector<OdString> items;
  int bytes = 0;  // that they take, without the end mark
};
constexpr int kMostShapeBytes = 2000;
// The larger side of the lines is `resolution` units long. The shape draws them at their own size.
ShapeCode encodeShape(const std::vector<PenWay>& ways, int resolution);
double extentOf(const std::vector<PenWay>& ways);
// Numbers below 254 whose product it is; empty when there are none.
std::vector<int> factorsOf(int64_t value);

bool hasShape(const OdString& path, const OdString& name);
// Adds the shape, or puts it in place of the one of that name. Everything else in the file stays.
bool writeShape(const OdString& path, const OdString& name, const ShapeCode& code);
