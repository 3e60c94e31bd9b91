// Objects that only other programs understand. What a .dwg file says about them stays as it is, bit by bit, and goes
// back into files of the same version. Newer files say as well which version it is from. Proxies keep it in the groups
// that DXF has for such objects.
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
