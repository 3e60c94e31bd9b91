// Writes parts of the drawing to files of their own.
#pragma once
#include <memory>

#include "core/text.h"
#include "database/filer.h"
#include "database/id.h"

class OdDbDatabase;

struct WblockSaveOptions {
  int precision = 16;  // decimal places of a DXF file; -1: binary
  bool thumbnail = false;
  OdDb::DwgVersion version = OdDb::kDefaultVersion;
};

// The extension determines the format. It also counts as an error if the file can't hold everything.
HostStatus writeDrawing(OdDbDatabase& made, const OdString& path, const WblockSaveOptions& options);

// These print an error and return null on failure. A missing block returns null without a message.
std::unique_ptr<OdDbDatabase> wholeDrawing();
std::unique_ptr<OdDbDatabase> drawingOfBlock(OdDbObjectId block);
std::unique_ptr<OdDbDatabase> drawingOfObjects(OdDbObjectIdArray ids, const OdGePoint3d& ucsBase);

// Prompt for the source on the command line and write it. Selected objects are deleted from the drawing.
HostStatus writeSelectedObjects(const OdString& path, const WblockSaveOptions& options);
HostStatus promptSourceAndWrite(const OdString& path, const WblockSaveOptions& options);
