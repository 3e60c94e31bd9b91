// Shape files: letters and symbols as pen movements. Compiled ones (.shx) and their source (.shp) read alike.
#pragma once
#include "graphics/font.h"

// Null when the bytes are no shape file. Damaged shapes are cut off where they break.
std::shared_ptr<const OdShxFont> readShapeFile(std::string bytes);
// The first line of a shape file's source that is wrong, from 1 on; 0 when all are sound.
int damagedLineOfShapes(std::string_view source);
