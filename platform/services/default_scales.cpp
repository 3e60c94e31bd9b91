#include "services/default_scales.h"

static void (*showDialog)() = nullptr;

void setScaleListEditDialogFun(void (*show)()) { showDialog = show; }

bool editDefaultScaleList() {
  if (showDialog) showDialog();
  return showDialog != nullptr;
}
