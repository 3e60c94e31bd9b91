// Who remembers where a file is, or that it is missing, looks for it again in the next round: after REGEN, or when
// another drawing is worked on or gets its place. Many files are looked for beside a drawing.
#pragma once
#include <set>

#include "core/text.h"

int searchRound();  // from 1
void beginSearchRound();

// Whatever is drawn without its file says so: a page tells of it. Empty names are passed over.
void noteDrawnWithout(const OdString& file);
std::set<OdString> takeDrawnWithout();  // since the last call
