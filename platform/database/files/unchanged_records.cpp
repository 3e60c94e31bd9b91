#include "database/files/unchanged_records.h"

#include "core/on_threads.h"
#include "database/drawing_state.h"
#include "database/files/drawing_writer.h"
#include "database/files/dwg_objects.h"
#include "database/files/original_file.h"
#include "database/files/setting_text.h"

constexpr size_t worthwhile = 5000;  // records for a thread

std::unique_ptr<UnchangedRecords> UnchangedRecords::of(const OdDbDatabase& drawing, const FileForm& form) {
  const auto& original = drawing.state().file.original;
  if (!original || original->mark() != markOfVersion(form.version)) return nullptr;
  const_cast<OdDbDatabase&>(drawing).state().log.findAsInFile();
  auto records = std::make_unique<UnchangedRecords>(drawing, original->contents());
  const bool isSamePage = form.version >= OdDb::k2007 || records->file_.codePage() == numberOfCodePage(form.codePage);
  return isSamePage ? std::move(records) : nullptr;
}

UnchangedRecords::UnchangedRecords(const OdDbDatabase& drawing, std::string file)
    : drawing_(drawing), contents_(std::move(file)), file_(contents_), states_(file_.count()) {
  onThreads(states_.size(), worthwhile, [&](size_t i, size_t end) {
    for (; i < end; ++i) states_[i] = stateOf(drawing, file_.frameOf(uint32_t(i)));
  });
  firstStates_ = states_;
  findEdges();
  findSettings();
}

UnchangedRecords::State UnchangedRecords::stateOf(const OdDbDatabase& drawing, const DwgFrame& frame) const {
  const OdDbStub* slot = drawing.state().slots.find(frame.handle);
  const bool isObject = slot && slot->object;
  // Reading itself takes some objects apart, such as settings.
  const bool isSame = !isObject || slot->is(OdDbStub::kAsInFile);
  const OdDbStub* erased = isObject ? slot : nullptr;  // itself, or what contains it
  while (erased && !erased->is(OdDbStub::kErased | OdDbStub::kUnappended)) erased = erased->owner();
  if (erased && !erased->is(OdDbStub::kAsInFile)) return kGone;
  const bool isSound = frame.isWhole && !file_.recordOf(frame).empty();
  return isSame && isSound ? kSame : isObject ? kWritten : kGone;
}

template <class Visit>
void UnchangedRecords::forEachReference(const DwgFrame& frame, Visit&& visit) const {
  constexpr size_t least = 8;
  // Links to the entities beside it are mended.
  const bool isLinked = file_.version() < OdDb::k2004 && file_.typeOf(frame.type).isEntity;
  const DwgFile::Neighbours links = isLinked ? file_.neighboursOf(frame) : DwgFile::Neighbours();
  BitInput references(file_.objects(), frame.references, frame.end);
  while (references.left() >= least) {
    const bool isLink = references.at() >= links.begin && references.at() < links.end;
    const uint64_t handle = references.handle().from(frame.handle);
    if (!isLink) visit(handle);
  }
  BitInput data(file_.objects(), frame.data, frame.end);
  while (const size_t size = uint16_t(data.shortInt16())) {
    visit(data.handle().value);  // the application
    data.skip(8 * size);
  }
}

constexpr std::pair<int, std::string_view> edgeTypes[] = {{4, "BLOCK"}, {5, "ENDBLK"}, {6, "SEQEND"}};

void UnchangedRecords::findEdges() {
  constexpr int viewport = 34, viewportTable = 70, viewportRecord = 71;
  for (uint32_t i = 0; i < states_.size(); ++i) {
    const DwgFrame frame = file_.frameOf(i);
    const auto type = std::ranges::find(edgeTypes, frame.type, &std::pair<int, std::string_view>::first);
    if (type != std::end(edgeTypes)) edges_.emplace(std::pair(file_.ownerOf(frame), type->second), frame.handle);
    if (frame.type == viewportTable) edges_.emplace(std::pair(0, "VX"), frame.handle);
    if (frame.type != viewportRecord) continue;
    forEachReference(frame, [&](uint64_t handle) {
      const uint32_t object = file_.find(handle);
      if (object != DwgFile::none && file_.frameOf(object).type == viewport)
        edges_.emplace(std::pair(handle, "VX"), frame.handle);
    });
  }
}

uint64_t UnchangedRecords::edgeOf(uint64_t owner, std::string_view type) const {
  const auto at = edges_.find({owner, type});
  return at == edges_.end() ? 0 : at->second;
}

std::map<std::string, uint64_t> UnchangedRecords::entriesOf(uint64_t dictionary) const {
  std::map<std::string, uint64_t> entries;
  const uint32_t object = file_.find(dictionary);
  if (object == DwgFile::none) return entries;
  const DwgFrame frame = file_.frameOf(object);
  const DwgFileType& type = file_.typeOf(frame.type);
  if (!frame.isWhole || !type.isReadable() || !type.type.ends_with("DICTIONARY")) return entries;
  std::vector<DxfItem> items;
  GroupList groups(items);
  DwgSource source = file_.source(frame, groups);
  readDwgHead(file_, frame, source);
  type.read(source);
  std::string name;
  for (const DxfItem& item : items) {
    if (item.group == 3) name = textOf(item);
    if (item.kind == DxfItem::kHandle && !name.empty()) entries.emplace(std::exchange(name, {}), item.integer);
  }
  return entries;
}

void UnchangedRecords::findSettings() {
  const auto lists = entriesOf(file_.header().namedObjects);
  const auto at = std::ranges::find_if(  // old files have all names in capitals
      lists, [](const auto& list) { return equalNoCase(fromUtf8(list.first), settingDictionaryName); });
  if (at == lists.end()) return;
  settingDictionary_ = *at;
  settings_ = entriesOf(at->second);
}

void UnchangedRecords::change(uint64_t handle) {
  const uint32_t object = file_.find(handle);
  if (object != DwgFile::none && states_[object] == kSame) states_[object] = kWritten;
}

bool UnchangedRecords::has(uint64_t handle) const {
  const uint32_t object = file_.find(handle);
  return object != DwgFile::none && states_[object] == kSame;
}

std::string_view UnchangedRecords::record(uint64_t handle) const {
  if (const auto linked = linkedAnew_.find(handle); linked != linkedAnew_.end()) return linked->second;
  return file_.recordOf(file_.frameOf(file_.find(handle)));
}

std::vector<uint64_t> UnchangedRecords::othersThanIn(std::span<const BufferedObject> objects) const {
  std::vector<bool> isOther(states_.size());
  for (size_t i = 0; i < states_.size(); ++i) isOther[i] = states_[i] == kSame;
  for (const BufferedObject& object : objects)
    if (const uint32_t known = file_.find(object.handle); known != DwgFile::none) isOther[known] = false;
  std::vector<uint64_t> others;
  for (uint32_t i = 0; i < states_.size(); ++i)
    if (isOther[i]) others.push_back(file_.handleOf(i));
  return others;
}

void UnchangedRecords::leaveOutDerived(std::vector<BufferedObject>& objects) {
  const auto isDerived = [&](const BufferedObject& object) {
    const bool isEdge = std::ranges::any_of(edgeTypes, [&](const auto& edge) { return edge.second == object.type; });
    const uint64_t handle = isEdge ? object.owner : object.handle;  // edges belong to no object of the drawing
    const OdDbStub* slot = isInFile(handle) ? nullptr : drawing_.state().slots.find(handle);
    return slot && slot->object && slot->is(OdDbStub::kAsInFile);
  };
  std::unordered_map<uint64_t, const BufferedObject*> derived;
  std::unordered_multimap<uint64_t, uint64_t> parts;  // by owner
  std::vector<const BufferedObject*> written;
  for (const BufferedObject& object : objects) {
    if (!object.handle) continue;
    if (isDerived(object)) {
      derived.emplace(object.handle, &object);
      parts.emplace(object.owner, object.handle);
    } else if (!has(object.handle)) {
      written.push_back(&object);
    }
  }
  if (derived.empty()) return;
  const auto need = [&](uint64_t handle) {
    const auto at = derived.find(handle);
    if (at == derived.end()) return;
    written.push_back(at->second);
    derived.erase(at);
  };
  const auto needParts = [&](uint64_t owner) {
    const auto [first, last] = parts.equal_range(owner);
    for (auto part = first; part != last; ++part) need(part->second);
  };
  for (size_t i = 0; i < written.size(); ++i) {
    need(written[i]->owner);
    if (!isInFile(written[i]->handle)) needParts(written[i]->handle);
    for (const DxfItem& item : written[i]->items)
      if (item.kind == DxfItem::kHandle) need(uint64_t(item.integer));
  }
  std::erase_if(objects, [&](const BufferedObject& object) { return derived.contains(object.handle); });
}

// Entities of which others have been added or erased nearby lead to them.
void UnchangedRecords::linkNeighbours(std::span<const BufferedObject* const> known, const DwgIndex& index) {
  for (uint32_t i = 0; i < states_.size(); ++i) {
    const DwgFrame frame = file_.frameOf(i);
    if (states_[i] != kSame || !known[i] || !file_.typeOf(frame.type).isEntity) continue;
    const bool isAmongSame = has(known[i]->owner);
    const auto isOther = [&](uint64_t now, uint64_t before) {
      return now && !isAmongSame ? now != before : isGone(before);
    };
    const DwgIndex::Neighbours now = index.neighbours(frame.handle);
    const DwgFile::Neighbours before = file_.neighboursOf(frame);
    if (isOther(now.previous, before.previous) || isOther(now.next, before.next))
      linkedAnew_[frame.handle] = file_.recordBetween(frame, now.previous, now.next);
  }
}

bool UnchangedRecords::isGone(uint64_t handle) const {
  const uint32_t object = file_.find(handle);
  return object != DwgFile::none && states_[object] == kGone;
}

// Whether all that the record refers to is still there.
bool UnchangedRecords::isWhole(const DwgFrame& frame) const {
  bool isWhole = true;
  forEachReference(frame, [&](uint64_t handle) { isWhole &= !isGone(handle); });
  return isWhole;
}

bool UnchangedRecords::startOver(std::span<const BufferedObject> objects) {
  const size_t before = needFields_.size();
  for (const BufferedObject& object : objects) {
    const bool isHead = !object.items.empty() && textOf(object.items.back()) == "AcDbEntity";
    if (isHead && !has(object.handle)) needFields_.insert(object.handle);
  }
  if (needFields_.size() == before) return false;
  states_ = firstStates_;
  linkedAnew_.clear();
  return true;
}

bool UnchangedRecords::settle(std::span<const BufferedObject> objects, const DwgIndex& index) {
  const std::vector<State> before = states_;
  std::vector<const BufferedObject*> known(states_.size());
  for (const BufferedObject& object : objects) {
    if (!object.handle) continue;
    const uint32_t i = file_.find(object.handle);
    if (i != DwgFile::none) known[i] = &object;
    const uint64_t owner = i == DwgFile::none ? 0 : file_.ownerOf(file_.frameOf(i));
    // What contains an object, or did, lists its contents. Blocks also list their references.
    if (i == DwgFile::none || owner != object.owner)
      for (uint64_t handle : {object.owner, owner, object.handle}) change(handle);
    const bool isReference = object.type == "INSERT" || object.type == "ACAD_TABLE";
    if (isReference && !has(object.handle))
      change(object.reference(2, object.type == "INSERT" ? "" : "AcDbBlockReference"));
  }
  const auto left = [&](uint32_t i) { return known[i] && index.rowOf(*known[i]) ? kWritten : kGone; };
  for (uint32_t i = 0; i < states_.size(); ++i)
    if (states_[i] == kWritten) states_[i] = left(i);
  const auto canStay = [&](uint32_t i) {
    const DwgFrame frame = file_.frameOf(i);
    const uint64_t owner = known[i] ? 0 : file_.ownerOf(frame);  // nothing else would lead to the object
    return isWhole(frame) && (!isInFile(owner) || has(owner));
  };
  for (bool isSettled = false; !isSettled;) {
    std::vector<uint8_t> stays(states_.size());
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
  for (size_t i = 0; i < states_.size(); ++i)
    if (before[i] == kSame && states_[i] == kGone) return true;
  if (file_.version() < OdDb::k2004) linkNeighbours(known, index);
  return false;
}
