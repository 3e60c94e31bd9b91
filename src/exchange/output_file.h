// A file to be written.
#pragma once
#include "core/result.h"
#include "database/id.h"
#include "windows/file_dialog.h"

bool usesFileDialogs();  // as FILEDIA says; never for LISP
// Asks in a dialog or at the command line. There Enter takes the offered file, a name without a folder lies beside it,
// and what exists is replaced only when the user says so. The filter names the extension.
HostStatus askOutputFile(const OdString& title, const CNavFilter& filter, const OdString& offered, OdString& path);
// With several things to write under one extension: the one that was chosen in the dialog, otherwise the first.
HostStatus askOutputFile(const OdString& title, const CNavFilterArray& filters, const OdString& offered, OdString& path,
                         int& chosen);
OdString folderOfDrawing();  // with its separator; nothing while the drawing has no file
// Where the file is, or right after it could not be written why there is none. Of objects that it shows as the current
// view does also how many lay outside that and are missing.
HostStatus tellSaved(bool written, const OdString& path, const OdDbObjectIdArray& seen = {});
