// Entry points for other modules: run these commands without the command line. They return 1 on success.
#pragma once

extern "C" {
int kvStartLayerStateCmd();
int kvStartLayerStateSaveCmd();
}
