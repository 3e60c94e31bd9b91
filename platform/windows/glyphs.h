// Draws text on a cairo canvas. For drawing code only; windows use CDC::DrawText.
#pragma once
#include <cairo.h>

#include "windows/font.h"

void showLetters(cairo_t* canvas, const CFont& font, double x, double baseline, std::wstring_view text);
