#include "app/dimension_scale.h"

#include "annotation/annotative.h"
#include "core/variables.h"
#include "database/database.h"
#include "editor/document.h"

double dimensionScale() {
  if (getObjectIdAnnotative(curDatabase()->dimstyle())) return modelPerPaper(*curDatabase());
  const double scale = realVariable(L"DIMSCALE");
  return scale ? scale : 1;
}
