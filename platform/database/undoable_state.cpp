#include "database/undoable_state.h"

#include "database/database.h"
#include "database/drawing_state.h"
#include "database/follow_up.h"

void addUndoEntry(OdDbDatabase& drawing, std::unique_ptr<LoggedChange> change) {
  drawing.state().log.changed(nullptr, std::move(change));
}

uint64_t undoPosition(const OdDbDatabase& drawing) { return drawing.state().log.place(); }
void markConsistent(OdDbDatabase& drawing) { drawing.state().log.markConsistent(); }
void revertToConsistent(OdDbDatabase& drawing) { drawing.state().log.revertToConsistent(); }
void markFinished() {
  if (OdDbDatabase* drawing = workingDatabase()) drawing->state().log.markFinished();
}
uint64_t finishedPosition(const OdDbDatabase& drawing) { return drawing.state().log.finishedPlace(); }
void revertToFinished(OdDbDatabase& drawing) {
  // Updates of dependent objects were reverted, too, also those that follow finished changes.
  for (OdDbStub* slot : drawing.state().log.revertToFinished())
    if (!slot->isErased() && dynamic_cast<const Follower*>(slot->object)) followUpLater(OdDbObjectId(slot));
}
UnfinishedChanges::UnfinishedChanges(OdDbDatabase* drawing) : drawing_(drawing) {
  if (drawing_) drawing_->state().log.beginCommand();
}
UnfinishedChanges::~UnfinishedChanges() {
  if (drawing_) drawing_->state().log.endCommand();
}
void revertIncomplete(OdDbDatabase& drawing, uint64_t from) { drawing.state().log.revertIncomplete(from); }
bool isUndoable(const OdDbDatabase& drawing) { return drawing.state().log.isRecording(); }

void beginUserChanges(OdDbDatabase& drawing) {
  followUpNow(&drawing);  // automatic updates caused by the command aren't changes of the user
  drawing.state().log.userChanges(true);
}
void endUserChanges(OdDbDatabase& drawing) { drawing.state().log.userChanges(false); }
