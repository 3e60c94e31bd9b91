// Where the dialogs for files open on the screen the first time, each later where it was last.
#pragma once
#include "core/text.h"

extern OdString (*folderOfWork)(bool isForNew);  // empty: in the current folder
