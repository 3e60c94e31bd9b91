// SAT files, also for IMPORT and EXPORT.
#pragma once
#include "core/result.h"
#include "core/translation.h"
#include "solids/body_file.h"

// Objects that nobody sees are in no file of bodies.
constexpr Text hiddenLeftOut{0, L" Hidden ones are left out."};

HostStatus importBodies(const OdString& file);  // a found one
void tellOtherUnit(double there);               // millimetres, where the drawing has a unit
// Asks for the objects first. An empty name asks for the file, too.
HostStatus exportBodies(OdString file);
// Writes them and tells of those that the file lacks.
HostStatus saveBodies(WriteBodies* write, const std::vector<const OdDbEntity*>& bodies, const OdString& file);
