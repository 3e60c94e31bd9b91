#include "database/undoable_state.h"

#include "database/database.h"
#include "database/drawing_state.h"
#include "database/follow_up.h"

void addUndoEntry(OdDbDatabase& drawing, std::unique_ptr<LoggedChange> change) {
  drawing.state().log.changed(nullptr, std::move(change));
}

uint64_t undoPosition(const OdDbDatabase& drawing) { return drawing.state().log.place(); }
size_t hashOfChangesSince(const OdDbDatabase& drawing, uint64_t position, bool (*counts)(const OdDbObject*)) {
  return drawing.state().log.hashOfChangesSince(position, counts);
}
void markConsistent(OdDbDatabase& drawing) { drawing.state().log.markConsistent(); }
void revertToConsistent(OdDbDatabase& drawing) { drawing.state().log.revertToConsistent(); }
void revertIncomplete(OdDbDatabase& drawing, uint64_t from) { drawing.state().log.revertIncomplete(from); }
bool isUndoable(const OdDbDatabase& drawing) { return drawing.state().log.isRecording(); }

void beginUserChanges(OdDbDatabase& drawing) {
  followUpNow(&drawing);  // automatic updates caused by the command aren't changes of the user
  drawing.state().log.userChanges(true);
}
void endUserChanges(OdDbDatabase& drawing) { drawing.state().log.userChanges(false); }
