// Decodes images within published plots.
#pragma once
#include <optional>
#include <string_view>
#include <vector>

#include "geometry/point.h"
#include "graphics/pixels.h"

// PNG, JPEG or TIFF. Large images are reduced; `size` is that of the file.
std::optional<Pixels> decodeImageFile(std::string_view bytes, OdGeVector2d* size = nullptr);
// An image command of the stream. `format` is its code; `map` are the colours of indexed formats.
std::optional<Pixels> plotImage(int format, int columns, int rows, std::string_view bytes,
                                const std::vector<uint32_t>& map);
