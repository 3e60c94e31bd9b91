// What the External References palette hands to the commands that attach drawings, images and underlays, and what it
// hears from them.
#pragma once
#include "core/text.h"

extern bool pendingAttachPathSet;  // this file is to be attached, no other is asked for
extern OdString pendingAttachPath, pendingAttachName;
extern bool pendingAttachDialog;   // files are chosen in a dialog, whatever FILEDIA says
extern int lastReferencePathType;  // of the last attach dialog: 0 full path, 1 relative, 2 none; -1 no choice
void clearPendingAttach();
