#include "finished_only.h"

#include "core/child_process.h"
#include "core/temporary_variables.h"
#include "database/follow_up.h"
#include "database/undoable_state.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "editor/drawn_so_far.h"
#include "entities/entity.h"
#include "text_editor.h"

FinishedOnly::FinishedOnly(const KvApDocument& document) {
  OdDbDatabase& drawing = *document.database();
  const bool isCurrent = &document == kvDocManagerPtr()->curDocument();
  // If the program hangs, the command may be in the middle of a change.
  const bool isWaiting = isMainThread();
  std::vector<std::unique_ptr<OdDbEntity>> drawn;
  if (isCurrent && isWaiting) drawn = DrawnSoFar::all();
  revertToConsistent(drawing);
  revertToFinished(drawing);
  others_.emplace();
  if (isCurrent) restoreFormerValues();
  for (auto& object : drawn) lmutads::postToDb(std::move(object));
  if (isCurrent && TextEditor::hasUnsavedText()) TextEditor::current()->putIntoDrawing();
  if (isWaiting) followUpNow(&drawing);
}
