// Finds the files of references, and reports missing ones.
#pragma once
#include "core/text.h"

// Searches the folder of the drawing, then the search path. The extension may be omitted.
bool findReferencedDrawing(const OdString& typed, OdString& path);

void reportFileNotOnSearchPath(const OdString& path);
void formatReferenceSearchPaths(OdString& text);  // appends the searched folders, one per line
