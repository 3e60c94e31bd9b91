// The current space as a page of a file.
#pragma once
#include "core/text.h"

// .pdf or .eps, as the extension says. A sheet keeps the size of its paper; everything else fills an A4 page. False
// when the file can't be written.
bool writePage(std::wstring_view path);
