#include "database/model_scale_guard.h"

#include "core/scoped_value.h"
#include "database/database.h"
#include "database/follow_up.h"
#include "database/styles/annotation_scale.h"
#include "database/upcalls.h"

ModelScaleGuard::ModelScaleGuard(OdDbDatabase& drawing) : variables_(drawing) {
  if (drawing.tilemode()) return;
  changes_.emplace(drawing);
  const ScopedValue quiet(
      printText, +[](const wchar_t*) {});
  showModelSpaceAt(drawing, modelAnnotationScale(drawing));
  followUpNow(&drawing);
}
