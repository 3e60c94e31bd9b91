// Shape files: letters and symbols as pen movements. Compiled ones (.shx) and their source (.shp) read alike.
#pragma once
#include "graphics/font.h"

// Null when the bytes are no shape file. Damaged shapes are cut off where they break.
std::shared_ptr<const OdShxFont> readShapeFile(std::string bytes);
