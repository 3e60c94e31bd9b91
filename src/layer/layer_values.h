// Questions for a property that layers are to get, everywhere or in some viewports. Without an answer there is nothing
// to change.
#pragma once
#include <optional>

#include "core/color.h"
#include "database/id.h"

OdDbObjectId askLayerLinetype();  // loaded when the drawing lacks it; "?" lists them
std::optional<OdDb::LineWeight> askLayerLineweight();
std::optional<int> askLayerTransparency();  // percent
OdString askLayerPlotStyle();
