#pragma once

// To be called whenever the program is idle. Every XNOTIFYTIME seconds it checks whether external references were saved
// by others since they were loaded, and reports them. Switched off with XREFNOTIFY 0.
void printChangedReferences();
