// The dialog for the default scale lists belongs to the module that knows annotation scales; the program offers it.
#pragma once

void setScaleListEditDialogFun(void (*show)());  // null: there is none any more
bool editDefaultScaleList();                     // false: there is none
