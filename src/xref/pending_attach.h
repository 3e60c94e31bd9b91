// What the External References palette hands to the commands that attach drawings, images and underlays.
#pragma once
#include "core/text.h"

extern bool pendingAttachPathSet;  // this file is to be attached, no other is asked for
extern OdString pendingAttachPath, pendingAttachName;
extern bool pendingAttachDialog;  // files are chosen in a dialog, whatever FILEDIA says
void clearPendingAttach();
