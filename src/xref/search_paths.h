// Where the files of references are looked for, as users read it.
#pragma once
#include "core/text.h"

void formatReferenceSearchPaths(OdString& text);  // goes behind what is there: a line for each folder
void reportFileNotOnSearchPath(const OdString& path);
