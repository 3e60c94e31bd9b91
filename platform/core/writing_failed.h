// What to say of a file right after it could not be written: "a.txt cannot be written: the disk is full".
#pragma once
#include "core/text.h"

OdString writingFailed(std::wstring_view path);
