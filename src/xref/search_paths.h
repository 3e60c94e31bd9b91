// Where the files of references are looked for, as users read it.
#pragma once
#include "core/text.h"

// A drawing as typed, perhaps without its extension: in the folder of the drawing, then on the search path.
bool findReferencedDrawing(const OdString& typed, OdString& path);

void reportFileNotOnSearchPath(const OdString& path);
