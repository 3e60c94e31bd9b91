// The versions of DXF files, and what becomes of a drawing in older ones, beside what these leave out.
#pragma once
#include <set>

#include "database/database.h"
#include "database/filer.h"

constexpr std::pair<const wchar_t*, OdDb::DwgVersion> dxfVersions[] = {
    {L"R12", OdDb::kR12},   {L"R14", OdDb::kR14},   {L"2000", OdDb::k2000}, {L"2004", OdDb::k2004},
    {L"2007", OdDb::k2007}, {L"2010", OdDb::k2010}, {L"2013", OdDb::k2013}, {L"2018", OdDb::k2018}};
OdString nameOfDxfVersion(int version);

// "Image, PDF underlay"
OdString kindsOf(const OdDbObjectIdArray& ids);

// "lineweights, transparency": beside entities, as far as DXF files of that version have no place for them. Layers stay
// whole here, but other programs miss some of them.
OdString partsLacking(const OdDbDatabase& drawing, OdDb::DwgVersion version, bool withLayers = true);
// "the sheet Second and 1 object (Raster image)"; simpler: those that lines and texts stand for there.
OdString leftOutIn(OdDbDatabase& drawing, OdDb::DwgVersion version, OdDbObjectIdArray* simpler = nullptr);
// All that the drawing would no longer have or be, once only such a file is left of it; mostly nothing.
OdString lostInVersion(OdDbDatabase& drawing, OdDb::DwgVersion version);
struct FittingVersion {
  OdDb::DwgVersion number;
  OdString lost;  // in a DXF file of that version
};
// A file keeps its own as long as that holds everything.
FittingVersion versionToHold(OdDbDatabase& drawing, OdDb::DwgVersion own);
// Sentences, each on a line of its own behind a line break; mostly nothing.
OdString simplerInVersion(const OdDbDatabase& drawing, OdDb::DwgVersion version);
// What becomes of a drawing in a .dwg file for other programs: "3 multileaders become texts and lines"; mostly nothing.
OdString simplerForOthers(const OdDbDatabase& drawing);
// A sentence of it.
OdString simplerElsewhere(const OdString& simpler);
