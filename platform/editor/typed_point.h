// Parser for coordinates as typed by users: 10,20  10'6",3  @5,0  @10<45  5<30,2  5<30<60  *0,0  #5,0 (absolute, even
// if relative input is the default)
#pragma once
#include "core/text.h"
#include "geometry/point.h"

// Returns the point in UCS, or false if the text isn't a point. "@" is relative to `from`, "*" means world coordinates.
// A missing Z is the current elevation, or that of `from` for relative points.
bool pointFromText(std::wstring_view text, const OdGePoint3d& from, OdGePoint3d& point);
