// Small pictures of blocks and of objects, for dialogs.
#pragma once
#include "core/wintypes.h"
#include "database/id.h"

class CWnd;

void showBlockPicture(const CWnd& dialog, int control, OdDbObjectId block);  // null: none
void showObjectsPicture(const CWnd& dialog, int control, const OdDbObjectIdArray& ids);
