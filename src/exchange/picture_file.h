// Saves the screen contents as an image, for BMPOUT, JPGOUT and similar commands.
#pragma once
#include "core/result.h"
#include "core/text.h"
#include "database/id.h"

class SelectionSet;
struct Pixels;

// An empty selection means everything visible.
Pixels renderScreen(const SelectionSet& objects);
HostStatus savePictureOfScreen(const OdString& path, const SelectionSet& objects);

// Prompts for a file and objects; Enter selects everything visible. The extension, such as "png", determines the
// format.
HostStatus exportScreenImage(const OdString& extension);
// Writes objects to a metafile, for WMFOUT and EXPORT.
HostStatus writeMetafile(const OdString& file, const OdDbObjectIdArray& objects);

// Uses a dialog or the command line, depending on FILEDIA. Returns the full path with extension.
HostStatus getOutputFileName(const OdString& extension, OdString& file, bool forceDialog = false);
// Enter returns RTNORM with an empty set.
HostStatus selectObjectsOptional(SelectionSet& set);
