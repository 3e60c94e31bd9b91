#include "database/copy_filer.h"
#include "database/draw_order.h"
#include "database/followed_files.h"
#include "database/group.h"
#include "database/nesting.h"
#include "database/references/place_at_reference.h"
#include "database/styles/dimension_style.h"
#include "database/styles/layer_record.h"
#include "database/transactions.h"
#include "database/upcalls.h"

using namespace references;

namespace references {
// Renames layers and other symbols to their plain names, so that they keep the settings made in this drawing and remain
// frozen in the same viewports. Leaves the others in `records`: blocks, which are copied again, symbols whose plain
// name is taken, and child dimension styles whose parent exists.
static void takePlainNames(std::vector<OdDbObjectId>& records) {
  const auto parentOf = [](OdDbObjectId id) {
    const auto style = open<OdDbDimStyleTableRecord>(id);
    return style ? parentOfDimensionStyle(plainName(*style)) : OdString();
  };
  // Children first, as long as their parents aren't renamed.
  std::ranges::stable_partition(records, [&](OdDbObjectId id) { return !parentOf(id).empty(); });
  std::erase_if(records, [&](OdDbObjectId id) {
    const OdString parent = parentOf(id);
    if (!parent.empty() && open<OdDbSymbolTable>(id.database()->getDimStyleTableId())->has(parent)) return false;
    auto record = open<OdDbSymbolTableRecord>(id, OdDb::kForWrite);
    const PlaceAtReference place(id);
    if (place.reference) return !place.ownDictionary()->takeOver(id, place.names.back());
    if (!record || castTo<OdDbBlockTableRecord>(record.get()) || record->setName(plainName(*record))) return false;
    return true;
  });
}

// Makes remaining symbols, and styles copied under their own names, refer to the drawing's own symbols.
static void leadToPlainNames(OdDbDatabase& drawing, const std::vector<OdDbObjectId>& records) {
  std::unordered_map<OdDbObjectId, OdDbObjectId> own;
  for (OdDbObjectId id : records) {
    const auto record = open<OdDbSymbolTableRecord>(id);
    const PlaceAtReference place(id);
    if (record) own[id] = open<OdDbSymbolTable>(record->ownerId())->getAt(plainName(*record));
    if (place.reference) own[id] = place.likeIn(drawing);
  }
  std::erase_if(own, [](const auto& pair) { return !pair.second; });
  for (OdDbObjectId id : own.empty() ? OdDbObjectIdArray() : drawing.objectIds()) {
    const auto isA = [type = id.objectClass()](const OdRxClass* base) { return type->isDerivedFrom(base); };
    const bool isContainer = isA(OdDbDictionary::desc()) || isA(OdDbSymbolTable::desc());
    static const OdRxClass* const entity = OdRxClass::find(L"AcDbEntity");
    if (own.contains(id) || isContainer || isA(OdDbBlockTableRecord::desc()) || isA(entity)) continue;
    bool isOutdated = false;
    CopyFiler filer(&drawing, [&](OdDbObjectId other) {
      const auto found = own.find(other);
      isOutdated |= found != own.end();
      return found == own.end() ? other : found->second;
    });
    auto object = open<OdDbObject>(id);
    const auto copy = filer.copyOf(*object.get());
    if (!copy || !isOutdated || object.upgradeOpen()) continue;
    replaceInSlot(*copy, *object.get());
  }
}
}  // namespace references

namespace references {
// Keeps the contents as they are; symbols become "ref$0$name".
static OdResult keepContents(OdDbBlockTableRecord& block, OdDbDatabase& file) {
  OdDbDatabase& host = *block.database();
  OdDbIdMapping copies;
  OdDbObjectIdArray sources;
  for (OdDbObjectId copy : block.newIterator()) {
    sources.append(file.getOdDbObjectId(originalHandle(copy)));
    copies.assign({sources.last(), copy, true, true});
  }
  if (refuseDeepNesting(copies, block.objectId())) return eNotApplicable;
  copyGroups(copies, &host);
  reportConstraintsLeft(sources, copies);
  bindParts(host, block.getName());
  bindRecords(definedBy(block.objectId()));
  return eOk;
}

// Copies the contents again with plain names. Existing symbols of the drawing are used.
static OdResult insertContents(OdDbBlockTableRecord& block, const OdDbDatabase& file, const Cloner::Names& names,
                               std::vector<OdDbObjectId> came, FoundFiles& files) {
  OdDbDatabase& host = *block.database();
  const OdDbObjectId id = block.objectId();
  eraseContents(block);
  eraseDefinitions(host, block.getName());
  takePlainNames(came);
  OdDbIdMapping mapping;
  Cloner cloner(file, host, mapping, OdDb::kDrcIgnore);
  cloner.nameReferences(names);
  cloner.setTargetBlock(id);
  for (OdDbObjectId symbol : ownSymbols(file)) cloner.counterpart(symbol);
  if (OdResult result = cloner.run()) return result;
  leadToPlainNames(host, came);  // before any dimensions are copied, which would be updated otherwise
  if (OdResult result = cloner.clone(entitiesInDrawOrder(file.getModelSpaceId()), id)) return result;
  if (refuseDeepNesting(mapping, id)) return eNotApplicable;
  copyGroups(mapping, &host);
  for (const OdDbIdPair& pair : mapping) {
    followNames(pair);
    if (!pair.isCloned) continue;
    host.state().references[id].originals.emplace(pair.value, pair.key.handle());
    files.note(pair.value, pair.key);
  }
  std::erase_if(came, [](OdDbObjectId old) { return old.isErased(); });  // blocks of dimensions are erased with them
  eraseUnused(host, came);
  bindRecords(came);
  return eOk;
}
}  // namespace references

OdResult OdDbXRefMan::bind(OdDbObjectId id, bool insertBind, std::vector<OdDbObjectId>* inner) {
  const auto block = open<OdDbBlockTableRecord>(id, OdDb::kForWrite);
  if (!block) return block.status();
  const DrawingState::Reference* loaded = loadedFile(*block);
  if (!loaded) return block->isFromExternalReference() ? eFileNotFound : eNotApplicable;
  OdDbDatabase& file = *loaded->drawing;
  OdDbDatabase& host = *block->database();
  const std::vector<OdDbObjectId> came = symbolsAndDefinitionsOf(*block);
  if (inner) *inner = shownOnlyBy(id);

  Transaction transaction(&host);
  FoundFiles files;
  Cloner::Names names;  // nested references keep their names and are now inserted by the drawing itself
  for (const auto& [here, nested] : loaded->nested) {
    names.emplace(nested, nameOfObject(here));
    if (isPathFromFile(here)) files.note(here);
  }
  if (!insertBind) {
    for (const auto& [dictionary, name] : definitionsOf(host, block->getName()))
      files.note(open<OdDbDictionary>(dictionary)->getAt(name));
    files.noteEntities(host);
  }
  block->setReference(false, false);
  block->setPathName({});
  {  // styles become the drawing's own, with everything that they refer to
    OdDbIdMapping mapping;
    Cloner cloner(file, host, mapping, OdDb::kDrcIgnore);
    cloner.setReference(*block);
    cloner.nameReferences(names);
    renewDefinitions(id, file, cloner);
    if (OdResult result = cloner.run()) return result;
  }
  if (OdResult result = insertBind ? insertContents(*block, file, names, came, files) : keepContents(*block, file))
    return result;
  forgetNotes(*block);  // it is an ordinary block now
  files.restorePaths();
  transaction.end();
  return eOk;
}

namespace references {
// Collects the symbols and definitions of references that the given symbols depend on. These have to become
// the drawing's own as well.
class Needed final : public OdDbDwgFiler {
 public:
  explicit Needed(const OdDbObjectIdArray& symbols) {
    for (OdDbObjectId id : symbols) take(id);
    for (size_t i = 0; i < toLookAt_.size(); ++i) look(toLookAt_[i]);
  }
  OdDbObjectIdArray symbols, definitions;  // the requested ones come first

 private:
  static bool hangsOnReference(const OdDbObject& object) {
    return !castTo<OdDbDictionary>(&object) && isDefinedByReference(object);
  }
  void wrSoftPointerId(OdDbObjectId id) override { use(id); }
  void wrHardPointerId(OdDbObjectId id) override { use(id); }
  void wrSoftOwnershipId(OdDbObjectId id) override { take(id); }
  void wrHardOwnershipId(OdDbObjectId id) override { take(id); }

  void use(OdDbObjectId id) {
    const auto object = open<OdDbObject>(id);
    const auto* symbol = castTo<OdDbSymbolTableRecord>(object.get());
    if ((symbol && symbol->isDependent()) || (object && (isFileDefinition(object->isA()) || hangsOnReference(*object))))
      take(id);
  }
  void take(OdDbObjectId id) {
    if (seen_.insert(id).second) toLookAt_.push_back(id);
  }
  void look(OdDbObjectId id) {
    const auto object = open<OdDbObject>(id);
    if (!object) return;
    const auto* block = castTo<OdDbBlockTableRecord>(object.get());
    if (castTo<OdDbSymbolTableRecord>(object.get()) || hangsOnReference(*object)) symbols.push_back(id);
    if (isFileDefinition(object->isA()) && isStoredElsewhere(*object)) definitions.push_back(id);
    if (block) {
      for (OdDbObjectId entity : block->newIterator()) take(entity);
    }
    object->dxfOutFields(*this);
  }

  std::unordered_set<OdDbObjectId> seen_;
  std::vector<OdDbObjectId> toLookAt_;
};
}  // namespace references

OdResult bindSymbols(const OdDbObjectIdArray& symbols, bool plainNames) {
  for (OdDbObjectId id : symbols) {
    auto record = open<OdDbSymbolTableRecord>(id);
    if (!record) return record.status();
    if (!record->isDependent()) return eNotApplicable;
  }
  const Needed needed(symbols);
  FoundFiles files;
  for (OdDbObjectId id : needed.definitions) files.note(id);
  files.noteEntities(*symbols.first().database());
  std::vector<OdDbObjectId> others;
  OdDbIdMapping layers;  // copied, so that the reference's objects keep their layers with the user's settings
  for (OdDbObjectId id : needed.symbols) {
    if (const auto layer = open<OdDbLayerTableRecord>(id))
      layers.assign({id, copyOfLayer(id, boundName(*layer, plainNames)), true});
    else
      others.push_back(id);
  }
  bindRecords(others, plainNames);
  if (layers.begin() != layers.end()) moveOwnToLayers(*symbols.first().database(), layers);
  for (OdDbObjectId id : needed.definitions) {
    const OdDbObjectId dictionary = open<OdDbObject>(id)->ownerId();
    bindRecords(dictionary, open<OdDbDictionary>(dictionary)->nameAt(id));
  }
  files.restorePaths();
  return eOk;
}
