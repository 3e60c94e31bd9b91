// Drawings on the disk as users handle them.
#pragma once
#include "database/database.h"

// Whatever the form: the first bytes tell it, not the name. Results as those of OdDbDatabase::dxfIn; a damaged file is
// read as far as it goes, and the problem tells what was left out.
OdResult readDrawingFile(OdDbDatabase& drawing, const OdString& path, OdString* problem = nullptr);

// In the form that the name tells, DXF files of that version. The previous file stays as ".bak". Counts the entities
// that the version can't hold in any form.
OdResult saveDrawingFile(OdDbDatabase& drawing, const OdString& path, OdDb::DwgVersion version, int& leftOut);

// As OdDbDatabase::dxfOut, with the same count.
OdResult exportDxf(OdDbDatabase& drawing, const OdString& path, int precision, OdDb::DwgVersion version,
                   bool withThumbnail, int& leftOut);

// Those that a DXF file of that version would lack, without writing one.
int countLeftOut(OdDbDatabase& drawing, OdDb::DwgVersion version);
