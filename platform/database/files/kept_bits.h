// Objects that only other programs understand. What a .dwg file says about them stays as it is, bit by bit, and goes
// back into files of the same version. It is kept in groups of the proxies that stand for them.
#pragma once
#include "database/database.h"
#include "database/files/dwg_class_layouts.h"

void keepBits(OdDbDatabase& drawing, std::string_view file);

bool hasKeptBits(const OdDbObject& object, OdDb::DwgVersion version);
bool hasKeptBits(const BufferedObject& object, OdDb::DwgVersion version);
int typeOfKept(const BufferedObject& object);  // 0: its class is listed in the file
void writeKeptBits(DwgObject& object);

// A table that was read as a reference to the block that shows it, and hasn't been turned since.
bool isKeptTable(const BufferedObject& object);
void writeKeptTable(DwgObject& object);
