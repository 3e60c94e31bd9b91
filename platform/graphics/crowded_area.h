// Where there are more edges than pixels. To put the edges of each row in order takes minutes for a million of them;
// here it is counted how many cross a row where.
#pragma once
#include <functional>
#include <span>

#include "core/array.h"
#include "geometry/point.h"
#include "graphics/hairline.h"

// How many rows the edges of an outline cross there, all together.
double crossedRows(std::span<const OdGePoint2d> outline, int top, int bottom);

// Tells the edges of closed outlines, at least those that cross this row.
using Edge = std::function<void(const OdGePoint2d& from, const OdGePoint2d& to)>;
using Edges = std::function<void(int row, const Edge& edge)>;
Edges edgesOf(std::span<const OdGePoint2dArray> loops);
Edges edgesOfStroke(std::span<const OdGePoint2d> line, double width);  // with round ends and corners

// What an area covers of each pixel in the box, up to 255: row by row, each so many bytes after the one before.
void coverCrowded(const Edges& edges, bool nonZero, const PixelBox& box, unsigned char* covered, int bytesPerRow);

// All of them, shared out among the processors.
void forRows(int top, int bottom, const std::function<void(int top, int bottom)>& work);
int processors();
