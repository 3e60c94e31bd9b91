// The settings of QLEADER on three pages; OK stores them in the drawing, and the arrowhead as DIMLDRBLK.
#pragma once
bool runQleaderDialog();  // false: cancelled
