// Areas with more edges than pixels. To put the edges of each row in order takes minutes where there are a million;
// here it is counted how many of them cross a row where.
#pragma once
#include <span>

#include "core/array.h"
#include "geometry/point.h"
#include "graphics/hairline.h"

// How many rows the edges of an outline cross there, all together.
double crossedRows(std::span<const OdGePoint2d> outline, int top, int bottom);
// What an area covers of each pixel in the box, up to 255: row by row, each so many bytes after the one before.
void coverCrowded(std::span<const OdGePoint2dArray> loops, bool nonZero, const PixelBox& box, unsigned char* covered,
                  int bytesPerRow);
// Each of them once, on all processors.
void forEachRow(int top, int bottom, const std::function<void(int)>& work);
int rowsAtOnce();
