#include "services/array_editing.h"

#include <map>
#include <memory>
#include <unordered_set>

#include "blocks/associative_array.h"
#include "blocks/block_reference.h"
#include "blocks/exploded_contents.h"
#include "blocks/placing.h"
#include "core/translation.h"
#include "database/block_record.h"
#include "database/copy_filer.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/entity_lists.h"
#include "database/follow_up.h"
#include "database/id_mapping.h"
#include "editor/document.h"

namespace {

constexpr wchar_t stateKey[] = L"TARN_ARRAY_EDITING";
constexpr Text newStayOutside{
    0, L"\nNew objects stay outside the array: this drawing was opened while the array was being edited."};
constexpr Text changedStayBeside{
    0, L"\nChanged objects stay beside the array: this drawing was opened while the array was being edited."};

// What is being edited, as the drawing keeps it.
struct Edited {
  OdDbObjectId item, array, shown;  // shown: the block that the item showed before
  OdGeMatrix3d toWorld;             // from that block
  OdDbObjectIdArray objects;        // of the item, as plain ones
  bool wasOpened = false;           // the drawing, since the editing began
  OdDbObjectIdArray contents;       // those objects, and what was drawn with them before

  OdResBufList groups() const {
    OdResBufList list{idGroup(330, item), idGroup(331, array), idGroup(340, shown), {290, wasOpened}};
    for (int i = 0; i < 4; ++i) list.push_back({10 + i, toWorld.column(i).asPoint()});
    for (OdDbObjectId id : objects) list.push_back(idGroup(332, id));
    for (OdDbObjectId id : contents) list.push_back(idGroup(333, id));
    return list;
  }
  explicit Edited(const OdResBufList& groups) {
    for (const OdResBuf& group : groups) {
      if (group.type == 330) item = idOf(group);
      if (group.type == 331) array = idOf(group);
      if (group.type == 340) shown = idOf(group);
      if (group.type == 290) wasOpened = group.integer();
      if (group.type == 332) objects.append(idOf(group));
      if (group.type == 333) contents.append(idOf(group));
      if (group.type < 10 || group.type > 13) continue;
      const OdGePoint3d column = group.point();
      for (int row = 0; row < 3; ++row) toWorld[row][group.type - 10] = (&column.x)[row];
    }
  }
  Edited() = default;
};

OdDbObjectId stateOf(const OdDbDatabase& database) {
  const auto names = database.getNamedObjectsDictionary();
  return names ? names->getAt(stateKey) : OdDbObjectId();
}

std::optional<Edited> editedIn(const OdDbDatabase& database) {
  const auto state = open<OdDbXrecord>(stateOf(database));
  if (!state) return {};
  Edited edited(state->rbChain());
  const auto array = open<OdDbBlockReference>(edited.array);
  return array && array->ownerId() != edited.shown ? std::optional(edited) : std::nullopt;
}

void forget(OdDbDatabase& database) { database.getNamedObjectsDictionary(OdDb::kForWrite)->eraseAt(stateKey); }

// Of these objects those beside the array, perhaps with all that was drawn there since the editing began.
OdDbObjectIdArray besideArray(const OdDbDatabase& database, const Edited& edited, const OdDbObjectIdArray& known,
                              bool withNew) {
  std::unordered_set<OdDbObjectId> objects(known.begin(), known.end());
  objects.erase(edited.array);  // a file may name anything
  const OdDbHandle begin = stateOf(database).handle();
  OdDbObjectIdArray ids;
  if (auto space = open<OdDbBlockTableRecord>(open<OdDbBlockReference>(edited.array)->ownerId())) {
    for (OdDbObjectId id : space->newIterator())
      if (objects.contains(id) || (withNew && id.handle() > begin)) ids.append(id);
  }
  return ids;
}

// What the item showed before, as plain objects beside the array.
OdResult copyContents(const Edited& edited, OdDbObjectIdArray& copies) {
  const auto array = open<OdDbBlockReference>(edited.array);
  OdDbObjectIdArray objects;
  if (const auto block = open<OdDbBlockTableRecord>(edited.shown))
    for (OdDbObjectId id : block->newIterator()) objects.append(id);
  OdDbIdMapping mapping;
  if (OdResult result = array->database()->deepCloneObjects(objects, array->ownerId(), mapping)) return result;
  copies = mapping.primaryClones();
  const OdGeMatrix3d rest = edited.toWorld * OdGeMatrix3d::scaling(1 / changeUnit(copies, *array));
  for (OdDbObjectId id : copies) {
    if (const auto copy = open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer)) placeBy(*copy, rest);
  }
  return eOk;
}

void show(OdDbObjectId item, OdDbObjectId block) {
  if (auto reference = open<OdDbBlockReference>(item, OdDb::kForWrite, kOpenOnLockedLayer)) {
    reference->setBlockTableRecord(block);
  }
}

bool isInArray(OdDbObjectId reference) {
  const auto block = open<OdDbBlockTableRecord>(open<OdDbEntity>(reference)->ownerId());
  return block && std::ranges::any_of(block->getBlockReferenceIds(), [](OdDbObjectId array) {
           return OdDbAssocArrayActionBody::isAssociativeArray(open<OdDbEntity>(array).get());
         });
}

// The item shows its objects again, and so do copies that were made meanwhile. Whatever else a file that was opened
// since lets show the same stays empty.
void endPlaceholder(const Edited& edited) {
  const auto item = open<OdDbBlockReference>(edited.item);
  auto block =
      item ? open<OdDbBlockTableRecord>(item->blockTableRecord(), OdDb::kForWrite) : Opened<OdDbBlockTableRecord>();
  if (!block || !block->isAnonymous() || block->objectId() == edited.shown || block->entityCount()) return;
  const OdDbObjectId space = open<OdDbEntity>(edited.array)->ownerId();  // where copies may have been exploded
  for (OdDbObjectId id : block->getBlockReferenceIds())
    if (!edited.wasOpened || isInArray(id) || open<OdDbEntity>(id)->ownerId() == space) show(id, edited.shown);
  if (block->getBlockReferenceIds().isEmpty()) block->erase();
}

class Services final : KvApDocManagerReactor, OdDbObjectReactor {
 public:
  Services() { kvDocManagerPtr()->addReactor(this); }
  CLmArrayEditing* of(KvApDocument* document, bool create) {
    if (!document) return nullptr;
    auto at = services_.find(document);
    if (at == services_.end() && create) {
      at = services_.emplace(document, std::make_unique<CLmArrayEditing>(*document->database())).first;
    }
    // One that was saved while an array was being edited goes on with it.
    if (at == services_.end() && editedIn(*document->database())) return of(document, true);
    return at == services_.end() ? nullptr : at->second.get();
  }

 private:
  // What the drawing has belongs to the array; what is drawn from now on may be meant for something else.
  void documentCreated(KvApDocument* document) override {
    const OdDbDatabase& drawing = *document->database();
    std::optional<Edited> edited = editedIn(drawing);
    if (!edited) return;
    for (OdDbObjectId id : edited->objects)
      if (const auto object = open<OdDbEntity>(id)) object->addReactor(this);
    if (edited->wasOpened) return;
    edited->contents = besideArray(drawing, *edited, edited->objects, true), edited->wasOpened = true;
    open<OdDbXrecord>(stateOf(drawing), OdDb::kForWrite)->setFromRbChain(edited->groups());
  }
  // A file may name anything as the objects of the item: what changes from now on may be the user's, and bears a mark.
  void modified(const OdDbObject* object) override {
    const OdDbObject* before = objectBeforeCommand(object->objectId());
    if (before && isSameByItself(*before, *object)) return;
    open<OdDbObject>(object->objectId(), OdDb::kForNotify)->addPersistentReactor(stateOf(*object->database()));
  }
  void documentToBeDestroyed(KvApDocument* document) override { services_.erase(document); }
  std::map<KvApDocument*, std::unique_ptr<CLmArrayEditing>> services_;
};
Services& services = *new Services;  // as long as the documents

}  // namespace

CLmArrayEditing* CLmArrayEditing::current(bool create) { return services.of(kvDocManagerPtr()->curDocument(), create); }

bool CLmArrayEditing::isEditing() const { return editedIn(database_).has_value(); }

OdResult CLmArrayEditing::beginEditing(const OdDbObjectIdArray& path) {
  if (isEditing() || path.length() != 2) return eInvalidInput;
  Edited edited;
  edited.item = path[0], edited.array = path[1];
  const auto item = open<OdDbBlockReference>(path[0]);
  const auto array = open<OdDbBlockReference>(path[1]);
  if (!item || !array) return eNullObjectId;
  edited.shown = item->blockTableRecord();
  edited.toWorld = array->blockTransform() * item->blockTransform();

  if (OdResult result = copyContents(edited, edited.objects)) return result;
  if (edited.objects.isEmpty()) return eInvalidInput;
  auto nothing = std::make_unique<OdDbBlockTableRecord>();
  nothing->setName(L"*U");
  nothing->setOrigin(open<OdDbBlockTableRecord>(edited.shown)->origin());
  show(edited.item, database_.getBlockTable(OdDb::kForWrite)->add(std::move(nothing))->objectId());

  auto state = std::make_unique<OdDbXrecord>();
  state->setFromRbChain(edited.groups());
  return database_.getNamedObjectsDictionary(OdDb::kForWrite)->setAt(stateKey, std::move(state)).status();
}

OdResult CLmArrayEditing::closeEditing(bool save) {
  const std::optional<Edited> edited = editedIn(database_);
  if (!edited) return eNotApplicable;
  if (edited->objects.isEmpty()) save = false;  // an earlier version didn't tell what belongs to the item
  auto array = open<OdDbBlockReference>(edited->array, OdDb::kForWrite, kOpenOnLockedLayer);
  const OdDbObjectIdArray& known = save && edited->wasOpened ? edited->contents : edited->objects;
  OdDbObjectIdArray objects = besideArray(database_, *edited, known, save && !edited->wasOpened);
  const bool leavesNew = save && besideArray(database_, *edited, known, true).length() > objects.length();
  if (leavesNew) kvutPrintf(newStayOutside);
  if (leavesNew && objects.isEmpty()) save = false;  // they may be meant to take the place of the item's
  const OdDbObjectId mark = stateOf(database_);
  const auto isChanged = [&](OdDbObjectId id) { return open<OdDbEntity>(id)->hasPersistentReactor(mark); };
  if (!save && std::erase_if(objects, isChanged)) kvutPrintf(changedStayBeside);
  forget(database_);
  endPlaceholder(*edited);
  if (save && objects.isEmpty()) {
    array->erase();  // nothing is left to repeat
  } else if (save) {
    auto body = open<OdDbAssocArrayActionBody>(OdDbAssocArrayActionBody::getControllingActionBody(array.get()),
                                               OdDb::kForWrite);
    if (!body) return body.status();
    const auto block =
        open<OdDbBlockTableRecord>(body->replaceContents(edited->shown, objects, edited->toWorld.inverse()));
    if (!block || block->getBlockReferenceIds().isEmpty()) return eInvalidInput;  // nothing shows what they have become
  }
  for (OdDbObjectId id : objects) open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer)->erase();
  array->recordGraphicsModified();
  return eOk;
}
