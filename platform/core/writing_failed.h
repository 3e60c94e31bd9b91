// Error message for a file, to be called right after writing failed: "a.txt cannot be written: the disk is full".
#pragma once
#include "core/text.h"

OdString writingFailed(std::wstring_view path);
