// Why a file can't be written, as an error message: "a.txt cannot be written: the disk is full".
#pragma once
#include "core/text.h"

OdString writingFailed(std::wstring_view path);  // call it right after writing has failed, as it uses errno

// Checks in advance. Returns an error message, or an empty text. `extensions` are the permitted ones, such as
// L".dxf .dwg".
OdString problemWithOutput(const OdString& path, std::wstring_view extensions);
