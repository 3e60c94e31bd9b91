// Letters on a cairo canvas. Only for the files that draw.
#pragma once
#include <cairo.h>

#include "windows/font.h"

void showLetters(cairo_t* canvas, const CFont& font, double x, double baseline, std::wstring_view text);
