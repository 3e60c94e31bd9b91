// Finds out which objects use others: for purging, layers in use and block insertions.
#include "database/block_record.h"
#include "database/dependencies.h"
#include "database/drawing_state.h"
#include "database/external_references.h"
#include "database/filer.h"
#include "database/files/foreign_groups.h"
#include "database/header_variables.h"
#include "database/object_access.h"
#include "database/styles/dimension_style.h"
#include "database/styles/layer_record.h"
#include "database/styles/text_style.h"

void DrawingState::noteChange(OdDbStub* slot) {
  // Counted even without a slot, so that layersInUse() collects its layers anew. The list changed_
  // doesn't exist until findInsertions() has run once.
  ++changes_;
  if (!slot || !changed_) return;
  changed_->push_back(slot);
  // An object that changes repeatedly is listed repeatedly, so the list can outgrow the number of
  // slots. Without it, the next findInsertions() starts from scratch.
  if (changed_->size() > slots.count()) changed_.reset();  // iterating over all objects is faster then
}

const std::unordered_set<OdDbObjectId>& DrawingState::layersInUse() {
  // Stores the current count and compares the previous one in a single step. If they are equal,
  // nothing has changed since the last call. The returned reference is to a member that a later
  // call may refill, so don't keep it across changes.
  if (std::exchange(layersAsOf_, changes_) == changes_) return layersInUse_;
  layersInUse_.clear();
  slots.forEach([&](const OdDbStub& slot) {
    if (slot.isErased()) return;
    if (OdDbObjectId layer = slot.object->layerId()) layersInUse_.insert(layer);
  });
  return layersInUse_;
}

static OdDbObjectId shownBy(const OdDbStub& slot) {
  return slot.object ? slot.object->blockTableRecord() : OdDbObjectId();
}

// Brings the index of insertions up to date, from the changed slots if they are known and
// otherwise from all. In the first case entries are only added: a reference switched from block A
// to B is then listed under both, which is why readers check shownBy() again.
void DrawingState::findInsertions() {
  static const OdRxClass* const table = OdRxClass::find(L"AcDbTable");
  const auto look = [&](OdDbStub& slot) {
    const OdDbObjectId shown = shownBy(slot);
    if (!shown) return;
    insertions_[shown].add(OdDbObjectId(&slot));
    // Compares the exact class; classes derived from tables don't count.
    if (slot.object->isA() == table) tables_[shown].add(OdDbObjectId(&slot));
  };
  if (changed_) {
    for (OdDbStub* slot : *changed_) look(*slot);
  } else {
    insertions_.clear();
    tables_.clear();
    slots.forEach(look);
  }
  // Starts an empty list, from which noteChange() records again. It has to come after the loop,
  // which still reads the old one.
  changed_.emplace();
}

OdDbObjectIdArray DrawingState::insertionsOf(OdDbObjectId block) {
  findInsertions();
  OdDbObjectIdArray ids;
  // Uses find() because the index operator would add an empty entry for each block asked about.
  if (const auto found = insertions_.find(block); found != insertions_.end()) {
    for (OdDbObjectId id : found->second.all())
      if (!id.stub()->isErased() && shownBy(*id.stub()) == block) ids.push_back(id);
  }
  return ids;
}

bool DrawingState::isPictureOfTable(OdDbObjectId block) {
  findInsertions();
  const auto found = tables_.find(block);
  return found != tables_.end() && std::ranges::any_of(found->second.all(), [&](OdDbObjectId id) {
           return !id.stub()->isErased() && shownBy(*id.stub()) == block;
         });
}

bool OdDbLayerTableRecord::isInUse() const {
  return database() && database()->state().layersInUse().contains(objectId());
}

// Without directOnly, this also climbs to the insertions of the blocks that contain the
// references. If A is inserted in B and B in model space, asking for A returns both references.
OdDbObjectIdArray OdDbBlockTableRecord::getBlockReferenceIds(bool directOnly) const {
  OdDbObjectIdArray ids;
  if (!database()) return ids;
  if (directOnly) return database()->state().insertionsOf(objectId());
  std::vector<OdDbObjectId> blocks{objectId()};
  std::unordered_set<OdDbObjectId> seen{objectId()};
  // Indexed because the list grows during the loop, which would invalidate iterators. Thanks to
  // seen, a block that contains several of the references is followed once, and cycles end.
  for (size_t i = 0; i < blocks.size(); ++i) {
    for (OdDbObjectId id : database()->state().insertionsOf(blocks[i])) {
      ids.push_back(id);
      const OdDbObjectId owner = OpenedObject(id, OdDb::kForRead).object()->ownerId();
      if (seen.insert(owner).second) blocks.push_back(owner);
    }
  }
  return ids;
}

// Classes that may refer to blocks, apart from block references.
static bool mayShowBlocks(const OdRxClass* type) {
  // Looked up once, at the first call, so the classes have to be registered by then.
  static const OdRxClass* const showing[] = {OdRxClass::find(L"AcDbDimension"), OdRxClass::find(L"AcDbLeader"),
                                             OdRxClass::find(L"AcDbFcf"),       OdRxClass::find(L"AcDbMLeader"),
                                             OdRxClass::find(L"AcDbTable"),     OdRxClass::find(L"AcDbProxyEntity")};
  return std::ranges::any_of(showing, [=](const OdRxClass* one) { return type->isDerivedFrom(one); });
}

bool dependsOn(const OdDbObject& object, OdDbObjectId other) {
  const auto block = open<OdDbBlockTableRecord>(other);
  // Only blocks and file definitions need a closer look; other targets count as dependencies. So
  // does the block that the object itself inserts.
  if (!(block || isFileDefinition(other.objectClass())) || object.blockTableRecord() == other) return true;
  const auto is = [](const OdDbObject& one, const wchar_t* type) { return one.isKindOf(OdRxClass::find(type)); };
  const auto belongsTo = [&](const wchar_t* type) {
    // Starts with the object itself and climbs through its owners, so data attached to an entity
    // belongs to that entity too.
    const OdDbStub* owner = object.objectId().stub();
    while (owner && !is(*owner->object, type)) owner = owner->owner();
    return owner != nullptr;
  };
  // These are copied with every object that uses them, and don't show blocks. Neither do most entities, even if a file
  // makes them refer to one.
  const wchar_t* const looks[] = {L"AcDbLayerTableRecord", L"AcDbLinetypeTableRecord", L"AcDbTextStyleTableRecord",
                                  L"AcDbMaterial"};
  // The picture of a table belongs to the table, which has already passed the blockTableRecord()
  // test above. Other entities that refer to the picture don't depend on it.
  const bool showsBlocks = mayShowBlocks(object.isA());
  if (block && !block->isAnonymous())
    return (showsBlocks || !is(object, L"AcDbEntity")) && std::ranges::none_of(looks, belongsTo);
  // An array needs its source block, even if all its items show other blocks. Entries of the root dictionary refer to
  // blocks that are being edited.
  if (block && !is(object, L"TarnAssocArrayActionBody"))
    return showsBlocks ? !other.database()->state().isPictureOfTable(other)
                       : object.ownerId() == object.database()->getNamedObjectsDictionaryId();
  // Left are file definitions, and anonymous blocks referred to by an array. They count only if
  // the referring object is an entity or is owned by one, directly or indirectly.
  return belongsTo(L"AcDbEntity");
}

// Removes objects from a set that are referred to from outside it, directly or through other members of the set.
namespace {
// Poses as a filer to which objects write their fields, and picks out the pointers. The caller's
// set shrinks meanwhile, and what remains at the end is unused. If candidates A and B refer only
// to each other, both remain; once something outside refers to A, both go.
class Referred final : public OdDbDwgFiler {
 public:
  explicit Referred(std::unordered_set<OdDbObjectId>& unused)
      : unused_(unused), areBlocks_(std::ranges::all_of(unused, [](OdDbObjectId id) {
          return id.objectClass() == OdDbBlockTableRecord::desc();
        })) {}
  void look(const OdDbObject& object) {
    // Tells refers() who is referring. While it is null, references count as coming from outside,
    // so header values have to be passed before the first look().
    object_ = object.objectId();
    const OdDbObjectId inserted = object.blockTableRecord();
    if (areBlocks_ && inserted && !mayShowBlocks(object.isA())) return refers(inserted);  // depends on no other block
    object.dxfOutFields(*this);
    // Groups kept apart from the object's own fields can hold references as well.
    const ObjectExtras* extras = ObjectAccess::extrasIfAny(object);
    if (!extras || !extras->foreign) return;
    for (const ForeignGroups::Part& part : extras->foreign->parts) {
      wrResBufs(part.groups);
      wrResBufs(part.others);
    }
  }
  void refers(OdDbObjectId id) {
    if (!unused_.contains(id) || (object_ && !dependsOn(*object_.stub()->object, id))) return;
    // Finds the nearest candidate that contains the referring object, for example the block around
    // a line. Such a reference counts only once that candidate turns out to be used, so it is put
    // aside in referredIn_.
    OdDbStub* around = object_.stub();
    while (around && !unused_.contains(OdDbObjectId(around))) around = around->owner();
    if (around) return void(referredIn_[OdDbObjectId(around)].insert(id));
    for (std::vector<OdDbObjectId> used{id}; !used.empty();) {
      const OdDbObjectId next = used.back();
      used.pop_back();
      // A member that is already gone has been followed before, which also ends cycles.
      if (!unused_.erase(next)) continue;
      const auto& inside = referredIn_[next];
      used.insert(used.end(), inside.begin(), inside.end());
    }
  }

 private:
  // Layer states, filters and viewports don't count as users of a layer.
  void wrSoftPointerId(OdDbObjectId id) override {
    if (id.objectClass() != OdDbLayerTableRecord::desc()) refers(id);
  }
  void wrHardPointerId(OdDbObjectId id) override { refers(id); }

  std::unordered_set<OdDbObjectId>& unused_;
  const bool areBlocks_;
  // For each candidate, the other candidates that it or its contents refer to.
  std::unordered_map<OdDbObjectId, std::unordered_set<OdDbObjectId>> referredIn_;
  OdDbObjectId object_;
};

// Skips classes that can't refer to the wanted objects. Most entities don't show blocks, and simple ones have
// no text styles or files.
bool mayReferTo(const OdRxClass* kind, const OdRxClass* type) {
  static const OdRxClass *const entity = OdRxClass::find(L"AcDbEntity"), *const insertion =
                                                                             OdRxClass::find(L"AcDbBlockReference");
  // Objects other than entities may refer to blocks in their data, so they can't be skipped by
  // class.
  if (kind == OdDbBlockTableRecord::desc())
    return !type->isDerivedFrom(entity) || type->isDerivedFrom(insertion) || mayShowBlocks(type);
  const bool isOfTexts = kind == OdDbTextStyleTableRecord::desc() || kind == OdDbDimStyleTableRecord::desc();
  if (!isOfTexts && !isFileDefinition(kind)) return true;
  static const std::set<const OdRxClass*> plain = [] {
    std::set<const OdRxClass*> all;
    for (const wchar_t* name : {L"AcDbLine", L"AcDbCircle", L"AcDbArc", L"AcDbEllipse", L"AcDbPolyline", L"AcDbPoint",
                                L"AcDbSpline", L"AcDbSolid", L"AcDbHatch", L"AcDbBlockReference"}) {
      all.insert(OdRxClass::find(name));
    }
    return all;
  }();
  // Only these exact classes are skipped; a derived class may have texts or files of its own.
  return !plain.contains(type);
}
}  // namespace

// Erases nothing: it reduces ids to those that nothing outside the list uses, and keeps their
// order.
void OdDbDatabase::purge(OdDbObjectIdArray& ids) const {
  std::unordered_set<OdDbObjectId> unused(ids.begin(), ids.end());
  Referred referred(unused);
  for (const HeaderValue& value : state_->header) {
    if (auto* id = std::get_if<OdDbObjectId>(&value)) referred.refers(*id);
  }
  for (const DimensionValue& value : state_->dimensionValues) {
    if (auto* id = std::get_if<OdDbObjectId>(&value)) referred.refers(*id);
  }
  // A class is visited if it may refer to at least one of the kinds wanted.
  std::set<const OdRxClass*> kinds;
  for (OdDbObjectId id : ids) kinds.insert(id.objectClass());
  const auto mayRefer = [&](const OdRxClass* type) {
    return std::ranges::any_of(kinds, [&](const OdRxClass* kind) { return mayReferTo(kind, type); });
  };
  state_->slots.forEachOf(mayRefer, [&](const OdDbStub& slot) {
    if (!unused.empty()) referred.look(*slot.object);
  });
  std::erase_if(ids, [&](OdDbObjectId id) { return !unused.count(id); });
}

// Finds anonymous blocks that erased objects have shown and that nothing else uses. Here Referred
// works the other way round: blocks that vanish from others are the ones wanted.
OdDbObjectIdArray blocksOfErased(const OdDbDatabase& drawing) {
  OdDbObjectIdArray blocks;
  for (OdDbObjectId id : drawing.getBlockTable()->newIterator())
    if (open<OdDbBlockTableRecord>(id)->isAnonymous()) blocks.append(id);
  const std::unordered_set<OdDbObjectId> all(blocks.begin(), blocks.end());
  std::unordered_set<OdDbObjectId> others = all;
  Referred shown(others);
  const auto look = [&](auto&& isWanted) {
    drawing.state().slots.forEach([&](const OdDbStub& slot) {
      const bool isThere = !others.empty() && slot.object && !slot.is(OdDbStub::kUnappended) && isWanted(slot);
      if (isThere && mayReferTo(OdDbBlockTableRecord::desc(), slot.object->isA())) shown.look(*slot.object);
    });
  };
  look([](const OdDbStub& slot) { return slot.is(OdDbStub::kErased); });
  // If an erased dimension showed *D1, and *D1 contains an insertion of *U2, the first pass finds
  // only *D1. This one finds *U2 through the insertion, which isn't erased itself.
  if (others.size() < all.size())  // the anonymous blocks may contain entities that are still in use
    look([&](const OdDbStub& slot) { return !slot.isErased() && all.contains(OdDbObjectId(slot.owner())); });
  std::erase_if(blocks, [&](OdDbObjectId id) { return others.contains(id); });
  // Drops blocks that are still referred to from outside the list, such as one shared with a
  // remaining entity.
  if (!blocks.isEmpty()) drawing.purge(blocks);
  return blocks;
}
