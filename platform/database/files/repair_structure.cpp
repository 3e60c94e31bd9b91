/*
 * Settles owners, insertions and layout blocks in a drawing after reading. findOwners walks
 * breadth-first from the named objects, then from the tables, then from the extension dictionaries
 * of other objects, and takes the objects it assigns out of `unowned`; conflicting entries are
 * queued during the walk, then copied or dropped. breakRings searches the graph of insertions
 * depth-first, then limits its depth from the outside in. findLayouts matches layouts with blocks
 * through one set of blocks that are still free. The three functions share nothing but the
 * drawing.
 */
#include "database/files/repair_structure.h"

#include <ranges>

#include "core/path.h"
#include "core/translation.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/drawing_state.h"
#include "database/file_definition.h"
#include "database/filer.h"
#include "database/layout.h"
#include "database/nesting.h"
#include "database/object_access.h"
#include "database/objects_of_class.h"
#include "database/slot.h"
#include "database/symbol_names.h"

namespace {

// Finds objects owned by objects other than dictionaries, such as the nested fields of a field.
class PartsOfObjects final : public OdDbDwgFiler {
 public:
  // The owner writes its fields to this filer once, at the first question about it. The ids that
  // arrive in wrHardOwnershipId are stored under owner_, so that has to be set before the call.
  bool has(const OdDbStub& owner, OdDbObjectId part) {
    if (!owner.object || castTo<OdDbDictionary>(static_cast<const OdRxObject*>(owner.object))) return false;
    owner_ = &owner;
    if (known_.insert(owner_).second) owner.object->dxfOutFields(*this);
    return parts_.contains({owner_, part});
  }

 private:
  void wrHardOwnershipId(OdDbObjectId id) override { parts_.emplace(owner_, id); }
  const OdDbStub* owner_ = nullptr;
  std::unordered_set<const OdDbStub*> known_;
  std::set<std::pair<const OdDbStub*, OdDbObjectId>> parts_;
};

// Copies an entry if it only contains data, or is a dictionary of such objects.
void addCopy(OdDbDictionary& list, const OdDbDictionary::Entry& entry) {
  const auto isData = [](const OdDbDictionary::Entry& one) {
    return one.id.objectClass() == OdDbXrecord::desc() || one.id.objectClass()->dxfName() == L"SPATIAL_FILTER";
  };
  const auto* dictionary = castTo<OdDbDictionary>(static_cast<const OdRxObject*>(entry.id.stub()->object));
  const auto data = dictionary ? dictionary->entries() : std::vector{entry};
  // One entry that isn't data rules out the whole dictionary, while an empty dictionary passes.
  // For a dictionary D with the records a and b, the list gets a clone of D, and clones of a and b
  // are set in that clone. A plain record is cloned straight into the list.
  if (!std::ranges::all_of(data, isData)) return;
  const auto copy = dictionary ? list.setAt(entry.name, cloneOf(*dictionary)) : Opened<OdDbDictionary>();
  for (const auto& [name, id] : data) (copy ? *copy : list).setAt(name, cloneOf(*id.stub()->object));
}

}  // namespace

void findOwners(OdDbDatabase& drawing, UnownedObjects& unowned, std::vector<OdString>& leftOut) {
  const DrawingState& state = drawing.state();
  // A slot counts as owned by itself. When the steps run out, as in a ring, slot isn't null, so a
  // chain too long to follow counts as owned.
  const auto isOwnedBy = [](const OdDbStub* slot, const OdDbStub* outer) {
    for (int left = mostLevels; slot && slot != outer && left; --left) slot = slot->owner();
    return slot != nullptr;
  };
  std::vector<OdDbStub*> owners{state.namedObjects.stub()};
  bool isPart = false;  // of a single object: other owners get copies
  // Size of objects that would be copied; 0 for others.
  std::unordered_map<const OdDbStub*, size_t> owned{{owners[0], 0}};
  const auto isOfPart = [&](OdDbObjectId id) { return owned.contains(id.stub()) && owned[id.stub()]; };
  // Copies to be made, by the dictionary that gets them.
  std::vector<std::pair<OdDbObjectId, OdDbDictionary::Entry>> copies;
  // Objects that refer to the extension dictionary of another one.
  std::vector<std::pair<OdDbObjectId, OdDbObjectId>> sharing;
  PartsOfObjects parts;
  const auto ownAll = [&](bool onlyNamed = false) {
    // Returns whether the entry may stay. An object that has left `unowned` keeps the owner it
    // got, so the order of the passes is the order of precedence. One that states no owner counts
    // as stating this one.
    const auto own = [&](OdDbStub* owner, OdDbObjectId id) {
      const auto found = unowned.find(id.stub());
      if (found == unowned.end()) return id.stub()->owner() == owner;
      const OdDbStub* named = found->second.named == owner ? nullptr : found->second.named;
      if (onlyNamed && named) return true;  // its stated owner comes later
      if (isPart && named && parts.has(*named, id)) return false;
      const size_t size = isPart ? found->second.size : 0;
      unowned.erase(found);
      id.stub()->setOwner(owner);
      owners.push_back(id.stub());
      owned[id.stub()] = size;
      // Sizes add up one level, like the copies that addCopy makes: a dictionary of size 200 with
      // two records of 300 ends at 800.
      if (const auto outer = owned.find(owner); outer != owned.end()) outer->second += size;
      return true;
    };
    std::vector<std::pair<OdDbObjectId, OdString>> notOwned;
    // By index, since own() appends to the list while it is walked.
    for (size_t i = 0; i < owners.size(); ++i) {
      OdDbStub* owner = owners[i];
      if (const auto* dictionary = castTo<OdDbDictionary>(static_cast<const OdRxObject*>(owner->object)))
        for (const auto& entry : dictionary->entries()) {
          if (own(owner, entry.id)) continue;
          // Dictionaries under the named objects keep entries for objects that others own;
          // elsewhere such entries go. An entry that contains this dictionary goes in either case,
          // as it would close a ring.
          const bool isOthers = (owned.contains(entry.id.stub()) || unowned.contains(entry.id.stub())) &&
                                !isOwnedBy(owner, state.namedObjects.stub());
          if (!isOthers && !isOwnedBy(owner, entry.id.stub())) continue;
          notOwned.emplace_back(OdDbObjectId(owner), entry.name);
          if (isOthers && isOfPart(entry.id)) copies.emplace_back(OdDbObjectId(owner), entry);
        }
      const OdDbObjectId dictionary = owner->object->extensionDictionary();
      const bool isDictionary = dictionary && dictionary.objectClass()->isDerivedFrom(OdDbDictionary::desc());
      if (dictionary && !(isDictionary && own(owner, dictionary))) {
        ObjectAccess::extras(*owner->object).links.dictionary = {};
        if (isDictionary && isOfPart(dictionary)) sharing.emplace_back(OdDbObjectId(owner), dictionary);
      }
    }
    // Removed after the walk, so that no list changes while its entries are visited. The next run
    // over the same owners then doesn't queue their copies again.
    for (const auto& [list, name] : notOwned) open<OdDbDictionary>(list, OdDb::kForWrite)->remove(name);
  };
  ownAll();
  owners.clear();
  for (OdDbObjectId table : state.tables) owners.push_back(table.stub());
  ownAll();
  owners.clear();
  isPart = true;
  state.slots.forEach([&](OdDbStub& slot) {
    if (slot.object && slot.object->extensionDictionary() && !unowned.contains(&slot)) owners.push_back(&slot);
  });
  // The first run assigns what states this owner or none, the second the rest. Otherwise an
  // earlier dictionary could take an object from the one that the object names.
  ownAll(true);
  ownAll();
  while (!unowned.empty()) {
    // Copied, since the element is erased. It leaves the map before the walk, so that nothing
    // below it can become its owner.
    const auto [slot, object] = *unowned.begin();
    unowned.erase(unowned.begin());
    owners = {slot};
    ownAll();
    // The stated owner lies below this object, so setting it would close a ring.
    if (isOwnedBy(object.named, slot)) continue;
    slot->setOwner(object.named);
    // File definitions need an entry, as they are looked up by name.
    const OdDbObjectId id(slot);
    const auto* definition = dynamic_cast<const FileDefinition*>(slot->object);
    // The handle keeps names apart: the source file site.dwg and the handle 2F give "site (2F)".
    if (const auto list = open<OdDbDictionary>(OdDbObjectId(slot->owner()), OdDb::kForWrite); list && definition)
      list->takeOver(
          id, formatText(L"%s (%s)", withoutExtension(fileName(definition->sourceFileName())), id.handle().ascii()));
  }
  size_t copied = 0;
  // Limits the memory that a damaged file can request.
  const auto fits = [&](OdDbObjectId id) { return (copied += owned[id.stub()]) < 1e8; };
  for (const auto& [id, dictionary] : sharing) {
    if (!fits(dictionary)) break;
    const OpenedObject object(id, OdDb::kForWrite, kOpenOnLockedLayer);
    if (!object.object()) continue;
    object.object()->createExtensionDictionary();
    for (const auto& entry : open<OdDbDictionary>(dictionary)->entries())
      copies.emplace_back(object.object()->extensionDictionary(), entry);
  }
  for (const auto& [list, entry] : copies)
    if (fits(entry.id)) addCopy(*open<OdDbDictionary>(list, OdDb::kForWrite), entry);
  std::vector<OdDbObjectId> tooDeep;
  state.slots.forEach([&](OdDbStub& slot) {
    const OdDbStub* outer = &slot;
    // Stops mostLevels above the slot. Shallower slots run out of owners before that, and deeper
    // ones go with the ancestor that is collected here.
    for (int left = mostLevels; outer && left; --left) outer = outer->owner();
    if (outer && !outer->owner()) tooDeep.push_back(OdDbObjectId(&slot));  // erases everything that it owns, too
  });
  for (OdDbObjectId id : tooDeep)
    if (auto object = open<OdDbObject>(id, OdDb::kForWrite, kOpenOnLockedLayer)) object->erase();
  if (!tooDeep.empty()) leftOut.push_back(Text{0, L"objects that are nested too deeply"});
}

void breakRings(OdDbDatabase& drawing, std::vector<OdString>& leftOut) {
  struct Insertion {
    OdDbObjectId id, block;
  };
  struct Block {
    std::vector<Insertion> inside;
    size_t next = 0;  // index of the next one to visit
    bool isOpen = false;
    int levels = 0, outerLevels = 0;
  };
  std::set<OdString> wrong;
  const auto leaveOutInsertion = [&](const Insertion& insertion) {
    wrong.insert(nameOfObject(insertion.block));
    OpenedObject entity(insertion.id, OdDb::kForWrite, kOpenOnLockedLayer);
    if (entity.object()) entity.object()->erase();
  };
  // Model space comes first, so that a ring is cut at the insertion that leads back into it, not
  // at the one by which model space enters it.
  std::vector<OdDbObjectId> outermostFirst{drawing.getModelSpaceId()};
  for (OdDbObjectId id : drawing.getBlockTable()->newIterator()) outermostFirst.push_back(id);
  // The stack holds pointers to the elements while blocks[] may add more; an unordered_map doesn't
  // move its elements when it grows.
  std::unordered_map<OdDbObjectId, Block> blocks;
  for (OdDbObjectId id : objectsOfClass(drawing, OdRxClass::find(L"AcDbBlockReference"))) {
    const Insertion insertion{id, id.stub()->object->blockTableRecord()};
    const auto block = open<OdDbBlockTableRecord>(insertion.block);
    if (block && block->isLayout())
      leaveOutInsertion(insertion);
    else if (block)
      blocks[OdDbObjectId(id.stub()->owner())].inside.push_back(insertion);
  }
  std::vector<Block*> stack, innermostFirst;
  const auto enter = [&](Block& block) {
    // levels is 0 until a block is entered, so it also marks the visited ones.
    if (block.levels) return false;
    block.levels = 1;
    block.isOpen = true;
    stack.push_back(&block);
    return true;
  };
  for (OdDbObjectId id : outermostFirst) {
    enter(blocks[id]);
    while (!stack.empty()) {
      Block& outer = *stack.back();
      if (outer.next == outer.inside.size()) {
        outer.isOpen = false;
        innermostFirst.push_back(&outer);
        stack.pop_back();
        continue;
      }
      const Insertion& insertion = outer.inside[outer.next];
      Block& inner = blocks[insertion.block];
      // next doesn't advance yet: the same insertion comes up again when the inner block is
      // finished and its levels are final. An inner block that is still open is on the stack and
      // so contains the outer one. With B in A and A in B, the search from A erases the insertion
      // of A in B.
      if (enter(inner)) continue;
      ++outer.next;
      if (inner.isOpen)
        leaveOutInsertion(insertion);
      else
        outer.levels = std::max(outer.levels, inner.levels + 1);
    }
  }
  // Blocks finished last come first, so that, rings aside, outerLevels is final before a block's
  // own insertions are looked at.
  for (const Block* outer : innermostFirst | std::views::reverse) {
    for (const Insertion& insertion : outer->inside) {
      Block& inner = blocks[insertion.block];
      // outerLevels counts the levels around a block. If mostLevels were 8, a chain of 12 blocks
      // would exceed it at once with 0 + 11, but it is cut in the fifth block, where outerLevels
      // reaches 4. Chains of 5 and 7 blocks remain, as the sixth block keeps outerLevels 0.
      if (outer->outerLevels >= mostLevels / 2 && outer->outerLevels + inner.levels > mostLevels)
        leaveOutInsertion(insertion);
      else
        inner.outerLevels = std::max(inner.outerLevels, outer->outerLevels + 1);
    }
  }
  for (const OdString& name : wrong)
    leftOut.push_back(formatText(Text{0, L"invalid references to the block %s"}, name));
}

void findLayouts(OdDbDatabase& drawing, std::vector<OdString>& leftOut) {
  using Entry = OdDbDictionary::Entry;
  const auto model = open<OdDbBlockTableRecord>(drawing.getModelSpaceId());
  if (const auto layout = open<OdDbLayout>(model ? model->getLayoutId() : OdDbObjectId())) {
    const auto lists = drawing.getNamedObjectsDictionary(OdDb::kForWrite);
    lists->setName(lists->nameAt(layout->ownerId()), L"ACAD_LAYOUT");  // there may be several dictionaries of that name
  }
  const auto layouts = open<OdDbDictionary>(drawing.getDictionaryId(L"ACAD_LAYOUT"), OdDb::kForWrite);
  const auto entries = [&] { return layouts ? layouts->entries() : std::vector<Entry>(); };
  for (const Entry& entry : entries()) {
    const auto layout = open<OdDbLayout>(entry.id);
    if (layout && entry.name.starts_with(L"*A")) layouts->setName(entry.name, layout->nameInFile());  // it had no key
  }
  std::vector<Entry> left = entries();
  const auto blockOf = [](const Entry& entry) {
    const auto layout = open<OdDbLayout>(entry.id);
    return layout ? layout->getBlockTableRecordId() : OdDbObjectId();
  };
  // If several layouts refer to a block, the one that the block refers to comes first.
  std::ranges::stable_partition(left, [&](const Entry& entry) {
    const auto block = open<OdDbBlockTableRecord>(blockOf(entry));
    return block && block->getLayoutId() == entry.id;
  });
  std::set<OdDbObjectId> free;
  const auto table = drawing.getBlockTable();
  // Has to follow the partition, which still reads the layout ids that are cleared here. give()
  // sets them anew.
  for (OdDbObjectId id : table->newIterator()) {
    const auto block = open<OdDbBlockTableRecord>(id, OdDb::kForWrite);
    if (symbol::isLayoutBlockName(block->getName())) free.insert(id);
    if (block->isLayout()) block->setLayoutId({});
  }
  const auto fits = [&](const Entry& entry, OdDbObjectId block) {
    // Both sides have to agree: "Model" fits model space alone, "Layout1" any other block.
    return (block == drawing.getModelSpaceId()) == equalNoCase(entry.name, L"Model");
  };
  const auto give = [&](const Entry& entry, OdDbObjectId block) {
    const auto layout = open<OdDbLayout>(entry.id, OdDb::kForWrite);
    // free.erase() comes last, so that a block is used up only if the layout can have it. It fails
    // for a block that is already given or isn't a layout block.
    if (!layout || !fits(entry, block) || !free.erase(block)) return false;
    layout->setBlockTableRecordId(block);
    open<OdDbBlockTableRecord>(block, OdDb::kForWrite)->setLayoutId(entry.id);
    return true;
  };
  // Blocks that layouts state are assigned before the loop below hands out spare ones, or a layout
  // without a block could take one that a later layout states.
  std::erase_if(left, [&](const Entry& entry) { return give(entry, blockOf(entry)); });
  for (const Entry& entry : left) {
    const auto block = std::ranges::find_if(free, [&](OdDbObjectId id) { return fits(entry, id); });
    if (block != free.end() && give(entry, *block)) continue;
    leftOut.push_back(formatText(Text{0, L"the layout %s, whose contents are missing"}, entry.name));
    layouts->remove(entry.id);
    if (auto layout = open<OdDbLayout>(entry.id, OdDb::kForWrite)) layout->erase();
  }
}
