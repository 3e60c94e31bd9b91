// Design files (.dgn) below a drawing, turned into blocks of it.
#pragma once
#include "database/id.h"

class DesignFile;
class OdDbDatabase;
struct DgnLeftOut;

// How large what the file counts in is here: one of its master units, or a sub unit that counts as much.
double designUnitsHere(const DesignFile& file, bool masterUnits);
// What the drawing made of the file, or a view of it, lacks.
void tellLeftOut(const OdString& path, const DgnLeftOut& leftOut, const OdDbDatabase& made);
void tellLeftOut(const OdString& path, const DesignFile& file);
// As a block of this name. Each cell stays a block of its own, whatever the drawing calls the same.
OdResult insertDesign(OdDbDatabase& drawing, OdDbObjectId& block, const OdString& name, OdDbDatabase& design);
// A block of this name holds what the underlays of the definition show, and references take their place.
OdResult bindDesignUnderlay(OdDbObjectId definition, const OdString& name);
