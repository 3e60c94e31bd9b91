// Work that has taken so long that the user may want his window back.
#pragma once

// The program didn't answer for some seconds, unsaved work was copied, and Esc was pressed since then. Esc that was
// typed ahead doesn't count. Cheap: ask in loops of which nobody knows how long they take.
bool isGivenUp();
void letGiveUp(bool may);  // by whoever watches the program
