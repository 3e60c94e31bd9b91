// Converts design files (.dgn) that are attached as underlays to blocks.
#pragma once
#include "database/id.h"

class DesignFile;
class OdDbDatabase;
struct DgnLeftOut;

// Size of a master unit in drawing units, calculated from the file's master unit or its sub-unit.
double designUnitsHere(const DesignFile& file, bool masterUnits);
// Reports the parts of a design file that are missing in the drawing or the underlay.
void printLeftOut(const OdString& path, const DgnLeftOut& leftOut, const OdDbDatabase& made);
void printLeftOut(const OdString& path, const DesignFile& file);
// Inserts the converted design file as a block. Renames its nested blocks if their names exist already.
OdResult insertDesign(OdDbDatabase& drawing, OdDbObjectId& block, const OdString& name, OdDbDatabase& design);
// Converts an underlay definition to a block with this name, and replaces its references with block references.
OdResult bindDesignUnderlay(OdDbObjectId definition, const OdString& name);
