// HPTRANSPARENCY as users type and read it: "." (the current one), ByLayer, ByBlock, or percents up to 90.
#pragma once
#include <optional>

#include "core/color.h"

using HatchTransparency = std::optional<OdCmTransparency>;  // none: the current one

std::optional<HatchTransparency> transparencyFromText(const OdString& text);  // nothing: it is none of these
OdString textOfTransparency(const HatchTransparency& transparency);
OdString shownTransparency(const OdString& text);  // with a name for "."
