// Finds files that drawings refer to, including those without a folder: linetypes, multiline styles, references.
#pragma once
#include <utility>
#include <vector>

#include "core/text.h"

class OdDbDatabase;

// Searches the drawing's folder, then the support folders. Empty if there is no such file.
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
// Call it when opening a drawing. One that was copied together with files that it refers to uses these copies, although
// the originals may still exist.
void followFolder(OdDbDatabase& drawing);
