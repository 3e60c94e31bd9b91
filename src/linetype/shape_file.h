// Writes shape source files (.shp): converts lines to the pen movements of a named shape.
#pragma once
#include "core/array.h"
#include "core/text.h"
#include "geometry/point.h"

// A path of the pen, in drawing units relative to the insertion point.
using PenPath = OdGePoint2dArray;

struct ShapeCode {
  std::vector<OdString> items;
  int bytes = 0;  // size in bytes without the end mark
};
constexpr int kMostShapeBytes = 2000;
// `resolution` is the number of grid units along the longer side. The shape has the original size if inserted at height
// 1.
ShapeCode encodeShape(const std::vector<PenPath>& paths, int resolution);
double extentOf(const std::vector<PenPath>& paths);
// Factors less than 254 whose product is `value`; empty if there are none.
std::vector<int> factorsOf(int64_t value);

bool hasShape(const OdString& path, const OdString& name);
// Adds the shape, or replaces the one of that name. Keeps everything else in the file.
bool writeShape(const OdString& path, const OdString& name, const ShapeCode& code);
