#pragma once
#include "dgn/convert.h"

struct DgnImportRequest {
  DgnFileInfo fileInfo;
  DgnImportOptions options;
};

// Imports into a new drawing or into model space of the current one. Returns false if it failed.
bool importDgnAndPlace(const DgnImportRequest& request);
// Asks for the options in a dialog. Returns RTERROR after a message if the file can't be read.
HostStatus importDgnWithDialog(const OdString& path);
