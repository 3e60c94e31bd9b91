/*
 * Decides which records of the .dwg file that a drawing was read from can be copied when it is
 * saved, and hands them out. The constructor scans the file for changed objects, for the records
 * that enclose others and for columns of texts. Then settle compares the objects to be written
 * with the file and marks further ones as changed; while it returns true, it has to be repeated
 * with a new index. After that, record gives the bytes, in old versions with replaced references
 * to neighbours.
 */
#include "database/files/unchanged_dwg.h"

#include "database/drawing_state.h"
#include "database/files/drawing_writer.h"
#include "database/files/dwg_objects.h"
#include "database/files/dwg_sections_2007.h"

std::unique_ptr<UnchangedDwg> UnchangedDwg::of(const OdDbDatabase& drawing, const FileForm& form) {
  const auto& original = drawing.state().file.original;
  if (!original || original->mark != markOfVersion(form.version)) return nullptr;
  const_cast<OdDbDatabase&>(drawing).state().log.findAsInFile();
  auto records = std::make_unique<UnchangedDwg>(drawing, original);
  // Before version 2007 texts are in the code page of the file, so records can't be copied into a
  // file with another one.
  const bool isSamePage = form.version >= OdDb::k2007 || records->file_.codePage() == numberOfCodePage(form.codePage);
  return isSamePage ? std::move(records) : nullptr;
}

UnchangedDwg* UnchangedDwg::in(const FileForm& form) {
  return form.isDwg() ? static_cast<UnchangedDwg*>(form.unchanged) : nullptr;
}

UnchangedDwg::UnchangedDwg(const OdDbDatabase& drawing, std::shared_ptr<const OriginalFile> file)
    : UnchangedRecords(drawing), original_(std::move(file)), file_(original_->contents) {
  findStates(file_.count());
  for (OdDbObjectId style : changedTextStyles()) changedStyles_.insert(uint64_t(style.handle()));
  findEdges();
  findColumns();
  findSettings(file_.header().namedObjects, {file_.version(), codePageOfNumber(file_.codePage())});
}

// Calls visit for each handle that the record refers to, apart from skipped neighbours: those
// behind its data, and the applications of its extended data. The former may be relative to the
// record's own handle, the latter are taken as they are.
template <class Visit>
void UnchangedDwg::forEachReference(const DwgFrame& frame, Visit&& visit) const {
  constexpr size_t least = 8;
  // Skips references to the neighbouring entities, which linkNeighbours() updates.
  const bool isLinked = file_.version() < OdDb::k2004 && file_.typeOf(frame.type).isEntity;
  const DwgFile::Neighbours links = isLinked ? file_.neighboursOf(frame) : DwgFile::Neighbours();
  BitInput references(file_.objects(), frame.references, frame.end);
  // Fewer than 8 bits can't hold another handle.
  while (references.left() >= least) {
    const bool isLink = references.at() >= links.begin && references.at() < links.end;
    const uint64_t handle = references.handle().from(frame.handle);
    if (!isLink) visit(handle);
  }
  BitInput data(file_.objects(), frame.data, frame.end);
  // Each entry is its size in bytes, the application and as many bytes of values; a size of 0 ends
  // the list.
  while (const size_t size = uint16_t(data.shortInt16())) {
    visit(data.handle().value);  // the application
    data.skip(8 * size);
  }
}

// Registers the records that begin or end a block or a list of parts under their owner. Viewport
// records are registered under the viewport that they refer to, their table under 0.
void UnchangedDwg::findEdges() {
  constexpr std::pair<int, std::string_view> edgeTypes[] = {
      {kBlockType, "BLOCK"}, {kEndOfBlockType, "ENDBLK"}, {kEndOfPartsType, "SEQEND"}};
  for (uint32_t i = 0; i < file_.count(); ++i) {
    const int type = file_.typeNumberOf(i);
    const auto edge = std::ranges::find(edgeTypes, type, &std::pair<int, std::string_view>::first);
    if (edge != std::end(edgeTypes)) addEdge(ownerOf(i), edge->second, handleOf(i));
    if (type == kViewportTable) addEdge(0, "VX", handleOf(i));
    if (type != kViewportRecord) continue;
    forEachReference(file_.frameOf(i), [&](uint64_t handle) {
      const uint32_t object = find(handle);
      if (object != none && file_.typeNumberOf(object) == kViewportType) addEdge(handle, "VX", handleOf(i));
    });
  }
}

void UnchangedDwg::findColumns() {
  std::vector<DxfItem> items;
  GroupList groups(items);
  for (uint32_t i = 0; i < file_.count(); ++i) {
    if (file_.typeNumberOf(i) != kMultilineText) continue;
    const DwgFrame frame = file_.frameOf(i);
    DwgSource source = file_.source(frame, groups);
    // groups appends to items, so it has to be emptied for each text, or the columns of the
    // previous ones would be added again.
    groups.clear();
    readDwgData(file_, frame, source);
    addColumns(frame.handle, items);
  }
}

void UnchangedDwg::readGroups(uint32_t object, const std::function<void(std::span<const DxfItem>)>& take) const {
  const DwgFrame frame = file_.frameOf(object);
  const DwgFileType& type = file_.typeOf(frame.type);
  // take isn't called for a damaged record or a type that can't be read, so callers mustn't count
  // on it.
  if (!frame.isWhole || !type.isReadable()) return;
  std::vector<DxfItem> items;
  GroupList groups(items);
  DwgSource source = file_.source(frame, groups);
  readDwgHead(file_, frame, source);
  type.read(source);
  take(items);
}

DwgSection UnchangedDwg::section(std::string_view name) const {
  SectionFacts facts;
  const std::string data(file_.version() == OdDb::k2007 ? sectionOf2007(original_->contents, name, &facts)
                                                        : sectionOf(original_->contents, name, &facts));
  return {name, data, facts.plainPage, facts.hash};
}

std::string_view UnchangedDwg::recordOf(uint32_t object) const {
  const DwgFrame frame = file_.frameOf(object);
  // An empty text says that the record can't be copied; damaged data must not be carried into the
  // new file.
  return frame.isWhole && file_.hasValidChecksum(frame) ? file_.recordOf(frame) : std::string_view();
}

std::string_view UnchangedDwg::record(uint64_t handle) const {
  const auto linked = linkedAnew_.find(handle);
  return linked != linkedAnew_.end() ? linked->second : file_.recordOf(file_.frameOf(find(handle)));
}

// Up to version 2000, each entity refers to the previous and the next one. Updates these references where entities were
// added or erased.
void UnchangedDwg::linkNeighbours(std::span<const BufferedObject> objects, const DwgIndex& index) {
  for (const BufferedObject& object : objects) {
    if (!has(object.handle)) continue;
    const DwgFrame frame = file_.frameOf(find(object.handle));
    if (!file_.typeOf(frame.type).isEntity) continue;
    // If the owner is copied, or no neighbour is known now, a reference is outdated just if its
    // target is gone. Otherwise a different neighbour is enough.
    const bool isAmongSame = has(object.owner);
    const auto isOther = [&](uint64_t now, uint64_t before) {
      return now && !isAmongSame ? now != before : isGone(before);
    };
    const DwgIndex::Neighbours now = index.neighbours(frame.handle);
    const DwgFile::Neighbours before = file_.neighboursOf(frame);
    if (isOther(now.previous, before.previous) || isOther(now.next, before.next))
      linkedAnew_[frame.handle] = file_.recordBetween(frame, now.previous, now.next);
  }
}

bool UnchangedDwg::isWhole(uint32_t object) const {
  // A record can't be copied if it refers to something that is gone or to a changed text style.
  bool isWhole = true;
  forEachReference(file_.frameOf(object),
                   [&](uint64_t handle) { isWhole &= !isGone(handle) && !changedStyles_.contains(handle); });
  return isWhole;
}

bool UnchangedDwg::startOver(std::span<const BufferedObject> objects) {
  const bool startsOver = UnchangedRecords::startOver(objects);
  // The replaced references came from the previous index and may no longer hold.
  if (startsOver) linkedAnew_.clear();
  return startsOver;
}

// The object may have become a reference to another block, or something else.
void UnchangedDwg::changeBlockShownBy(uint32_t object) {
  const int type = file_.typeNumberOf(object);
  if (type != kReferenceType && type != kReferenceArrayType) return;
  // Which of the references is the block isn't known here, so each one that leads to a block
  // record is taken.
  forEachReference(file_.frameOf(object), [&](uint64_t handle) {
    const uint32_t other = find(handle);
    if (other != none && file_.typeNumberOf(other) == kBlockRecord) change(handle);
  });
}

// Before version 2018 styles of multilines refer to linetypes by their place in the table.
bool UnchangedDwg::hasMovedLinetypes(const DwgIndex& index) const {
  int number = 0;
  for (const BufferedObject* record : index.records("LTYPE")) {
    if (record->handle == index.byLayer || record->handle == index.byBlock) continue;
    // New linetypes don't count themselves, but shift those behind them. If the file has A, B, C
    // and a new one comes behind A, then B is at place 2, where the file has C. A new one at the
    // end changes nothing.
    const uint64_t inFile = file_.linetype(number++);
    if (isInFile(record->handle) && record->handle != inFile) return true;
  }
  return false;
}

bool UnchangedDwg::settle(std::span<const BufferedObject> objects, const DwgIndex& index) {
  // Entities say whether they are on the current sheet, and the table of blocks which one that is.
  const uint64_t sheet = index.paperSpace, sheetInFile = file_.header().paperSpace;
  if (sheet != sheetInFile) change(index.table("BLOCK_RECORD"));
  const bool hasMoved = hasMovedLinetypes(index);
  for (const BufferedObject& object : objects) {
    if (!object.handle) continue;
    if ((object.owner == sheet) != (object.owner == sheetInFile)) change(object.handle);
    if (hasMoved && object.type == "MLINESTYLE") change(object.handle);
    const uint32_t i = find(object.handle);
    const uint64_t owner = i == none ? 0 : ownerOf(i);
    // Owners list their contents, so the old and the new owner change. Blocks also list their references.
    if (i == none || owner != object.owner)
      for (uint64_t handle : {object.owner, owner, object.handle}) change(handle);
    // An object that isn't copied takes the record of its block with it.
    if (object.block && !has(object.handle)) change(object.block);
    if (i != none && !has(object.handle)) changeBlockShownBy(i);
    // These repeat the name of a block, or the viewports in it.
    const bool isLayout = object.type == "LAYOUT", isBegin = object.type == "BLOCK";
    if ((isBegin && !has(object.owner)) || (isLayout && !has(object.reference(330, "AcDbLayout"))))
      change(object.handle);
  }
  const auto isHeld = [&](const BufferedObject& object) { return index.rowOf(object) != nullptr; };
  if (UnchangedRecords::settle(objects, isHeld)) return true;
  // Only now is it settled which records are copied, and the links depend on that.
  if (file_.version() < OdDb::k2004) linkNeighbours(objects, index);
  return false;
}
