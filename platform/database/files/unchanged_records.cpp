/*
 * Sorts the records of a file into those that can be copied (kSame), those whose object is written
 * anew (kWritten) and those that vanish (kGone). The derived class supplies the records by index
 * and states_ holds one state per index, so findStates must run before anything that reads or
 * changes a state. After that, change and settle only take records out of kSame; startOver alone
 * brings them back, by restoring the first states. The other methods collect settings and text
 * columns from the records, and drop objects that nothing written needs.
 */
#include "database/files/unchanged_records.h"

#include <charconv>

#include "core/on_threads.h"
#include "database/drawing_state.h"
#include "database/files/setting_text.h"

constexpr size_t worthwhile = 5000;  // minimum number of records per thread

// Each thread fills its own range of states_, which has its full size beforehand, so no lock is
// needed. The copy made at the end is what startOver returns to.
void UnchangedRecords::findStates(size_t count) {
  states_.resize(count);
  onThreads(count, worthwhile, [&](size_t i, size_t end) {
    for (; i < end; ++i) states_[i] = stateOf(uint32_t(i));
  });
  firstStates_ = states_;
}

// The entity that a scale representation belongs to, some of whose values it repeats: four owners up, through the
// dictionaries below the entity's extension dictionary. Null for other objects.
static const OdDbStub* entityRepeatedIn(const OdDbStub* slot) {
  // The slot must have an object here, which the caller checks. If the chain of owners ends before
  // the fourth step the result is null, and the representation is then judged by its own state
  // alone.
  if (!slot->object->isA()->dxfName().ends_with(L"CONTEXTDATA_CLASS")) return nullptr;
  for (int i = 0; i < 4 && slot; ++i) slot = slot->owner();
  return slot;
}

UnchangedRecords::State UnchangedRecords::stateOf(uint32_t object) const {
  const OdDbStub* slot = drawing_.state().slots.find(handleOf(object));
  const bool isObject = slot && slot->object;
  // The reader doesn't create objects for some records, such as settings.
  const OdDbStub* repeated = isObject ? entityRepeatedIn(slot) : nullptr;
  const bool isSame = !isObject || (slot->is(OdDbStub::kAsInFile) && (!repeated || repeated->is(OdDbStub::kAsInFile)));
  const OdDbStub* erased = slot;  // the object itself or one of its owners
  while (erased && !erased->is(OdDbStub::kErased | OdDbStub::kUnappended)) erased = erased->owner();
  // An erasure that the file already contained doesn't remove the record; a new one does, even if
  // it is an owner that was erased. This has to precede the test for kSame, because the object
  // itself may be untouched.
  if (erased && !erased->is(OdDbStub::kAsInFile)) return kGone;
  // A record without an object is copied if it has text, and otherwise gone, as there is nothing
  // to write it from. An unchanged object whose record is empty has to be written.
  return isSame && !recordOf(object).empty() ? kSame : isObject ? kWritten : kGone;
}

uint64_t UnchangedRecords::edgeOf(uint64_t owner, std::string_view type) const {
  const auto at = edges_.find({owner, type});
  return at == edges_.end() ? 0 : at->second;
}

std::map<OdString, uint64_t> UnchangedRecords::entriesOf(uint64_t dictionary, const DxfText& text) const {
  std::map<OdString, uint64_t> entries;
  const uint32_t object = find(dictionary);
  if (object == none) return entries;
  readGroups(object, [&](std::span<const DxfItem> items) {
    OdString name;
    for (const DxfItem& item : items) {
      if (item.group == 3) name = text.decode(textOf(item));
      // Taking the name also clears it, so a handle counts only if it is the first after a name.
      // Handles ahead of the first entry, such as that of the owner, are passed over. Of two equal
      // names the first is kept.
      if (item.kind == DxfItem::kHandle && !name.empty()) entries.emplace(std::exchange(name, {}), item.integer);
    }
  });
  return entries;
}

void UnchangedRecords::findSettings(uint64_t namedObjects, const DxfText& text) {
  const auto lists = entriesOf(namedObjects, text);
  const auto at = std::ranges::find_if(  // old files have capitalised names
      lists, [](const auto& list) { return equalNoCase(list.first, settingDictionaryName); });
  if (at == lists.end()) return;
  settingDictionary_ = *at;
  for (const auto& [name, handle] : entriesOf(at->second, text)) {
    const uint32_t object = find(handle);
    if (object == none) continue;
    readGroups(object, [&](std::span<const DxfItem> items) {
      const auto value = std::ranges::find(items, 1, &DxfItem::group);
      if (value != items.end()) settings_.emplace(name, Setting{handle, text.decode(textOf(*value))});
    });
  }
}

void UnchangedRecords::change(uint64_t handle) {
  const uint32_t object = find(handle);
  // A record that is already gone stays so, since only kSame is replaced.
  if (object != none && states_[object] == kSame) states_[object] = kWritten;
}

bool UnchangedRecords::has(uint64_t handle) const {
  const uint32_t object = find(handle);
  return object != none && states_[object] == kSame;
}

std::vector<uint64_t> UnchangedRecords::othersThanIn(std::span<const BufferedObject> objects) const {
  std::vector<bool> isOther(states_.size());
  for (size_t i = 0; i < states_.size(); ++i) isOther[i] = states_[i] == kSame;
  for (const BufferedObject& object : objects)
    if (const uint32_t known = find(object.handle); known != none) isOther[known] = false;
  std::vector<uint64_t> others;
  for (uint32_t i = 0; i < states_.size(); ++i)
    if (isOther[i]) others.push_back(handleOf(i));
  return others;
}

// Removes objects that are unchanged yet have no record in the file, unless something that will be
// written needs them. Need spreads through owners, parts, handles and, where the format refers by
// name, names of table records.
void UnchangedRecords::leaveOutDerived(std::vector<BufferedObject>& objects) {
  const auto isDerived = [&](const BufferedObject& object) {
    const bool isEdge = object.type == "BLOCK" || object.type == "ENDBLK" || object.type == "SEQEND";
    const uint64_t handle = isEdge ? object.owner : object.handle;  // these aren't objects of the drawing
    const OdDbStub* slot = isInFile(handle) ? nullptr : drawing_.state().slots.find(handle);
    return slot && slot->object && slot->is(OdDbStub::kAsInFile);
  };
  std::unordered_map<uint64_t, const BufferedObject*> derived;
  std::unordered_multimap<uint64_t, uint64_t> parts;  // by owner
  std::unordered_multimap<std::string_view, uint64_t> named;
  std::vector<const BufferedObject*> written;
  for (const BufferedObject& object : objects) {
    if (!object.handle && !refersByName()) continue;
    if (isDerived(object)) {
      derived.emplace(object.handle, &object);
      parts.emplace(object.owner, object.handle);
      if (refersByName() && object.lastClass.ends_with("TableRecord")) named.emplace(object.text(2), object.handle);
    } else if (!has(object.handle) || needsFields(object.handle)) {
      written.push_back(&object);
    }
  }
  if (derived.empty()) return;
  const auto need = [&](uint64_t handle) {
    const auto at = derived.find(handle);
    if (at == derived.end()) return;
    written.push_back(at->second);
    // Erasing the entry makes sure that an object is queued only once, so references in a circle
    // come to an end. What remains in the map at the end is what gets removed.
    derived.erase(at);
  };
  const auto needParts = [&](uint64_t owner) {
    const auto [first, last] = parts.equal_range(owner);
    for (auto part = first; part != last; ++part) need(part->second);
  };
  // The list grows while it is walked, hence the index: need may move the vector's storage, which
  // would invalidate iterators.
  for (size_t i = 0; i < written.size(); ++i) {
    need(written[i]->owner);
    // Parts of an object that is itself new to the file are needed with it. If the object has a
    // record, parts missing from the file are kept only if something refers to them.
    if (!isInFile(written[i]->handle)) needParts(written[i]->handle);
    if (written[i]->dictionary) needParts(written[i]->dictionary);  // such as the cells of a table
    for (const DxfItem& item : written[i]->items) {
      if (item.kind == DxfItem::kHandle) need(uint64_t(item.integer));
      const auto [first, last] = named.equal_range(textOf(item));
      for (auto record = first; record != last; ++record) need(record->second);
    }
  }
  std::erase_if(objects, [&](const BufferedObject& object) { return derived.contains(object.handle); });
}

void UnchangedRecords::addColumns(uint64_t text, std::span<const DxfItem> itsData) {
  bool isInList = false;
  for (const DxfItem& item : itsData) {
    const std::string_view value = textOf(item);
    // Any other string of group 1000 ends the list, so later handles aren't taken for columns.
    if (item.group == 1000) isInList = value == "ACAD_MTEXT_COLUMNS_BEGIN";
    uint64_t column = 0;
    if (isInList && item.group == 1005) std::from_chars(value.data(), value.data() + value.size(), column, 16);
    // The column stays 0 if the text isn't a hexadecimal number; "2A" gives 42. A column belongs
    // to the first text that lists it, and further mentions are ignored.
    if (!column || column == text || !firstColumns_.emplace(column, text).second) continue;
    columns_[text].push_back(column);
  }
}

// The result is all or nothing: if a single column needs its fields, the list is empty.
std::vector<uint64_t> UnchangedRecords::columnsOf(uint64_t text) const {
  const auto at = columns_.find(text);
  const bool areSame =
      at != columns_.end() && std::ranges::none_of(at->second, [&](uint64_t column) { return needsFields(column); });
  return areSame ? at->second : std::vector<uint64_t>();
}

// A text and its columns depend on each other: a column can stay only while its first text is
// copied, and the first text only while none of its columns is gone. A column that is written anew
// does no harm.
bool UnchangedRecords::areColumnsWhole(uint64_t text) const {
  const auto first = firstColumns_.find(text);
  if (first != firstColumns_.end() && !has(first->second)) return false;
  const auto others = columns_.find(text);
  return others == columns_.end() ||
         std::ranges::none_of(others->second, [&](uint64_t column) { return isGone(column); });
}

bool UnchangedRecords::isGone(uint64_t handle) const {
  const uint32_t object = find(handle);
  return object != none && states_[object] == kGone;
}

OdDbObjectIdArray UnchangedRecords::changedTextStyles() const {
  OdDbObjectIdArray changed;
  for (OdDbObjectId id : drawing_.getSymbolTable(drawing_.getTextStyleTableId())->newIterator())
    if (!id.stub()->is(OdDbStub::kAsInFile)) changed.append(id);
  return changed;
}

bool UnchangedRecords::startOver(std::span<const BufferedObject> objects) {
  const size_t before = needFields_.size();
  for (const BufferedObject& object : objects) {
    // Nothing follows the AcDbEntity marker in such an object, so its own fields are absent. That
    // suffices only while its record is copied.
    const bool isHead = !object.items.empty() && textOf(object.items.back()) == "AcDbEntity";
    if (isHead && !has(object.handle)) needFields_.insert(object.handle);
  }
  // Since needFields_ only grows, repeating the process until this returns false must end.
  if (needFields_.size() == before) return false;
  states_ = firstStates_;
  return true;
}

bool UnchangedRecords::settle(std::span<const BufferedObject> objects,
                              const std::function<bool(const BufferedObject&)>& isHeld) {
  const std::vector<State> before = states_;
  std::vector<const BufferedObject*> known(states_.size());
  for (const BufferedObject& object : objects)
    if (const uint32_t i = object.handle ? find(object.handle) : none; i != none) known[i] = &object;
  // What becomes of a record that isn't copied: its object is written if it is listed and held,
  // otherwise it is gone.
  const auto left = [&](uint32_t i) { return known[i] && isHeld(*known[i]) ? kWritten : kGone; };
  for (uint32_t i = 0; i < states_.size(); ++i)
    if (states_[i] == kWritten) states_[i] = left(i);
  const auto canStay = [&](uint32_t i) {
    const uint64_t owner = known[i] ? 0 : ownerOf(i);  // an object that isn't listed is only reachable from its owner
    return isWhole(i) && (!isInFile(owner) || has(owner)) && areColumnsWhole(handleOf(i));
  };
  // Dropping one record can invalidate others, so rounds repeat until none is dropped. If A owns B
  // and B owns C, both unlisted, and A isn't whole, then A goes in the first round, B in the
  // second, C in the third, and the fourth confirms the result.
  for (bool isSettled = false; !isSettled;) {
    // Bytes rather than vector<bool>, whose packed bits can't be set from several threads at once.
    // The threads only read states_; changes wait until all have finished.
    std::vector<uint8_t> stays(states_.size());
    isAnyGone_ = std::ranges::find(states_, kGone) != states_.end();
    onThreads(states_.size(), worthwhile, [&](size_t i, size_t end) {
      for (; i < end; ++i) stays[i] = states_[i] != kSame || canStay(uint32_t(i));
    });
    isSettled = true;
    for (uint32_t i = 0; i < states_.size(); ++i) {
      if (stays[i]) continue;
      isSettled = false;
      states_[i] = left(i);
    }
  }
  // True means that a record counted on as copied at the start has been lost with no object to
  // take its place. Records that went from kWritten to kGone don't count.
  for (size_t i = 0; i < states_.size(); ++i)
    if (before[i] == kSame && states_[i] == kGone) return true;
  return false;
}
