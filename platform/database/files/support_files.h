// Files that drawings name without a folder: linetypes, multiline styles, references.
#pragma once
#include <utility>
#include <vector>

#include "core/text.h"

class OdDbDatabase;

// Empty when there is none. Beside the drawing and in the support folders, once the services bring their search;
// else a path that exists as it stands.
OdString findSupportFile(const OdString& name, const OdDbDatabase* drawing);
// The one that is meant, also when its folder has moved with the drawing.
OdString findNamedFile(const OdString& path, const OdDbDatabase* drawing);
// Else what may stand in for it: below the drawing's own folder, or of the same name.
OdString findMovedFile(const OdString& path, const OdDbDatabase* drawing);
// Seen from where the drawing lay when it was saved: it stays when all moves. As it is where that isn't known.
OdString pathWhenSaved(const OdString& path, const OdDbDatabase& drawing);
// One that has moved together with the drawing since this was saved: seen from here it lies where it did.
OdString findMovedAlong(const OdString& path, const OdDbDatabase& drawing);
void noteFolder(OdDbDatabase& drawing);  // when it is saved
extern OdString (*searchSupportFolders)(const OdString& name, const OdDbDatabase* drawing);
// Of the user and the program alone: others may have put files beside the drawing that are called like the usual ones.
extern OdString (*searchSettingsFolders)(const OdString& name);
