#include "database/unrecorded.h"

#include "database/database.h"
#include "database/drawing_state.h"
#include "database/follow_up.h"

Unrecorded::Unrecorded(OdDbDatabase* drawing) : drawing_(drawing) {
  if (drawing_) drawing_->disableUndoRecording(true);
}

Unrecorded::~Unrecorded() {
  if (drawing_) drawing_->disableUndoRecording(false);
}

// The log entries of a TemporaryChange. It is recorded like any other change, so that undo restores the right state if
// the command also changes the same objects. Reverting it drops the entries, unless others have followed.
struct Recorded {
  uint64_t from, to;  // places in the log
};
static std::map<const TemporaryChange*, Recorded> temporaryChanges;

TemporaryChange::TemporaryChange(OdDbDatabase* drawing, std::function<void(bool isOn)> change)
    : drawing_(drawing), change_(std::move(change)) {
  turn(true);
}
TemporaryChange::~TemporaryChange() {
  turn(false);
  temporaryChanges.erase(this);
}
void TemporaryChange::turn(bool isOn) const {
  ChangeLog& log = drawing_->state().log;
  Recorded& recorded = temporaryChanges[this];
  if (isOn) {
    recorded.from = log.place();
    change_(true);
    recorded.to = log.place();
  } else {
    const Unrecorded passing(drawing_);
    change_(false);
    log.dropIfLast(recorded.from, recorded.to);
  }
}

WithoutTemporaryChanges::WithoutTemporaryChanges() {
  for (const auto& [one, recorded] : temporaryChanges) one->turn(false);
}
WithoutTemporaryChanges::~WithoutTemporaryChanges() {
  for (const auto& [one, recorded] : temporaryChanges) one->turn(true);
}

FollowsFromFile::FollowsFromFile(OdDbDatabase& drawing) : drawing_(drawing) {
  drawing.state().log.findAsInFile();
  drawing.state().log.followFile(true);
}
FollowsFromFile::~FollowsFromFile() { drawing_.state().log.followFile(false); }

bool isAsInFile(OdDbObjectId id) { return id.stub()->is(OdDbStub::kAsInFile); }

AutomaticChange::AutomaticChange(OdDbDatabase& drawing) : drawing_(drawing) { drawing.state().log.switchView(true); }
AutomaticChange::~AutomaticChange() { drawing_.state().log.switchView(false); }

RevertedAtScopeEnd::RevertedAtScopeEnd(OdDbDatabase& drawing) : drawing_(drawing) {
  drawing.state().reactors.notify([&](OdDbDatabaseReactor& r) { r.stepBegins(&drawing); });
  start_ = drawing.state().log.startTransaction();
  waiting_ = exchangeFollowers(drawing, {});
}

RevertedAtScopeEnd::~RevertedAtScopeEnd() {
  drawing_.state().log.abortTransaction(start_);
  exchangeFollowers(drawing_, std::move(waiting_));
  drawing_.state().reactors.notify([&](OdDbDatabaseReactor& r) { r.stepEnded(&drawing_); });
}

ViewSwitch::ViewSwitch(OdDbDatabase& drawing, const wchar_t* variable) : drawing_(drawing), variable_(variable) {
  drawing_.state().notifyVariable(variable_, true);
  drawing_.state().log.switchView(true);
}
ViewSwitch::~ViewSwitch() {
  drawing_.state().log.switchView(false);
  drawing_.state().notifyVariable(variable_, false);
}
