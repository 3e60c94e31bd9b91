/*
 * Describes no layouts: the table and its parts are empty, and any name yields endDwgObject.
 */
#include "database/files/dwg_class_layouts.h"
#include "database/files/dwg_source.h"

std::span<const DwgReadLayout> dwgReadLayouts() { return {}; }
std::string_view partOfDwgLayouts(std::string_view) { return {}; }
ReadDwgField functionOfDwgLayouts(std::string_view) { return endDwgObject; }
