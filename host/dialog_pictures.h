// Pictures of layout files, so that cut captions and odd places are seen without running a command.
#pragma once
#include <string>

#include "core/text.h"

// One file, or all of a folder on one sheet, each below its name. Empty: done; else what is wrong.
OdString saveDialogPictures(const std::string& layouts, const OdString& picture);
