#pragma once
#include "dgn/convert.h"

struct DgnImportRequest {
  DgnFileInfo fileInfo;
  DgnImportOptions options;
};

// Into a new drawing, or into the model space of the current one. False, after a message, when nothing came of it.
bool importDgnAndPlace(const DgnImportRequest& request);
// With its dialog. RTERROR: the file can't be read, which was told.
HostStatus importDgnWithDialog(const OdString& path);
