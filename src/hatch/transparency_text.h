// Converts HPTRANSPARENCY to and from text: "." (current), ByLayer, ByBlock, or a percentage up to 90.
#pragma once
#include <optional>

#include "core/color.h"

using HatchTransparency = std::optional<OdCmTransparency>;  // empty: the current transparency

std::optional<HatchTransparency> transparencyFromText(const OdString& text);  // nothing for invalid text
OdString textOfTransparency(const HatchTransparency& transparency);
OdString shownTransparency(const OdString& text);  // with a readable name for "."
