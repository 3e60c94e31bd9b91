// Reads shape files, whose letters and symbols are pen movements: compiled (.shx) and source (.shp).
#pragma once
#include "graphics/font.h"

// Null if the bytes aren't a shape file. Damaged shapes end where the error is.
std::shared_ptr<const OdShxFont> readShapeFile(std::string bytes);
// Number of the first invalid line in a shape source file, from 1; 0 if there is none.
int damagedLineOfShapes(std::string_view source);
