// Shows a busy cursor over all windows while the main thread is busy and can't change the cursor itself.
#pragma once

void beginBusy();  // call when the program stops processing user input
void endBusy();
