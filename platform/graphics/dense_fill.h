// Antialiased filling of areas that have more edges than pixels. Sorting the edges of each row would take minutes for a
// million of them; instead, the crossings are counted per subpixel.
#pragma once
#include <functional>
#include <span>

#include "core/array.h"
#include "geometry/point.h"
#include "graphics/hairline.h"

// Total number of rows that the edges of an outline cross between top and bottom.
double crossedRows(std::span<const OdGePoint2d> outline, int top, int bottom);

// Calls `edge` for each edge of closed outlines that crosses the row, possibly also for others.
using Edge = std::function<void(const OdGePoint2d& from, const OdGePoint2d& to)>;
using Edges = std::function<void(int row, const Edge& edge)>;
Edges edgesOf(std::span<const OdGePoint2dArray> loops);
Edges edgesOfStroke(std::span<const OdGePoint2d> line, double width);  // with round caps and joins

// Writes the coverage (0 to 255) of each pixel in the box, row by row with the given stride.
void rasterizeDense(const Edges& edges, bool nonZero, const PixelBox& box, unsigned char* covered, int bytesPerRow);

// Calls `work` for all rows, divided among the processors.
void forRows(int top, int bottom, const std::function<void(int top, int bottom)>& work);
int processors();
