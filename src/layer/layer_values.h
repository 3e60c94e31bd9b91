// Prompts for layer properties, which -LAYER and VPLAYER share. They return null, nullopt or an empty string if
// cancelled.
#pragma once
#include <optional>

#include "core/color.h"
#include "database/id.h"

OdDbObjectId askLayerLinetype();  // loads missing linetypes; "?" lists them
std::optional<OdDb::LineWeight> askLayerLineweight();
std::optional<int> askLayerTransparency();  // percent
OdString askLayerPlotStyle();
