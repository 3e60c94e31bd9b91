// The versions of DXF files, and what a drawing loses when it is saved in an older version.
#pragma once
#include <set>

#include "database/database.h"
#include "database/filer.h"

constexpr std::pair<const wchar_t*, OdDb::DwgVersion> dxfVersions[] = {
    {L"R12", OdDb::kR12},   {L"R14", OdDb::kR14},   {L"2000", OdDb::k2000}, {L"2004", OdDb::k2004},
    {L"2007", OdDb::k2007}, {L"2010", OdDb::k2010}, {L"2013", OdDb::k2013}, {L"2018", OdDb::k2018}};
OdString nameOfDxfVersion(int version);

// Lists the types of the objects: "Image, PDF underlay".
OdString kindsOf(const OdDbObjectIdArray& ids);

// Lists features other than entities that DXF files of that version can't store: "lineweights, transparency". This
// program restores layers completely, but other programs don't see all of their properties.
OdString featuresLostInVersion(const OdDbDatabase& drawing, OdDb::DwgVersion version, bool withLayers = true);
// Describes what the file would leave out: "the sheet Second and 1 object (Raster image)". `simpler` gets the objects
// that are replaced with lines and texts.
OdString contentsLostInVersion(OdDbDatabase& drawing, OdDb::DwgVersion version, OdDbObjectIdArray* simpler = nullptr);
// Everything that would be lost if only a file of that version remained; usually empty.
OdString lostInVersion(OdDbDatabase& drawing, OdDb::DwgVersion version);
struct FittingVersion {
  OdDb::DwgVersion number;
  OdString lost;  // what a DXF file of that version loses
};
// The version to save in: `own` if that holds everything, otherwise a newer one.
FittingVersion versionThatHolds(OdDbDatabase& drawing, OdDb::DwgVersion own);
// Sentences, each preceded by a line break; usually empty.
OdString simplificationsInVersion(const OdDbDatabase& drawing, OdDb::DwgVersion version);
// What changes in a .dwg file of that version for other programs: "3 multileaders become texts and lines"; usually
// empty. kShared: in the version that the drawing has. Without `withFeatures`, only objects count.
OdString compatibilityReport(const OdDbDatabase& drawing, OdDb::DwgVersion version, bool withFeatures = true);
