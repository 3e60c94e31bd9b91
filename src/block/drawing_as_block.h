// Drawing files that become blocks of the current drawing.
#pragma once
#include "core/text.h"
#include "database/id.h"

// The block gets the contents of the file's model space; one of that name gets new contents, and its references show
// them. Null after a line that says why.
OdDbObjectId insertBlockFromFile(const OdString& file, const OdString& name);
// Without an extension a .dwg file. Null, after the folders that were searched are told: there is none.
bool findDrawingFile(OdString name, OdString& path);
OdString fileOnSearchPath(const OdString& name);  // empty when there is none
bool isFileOnSearchPath(const OdString& name);
