// Text styles by their font, for the pieces of a text that is written in several.
#pragma once
#include "entities/mtext.h"

// That of the text itself where none has the font.
OdDbObjectId styleOfFragment(const OdDbMText& text, const OdDbMTextFragment& fragment);
// Adds one for each font that none has.
void addStylesForFonts(const OdDbMText& text);
