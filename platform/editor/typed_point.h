// Points as people type them: 10,20  10'6",3  @5,0  @10<45  5<30,2  5<30<60  *0,0  #5,0 (not relative, whatever is
// usual)
#pragma once
#include "core/text.h"
#include "geometry/point.h"

// In the UCS. @ counts from `from`; an asterisk means world coordinates; a missing Z is the elevation, or that of
// `from`. False when the text is no point.
bool pointFromText(std::wstring_view text, const OdGePoint3d& from, OdGePoint3d& point);
