// Settings dialog of QLEADER with three pages. OK stores the settings in the drawing, and the arrowhead in DIMLDRBLK.
#pragma once
bool runQleaderDialog();  // returns false if cancelled
