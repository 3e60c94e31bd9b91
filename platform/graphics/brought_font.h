// Outline fonts that came with a drawing: another program reads them (picturefiles/reader.cpp), and tells the letters
// that are asked for.
#pragma once
#include "graphics/truetype.h"

std::shared_ptr<const OdFont> readBroughtFont(const OdString& path);  // null when it can't be read
// There: what the words ask of the font.
std::string toldOfFont(const OdFont& font, const std::vector<std::string>& words);
