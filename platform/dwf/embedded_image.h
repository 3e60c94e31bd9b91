// Decodes images within published plots.
#pragma once
#include <optional>
#include <string_view>
#include <vector>

#include "graphics/pixels.h"

std::optional<Pixels> decodeImageFile(std::string_view bytes);  // PNG, JPEG or TIFF
// An image command of the stream. `format` is its code; `map` are the colours of indexed formats.
std::optional<Pixels> plotImage(int format, int columns, int rows, std::string_view bytes,
                                const std::vector<uint32_t>& map);
