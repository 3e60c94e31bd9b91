// Parts of the drawing that become drawings of their own.
#pragma once
#include <memory>

#include "core/text.h"
#include "database/filer.h"
#include "database/id.h"

class OdDbDatabase;

struct WblockSaveOptions {
  int precision = 16;  // decimals of a DXF file; -1: binary
  bool thumbnail = false;
  OdDb::DwgVersion version = OdDb::k2013;
};
// As its extension says; the files of other formats are drawings. An error, too, when the file lacks something.
HostStatus writeDrawing(OdDbDatabase& made, const OdString& path, const WblockSaveOptions& options);

// Null after the user was told why, and for a block that doesn't exist.
std::unique_ptr<OdDbDatabase> wholeDrawing();
std::unique_ptr<OdDbDatabase> drawingOfBlock(OdDbObjectId block);
std::unique_ptr<OdDbDatabase> drawingOfObjects(OdDbObjectIdArray ids, const OdGePoint3d& ucsBase);

// Ask at the command line what is to be written, and write it; written objects go.
HostStatus writeSelectedObjects(const OdString& path, const WblockSaveOptions& options);
HostStatus promptSourceAndWrite(const OdString& path, const WblockSaveOptions& options);
