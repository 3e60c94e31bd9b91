// Renders dialog layout files to an image, to find cut off captions and misplaced controls without running a command.
#pragma once
#include <string>

#include "core/text.h"

// `layouts` is one file, or a folder whose files are drawn on one image with their names. Returns an error message, or
// an empty text.
OdString saveDialogPictures(const std::string& layouts, const OdString& picture);
