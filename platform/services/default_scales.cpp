#include "services/default_scales.h"

#include "database/styles/annotation_scale.h"

static void (*showDialog)() = nullptr;
static void (*addScales)(OdDbDatabase&) = nullptr;

void setScaleListEditDialogFun(void (*show)()) { showDialog = show; }

bool editDefaultScaleList() {
  if (showDialog) showDialog();
  return showDialog != nullptr;
}

void setScalesOfNewDrawings(void (*add)(OdDbDatabase&)) { addScales = add; }

void addUsualScales(OdDbDatabase& newDrawing) {
  if (addScales) addScales(newDrawing);
}

void addScalesWhereNoneWere(OdDbDatabase& drawing) {
  if (!cameWithScales(drawing)) addUsualScales(drawing);
}
