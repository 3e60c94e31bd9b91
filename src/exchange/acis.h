// Imports and exports SAT files; also used by IMPORT and EXPORT.
#pragma once
#include "core/result.h"
#include "core/translation.h"
#include "solids/body_file.h"

// Hidden objects aren't exported.
constexpr Text hiddenLeftOut{0, L" Hidden objects are ignored."};

HostStatus importBodies(const OdString& file);  // the file must exist
// Prints a message if the file has another unit than the drawing; `there` is the file's unit in millimetres.
void printAssumedUnit(double there);
// Prompts for the objects, and for the file if the name is empty.
HostStatus exportBodies(OdString file);
// Writes the solids and reports those that couldn't be written.
HostStatus saveBodies(WriteBodies* write, const std::vector<const OdDbEntity*>& bodies, const OdString& file);
