// Entry points for other modules: the commands without the command line. 1 when they came to their end.
#pragma once

extern "C" {
int kvStartLayerStateCmd();
int kvStartLayerStateSaveCmd();
}
