// Results of file searches are cached for one search round. A new round begins after REGEN and when another drawing
// becomes current or gets another file name, since many files are searched for in the drawing's folder.
#pragma once
#include <set>

#include "core/text.h"

int searchRound();  // starts at 1
void beginSearchRound();

// Records a file that was missing when an object was drawn, so that plotting can report it. Empty names are ignored.
void noteMissingFile(const OdString& file);
std::set<OdString> takeMissingFiles();  // returns and clears the list
