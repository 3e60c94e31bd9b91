#include "services/array_editing.h"

#include <map>
#include <memory>
#include <unordered_set>

#include "blocks/associative_array.h"
#include "blocks/block_reference.h"
#include "blocks/exploded_contents.h"
#include "blocks/transform_or_replace.h"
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
constexpr Text itemStaysBeside{0,
                               L"\nThis drawing was saved while an array was being edited. The array is unchanged, and "
                               L"the edited objects are separate objects."};

// The editing state as stored in the drawing.
struct Edited {
  OdDbObjectId item, array, shown;  // shown: the block that the item showed before
  OdGeMatrix3d toWorld;             // from the coordinates of that block
  OdDbObjectIdArray objects;        // the item's objects, now plain ones

  OdResBufList groups() const {
    OdResBufList list{idGroup(330, item), idGroup(331, array), idGroup(340, shown)};
    for (int i = 0; i < 4; ++i) list.push_back({10 + i, toWorld.column(i).asPoint()});
    for (OdDbObjectId id : objects) list.push_back(idGroup(332, id));
    return list;
  }
  explicit Edited(const OdResBufList& groups) {
    for (const OdResBuf& group : groups) {
      if (group.type == 330) item = idOf(group);
      if (group.type == 331) array = idOf(group);
      if (group.type == 340) shown = idOf(group);
      if (group.type == 332) objects.append(idOf(group));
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

// The item's objects that are still in the same space as the array. With `withNew`, also everything drawn there since
// editing began.
OdDbObjectIdArray besideArray(const OdDbDatabase& database, const Edited& edited, bool withNew) {
  const std::unordered_set<OdDbObjectId> objects(edited.objects.begin(), edited.objects.end());
  const OdDbHandle begin = stateOf(database).handle();
  OdDbObjectIdArray ids;
  if (auto space = open<OdDbBlockTableRecord>(open<OdDbBlockReference>(edited.array)->ownerId())) {
    for (OdDbObjectId id : space->newIterator())
      if (objects.contains(id) || (withNew && id.handle() > begin)) ids.append(id);
  }
  return ids;
}

// Copies what the item showed before as plain objects into the space of the array.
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
    if (const auto copy = open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer)) transformOrReplace(*copy, rest);
  }
  return eOk;
}

void show(OdDbObjectId item, OdDbObjectId block) {
  if (auto reference = open<OdDbBlockReference>(item, OdDb::kForWrite, kOpenOnLockedLayer)) {
    reference->setBlockTableRecord(block);
  }
}

// Lets the item, and copies made of it during editing, show its objects again.
void endPlaceholder(const Edited& edited) {
  const auto item = open<OdDbBlockReference>(edited.item);
  const auto shown = open<OdDbBlockTableRecord>(edited.shown);
  auto block =
      item ? open<OdDbBlockTableRecord>(item->blockTableRecord(), OdDb::kForWrite) : Opened<OdDbBlockTableRecord>();
  if (!block || !block->isAnonymous() || block->objectId() == edited.shown || block->entityCount()) return;
  // Damaged files may refer to part of an external reference, which is valid only within it.
  if (!shown || shown->isDependent()) return;
  for (OdDbObjectId id : block->getBlockReferenceIds()) show(id, edited.shown);
  if (block->getBlockReferenceIds().isEmpty()) block->erase();
}

class Services final : KvApDocManagerReactor {
 public:
  Services() { kvDocManagerPtr()->addReactor(this); }
  CLmArrayEditing* of(KvApDocument* document, bool create) {
    const auto at = services_.find(document);
    if (at != services_.end()) return at->second.get();
    if (!document || !create) return nullptr;
    return services_.emplace(document, std::make_unique<CLmArrayEditing>(*document->database())).first->second.get();
  }

 private:
  // A drawing may have been saved during editing, and the ids in a file can't be trusted: editing ends before anybody
  // works on the drawing.
  void documentCreated(KvApDocument* document) override {
    OdDbDatabase& drawing = *document->database();
    if (!stateOf(drawing)) return;
    if (const auto edited = editedIn(drawing)) {
      endPlaceholder(*edited);
      kvutPrintf(itemStaysBeside);
    }
    forget(drawing);
  }
  void documentToBeDestroyed(KvApDocument* document) override { services_.erase(document); }
  std::map<KvApDocument*, std::unique_ptr<CLmArrayEditing>> services_;
};
Services& services = *new Services;  // lives as long as the documents

}  // namespace

CLmArrayEditing* CLmArrayEditing::current(bool create) { return services.of(kvDocManagerPtr()->curDocument(), create); }

bool CLmArrayEditing::isEditing() const { return editedIn(database_).has_value(); }

OdResult CLmArrayEditing::beginEditing(const OdDbObjectIdArray& path) {
  if (isEditing() || path.length() != 2) return eInvalidInput;
  Edited edited;
  edited.item = path[0];
  edited.array = path[1];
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
  auto array = open<OdDbBlockReference>(edited->array, OdDb::kForWrite, kOpenOnLockedLayer);
  const OdDbObjectIdArray objects = besideArray(database_, *edited, save);
  forget(database_);
  endPlaceholder(*edited);
  if (save && objects.isEmpty()) {
    array->erase();  // no objects left to repeat
  } else if (save) {
    auto body = open<OdDbAssocArrayActionBody>(OdDbAssocArrayActionBody::getControllingActionBody(array.get()),
                                               OdDb::kForWrite);
    if (!body) return body.status();
    const auto block =
        open<OdDbBlockTableRecord>(body->replaceContents(edited->shown, objects, edited->toWorld.inverse()));
    if (!block || block->getBlockReferenceIds().isEmpty()) return eInvalidInput;  // no item shows the new contents
  }
  for (OdDbObjectId id : objects) open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer)->erase();
  array->recordGraphicsModified();
  return eOk;
}
