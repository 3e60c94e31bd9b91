// Prompts for output files.
#pragma once
#include "core/result.h"
#include "database/id.h"
#include "windows/file_dialog.h"

bool usesFileDialogs();  // depends on FILEDIA; false when called from LISP
// Asks for a file in a dialog or on the command line. There Enter accepts the offered file, names without a folder
// refer to its folder, and replacing a file has to be confirmed. The filter determines the extension.
HostStatus askOutputFile(const OdString& title, const CNavFilter& filter, const OdString& offered, OdString& path);
// For several formats with the same extension: `chosen` is the filter selected in the dialog, or the first one.
HostStatus askOutputFile(const OdString& title, const CNavFilterArray& filters, const OdString& offered, OdString& path,
                         int& chosen);
OdString folderOfDrawing();  // with a separator at the end; empty if the drawing has no file
// Prints the path of the saved file, or the reason if writing has just failed. For an image of the current view, `seen`
// are its objects: also prints how many are outside the view.
HostStatus reportSaved(bool written, const OdString& path, const OdDbObjectIdArray& seen = {});
