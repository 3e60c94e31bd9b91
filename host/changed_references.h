#pragma once

// To be called whenever the program is idle: every XNOTIFYTIME seconds it looks for references of the drawing that
// others have saved since they were loaded, and tells of them. With XREFNOTIFY 0 it doesn't.
void tellChangedReferences();
