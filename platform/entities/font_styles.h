// Finds or creates text styles for the fonts used within a multiline text, so that its fragments can become single-line
// texts.
#pragma once
#include "entities/mtext.h"

// The text style with the fragment's font; the style of the text itself if there is none.
OdDbObjectId styleOfFragment(const OdDbMText& text, const OdDbMTextFragment& fragment);
// Adds a text style for each font in the text that has none yet.
void addStylesForFonts(const OdDbMText& text);
