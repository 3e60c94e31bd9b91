// What a drawing loses when it is saved in an older version.
#pragma once
#include "database/database.h"
#include "objects/save_formats.h"

class DwgContents;

// Lists the types of the objects: "Image, PDF underlay".
OdString kindsOf(const OdDbObjectIdArray& ids);

// Lists features other than entities that files of that version can't store: "lineweights, transparency". This
// program restores layers completely, but other programs don't see all of their properties.
// `contents`: excludes objects whose records are copied from the original .dwg file, as these lose nothing.
OdString featuresLostInVersion(const OdDbDatabase& drawing, OdDb::DwgVersion version, bool withLayers = true,
                               const DwgContents* contents = nullptr);
// Number of entities that the file would leave out. `which` and `simpler`: see countLeftOut in
// database/files/drawing_files.h.
int countLeftOut(OdDbDatabase& drawing, SaveFormat format, OdDbObjectIdArray* which = nullptr,
                 OdDbObjectIdArray* simpler = nullptr);
// Describes what the file would leave out: "the sheet Second and 1 object (Raster image)". `simpler` gets the objects
// that are replaced with lines and texts.
OdString contentsLostIn(OdDbDatabase& drawing, SaveFormat format, OdDbObjectIdArray* simpler = nullptr);
// Everything that would be lost if only that file remained: "version 2000 cannot hold ..."; usually empty.
OdString lostIn(OdDbDatabase& drawing, SaveFormat format);
struct FittingFormat {
  SaveFormat format;
  OdString lost;        // as from lostIn()
  OdString whyNewer{};  // what the drawing's own format would lose, if another one was chosen
};
// The format to save in: `own` if that holds everything, otherwise a newer version.
FittingFormat formatThatHolds(OdDbDatabase& drawing, SaveFormat own);
// Sentences, each preceded by a line break; usually empty.
OdString simplificationsIn(const OdDbDatabase& drawing, SaveFormat format);
// What changes in a .dwg file of that version: "3 multileaders become texts and lines"; usually empty.
OdString compatibilityReport(const OdDbDatabase& drawing, OdDb::DwgVersion version);
