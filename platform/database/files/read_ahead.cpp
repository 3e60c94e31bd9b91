/*
 * Creates simple entities on worker threads while the reader is still busy with earlier ones. The
 * workers cut the input into consecutive pieces and fill them independently, each with its own
 * input and filer. The reader asks for entities by their place in the file, in ascending order,
 * and reads those itself that weren't made. Pieces, their borders and the names learnt meanwhile
 * are guarded by one mutex, whereas the table records are collected before the threads start.
 */
#include "database/files/read_ahead.h"

#include "core/memory_budget.h"
#include "core/worker_thread.h"
#include "database/database.h"
#include "database/files/dxf_classes.h"
#include "database/files/group_buffer.h"
#include "database/files/groups_in_data.h"
#include "database/named_tables.h"
#include "database/symbol_tables.h"

namespace {

// Items and map keys point to this text, so it must exist as long as the program.
constexpr std::string_view standardStyleName = "Standard";

// Classes whose objects can be created on another thread, as they only use the filer when reading. Don't add classes
// that access other objects, the working drawing or a cache while they are read.
bool standsAlone(const OdRxClass* type) {
  static const std::set<const OdRxClass*> classes = [] {
    std::set<const OdRxClass*> all;
    for (const wchar_t* name : {L"AcDbLine",
                                L"AcDbCircle",
                                L"AcDbArc",
                                L"AcDbEllipse",
                                L"AcDbPolyline",
                                L"AcDbPoint",
                                L"AcDbSpline",
                                L"AcDbText",
                                L"AcDbMText",
                                L"AcDbSolid",
                                L"AcDbTrace",
                                L"AcDbFace",
                                L"AcDbHatch",
                                L"AcDbBlockReference",
                                L"AcDbAttributeDefinition",
                                L"AcDbAttribute",
                                L"AcDb2dVertex",
                                L"AcDb3dPolylineVertex",
                                L"AcDbRotatedDimension",
                                L"AcDbAlignedDimension"}) {
      all.insert(OdRxClass::find(name));
    }
    // find() may return null for a class, and standsAlone() must be false for a type that wasn't
    // found, since its caller goes on to use the type.
    all.erase(nullptr);
    return all;
  }();
  return classes.contains(type);
}

// Resolves names that the reader has already met. Objects that need anything else are left to the reader.
class LoneFiler final : public OdDbDxfFiler {
 public:
  // Keeps references to all three arguments, which must outlive it. Texts of native files are
  // UTF-8 and need no decoder.
  LoneFiler(const FileForm& form, const ReadAhead::Records& records, SharedInFile& shared)
      : form_(form), records_(records), shared_(shared) {
    if (!form.isNative()) text_.emplace(form.version, form.codePage);
    setAnglesInDegrees(form.isDxf());
  }
  void learn(const FileReader::Name& name) { names_[int(name.what)].emplace(name.name, name.id); }
  // Starts a new entity, so requests of the previous one no longer count.
  void take(std::span<DxfItem> items) {
    asksForMore_ = false;
    readFrom(items);
  }
  bool asksForMore() const { return asksForMore_; }
  OdResBufList rdXData() {
    OdResBufList data;
    while (nextExtendedItem()) data.push_back(rdResBuf());
    return data;
  }

  OdDb::FilerType filerType() const override { return form_.isNative() ? OdDb::kFileFiler : OdDb::kDxfFileFiler; }
  OdDb::DwgVersion dwgVersion() const override { return form_.version; }
  // An object that asks for the drawing gets null and is discarded afterwards, because the request
  // is noted.
  OdDbDatabase* database() const override {
    asksForMore_ = true;
    return nullptr;
  }

 private:
  OdString decodeText(std::string_view text) const override {
    return text_ ? text_->decode(text, !form_.isDwg()) : fromUtf8(text);
  }
  OdDbObjectId findHandle(OdDbHandle handle) const override {
    // A null handle is a valid answer, not something left to the reader.
    if (handle.isNull()) return {};
    const auto at = records_.byHandle.find(uint64_t(handle));
    if (at != records_.byHandle.end()) return at->second;
    asksForMore_ = true;
    return OdDbObjectId();
  }
  OdDbObjectId findName(NameOf what, std::string_view name) const override {
    // The records are the same for all workers and don't change any more; the other names were
    // learnt later by this worker alone.
    for (const auto* known : {&records_.byName[int(what)], &names_[int(what)]}) {
      const auto at = known->find(name);
      if (at != known->end()) return at->second;
    }
    asksForMore_ = true;
    return OdDbObjectId();
  }
  std::any findShared(int64_t number) const override {
    std::any found = shared_.find(number);
    asksForMore_ |= !found.has_value();  // the shared data precedes it, but another thread may still be reading it
    return found;
  }
  void storeShared(int64_t number, std::any shared) override { shared_.store(number, std::move(shared)); }

  const FileForm& form_;
  const ReadAhead::Records& records_;
  SharedInFile& shared_;
  std::optional<DxfText> text_;
  // The keys are views, so the text of the names must stay in place while the filer exists.
  std::unordered_map<std::string_view, OdDbObjectId> names_[int(NameOf::kMlineStyle) + 1];
  // Mutable, as the lookups are const. Once set, it stays until the next take(), so one failed
  // lookup is enough to reject the entity.
  mutable bool asksForMore_ = false;
};

}  // namespace

// Belongs to one thread. Only learn() and endOfPiece() are called while the mutex is held; make()
// runs without it and must not touch the members of ReadAhead.
class ReadAhead::Worker {
 public:
  Worker(std::unique_ptr<GroupInput> input, const FileForm& form, const Records& records, SharedInFile& shared,
         size_t namesLearnt)
      : input_(std::move(input)), filer_(form, records, shared), namesLearnt_(namesLearnt) {}

  InputPlace endOfPiece(InputPlace begin) { return input_->endOfPiece(begin); }

  // Takes over only the names added since the last call. Those counted at the beginning are
  // already in the records.
  void learn(const std::vector<FileReader::Name>& names, std::shared_ptr<const UsualGroups> usual) {
    for (; namesLearnt_ < names.size(); ++namesLearnt_) filer_.learn(names[namesLearnt_]);
    usual_ = std::move(usual);
  }

  // Makes all entities that begin within the piece, even if the last one ends beyond it. It stops
  // at the first damage, so that the reader comes across it itself.
  void make(Piece& piece) {
    input_->goTo(piece.begin);
    const int damages = input_->damages();
    for (InputPlace at = piece.begin; at < piece.end && input_->next() && input_->damages() == damages;
         at = input_->nextPlace()) {
      const std::string_view type = input_->type();
      wanted_.add(memoryFor(input_->items()));
      if (type == "ENDBLK" || type == "BLOCK" || type == "SEQEND") continue;
      MadeEntity made{at, input_->nextPlace(), {}, nullptr, {}, type == "ATTRIB" || type == "VERTEX"};
      if (!read(made)) continue;
      made.head = headOf(type, input_->items());
      piece.entities.push_back(std::move(made));
    }
  }

 private:
  static bool isText(std::string_view type) {
    return type == "TEXT" || type == "MTEXT" || type == "ATTRIB" || type == "ATTDEF";
  }

  // Many files omit the style of a text if it is "Standard".
  static void nameStyle(std::vector<DxfItem>& items) {
    // Adds the style right after the subclass marker, as if the file had contained it. Without a
    // marker, or with any group 7, the items stay as they are.
    constexpr int style = 7;
    const auto marker = std::ranges::find_if(items, [](const DxfItem& item) {
      const std::string_view name = item.group == 100 ? std::string_view(item.text, item.length) : "";
      return name == "AcDbText" || name == "AcDbMText";
    });
    if (marker == items.end() || std::ranges::find(items, style, &DxfItem::group) != items.end()) return;
    DxfItem item;
    item.group = style;
    item.kind = DxfItem::kText;
    item.text = standardStyleName.data();
    item.length = uint32_t(standardStyleName.size());
    items.insert(marker + 1, item);
  }

  bool read(MadeEntity& entity) {
    // Must come before the span is taken, since inserting an item may move the others in memory.
    if (isText(input_->type())) nameStyle(input_->items());
    const std::span<DxfItem> items = input_->items();
    const OdRxClass* type = classes_.find(input_->type(), items);
    if (!standsAlone(type)) return false;
    // These are left to the reader: entities with attributes and entities of layouts need the drawing, subentities
    // without subclass markers their owner.
    constexpr int follow = 66, isInPaperSpace = 67, marker = 100, list = 102;
    // An entity followed by attributes would have to be connected with them, so it isn't made
    // here.
    if (!entity.isPart && input_->nextType() == "ATTRIB") return false;
    bool isMarked = !entity.isPart, hasList = false, hasXData = false;
    for (DxfItem& item : items) {
      if (item.group == follow || item.group == isInPaperSpace) return false;
      // The marker of the entity's own class is required; that of a base class isn't enough.
      isMarked |= item.group == marker && std::ranges::equal(textOf(item), type->name());
      hasList |= item.group == list;
      hasXData |= item.group >= 1000;
      if (item.group == 1000 && std::ranges::equal(textOf(item), std::wstring_view(newerValues))) return false;
    }
    if (!isMarked || (hasList && !foreignLists(items).empty())) return false;
    std::unique_ptr<OdRxObject> made = type->create();
    entity.object = castOwned<OdDbObject>(made);
    completePoints(items);
    filer_.take(items);
    if (!entity.object || entity.object->dxfInFields(filer_) != eOk) return false;
    // Read before the following test, so that requests made by the extended data count, too.
    if (hasXData) entity.xData = filer_.rdXData();
    if (filer_.asksForMore()) return false;
    // Groups that the object ignored would get lost without notice. The entity is therefore left
    // to the reader, unless usual_ knows these groups for the type. Extended data were read
    // separately and don't count.
    const bool isAllRead =
        std::ranges::all_of(items, [](const DxfItem& item) { return item.wasRead || item.group >= 1000; });
    return isAllRead || usual_->has(type, items);
  }

  const std::unique_ptr<GroupInput> input_;
  LoneFiler filer_;
  MemoryBudget wanted_{memoryToShow};
  ClassFinder classes_;
  size_t namesLearnt_;
  std::shared_ptr<const UsualGroups> usual_;
};

// Entities refer to table records, which precede them in the file.
void ReadAhead::learnRecords(const FileReader& filer) {
  constexpr std::pair<NameOf, OdDbObjectId (OdDbDatabase::*)() const> tables[] = {
      {NameOf::kLayer, &OdDbDatabase::getLayerTableId},
      {NameOf::kLinetype, &OdDbDatabase::getLinetypeTableId},
      {NameOf::kTextStyle, &OdDbDatabase::getTextStyleTableId},
      {NameOf::kDimStyle, &OdDbDatabase::getDimStyleTableId},
      {NameOf::kBlock, &OdDbDatabase::getBlockTableId}};
  // Printable ASCII without the characters that introduce codes. Such names have the same bytes in
  // UTF-8 as in the file's code page, so they can be compared without decoding.
  const auto isPlain = [](wchar_t c) { return c >= ' ' && c < 127 && c != L'^' && c != L'\\'; };
  for (const auto& [what, table] : tables) {
    const auto records = filer.database()->getSymbolTable((filer.database()->*table)());
    if (!records) continue;
    for (OdDbObjectId id : records->newIterator()) {
      // Leaves out records whose handle stands for a different object in this file.
      if (filer.idOf(id.handle()) == id) records_.byHandle.emplace(uint64_t(id.handle()), id);
      if (form_.isNative()) continue;
      const OdString name = open<OdDbSymbolTableRecord>(id)->getName();
      if (std::ranges::all_of(name, isPlain)) filer.meetName(what, utf8(name));
    }
  }
  for (const auto& [what, name, id] : filer.names()) records_.byName[int(what)].emplace(name, id);
  // Covers texts to which nameStyle() has added the style. An entry that already exists is kept.
  const OdDbObjectId style = namedObject(*filer.database(), NameOf::kTextStyle, fromUtf8(standardStyleName), false);
  if (style) records_.byName[int(NameOf::kTextStyle)].emplace(standardStyleName, style);
}

// Every early return leaves the list of threads empty or shorter. Without threads, take() returns
// null and the reader does everything itself.
ReadAhead::ReadAhead(const GroupInput& input, const FileReader& filer, const UsualGroups& usual)
    : form_(filer.form()), filer_(filer), usual_(usual), cutTo_(input.nextPlace()) {
  constexpr size_t worthwhile = 256 << 10;
  // Looked up here, as the first access writes the cache and later ones from the threads only read it.
  if (input.bytesLeft() < worthwhile || !filer.database()->getLinetypeByLayerId()) return;
  learnRecords(filer);
  learn();
  constexpr size_t most = 6, forEach = 3 << 20;  // enough threads to keep the reader busy; each needs additional memory
  // Leaves one processor to the reader. hardware_concurrency() may return 0, which must not wrap
  // around.
  const size_t free = std::max(std::thread::hardware_concurrency(), 1u) - 1;
  // With 8 processors and 10 MB left, this is the smallest of 7, 6 and 1 + 3, so 4 threads and at
  // most 8 pieces.
  const size_t count = std::min({free, most, 1 + input.bytesLeft() / forEach});
  mostPieces_ = 2 * count;
  try {
    while (threads_.size() < count) {
      std::unique_ptr<GroupInput> another = input.another();
      if (!another) return;
      // The workers are allocated separately, so this reference stays valid when the list grows.
      Worker& worker = *workers_.emplace_back(
          std::make_unique<Worker>(std::move(another), form_, records_, filer_.shared(), knownNames_.size()));
      threads_.emplace_back([this, &worker] { work(worker); });
    }
  } catch (const std::exception&) {  // no more threads or memory: continue with fewer or none
  }
}

// Workers finish their current piece before they see ends_. They must be joined before the members
// they use are destroyed.
ReadAhead::~ReadAhead() {
  {
    const std::lock_guard lock(mutex_);
    ends_ = true;
  }
  hasRoom_.notify_all();
  for (std::thread& thread : threads_) thread.join();
}

// Called on the reader's thread. The workers read the copies, as the reader goes on changing the
// originals.
void ReadAhead::learn() {
  const std::vector<FileReader::Name>& names = filer_.names();
  const std::lock_guard lock(mutex_);
  knownNames_.insert(knownNames_.end(), names.begin() + ptrdiff_t(knownNames_.size()), names.end());
  // Replaced rather than changed, because workers use the previous object without a lock.
  if (!knownUsual_ || knownUsual_->count() != usual_.count()) knownUsual_ = std::make_shared<UsualGroups>(usual_);
}

void ReadAhead::work(Worker& worker) {
  try {
    makePieces(worker);
  } catch (...) {  // out of memory: the reader continues alone
    const std::lock_guard lock(mutex_);
    // Stops the other workers from cutting further pieces, and keeps the reader from waiting for
    // one that won't come.
    cutTo_ = GroupInput::endOfInput;
    isDone_.notify_one();
  }
}

void ReadAhead::makePieces(Worker& worker) {
  isWorkerThread = true;
  std::unique_lock lock(mutex_, std::defer_lock);
  while (true) {
    lock.lock();
    // Limits how far the workers get ahead, and with it the memory for entities that haven't been
    // taken yet.
    hasRoom_.wait(lock, [&] { return ends_ || pieces_.size() < mostPieces_; });
    if (ends_ || cutTo_ == GroupInput::endOfInput) return;
    worker.learn(knownNames_, knownUsual_);
    // Added under the same lock that moves cutTo_, so the pieces are in the order of the file. The
    // reference is used without the lock; the container must keep it valid while others add pieces
    // and the reader removes earlier ones.
    Piece& piece = pieces_.emplace_back();
    if (!spare_.empty()) {
      piece.entities = std::move(spare_.back());
      spare_.pop_back();
    }
    piece.begin = cutTo_;
    // The next worker begins where this piece ends, so each place belongs to exactly one piece.
    piece.end = cutTo_ = worker.endOfPiece(cutTo_);
    lock.unlock();
    try {
      worker.make(piece);
    } catch (...) {  // the reader will get the same error at that position
    }
    lock.lock();
    // Also set after an exception, as the reader would otherwise wait forever. The entities made
    // before it remain usable.
    piece.isDone = true;
    // The reader waits for the first piece only; others are found done when their turn comes.
    if (&piece == &pieces_.front()) isDone_.notify_one();
    lock.unlock();
  }
}

// Passes on new names first, so that workers use them from their next piece on. Then it drops the
// pieces that end at or before the place, and waits for the one that contains it.
void ReadAhead::goOnTo(InputPlace place) {
  learn();
  std::unique_lock lock(mutex_);
  while (true) {
    // Having no pieces is the end only if none can follow; otherwise a worker is about to add one.
    isDone_.wait(lock, [&] { return pieces_.empty() ? cutTo_ == GroupInput::endOfInput : pieces_.front().isDone; });
    piece_ = pieces_.empty() ? nullptr : &pieces_.front();
    next_ = 0;
    if (!piece_ || place < piece_->end) return;
    // The emptied vector goes back to the workers, which saves them from allocating it again.
    spare_.push_back(std::move(pieces_.front().entities));
    spare_.back().clear();
    pieces_.pop_front();
    hasRoom_.notify_one();
  }
}

// Places must ascend, as entities that were passed are not looked at again. The result stays valid
// until a call with a place beyond the current piece. Null means that the reader has to read the
// object itself.
MadeEntity* ReadAhead::take(InputPlace place) {
  if (threads_.empty()) return nullptr;
  if (!piece_ || place >= piece_->end) goOnTo(place);
  if (!piece_) return nullptr;
  // Needs no lock, since the piece is done and its worker no longer changes it.
  std::vector<MadeEntity>& entities = piece_->entities;
  while (next_ < entities.size() && entities[next_].begin < place) ++next_;
  return next_ < entities.size() && entities[next_].begin == place ? &entities[next_++] : nullptr;
}
