// Outline fonts that came with a drawing. They aren't trusted, so a sandboxed program (picturefiles/reader.cpp) reads
// them and returns the glyphs on request.
#pragma once
#include "graphics/truetype.h"

std::shared_ptr<const OdFont> readUntrustedFont(const OdString& path);  // null if the file can't be read
// In the reader program: the reply to a request for glyphs of the font.
std::string replyToFontRequest(const OdFont& font, const std::vector<std::string>& words);
