// Checks whether a file can be written.
#pragma once
#include "core/text.h"

// Returns an error message, or an empty text. `extensions` are the permitted ones, such as L".dxf .dwg".
OdString problemWithOutput(const OdString& path, std::wstring_view extensions);
