// Who remembers that a file is missing looks for it again in the next round: after REGEN, or with the next drawing that
// is opened.
#pragma once

int searchRound();  // from 1
void beginSearchRound();
