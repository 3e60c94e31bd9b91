// A polyline with arcs and widths as pictures of unknown entities hold it: numbers in as few bits as they need.
#pragma once
#include <cstdint>
#include <optional>
#include <span>

#include "graphics/draw.h"

std::optional<OdGiPolyline> polylineOfBits(std::span<const uint8_t> data);  // nothing when they make no sense
