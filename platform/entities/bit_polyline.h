// Decodes a lightweight polyline (arcs and widths included) from the bit-packed data that cached graphics of unknown
// entities (proxies) contain.
#pragma once
#include <cstdint>
#include <optional>
#include <span>

#include "graphics/draw.h"

std::optional<OdGiPolyline> polylineOfBits(std::span<const uint8_t> data);  // nullopt if the data are invalid
