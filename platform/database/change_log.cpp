#include "database/change_log.h"

#include <unistd.h>

#include <map>
#include <set>
#include <typeinfo>
#include <unordered_set>

#include "core/translation.h"
#include "core/user_break.h"
#include "database/database.h"
#include "database/drawing_state.h"
#include "database/filer.h"
#include "database/files/object_hash.h"
#include "database/hand_over.h"
#include "database/object_access.h"
#include "database/restorable_value.h"
#include "database/styles/view_records.h"
#include "database/undoable_state.h"
#include "database/unrecorded.h"

static constexpr Text staysWithUsers{0,
                                     L"\nThis cannot be undone separately because you have changed the drawing since. "
                                     L"Use U after the command to undo both."};

bool ChangeLog::Entry::isAppended() const {
  const auto* flag = std::get_if<OdDbStub::Flags>(&change);
  return flag && *flag == OdDbStub::kUnappended;
}

void ChangeLog::push(Entry entry) {
  entry.number = ++last_;
  entry.isViewChange = viewSwitches_;
  entry.userChangesDepth = userChangesDepth_;
  entry.folder = int(knownFile(*database_).formerFolders.size());
  entry.wasAsInFile = entry.slot && entry.slot->is(OdDbStub::kAsInFile);
  entries_.push_back(std::move(entry));
}

void ChangeLog::markAsInFile(uint64_t firstNewHandle, std::span<const uint64_t> except) {
  boundary();
  Slots& slots = database_->state().slots;
  slots.forEach([=](OdDbStub& slot) {
    slot.set(OdDbStub::kLeftFile, false);
    if (slot.handle < firstNewHandle) slot.set(OdDbStub::kAsInFile, slot.object != nullptr);
  });
  for (uint64_t handle : except) {
    OdDbStub* known = slots.find(handle);
    OdDbStub* slot = known ? known : slots.make(handle);
    slot->set(OdDbStub::kAsInFile, false);
    if (!slot->object) slot->set(OdDbStub::kErased);
  }
}

// Undo restores the flag along with the object's state. Automatic changes, for example after opening a drawing, often
// leave the contents as they were, so findAsInFile() compares their hashes later.
void ChangeLog::leaveFile(OdDbStub* slot) {
  if (!slot || followsFile_) return;
  const bool isByUser = isRecording() && !steps_.empty() && !steps_.back().name.empty();
  const bool isAsInFile = slot->is(OdDbStub::kAsInFile);
  if (isAsInFile && !isByUser) hashesInFile_.emplace(slot, hashOf(*slot->object));
  if (!isAsInFile && !isRecording()) slot->set(OdDbStub::kLeftFile);
  slot->set(OdDbStub::kAsInFile, false);
}

void ChangeLog::findAsInFile() {
  std::erase_if(hashesInFile_, [](const auto& known) {
    OdDbStub* slot = known.first;
    if (!slot->object || slot->isErased() || hashOf(*slot->object) != known.second) return false;
    slot->set(OdDbStub::kLeftFile, false);
    slot->set(OdDbStub::kAsInFile);
    return true;
  });
}

// Throws if memory runs out, before anything has changed. There is no such check within transactions: saving a file
// uses them for temporary changes and must not fail.
void ChangeLog::keepState(OdDbStub* slot) {
  if (isRecording()) {
    if (depth_ && !transactions_) wanted_.addElapsed();
    push({slot, ObjectAccess::keptState(*slot->object)});
  }
  leaveFile(slot);
  slot->keptAt = time_;
}

void ChangeLog::appended(OdDbStub* slot) {
  slot->keptAt = time_;
  if (followsFile_) slot->set(OdDbStub::kAsInFile);
  if (isRecording()) push({slot, OdDbStub::kUnappended});
}

void ChangeLog::erasing(OdDbStub* slot) {
  if (isRecording()) push({slot, OdDbStub::kErased});
  leaveFile(slot);
}

void ChangeLog::changed(OdDbStub* slot, std::unique_ptr<LoggedChange> change) {
  if (isRecording()) push({slot, std::move(change)});
  leaveFile(slot);
}

void ChangeLog::replace(OdDbStub* slot, std::unique_ptr<LoggedChange> change) {
  LoggedChange& replacement = *change;
  if (isRecording()) push({slot, std::move(change)});
  leaveFile(slot);
  replacement.swap();
}

const OdDbObject* ChangeLog::beforeStep(const OdDbStub* slot) {
  if (!depth_) return nullptr;
  for (; stepBegin_ + beforeRead_ < entries_.size(); ++beforeRead_) {
    const Entry& entry = entries_[stepBegin_ + beforeRead_];
    const OdDbObject* old = nullptr;
    if (const auto* state = std::get_if<Entry::State>(&entry.change)) old = state->get();
    if (const auto* other = std::get_if<Entry::Other>(&entry.change)) {
      if (const auto* replaced = dynamic_cast<const HandOver*>(other->get())) old = replaced->other();
    }
    // Null for a new object, which had no state before.
    if (old || entry.isAppended()) before_.try_emplace(entry.slot, old);
  }
  const auto found = before_.find(slot);
  return found == before_.end() ? nullptr : found->second;
}

std::vector<OdDbStub*> ChangeLog::changedInStep() const {
  std::vector<OdDbStub*> changed;
  for (size_t i = stepBegin_; i < entries_.size(); ++i) {
    const auto* other = std::get_if<Entry::Other>(&entries_[i].change);
    if (!other || dynamic_cast<const HandOver*>(other->get())) changed.push_back(entries_[i].slot);
  }
  return changed;
}

size_t ChangeLog::hashOfChangesSince(uint64_t place, bool (*counts)(const OdDbObject*)) const {
  std::map<uint64_t, const OdDbStub*> changed;
  std::set<uint64_t> made;
  const size_t begin = countTo(place);
  for (size_t i = begin; i < entries_.size(); ++i) {
    const Entry& entry = entries_[i];
    if (entry.slot && counts(entry.slot->object)) changed.emplace(entry.slot->handle, entry.slot);
    if (entry.isAppended()) made.insert(entry.slot->handle);
  }
  size_t hash = begin ? entries_[begin - 1].number : dropped_;  // differs if earlier changes were undone
  for (const auto& [handle, slot] : changed) {
    const bool isThere = slot->object && !slot->isErased();
    if (isThere || !made.contains(handle)) hash = hash * 31 + (handle ^ (isThere ? hashOf(*slot->object) : 0));
  }
  return hash;
}

void ChangeLog::retire(OdDbStub* slot, std::unique_ptr<OdDbObject> object) {
  if (!object) return;
  ObjectAccess::setSlot(*object, nullptr);
  freeRetired();
  if (slot->readers + slot->writers) retired_.emplace_back(slot, std::move(object));
}

void ChangeLog::freeRetired() {
  std::erase_if(retired_, [](auto& old) { return !(old.first->readers + old.first->writers); });
}

// ---- Undo and redo ----

void ChangeLog::touch(OdDbStub* slot, bool changed) {
  if (!slot) return;  // a header value has no slot
  if (!slot->is(OdDbStub::kInUndo)) {
    touched_.push_back({slot, !slot->is(OdDbStub::kUnappended), slot->is(OdDbStub::kErased)});
  }
  slot->set(OdDbStub::kInUndo);
  if (changed) slot->set(OdDbStub::kChangedByUndo);
}

void ChangeLog::swap(Entry& entry) {
  OdDbStub* slot = entry.slot;
  const auto* flag = std::get_if<OdDbStub::Flags>(&entry.change);
  touch(slot, !flag);
  if (const int now = int(knownFile(*database_).formerFolders.size()); slot && now) {
    int& folder = broughtBack_.try_emplace(slot, now).first->second;
    std::swap(entry.folder, folder);
    if (folder == now) broughtBack_.erase(slot);
  }
  const bool isAsInFile = slot && slot->is(OdDbStub::kAsInFile), hasLeft = slot && slot->is(OdDbStub::kLeftFile);
  if (flag) {
    slot->set(*flag, !slot->is(*flag));
  } else if (auto* state = std::get_if<Entry::State>(&entry.change)) {
    Entry::State now = ObjectAccess::keptState(*slot->object);
    ObjectAccess::restoreState(*slot->object, **state);
    *state = std::move(now);
  } else {
    std::get<Entry::Other>(entry.change)->swap();
  }
  if (!slot) return;
  slot->set(OdDbStub::kLeftFile, hasLeft);
  slot->set(OdDbStub::kAsInFile, entry.wasAsInFile && !hasLeft);
  entry.wasAsInFile = isAsInFile;
}

void ChangeLog::notifyTouched() {
  const Unrecorded passing(database_);
  auto touched = std::exchange(touched_, {});
  for (const Touched& t : touched) t.slot->set(OdDbStub::kInUndo, false);  // a reactor may call undo itself
  DrawingState& state = database_->state();
  for (const Touched& t : touched) state.noteChange(t.slot);
  for (const wchar_t* name : std::exchange(state.undoneVariables, {})) state.notifyVariable(name, false);
  const auto& reactors = state.reactors;
  for (const Touched& t : touched) {
    const OdDbObject* object = t.slot->object;
    if (!object) continue;
    const bool changed = t.slot->is(OdDbStub::kChangedByUndo);
    t.slot->set(OdDbStub::kChangedByUndo | OdDbStub::kChanged | OdDbStub::kAnnounced, false);
    const bool isThere = !t.slot->is(OdDbStub::kUnappended), isErased = t.slot->is(OdDbStub::kErased);
    reactors.notify([&](OdDbDatabaseReactor& reactor) {
      if (t.wasThere && !isThere) return reactor.objectUnAppended(database_, object);
      if (!isThere) return;
      if (!t.wasThere) reactor.objectReAppended(database_, object);
      if (t.wasErased != isErased) return reactor.objectErased(database_, object, isErased);
      if (t.wasThere && changed && !isErased) reactor.objectModified(database_, object);
    });
  }
}

// Objects whose creation was undone and can't be redone any more.
void ChangeLog::forget(std::vector<Entry> undone) {
  for (const Entry& entry : undone) {
    if (entry.isAppended()) retire(entry.slot, std::unique_ptr<OdDbObject>(std::exchange(entry.slot->object, nullptr)));
  }
}

void ChangeLog::dropUndone() {
  for (auto& step : std::exchange(undone_, {})) forget(std::move(step.entries));
}

// Reverts all changes after a position in the log. `undone` receives the entries, last change first.
void ChangeLog::revertTo(size_t to, std::vector<Entry>* undone) {
  const Unrecorded passing(database_);
  std::vector<Entry> gone;
  auto& entries = undone ? *undone : gone;
  revertsTo_ = to;
  while (entries_.size() > to) {
    swap(entries_.back());
    const bool isState = std::holds_alternative<Entry::State>(entries_.back().change);
    // Avoids allocations if possible, since memory may be exhausted.
    if (undone || !isState) entries.push_back(std::move(entries_.back()));
    entries_.pop_back();
  }
  revertsTo_.reset();
  stepBegin_ = std::min(stepBegin_, entries_.size());
  boundary();
  if (!undone) {
    notifyTouched();
    forget(std::move(gone));
  }
}

// Identifies what was changed: an object, or a value of the drawing.
const void* ChangeLog::Entry::place() const {
  if (slot) return slot;
  const LoggedChange& other = *std::get<Other>(change);
  const auto* value = dynamic_cast<const RestorableValue*>(&other);
  return value ? value->place() : &typeid(other);
}

// Whether changes that the user has made since then affect objects changed by the command, or depend on
// objects that it has created.
bool ChangeLog::userChangesDependOn(size_t from) const {
  struct Uses final : OdDbDwgFiler {
    std::unordered_set<const void*> made;
    bool any = false;
    void look(OdDbObjectId id) { any |= made.contains(id.stub()); }
    void wrSoftPointerId(OdDbObjectId id) override { look(id); }
    void wrHardPointerId(OdDbObjectId id) override { look(id); }
  } uses;
  std::unordered_set<const void*> changed;
  for (size_t i = from; i < entries_.size(); ++i) {
    if (entries_[i].userChangesDepth > userChangesDepth_) continue;
    changed.insert(entries_[i].place());
    if (entries_[i].isAppended()) uses.made.insert(entries_[i].slot);
  }
  for (const HeaderValue& value : database_->state().header)
    if (const auto* id = std::get_if<OdDbObjectId>(&value)) uses.look(*id);
  for (size_t i = from; i < entries_.size() && !uses.any; ++i) {
    const Entry& entry = entries_[i];
    if (entry.userChangesDepth <= userChangesDepth_) continue;
    if (changed.contains(entry.place())) return true;
    if (!entry.slot) continue;
    if (entry.slot->isErased()) return true;  // a restored object may depend on them
    uses.look(OdDbObjectId(entry.slot->owner()));
    if (entry.slot->object) entry.slot->object->dxfOutFields(uses);
  }
  return uses.any;
}

// Reverts a command's own changes but keeps those that the user made while it was waiting for input. The latter are
// moved to an earlier position in the log.
void ChangeLog::revertOwnChanges(size_t to) {
  to = std::min(to, entries_.size());
  const auto begin = entries_.begin() + ptrdiff_t(to);
  const auto isUsers = [&](const Entry& entry) { return entry.userChangesDepth > userChangesDepth_; };
  if (std::any_of(begin, entries_.end(), isUsers)) {
    if (userChangesDependOn(to)) return kvutPrintf(staysWithUsers);
    to = size_t(std::stable_partition(begin, entries_.end(), isUsers) - entries_.begin());
  }
  revertTo(to, nullptr);
}

void ChangeLog::markConsistent() {
  ++time_;
  consistent_ = lastEntry();
  revertsTo_.reset();
  wanted_.restart();
}

size_t ChangeLog::countTo(uint64_t place) const {
  size_t count = entries_.size();
  while (count && entries_[count - 1].number > place) --count;
  return count;
}

void ChangeLog::revertToConsistent() {
  const Unrecorded passing(database_);
  for (const size_t count = consistentCount(); entries_.size() > count; entries_.pop_back()) swap(entries_.back());
}

void ChangeLog::revertIncomplete(uint64_t from) {
  revertTo(countTo(std::max(from, consistent_)), nullptr);
  for (size_t& mark : marks_) mark = std::min(mark, entries_.size());
}

// ---- Steps ----

// Ignores temporary differences: commands switch snap off while they run, for instance.
bool ChangeLog::isSameView(const Entry& entry) const {
  const auto* state = std::get_if<Entry::State>(&entry.change);
  const auto* before = state ? castTo<OdDbViewportTableRecord>(state->get()) : nullptr;
  const auto* now = before ? castTo<OdDbViewportTableRecord>(entry.slot->object) : nullptr;
  return now && before->settings() == now->settings() && before->view() == now->view();
}

// Removes entries for objects that were created and erased within the step, and for values that have
// their former value again.
void ChangeLog::dropRestoredValues() {
  const size_t begin = steps_.empty() ? entries_.size() : steps_.back().begin;
  std::unordered_set<const OdDbStub*> made;
  std::unordered_set<const void*> values;
  std::unordered_set<const OdDbStub*> views;
  const auto isGone = [&](const OdDbStub* slot) {  // erased itself, or with its owner
    while (slot && made.contains(slot) && !slot->is(OdDbStub::kErased))
      slot = slot->object ? slot->object->ownerId().stub() : nullptr;
    return slot && made.contains(slot);
  };
  for (size_t i = begin; i < entries_.size(); ++i) {
    const Entry& entry = entries_[i];
    if (!entry.slot) {
      const auto* value = dynamic_cast<const RestorableValue*>(std::get<Entry::Other>(entry.change).get());
      if (!value || (values.insert(value->place()).second && !value->isRestored())) return;
      continue;
    }
    if (entry.isAppended()) made.insert(entry.slot);
    if (isGone(entry.slot)) continue;
    if (!std::holds_alternative<Entry::State>(entry.change)) return;
    if (views.insert(entry.slot).second && !isSameView(entry)) return;
  }
  for (; entries_.size() > begin; entries_.pop_back()) {
    const Entry& last = entries_.back();
    if (last.slot) last.slot->set(OdDbStub::kAsInFile, last.wasAsInFile && !last.slot->is(OdDbStub::kLeftFile));
  }
}

void ChangeLog::dropEmptySteps() {
  while (!steps_.empty() && steps_.back().begin >= entries_.size()) steps_.pop_back();
}

// Limits the size of the log, as a long session with large drawings would exhaust memory. Saved states
// may take about half of it.
static size_t mostEntries() {
  constexpr size_t usualSize = 500;
  static const size_t most = size_t(sysconf(_SC_PHYS_PAGES)) * size_t(sysconf(_SC_PAGESIZE)) / 2 / usualSize;
  return most;
}

void ChangeLog::dropOldest(size_t count) {
  if (count) dropped_ = entries_[count - 1].number;
  entries_.erase(entries_.begin(), entries_.begin() + ptrdiff_t(count));
}

void ChangeLog::dropOldSteps() {
  while (int(steps_.size()) > keptSteps_ || (steps_.size() > 1 && entries_.size() > mostEntries())) {
    const size_t count = steps_.size() > 1 ? steps_[1].begin : entries_.size();
    dropOldest(count);
    steps_.erase(steps_.begin());
    for (Step& step : steps_) step.begin -= count;
  }
}

int ChangeLog::stepCount() const {
  size_t count = steps_.size();
  while (count && steps_[count - 1].begin >= entries_.size()) --count;
  return int(count);
}

void ChangeLog::joinSteps(int from, const wchar_t* name) {
  const int count = stepCount();
  if (from < 0 || from + 1 >= count) return;
  // A running command continues in its own step, unless it has changed something already.
  steps_.erase(steps_.begin() + from + 1, steps_.begin() + count);
  steps_[size_t(from)].name = name;
}

void ChangeLog::keepSteps(int count) {
  keptSteps_ = count;
  if (!depth_) dropOldSteps();
}

void ChangeLog::notifyStepEnded() const {
  database_->state().reactors.notify([&](OdDbDatabaseReactor& r) { r.stepEnded(database_); });
}

void ChangeLog::beginStep(const wchar_t* name) {
  boundary();
  firstHandles_.push_back(database_->state().slots.nextHandle());
  if (depth_++) {
    outerMarks_.push_back(marks_.size());
    // If the outer step is merged into the previous one, a named inner step still becomes a step of its own.
    if (name && std::exchange(joins_, false)) steps_.push_back({name, entries_.size()});
    return;
  }
  database_->state().reactors.notify([&](OdDbDatabaseReactor& r) { r.stepBegins(database_); });
  freeRetired();
  database_->state().copied.restart();
  stepBegin_ = entries_.size();
  marks_.clear();
  joins_ = !name;
  if (name || steps_.empty()) steps_.push_back({name ? name : L"", entries_.size()});
}

void ChangeLog::endStep() {
  if (!depth_) return;
  boundary();
  stepBegin_ = entries_.size();  // dependent objects have been updated for everything before this point
  firstHandles_.pop_back();
  if (--depth_) {
    marks_.resize(std::min(marks_.size(), outerMarks_.back()));
    outerMarks_.pop_back();
    return;
  }
  marks_.clear();
  groupOpen_ = false;
  dropRestoredValues();
  dropEmptySteps();
  dropOldSteps();
  if (!canRedo()) dropUndone();
  if (!isRecording() && !disabled_) clear();
  // Not after Esc: first the user has to see the state in which the command was interrupted.
  if (!userBreak) markConsistent();
  notifyStepEnded();
}

// Redo is possible if nothing has changed since the undo, apart from switching layouts or viewports.
bool ChangeLog::canRedo() const {
  const auto isViewChange = [&](const Entry& entry) { return entry.isViewChange && entry.number > undoneTo_; };
  const auto done = std::find_if_not(entries_.rbegin(), entries_.rend(), isViewChange);
  return !undone_.empty() && (done == entries_.rend() ? dropped_ : done->number) == undoneTo_;
}

// For commands that call undo within their own step: its changes so far are undone first, and recording continues in
// the same step afterwards.
std::optional<ChangeLog::Step> ChangeLog::setOwnStepAside() {
  if (!depth_ || steps_.empty()) return {};
  const Step own = steps_.back();
  if (own.begin >= entries_.size()) steps_.pop_back();
  return own;
}

// Redo needs the drawing exactly as undo left it, so later changes of the view are reverted first.
void ChangeLog::revertViewChanges() {
  revertTo(countTo(undoneTo_), nullptr);
  dropEmptySteps();
}

int ChangeLog::undoSteps(int count) {
  std::optional<Step> own = setOwnStepAside();
  dropEmptySteps();
  int done = 0;
  if (canRedo()) {
    // Later changes of the view are undone one by one, too, but can't be redone.
    for (const size_t looks = countTo(undoneTo_); done < count && !steps_.empty() && steps_.back().begin >= looks;
         ++done) {
      revertTo(steps_.back().begin, nullptr);
      steps_.pop_back();
    }
    if (done < count) revertViewChanges();
  } else {
    dropUndone();
  }
  for (; done < count && !steps_.empty(); ++done) {
    undone_.push_back({std::move(steps_.back()), {}});
    steps_.pop_back();
    revertTo(undone_.back().step.begin, &undone_.back().entries);
    undoneTo_ = lastEntry();
  }
  if (own) {
    own->begin = entries_.size();
    steps_.push_back(std::move(*own));
  }
  notifyTouched();
  notifyStepEnded();
  return done;
}

int ChangeLog::redoSteps(int count) {
  if (!canRedo()) return 0;
  std::optional<Step> own = setOwnStepAside();
  revertViewChanges();
  const Unrecorded passing(database_);
  int done = 0;
  for (; done < count && !undone_.empty(); ++done) {
    UndoneStep again = std::move(undone_.back());
    undone_.pop_back();
    steps_.push_back(std::move(again.step));
    for (auto entry = again.entries.rbegin(); entry != again.entries.rend(); ++entry) {
      swap(*entry);
      entries_.push_back(std::move(*entry));
    }
  }
  undoneTo_ = lastEntry();
  if (own) {
    own->begin = entries_.size();
    steps_.push_back(std::move(*own));
  }
  boundary();
  notifyTouched();
  notifyStepEnded();
  return done;
}

// ---- Marks and groups ----

void ChangeLog::mark(const wchar_t* name) {
  boundary();
  marks_.push_back(entries_.size());
  if (depth_) return;
  if (groupOpen_) {  // the first mark determines the name of the group
    if (name && !steps_.empty() && steps_.back().name.empty()) steps_.back().name = name;
    return;
  }
  dropEmptySteps();
  steps_.push_back({name ? name : L"", entries_.size()});
}

void ChangeLog::group(bool begin) {
  if (begin == groupOpen_) return;
  boundary();
  groupOpen_ = begin;
  if (depth_) return;
  marks_.clear();
  if (begin) return steps_.push_back({L"", entries_.size()});
  dropEmptySteps();
}

void ChangeLog::undoToMark() {
  if (marks_.size() <= (outerMarks_.empty() ? 0 : outerMarks_.back())) return;
  const size_t mark = marks_.back();
  marks_.pop_back();
  revertOwnChanges(mark);
}

// ---- Transactions ----

size_t ChangeLog::startTransaction() {
  boundary();
  ++transactions_;
  return entries_.size();
}

void ChangeLog::endTransaction() {
  boundary();
  --transactions_;
  if (!isRecording() && !disabled_) clear();
}

void ChangeLog::abortTransaction(size_t start) {
  revertOwnChanges(start);
  for (size_t& mark : marks_) mark = std::min(mark, entries_.size());
  endTransaction();
}

void ChangeLog::clear() {
  dropOldest(entries_.size());
  dropUndone();
  steps_.clear();
  marks_.clear();
  outerMarks_.clear();
  boundary();
}
