// Selection cycling: if several objects are under a click, a list asks which one is meant. Enabled with
// SELECTIONCYCLING 2.
#pragma once

void offerOverlappingObjects(bool on);  // only while there is a window
