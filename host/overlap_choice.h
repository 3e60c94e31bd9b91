// Selection cycling: where several objects lie under a click, a list asks which is meant. SELECTIONCYCLING 2 turns it
// on.
#pragma once

void offerOverlappingObjects(bool on);  // as long as there is a window
