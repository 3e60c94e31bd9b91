// Files that the user wants written.
#pragma once
#include "core/text.h"

// An empty text, or the line that tells why the file can't be written. The extensions it may have: L".dxf .dwg".
OdString problemWithOutput(const OdString& path, std::wstring_view extensions);
