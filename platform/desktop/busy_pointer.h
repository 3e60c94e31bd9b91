// The busy pointer over all windows, while the program is at work for longer and can't change it itself.
#pragma once

void atWork();  // what the user does has to wait from now on
void atRest();
