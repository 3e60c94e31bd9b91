// Unsupported objects keep their records from a .dwg file bit by bit, as proxies with the same groups as in DXF. The
// records are written back into files of the same version, and into newer ones together with their original version.
#pragma once
#include "database/filer.h"
#include "database/files/dwg_numbers.h"

class BufferedObject;
class DwgWriter;
class OdDbObject;

constexpr std::pair<DwgReference, int> groupsOfReferences[] = {
    {kSoftOwner, 350}, {kHardOwner, 360}, {kSoftPointer, 330}, {kHardPointer, 340}};

bool hasKeptBits(const OdDbObject& object, OdDb::DwgVersion version);
bool hasKeptBits(const BufferedObject& object, OdDb::DwgVersion version);
int typeOfKept(const BufferedObject& object, OdDb::DwgVersion version);  // 0: its class is listed in the file
void writeKeptBits(DwgWriter& writer);
