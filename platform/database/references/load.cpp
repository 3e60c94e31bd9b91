#include <zlib.h>

#include "core/displayed_path.h"
#include "core/failures.h"
#include "core/file_bytes.h"
#include "core/find_files.h"
#include "core/path.h"
#include "core/real_path.h"
#include "core/result_text.h"
#include "core/scoped_value.h"
#include "core/translation.h"
#include "database/draw_order.h"
#include "database/files/drawing_files.h"
#include "database/files/support_files.h"
#include "database/followed_files.h"
#include "database/references/inside.h"
#include "database/styles/layer_record.h"
#include "database/styles/layer_states.h"
#include "database/transactions.h"
#include "database/undoable_state.h"
#include "database/upcalls.h"

using namespace references;

namespace references {
using FileChain = std::vector<OdString>;  // resolved paths of the files that contain a reference, the outermost first

// State of a single request, in which each file is read only once.
struct Loading {
  std::map<std::string, std::shared_ptr<OdDbDatabase>> files;  // by native path; null if unreadable
  IdSet blocks;                                                // loaded by this request
  int count = 0;
};

static OdResult load(OdDbObjectId id, FileChain chain, Loading& loading);

// DXF files store the flag as extended data.
static void recallUnloaded(const std::vector<OdDbObjectId>& references) {
  for (OdDbObjectId id : references) {
    auto block = open<OdDbBlockTableRecord>(id);
    const bool isForgotten = !block->isUnloaded() && !block->xData(unloadedReferenceData).empty();
    if (isForgotten && block.upgradeOpen() == eOk) block->setUnloaded(true);
  }
}

// ---- The file ----

static void reportUnreadable(const OdString& path, const OdString& why) {
  reportFailure(formatText(Text{0, L"%s cannot be read: %s"}, displayedPath(path), why));
}
static void reportCircularReference(const OdString& name, const OdDbDatabase& drawing) {
  kvutPrintf(Text{0, L"\nThe circular reference \"%s\" in %s was ignored."}, name, fileName(drawing.getFilename()));
}

// Loads the references of a file that is itself loaded as a reference. Skips overlays and circular references.
static void loadNested(OdDbDatabase& drawing, const FileChain& chain, Loading& loading) {
  const auto leaveOut = [](OdDbObjectId id) {
    for (OdDbObjectId insertion : open<OdDbBlockTableRecord>(id)->getBlockReferenceIds())
      eraseOnLockedLayers(insertion);
  };
  for (OdDbObjectId id : insertedReferences(drawing))  // first, since others may show them, too
    if (open<OdDbBlockTableRecord>(id)->isFromOverlayReference()) leaveOut(id);
  for (OdDbObjectId id : insertedReferences(drawing))
    if (!open<OdDbBlockTableRecord>(id)->isUnloaded() && load(id, chain, loading) == eSelfReference) {
      reportCircularReference(nameOfObject(id), drawing);
      leaveOut(id);
    }
}

static std::string checksumOf(const OdString& path) {
  const FileBytes file(path);
  return std::to_string(int32_t(crc32_z(0, reinterpret_cast<const Bytef*>(file.all().data()), file.all().size())));
}

// Null if it can't be read; the result says why.
static std::shared_ptr<OdDbDatabase> readFile(const OdString& path, const FileChain& chain, Loading& loading,
                                              OdResult& result) {
  const auto [known, isNew] = loading.files.try_emplace(nativePath(path));
  if (!isNew) {
    result = known->second ? eOk : eNotADrawing;
    return known->second;
  }
  constexpr int most = 5000, deepest = 128;
  if (++loading.count > most || int(chain.size()) > deepest) {
    if (loading.count <= most + 1)
      kvutPrintf(Text{0, L"\nThe references include more than %d drawings. The rest were not loaded."}, most);
    result = eOutOfRange;
    return nullptr;
  }
  auto file = std::make_shared<OdDbDatabase>(false, true);
  knownFile(*file).checksum = checksumOf(path);
  OdString problem;
  result = readDrawingFile(*file, path, &problem);
  if (result && !problem.empty()) reportUnreadable(path, problem);
  if (result) return nullptr;
  if (!problem.empty()) reportFailure(leftOutOfDrawing(displayedPath(path), problem));
  file->setFilename(path);
  followFolder(*file);
  knownFile(*file).original = nullptr;  // it is never saved
  recallUnloaded(referencesOf(*file));
  loadNested(*file, chain, loading);
  followReferences(*file);  // updates dimensions in it for changes of its own references
  return loading.files[nativePath(path)] = file;
}

// ---- Changes since the last load ----

// Stores the dates at which the drawing was created and saved, and the checksum of the file.
static void noteFile(OdDbObjectId id, const OdDbDatabase& file) {
  setNote(id, {{1001, noteOfFile},
               {1040, file.tdcreate().days},
               {1040, file.tdupdate().days},
               {1000, fromUtf8(knownFile(file).checksum)}});
}
static FileChange changeSinceNoted(const OdDbBlockTableRecord& reference, const OdDbDatabase& file) {
  const OdResBufList noted = reference.xData(noteOfFile);
  if (noted.size() != 4) return FileChange::kUnknown;
  if (noted[3].text() == fromUtf8(knownFile(file).checksum)) return FileChange::kNone;
  const auto isSame = [](const OdResBuf& before, OdDbDate now) { return std::abs(before.real() - now.days) < 1e-8; };
  // Some programs write no dates, or always the same ones.
  const bool isEdited = file.tdcreate().days && isSame(noted[1], file.tdcreate()) && !isSame(noted[2], file.tdupdate());
  return isEdited ? FileChange::kEdited : FileChange::kWrittenAnew;
}

// ---- Names of nested references ----

// The reference and all that contain it, directly or not, except `end` and references that are only reached through it.
static std::vector<OdDbObjectId> withThoseAround(OdDbObjectId id, OdDbObjectId end = {}) {
  std::vector<OdDbObjectId> all{id};
  for (size_t i = 0; i < all.size(); ++i)
    for (OdDbObjectId outer : referencesAround(all[i]))
      if (outer != end && std::ranges::find(all, outer) == all.end()) all.push_back(outer);
  return all;
}

// Whether the nested reference `inner` of a file shows the same as `here`, which has loaded `file`. With the same path,
// drawings that were moved may each have a copy of the file, or not find it.
static bool isSameReference(OdDbObjectId here, const OdString& file, OdDbObjectId inner) {
  const OdString place = placeNamed(inner), stored = storedPath(inner);
  if (isSamePath(file, place)) return true;
  const bool isSameStored = isAbsolutePath(stored) && equalNoCase(stored, storedPath(here));
  return isSameStored && (!fileExists(place) || isSameFile(file, place));
}

// Whether a name in this drawing is taken by something else than the nested reference `inner` of `around`.
static bool isOther(OdDbObjectId id, OdDbObjectId around, OdDbObjectId inner) {
  const auto there = open<OdDbBlockTableRecord>(id);
  if (!there) return false;
  if (!there->isFromExternalReference() || id == around) return true;
  const OdString file = isShownByDrawing(id) ? findReferenceFile(id)
                        : std::ranges::any_of(withThoseAround(id, around), isShownByDrawing)
                            ? oddbGetXrefActivePath(id)
                            : OdString();  // contained only in `around`, which is being replaced
  return !file.empty() && !isSameReference(id, file, inner);
}

// The names of nested references in this drawing: as in the file, or as renamed by the user, with a number
// appended if the name is taken.
static Cloner::Names namesHere(const OdDbBlockTableRecord& block, const std::vector<OdDbObjectId>& shown) {
  const auto table = block.database()->getBlockTable();
  const Nested known = nestedNoted(block);
  Cloner::Names names;
  std::set<OdString, LessNoCase> given;
  for (OdDbObjectId inner : shown) {
    const OdString name = nameOfObject(inner);
    const auto before = known.find(name);
    OdString free = before == known.end() ? name : nameOfObject(before->second);
    const auto isOfAnother = [&](const auto& one) {
      return !equalNoCase(one.first, name) && equalNoCase(nameOfObject(one.second), free);
    };
    const auto isTaken = [&] {
      return given.contains(free) || std::ranges::any_of(known, isOfAnother) ||
             isOther(table->getAt(free), block.objectId(), inner);
    };
    for (int i = 1; isTaken(); ++i) free = formatText(L"%s%d", name, i);
    given.insert(free);
    names.emplace(inner, free);
  }
  return names;
}

// ---- Into the drawing ----

// Restores the entry in DrawingState::references on undo.
class LoadedBefore final : public LoggedChange {
 public:
  explicit LoadedBefore(OdDbObjectId id)
      : references_(id.database()->state().references), id_(id), before_(references_.extract(id)) {}
  void swap() override {
    auto now = references_.extract(id_);
    if (before_) references_.insert(std::move(before_));
    before_ = std::move(now);
  }

 private:
  using References = decltype(DrawingState::references);
  References& references_;
  const OdDbObjectId id_;
  References::node_type before_;
};
static void forgetFile(OdDbObjectId id) { addUndoEntry(*id.database(), std::make_unique<LoadedBefore>(id)); }
static DrawingState::Reference& setFile(OdDbObjectId id, std::shared_ptr<OdDbDatabase> file) {
  forgetFile(id);
  return id.database()->state().references[id] = {std::move(file)};
}

// Replaces the contents and symbols of the reference. Layers keep the settings that were made in this drawing; layers
// that are new since the last load are marked as unreconciled.
static OdResult merge(OdDbObjectId id, OdDbDatabase& file, const std::vector<OdDbObjectId>& shown,
                      const Cloner::Names& names, OdDbIdMapping& mapping) {
  const auto block = open<OdDbBlockTableRecord>(id, OdDb::kForWrite);
  OdDbDatabase& host = *id.database();
  std::vector<OdDbObjectId> former = symbolsAndDefinitionsOf(*block);
  const auto isLayer = [](OdDbObjectId one) { return one.objectClass() == OdDbLayerTableRecord::desc(); };
  const bool wasHere = std::ranges::any_of(former, isLayer);
  const std::set<OdDbObjectId> before(former.begin(), former.end());
  eraseContents(*block);
  eraseDefinitions(host, block->getName());
  block->setOrigin(file.insbase());
  block->setBlockInsertUnits(file.insunits());
  block->setUnloaded(false);
  Cloner cloner(file, host, mapping, OdDb::kDrcIgnore);
  cloner.setReference(*block);
  cloner.nameReferences(names);
  for (OdDbObjectId symbol : ownSymbols(file)) cloner.counterpart(symbol);
  renewDefinitions(id, file, cloner);
  if (OdResult result = cloner.clone(entitiesInDrawOrder(file.getModelSpaceId()), id)) return result;
  for (OdDbObjectId inner : shown)  // existing ones are loaded in loadInner()
    if (const OdDbIdPair* pair = mapping.findPair(inner); pair && pair->isCloned)
      for (OdDbObjectId symbol : dependents(file, nameOfObject(inner))) cloner.counterpart(symbol);
  if (OdResult result = cloner.run()) return result;
  host.getLayerStateManager()->takeStatesOfReference(block->getName(), file, cloner);
  IdSet current;
  for (const OdDbIdPair& pair : mapping) {
    followNames(pair);
    current.add(pair.value);
    if (wasHere && pair.isCloned && isLayer(pair.value) && !before.contains(pair.value))
      open<OdDbLayerTableRecord>(pair.value, OdDb::kForWrite)->setIsReconciled(false);
  }
  std::erase_if(former, [&](OdDbObjectId symbol) { return current.has(symbol); });
  eraseUnused(host, former);
  return eOk;
}

// For a nested reference that was copied with its contents: shares the file that the outer drawing has loaded.
static void takeLoaded(OdDbObjectId id, OdDbObjectId source, const OdDbIdMapping& copies) {
  open<OdDbBlockTableRecord>(id, OdDb::kForWrite)->setUnloaded(false);
  const auto& there = source.database()->state().references;
  const auto loaded = there.find(source);
  if (loaded == there.end()) return;
  DrawingState::Reference& here = setFile(id, loaded->second.drawing);
  for (const auto& [inner, original] : loaded->second.nested)
    if (const OdDbObjectId copy = copies.find(inner)) here.nested.emplace(copy, original);
}

// Reloads nested references that existed before, keeping their blocks.
static void loadInner(OdDbObjectId outer, const OdDbIdMapping& copies, const FileChain& chain, Loading& loading) {
  const auto nested = outer.database()->state().references.at(outer).nested;
  for (const auto& [inner, there] : nested) {
    if (const OdDbIdPair* pair = copies.findPair(there); pair && pair->isCloned) {
      takeLoaded(inner, there, copies);
      continue;
    }
    const auto block = open<OdDbBlockTableRecord>(inner), source = open<OdDbBlockTableRecord>(there);
    if (!block || loading.blocks.has(inner) || isShownByDrawing(inner)) continue;
    if (isPathFromFile(inner)) {
      const OdString file = oddbGetXrefActivePath(inner);
      if (!file.empty() && (source->isUnloaded() || !isSameReference(inner, file, there))) {
        eraseContents(*open<OdDbBlockTableRecord>(inner, OdDb::kForWrite));
        forgetFile(inner);
      }
      if (source->pathName() != block->pathName()) storePath(inner, source->pathName());
    }
    if (!block->isUnloaded()) load(inner, chain, loading);
  }
}

// Two files without circular references may form one in this drawing.
static void breakCircles(OdDbObjectId id) {
  const OdString name = nameOfObject(id);
  for (const auto& [shown, inner] : id.database()->state().references.at(id).nested) {
    if (!usesBlock(shown, name)) continue;
    bool isTold = false;
    for (OdDbObjectId insertion : open<OdDbBlockTableRecord>(shown)->getBlockReferenceIds()) {
      const auto around = blockAround(insertion);
      if (!around || (around->objectId() != id && !around->getName().upper().starts_with(name.upper() + L"|")))
        continue;
      if (!std::exchange(isTold, true)) reportCircularReference(nameOfObject(inner), *inner.database());
      eraseOnLockedLayers(insertion);
    }
  }
}

// Detaches nested references that neither the new version of the file nor another reference contains.
static void detachFormer(const OdDbDatabase& host, const Nested& before) {
  const std::vector<OdDbObjectId> inserted = insertedReferences(host);
  for (const auto& [name, id] : before)
    if (std::ranges::find(inserted, id) == inserted.end() && referencesContaining(host, id).empty())
      std::ignore = OdDbXRefMan::detach(id);
}

static OdResult loadFile(OdDbObjectId id, FileChain chain, Loading& loading) {
  const OdString path = findReferenceFile(id);
  if (path.empty()) return eFileNotFound;
  const OdString real = realPath(path);
  if (std::ranges::find(chain, real) != chain.end()) return eSelfReference;
  chain.push_back(real);
  OdResult result = eOk;
  const std::shared_ptr<OdDbDatabase> file = readFile(path, chain, loading, result);
  if (!file) return result;

  OdDbDatabase& host = *id.database();
  const std::vector<OdDbObjectId> shown = insertedReferences(*file);
  const Cloner::Names names = namesHere(*open<OdDbBlockTableRecord>(id), shown);
  const Nested before = nestedNoted(*open<OdDbBlockTableRecord>(id));
  const OdDb::UnitsValue unit = open<OdDbBlockTableRecord>(id)->blockInsertUnits();
  const bool isInDrawing = chain.size() == 2;  // and not in another reference, whose author is told
  if (isInDrawing && unit && file->insunits() && unit != file->insunits())
    kvutPrintf(Text{0, L"\nThe unit of %s has changed. Its insertions keep their scale."}, nameOfObject(id));
  OdDbIdMapping mapping;
  Transaction transaction(&host);
  if ((result = merge(id, *file, shown, names, mapping))) {
    reportUnreadable(path, reasonOf(result));
    return result;
  }
  DrawingState::Reference& loaded = setFile(id, file);
  for (const OdDbIdPair& pair : mapping) loaded.originals.emplace(pair.value, pair.key.handle());
  Nested nested;
  for (OdDbObjectId inner : shown)
    if (const OdDbObjectId here = host.getBlockTable()->getAt(names.at(inner))) {
      loaded.nested.emplace(here, inner);
      nested.emplace(nameOfObject(inner), here);
    }
  noteNested(id, nested);
  loaded.change = changeSinceNoted(*open<OdDbBlockTableRecord>(id), *file);
  if (loaded.change == FileChange::kUnknown) noteFile(id, *file);
  loading.blocks.add(id);
  loadInner(id, mapping, chain, loading);
  breakCircles(id);
  detachFormer(host, before);
  transaction.end();
  return eOk;
}

// An unexpected error affects this reference only, not the drawing.
static OdResult load(OdDbObjectId id, FileChain chain, Loading& loading) {
  try {
    return loadFile(id, std::move(chain), loading);
  } catch (...) {
    reportUnreadable(nameOfObject(id), reasonOfFailure());
    return eNotADrawing;
  }
}

static FileChain chainTo(OdDbObjectId reference) {
  FileChain chain{realPath(reference.database()->getFilename())};
  if (isPathFromFile(reference))
    for (OdDbObjectId outer : withThoseAround(reference))
      if (outer != reference) chain.push_back(realPath(placeNamed(outer)));
  return chain;
}

// Skips nested references, which are loaded with those that contain them.
static void loadMissing(OdDbDatabase& drawing, const std::vector<OdDbObjectId>& references) {
  recallUnloaded(references);
  Loading loading;
  for (OdDbObjectId id : references) {
    const auto block = open<OdDbBlockTableRecord>(id);  // null if loading another one has detached it
    const bool isMissing = block && !block->isUnloaded() && !drawing.state().references.contains(id);
    if (isMissing && !isPathFromFile(id)) load(id, chainTo(id), loading);
  }
}
}  // namespace references

OdResult attachReference(OdDbDatabase& drawing, const OdString& path, const OdString& name, bool overlay,
                         OdDbObjectId& id) {
  id = {};
  Transaction transaction(&drawing);
  OdDbObjectId known = drawing.getBlockTable()->getAt(name);
  const bool isNested = known && isPathFromFile(known);
  if (!known) {
    auto made = std::make_unique<OdDbBlockTableRecord>();
    if (OdResult result = made->setName(name)) return result;
    made->setReference(true, overlay);
    const auto added = drawing.getBlockTable(OdDb::kForWrite)->add(std::move(made));
    if (!added) return added.status();
    known = added->objectId();
  }
  if (!open<OdDbBlockTableRecord>(known)->isFromExternalReference()) return eDuplicateKey;
  if (isNested && !isSamePath(findReferenceFile(known), path)) return eDuplicateKey;
  storeReferencePath(known, path);
  open<OdDbBlockTableRecord>(known, OdDb::kForWrite)->setReference(true, overlay);
  if (OdResult result = OdDbXRefMan::load(known)) return result;
  if (isNested) notePathGiven(known, false);  // it becomes nested again when the user detaches it
  transaction.end();
  id = known;
  return eOk;
}

void loadReferences(OdDbDatabase& drawing) {
  followFolder(drawing);
  loadMissing(drawing, referencesOf(drawing));
}
bool isReloadingReference(const OdDbDatabase& drawing) { return drawing.state().isReloading; }

OdResult OdDbXRefMan::load(OdDbObjectId id, OdDbObjectIdArray* loaded) {
  const auto block = open<OdDbBlockTableRecord>(id);
  if (!block) return block.status();
  if (!block->isFromExternalReference()) return eNotApplicable;
  DrawingState& drawing = id.database()->state();
  const ScopedValue reloading(drawing.isReloading, !block->isUnloaded() && drawing.references.contains(id));
  Loading loading;
  const OdResult result = references::load(id, chainTo(id), loading);
  for (OdDbObjectId one : loading.blocks.all())
    if (loaded && one.database() == id.database()) loaded->append(one);
  return result;
}

bool isOutdated(OdDbObjectId id) {
  const auto block = open<OdDbBlockTableRecord>(id);
  const DrawingState::Reference* file = block ? loadedFile(*block) : nullptr;
  return file && knownFile(*file->drawing).stamp.isReplaced();
}

FileChange lastChangeOf(OdDbObjectId id) {
  const auto& references = id.database()->state().references;
  const auto file = references.find(id);
  return file == references.end() ? FileChange::kUnknown : file->second.change;
}

void noteFollowed(OdDbObjectId id) {
  if (const OdDbDatabase* file = open<OdDbBlockTableRecord>(id)->xrefDatabase()) noteFile(id, *file);
}

void followFiles(OdDbDatabase& drawing, const OdDbIdMapping& mapping) {
  FoundFiles files;
  std::vector<OdDbObjectId> references;
  for (const OdDbIdPair& pair : mapping) {
    followNames(pair);
    const auto block = open<OdDbBlockTableRecord>(pair.value);
    const bool isReference = block && block->isFromExternalReference();
    // An existing nested reference becomes one of the drawing itself, so its path has to be adapted
    // to the drawing's folder.
    if (pair.isCloned || isReference) files.note(pair.value, pair.key);
    if (pair.isCloned && isReference) references.push_back(pair.value);
  }
  files.restorePaths();
  loadMissing(drawing, references);
}
