// The picture of the screen as a file: BMPOUT, JPGOUT and their like.
#pragma once
#include "core/result.h"
#include "core/text.h"
#include "database/id.h"

class SelectionSet;
struct Pixels;

// Empty: all that shows.
Pixels pictureOfScreen(const SelectionSet& objects);
HostStatus savePictureOfScreen(const OdString& path, const SelectionSet& objects);

// Asks for a file and objects; Enter means all that shows. The extension ("png") says which format.
HostStatus exportScreenImage(const OdString& extension);
// Objects as a metafile: WMFOUT and EXPORT.
HostStatus writeMetafile(const OdString& file, const OdDbObjectIdArray& objects);

// In the dialog or at the command line, as FILEDIA says. The name comes back with its folder and extension.
HostStatus getOutputFileName(const OdString& extension, OdString& file, bool forceDialog = false);
// Enter: RTNORM and an empty set.
HostStatus selectObjectsOptional(SelectionSet& set);
