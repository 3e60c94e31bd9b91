#include "database/files/unchanged_records.h"

#include "core/on_threads.h"
#include "database/drawing_state.h"
#include "database/files/drawing_writer.h"
#include "database/files/dwg_objects.h"
#include "database/files/original_file.h"

constexpr size_t worthwhile = 5000;  // records for a thread

std::unique_ptr<UnchangedRecords> UnchangedRecords::of(const OdDbDatabase& drawing, const FileForm& form) {
  const auto& original = drawing.state().file.original;
  if (!original) return nullptr;
  std::string file = original->contents();
  if (!file.starts_with(markOfVersion(form.version))) return nullptr;
  auto records = std::make_unique<UnchangedRecords>(drawing, std::move(file));
  const bool isSamePage = form.version >= OdDb::k2007 || records->file_.codePage() == numberOfCodePage(form.codePage);
  return isSamePage ? std::move(records) : nullptr;
}

UnchangedRecords::UnchangedRecords(const OdDbDatabase& drawing, std::string file)
    : contents_(std::move(file)), file_(contents_), states_(file_.count()) {
  onThreads(states_.size(), worthwhile, [&](size_t i, size_t end) {
    for (; i < end; ++i) states_[i] = stateOf(drawing, file_.frameOf(uint32_t(i)));
  });
  findEdges();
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

constexpr std::pair<int, std::string_view> edgeTypes[] = {{4, "BLOCK"}, {5, "ENDBLK"}, {6, "SEQEND"}};

void UnchangedRecords::findEdges() {
  for (uint32_t i = 0; i < states_.size(); ++i) {
    const DwgFrame frame = file_.frameOf(i);
    const auto type = std::ranges::find(edgeTypes, frame.type, &std::pair<int, std::string_view>::first);
    if (type != std::end(edgeTypes)) edges_.emplace(std::pair(file_.ownerOf(frame), type->second), frame.handle);
  }
}

uint64_t UnchangedRecords::edgeOf(uint64_t owner, std::string_view type) const {
  const auto at = edges_.find({owner, type});
  return at == edges_.end() ? 0 : at->second;
}

bool UnchangedRecords::has(uint64_t handle) const {
  const uint32_t object = file_.find(handle);
  return object != DwgFile::none && states_[object] == kSame;
}

std::string_view UnchangedRecords::record(uint64_t handle) const {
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

template <class Visit>
void UnchangedRecords::forEachReference(const DwgFrame& frame, Visit&& visit) const {
  constexpr size_t least = 8;
  BitInput references(file_.objects(), frame.references, frame.end);
  while (references.left() >= least) visit(references.handle().from(frame.handle));
  BitInput data(file_.objects(), frame.data, frame.end);
  while (const size_t size = uint16_t(data.shortInt16())) {
    visit(data.handle().value);  // the application
    data.skip(8 * size);
  }
}

bool UnchangedRecords::settle(std::span<const BufferedObject> objects, const DwgIndex& index) {
  const std::vector<State> before = states_;
  std::vector<const BufferedObject*> known(states_.size());
  const auto touch = [&](uint64_t handle) {
    const uint32_t object = file_.find(handle);
    if (object != DwgFile::none && states_[object] == kSame) states_[object] = kWritten;
  };
  for (const BufferedObject& object : objects) {
    if (!object.handle) continue;
    const uint32_t i = file_.find(object.handle);
    if (i != DwgFile::none) known[i] = &object;
    const uint64_t owner = i == DwgFile::none ? 0 : file_.ownerOf(file_.frameOf(i));
    if (i != DwgFile::none && owner == object.owner) continue;
    // What contains it, or did, lists its contents.
    touch(object.owner);
    touch(owner);
    touch(object.handle);
  }
  for (size_t i = 0; i < states_.size(); ++i)
    if (states_[i] == kWritten && (!known[i] || !index.rowOf(*known[i]))) states_[i] = kGone;

  for (bool isSettled = false; !isSettled;) {
    isSettled = true;
    for (uint32_t i = 0; i < states_.size(); ++i) {
      if (states_[i] != kSame) continue;
      const DwgFrame frame = file_.frameOf(i);
      bool isWhole = true;
      const auto stateOf = [&](uint64_t handle) {
        const uint32_t object = file_.find(handle);
        return object == DwgFile::none ? kSame : states_[object];
      };
      if (!known[i]) isWhole = stateOf(file_.ownerOf(frame)) == kSame;
      forEachReference(frame, [&](uint64_t handle) { isWhole &= stateOf(handle) != kGone; });
      if (isWhole) continue;
      isSettled = false;
      states_[i] = known[i] && index.rowOf(*known[i]) ? kWritten : kGone;
    }
  }
  for (size_t i = 0; i < states_.size(); ++i)
    if (before[i] == kSame && states_[i] == kGone) return true;
  return false;
}
