// Finds files that drawings refer to, including those without a folder: linetypes, multiline styles, references.
#pragma once
#include <utility>
#include <vector>

#include "core/text.h"

class OdDbDatabase;

// Searches the drawing's folder, then the support folders if the services library has set the search; otherwise the
// path is used as it is. Empty if there is no such file.
OdString findSupportFile(const OdString& name, const OdDbDatabase* drawing);
// The file at this path, also if its folder was moved together with the drawing.
OdString findNamedFile(const OdString& path, const OdDbDatabase* drawing);
// Otherwise a likely substitute: a file below the drawing's folder, or one with the same name.
OdString findMovedFile(const OdString& path, const OdDbDatabase* drawing);
// Converts to a path relative to the folder that the drawing was last saved in, so that it remains valid if all files
// are moved. Returns it unchanged if that folder is unknown.
OdString pathWhenSaved(const OdString& path, const OdDbDatabase& drawing);
// Finds a file that was moved together with the drawing: at the same relative position as when it was saved.
OdString findMovedWithDrawing(const OdString& path, const OdDbDatabase& drawing);
void noteFolder(OdDbDatabase& drawing);  // call it when saving
extern OdString (*searchSupportFolders)(const OdString& name, const OdDbDatabase* drawing);
// Searches only folders of the user and of the program, since a drawing's folder may contain other people's
// files with common names.
extern OdString (*searchSettingsFolders)(const OdString& name);
