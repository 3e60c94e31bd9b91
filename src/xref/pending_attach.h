// Parameters that the External References palette passes to the commands that attach drawings, images and underlays.
#pragma once
#include "core/text.h"

extern bool pendingAttachPathSet;  // attach this file without a prompt
extern OdString pendingAttachPath, pendingAttachName;
extern bool pendingAttachDialog;  // show a file dialog, regardless of FILEDIA
void clearPendingAttach();
