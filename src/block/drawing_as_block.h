// Creates blocks in the current drawing from drawing files.
#pragma once
#include "core/text.h"
#include "database/id.h"

// The block gets the contents of the file's model space. An existing block of that name is redefined. Prints an error
// and returns null on failure.
OdDbObjectId insertBlockFromFile(const OdString& file, const OdString& name);
// The extension defaults to .dwg. If there is no such file, prints the searched folders and returns false.
bool findDrawingFile(OdString name, OdString& path);
OdString fileOnSearchPath(const OdString& name);  // empty if there is none
bool isFileOnSearchPath(const OdString& name);
