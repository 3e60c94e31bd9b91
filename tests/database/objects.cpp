// Ids, opening and closing, tables and dictionaries.
#include <gtest/gtest.h>

#include <random>

#include "database/dictionary.h"
#include "database/group.h"
#include "database/layout.h"
#include "database/styles/layer_record.h"
#include "database/styles/text_style.h"
#include "database/styles/view_records.h"
#include "tests/database/dot.h"

static OdDbObjectId addLayer(OdDbDatabase& drawing, const wchar_t* name) {
  auto layer = std::make_unique<OdDbLayerTableRecord>();
  EXPECT_EQ(layer->setName(name), eOk);
  return drawing.getLayerTable(OdDb::kForWrite)->add(std::move(layer))->objectId();
}

TEST(Objects, OpenAnyNumberOfTimesAndSettleOnceAtTheLastWrite) {
  OdDbDatabase drawing;
  const OdDbObjectId id = addDot(drawing, 1);
  auto reader = open<Dot>(id);
  const int before = reader->settled;
  {
    auto first = open<Dot>(id, OdDb::kForWrite);
    auto second = open<Dot>(id, OdDb::kForWrite);
    EXPECT_EQ(first.get(), reader.get());
    second->moveTo(2);
    // Settling waits for the last writer to close, so two changes by two writers raise the count
    // by one. The reader may stay open all along and sees the same object.
    second.close();
    EXPECT_EQ(reader->settled, before);
    first->moveTo(3);
  }
  EXPECT_EQ(reader->settled, before + 1);
  EXPECT_EQ(reader->x, 3);
  EXPECT_THROW(open<Dot>(id)->moveTo(4), OdError);
  EXPECT_EQ(open<OdDbLayerTableRecord>(id).status(), eNotThatKindOfClass);
  EXPECT_EQ(open<Dot>({}).status(), eNullObjectId);
}

TEST(Objects, ALockedLayerIsAskedForAtEachOpen) {
  OdDbDatabase drawing;
  const OdDbObjectId layer = addLayer(drawing, L"Walls"), id = addDot(drawing, 1);
  open<Dot>(id, OdDb::kForWrite)->layer = layer;
  open<OdDbLayerTableRecord>(layer, OdDb::kForWrite)->setIsLocked(true);
  EXPECT_EQ(open<Dot>(id, OdDb::kForWrite).status(), eOnLockedLayer);
  EXPECT_TRUE(open<Dot>(id, OdDb::kForWrite, kOpenOnLockedLayer));
  auto dot = open<Dot>(id);
  // The same pointer is refused now and let through later, so the layer is asked anew and the
  // first answer isn't kept.
  EXPECT_EQ(dot.upgradeOpen(), eOnLockedLayer);
  open<OdDbLayerTableRecord>(layer, OdDb::kForWrite)->setIsLocked(false);
  EXPECT_EQ(dot.upgradeOpen(), eOk);
  dot->moveTo(2);
}

TEST(Objects, AnOwnerHidesItsPartsWhileItIsErased) {
  OdDbDatabase drawing;
  auto block = std::make_unique<OdDbBlockTableRecord>();
  block->setName(L"Chair");
  auto chair = drawing.getBlockTable(OdDb::kForWrite)->add(std::move(block));
  const OdDbObjectId leg = chair->appendOdDbEntity(std::make_unique<Dot>())->objectId();
  chair->erase();
  // The leg was not erased itself. It counts as erased because its block is, and comes back with
  // it.
  EXPECT_TRUE(leg.isErased());
  EXPECT_FALSE(open<Dot>(leg));
  EXPECT_TRUE(open<Dot>(leg, OdDb::kForRead, kOpenErased));
  EXPECT_EQ(leg.objectClass(), Dot::desc());
  chair->erase(false);
  EXPECT_TRUE(open<Dot>(leg));
}

TEST(Objects, KnowAtOnceWhenAnOwnerFarAboveThemGoesOrComesBack) {
  OdDbDatabase drawing;
  drawing.beginStep(L"Make");
  // Builds a chain of dictionaries: within[0] is the drawing's own, and within[1] to within[5] lie
  // one inside the other. Outer is thus four levels above inner, with middle halfway.
  std::vector<OdDbObjectId> within{drawing.getNamedObjectsDictionaryId()};
  for (int depth = 0; depth < 5; ++depth) {
    const auto owner = open<OdDbDictionary>(within.back(), OdDb::kForWrite);
    within.push_back(owner->setAt(L"PART", std::make_unique<OdDbDictionary>())->objectId());
  }
  drawing.endStep();
  const OdDbObjectId outer = within[1], middle = within[3], inner = within[5];
  EXPECT_FALSE(inner.isErased());
  drawing.beginStep(L"Erase");
  open<OdDbDictionary>(outer, OdDb::kForWrite)->erase();
  EXPECT_TRUE(inner.isErased() && middle.isErased());
  drawing.endStep();
  drawing.undoSteps(1);
  EXPECT_FALSE(inner.isErased() || middle.isErased());
  drawing.redoSteps(1);
  EXPECT_TRUE(inner.isErased());
  // Takes back both Erase and Make. Objects whose making was undone count as erased, and redoing
  // one step then brings back Make without Erase.
  drawing.undoSteps(2);
  EXPECT_TRUE(inner.isErased());
  drawing.redoSteps(1);
  EXPECT_FALSE(inner.isErased());
  // Gives middle a new owner, past the dictionary that held it. Erasing the old owner afterwards
  // must no longer reach middle and what is inside it.
  open<OdDbObject>(outer, OdDb::kForWrite)->setExtensionDictionary(middle);
  open<OdDbDictionary>(within[2], OdDb::kForWrite)->erase();  // which held it until now
  EXPECT_FALSE(inner.isErased());
}

TEST(Objects, IdsAsNumbersAreCheckedWithoutTouchingMemory) {
  OdDbDatabase drawing;
  const OdDbObjectId id = addDot(drawing, 1);
  EXPECT_EQ(OdDbObjectId().setFromOldId(id.asOldId()), id);
  // The last two are made from a real id: one a little beside it, and one with a high bit added,
  // which would pass for the real id if the number were cut to 32 bits.
  for (int64_t wrong : {int64_t(0), int64_t(-1), int64_t(4711), id.asOldId() + 8, id.asOldId() + (int64_t(1) << 40)}) {
    EXPECT_TRUE(OdDbObjectId().setFromOldId(wrong).isNull()) << wrong;
  }
  EXPECT_EQ(drawing.getOdDbObjectId(id.handle()), id);
  EXPECT_TRUE(drawing.getOdDbObjectId(0xFFFFFF).isNull());
}

TEST(SymbolTables, NamesIgnoreCaseAndAreTakenOnceWhileTheirRecordLives) {
  OdDbDatabase drawing;
  const OdDbObjectId walls = addLayer(drawing, L"Walls");
  auto layers = drawing.getLayerTable(OdDb::kForWrite);
  EXPECT_EQ(layers->getAt(L"WALLS"), walls);

  auto again = std::make_unique<OdDbLayerTableRecord>();
  again->setName(L"walls");
  EXPECT_EQ(layers->add(std::move(again)).status(), eDuplicateKey);
  ASSERT_TRUE(again);  // stays the caller's
  // Erasing the record frees its name. has() no longer finds it, getAt() does when told to include
  // erased records, and the record refused above can now be added.
  open<OdDbLayerTableRecord>(walls, OdDb::kForWrite)->erase();
  EXPECT_FALSE(layers->has(L"Walls"));
  EXPECT_EQ(layers->getAt(L"Walls", true), walls);
  EXPECT_TRUE(layers->add(std::move(again)));

  auto zero = open<OdDbLayerTableRecord>(layers->getAt(L"0"), OdDb::kForWrite);
  // Renaming is checked for duplicates as adding is, and a refused name leaves the old one.
  EXPECT_EQ(zero->setName(L"WALLS"), eDuplicateKey);
  EXPECT_EQ(zero->getName(), L"0");
}

TEST(SymbolTables, HiddenLayersUnnamedBlocksAndShapeFiles) {
  OdDbDatabase drawing;
  addLayer(drawing, L"*ADSK_SYSTEM_LIGHTS");
  auto layers = drawing.getLayerTable();
  int shown = 0, all = 0;
  // Layer 0 is the one that shows. The layer with the star is left out here and counted below,
  // where the third argument is false.
  for ([[maybe_unused]] OdDbObjectId id : layers->newIterator()) ++shown;
  for ([[maybe_unused]] OdDbObjectId id : layers->newIterator(true, true, false)) ++all;
  EXPECT_EQ(shown, 1);
  EXPECT_EQ(all, 2);

  auto blocks = drawing.getBlockTable(OdDb::kForWrite);
  for (const wchar_t* name : {L"*U1", L"*U2"}) {
    auto block = std::make_unique<OdDbBlockTableRecord>();
    block->setName(L"*U");
    EXPECT_EQ(blocks->add(std::move(block))->getName(), name);
  }
  auto styles = drawing.getSymbolTable(drawing.getTextStyleTableId(), OdDb::kForWrite);
  EXPECT_TRUE(styles->add(std::make_unique<OdDbTextStyleTableRecord>()));
  EXPECT_TRUE(styles->add(std::make_unique<OdDbTextStyleTableRecord>()));
}

TEST(Dictionaries, KeysSortWithoutCaseAndReplacedEntriesAreErased) {
  OdDbDatabase drawing;
  auto root = drawing.getNamedObjectsDictionary(OdDb::kForWrite);
  auto list = root->setAt(L"MINE", std::make_unique<OdDbDictionary>());
  const OdDbObjectId b = list->setAt(L"b", std::make_unique<OdDbXrecord>())->objectId();
  // Shows which case is used for sorting: _ comes after Z but before a, so comparing capitals
  // gives AB_, and comparing small letters would give _AB.
  list->setAt(L"_", std::make_unique<OdDbXrecord>());
  list->setAt(L"A", std::make_unique<OdDbXrecord>());
  // Replaces b, since keys ignore case. The entry takes the new spelling, which is why the keys
  // read AB_ and not Ab_.
  const OdDbObjectId newB = list->setAt(L"B", std::make_unique<OdDbXrecord>())->objectId();
  OdString keys;
  for (auto& [name, id] : list->entries()) keys += name;
  EXPECT_EQ(keys, L"AB_");
  EXPECT_TRUE(b.isErased());
  EXPECT_EQ(list->getAt(L"b"), newB);
  EXPECT_EQ(list->setName(L"a", L"B"), eDuplicateKey);
  EXPECT_EQ(list->setName(L"a", L"C"), eOk);
  EXPECT_EQ(open<OdDbXrecord>(newB)->persistentReactors(), std::vector{list->objectId()});
  EXPECT_EQ(list->setAt(L"*", std::make_unique<OdDbXrecord>())->ownerId(), list->objectId());
  EXPECT_TRUE(list->has(L"*A1"));
}

TEST(Dictionaries, NamesThatLookAlikeAreOneButKeysOfProgramsStay) {
  OdDbDatabase drawing;
  const auto keep = [&](const wchar_t* key) {
    auto list = drawing.getNamedObjectsDictionary(OdDb::kForWrite)->setAt(key, std::make_unique<OdDbDictionary>());
    // The second name has a space that doesn't break. Under ACAD_MLINESTYLE the two are one key,
    // so its entry replaces the first; under MINE both are kept.
    for (const wchar_t* name : {L"Wand 24", L"Wand\u00A024"}) list->setAt(name, std::make_unique<OdDbXrecord>());
    return list->numEntries();
  };
  EXPECT_EQ(keep(L"ACAD_MLINESTYLE"), 1);
  EXPECT_EQ(keep(L"MINE"), 2);
}

TEST(Dictionaries, PlotStylesHaveADefault) {
  OdDbDatabase drawing;
  OdDbObjectId id;
  // Asking for a name that isn't there succeeds too, and gives the id of the default entry.
  EXPECT_EQ(drawing.getPlotStyleNameDictionary()->getAt(L"Missing", id), eOk);
  EXPECT_EQ(drawing.getPlotStyleNameDictionary()->nameAt(id), L"Normal");
}

TEST(ExtendedData, EachApplicationIsReplacedOnItsOwn) {
  OdDbDatabase drawing;
  auto dot = open<Dot>(addDot(drawing, 1), OdDb::kForWrite);
  // An application must be registered in the drawing before its data is accepted.
  EXPECT_EQ(dot->setXData({{1001, L"NOBODY"}, {1070, 1}}), eKeyNotFound);
  registerApplication(&drawing, L"ONE");
  registerApplication(&drawing, L"TWO");
  // A 1001 begins the data of an application, so this list carries that of two.
  EXPECT_EQ(dot->setXData({{1001, L"ONE"}, {1070, 1}, {1001, L"TWO"}, {1000, L"two"}}), eOk);
  // Replaces the data of ONE, whatever the case of its name, and leaves that of TWO. Entry 0 is
  // the name itself, so the value is read at 1.
  EXPECT_EQ(dot->setXData({{1001, L"one"}, {1070, 5}}), eOk);
  EXPECT_EQ(dot->xData(L"One").at(1).integer(), 5);
  EXPECT_EQ(dot->xData(L"TWO").at(1).text(), L"two");
  // The name alone, with no data behind it, takes the application's data away.
  EXPECT_EQ(dot->setXData({{1001, L"ONE"}}), eOk);
  EXPECT_EQ(dot->xData(), (OdResBufList{{1001, L"TWO"}, {1000, L"two"}}));
  EXPECT_EQ(Dot(*dot).xData().size(), 2u);
}

TEST(Groups, MembersKnowTheirGroupAndRunsMove) {
  OdDbDatabase drawing;
  OdDbObjectIdArray ids;
  for (int i = 0; i < 5; ++i) ids.push_back(addDot(drawing, i));
  auto group = drawing.getGroupDictionary(OdDb::kForWrite)->setAt(L"*", std::make_unique<OdDbGroup>());
  EXPECT_EQ(group->append(ids), eOk);
  EXPECT_EQ(group->append(ids[2]), eAlreadyInDb);
  EXPECT_TRUE(open<Dot>(ids[0])->hasPersistentReactor(group->objectId()));
  // Moves two members from place 0 so that they begin at place 3: 0 1 2 3 4 becomes 2 3 4 0 1.
  EXPECT_EQ(group->transfer(0, 3, 2), eOk);
  EXPECT_EQ(group->allEntityIds(), (OdDbObjectIdArray{ids[2], ids[3], ids[4], ids[0], ids[1]}));
  // Two members from place 4 on would reach place 5, but the last of five stands at 4.
  EXPECT_EQ(group->transfer(4, 1, 2), eInvalidInput);
  open<Dot>(ids[4], OdDb::kForWrite)->erase();
  EXPECT_EQ(group->numEntities(), 4);
  EXPECT_EQ(group->setName(L"Table"), eOk);
  EXPECT_EQ(group->setAnonymous(), eOk);
  EXPECT_EQ(group->name(), L"*A1");
  group->erase();
  EXPECT_FALSE(open<Dot>(ids[0])->hasPersistentReactor(group->objectId()));
}

TEST(DrawOrder, StaysWhenNewEntitiesCome) {
  OdDbDatabase drawing;
  OdDbObjectId d[4];
  for (OdDbObjectId& id : d) id = addDot(drawing, 0);
  auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
  auto order = space->getSortentsTable(OdDb::kForWrite, true);
  using Sort = OdDbSortentsTable;
  // The order of the ids in the list doesn't count: d[1] and d[3] go to the back as they stood to
  // one another. The draw order is listed from back to front.
  EXPECT_EQ(order->place({d[3], d[1]}, Sort::kToBack), eOk);
  EXPECT_EQ(order->getFullDrawOrder(), (OdDbObjectIdArray{d[1], d[3], d[0], d[2]}));
  // From 1 3 0 2, taking 1 out and putting it above 0 gives 3 0 1 2.
  EXPECT_EQ(order->place({d[1]}, Sort::kAbove, d[0]), eOk);
  EXPECT_EQ(order->getFullDrawOrder(), (OdDbObjectIdArray{d[3], d[0], d[1], d[2]}));
  const OdDbObjectId last = addDot(drawing, 0);
  EXPECT_EQ(order->getFullDrawOrder().last(), last);
  EXPECT_EQ(order->place({d[0]}, Sort::kBelow, d[0]), eInvalidInput);
}

TEST(DrawOrder, MovesOnlyWhatItIsAskedTo) {
  OdDbDatabase drawing;
  std::vector<OdDbObjectId> expected;
  for (int i = 0; i < 9; ++i) expected.push_back(addDot(drawing, i));
  auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
  auto order = space->getSortentsTable(OdDb::kForWrite, true);
  // A fixed seed, and remainders instead of a distribution, give the same rounds in each run, so a
  // failing round can be repeated.
  std::mt19937 dice(7);
  for (int round = 0; round < 300; ++round) {
    const auto where = OdDbSortentsTable::Place(1 + dice() % 4);
    const OdDbObjectId reference = expected[dice() % 9], first = expected[dice() % 9], second = expected[dice() % 9];
    const auto isMoved = [&](OdDbObjectId id) { return id == first || id == second; };
    // A reference that is itself to be moved would be refused.
    if (isMoved(reference)) continue;
    ASSERT_EQ(order->place({first, second}, where, reference), eOk);
    // Works out the expected order on a plain vector: what moves goes to the tail in its old order
    // and is then rotated to its target. To put 1 and 3 above 2 in 0 1 2 3 4, partitioning gives 0
    // 2 4 1 3, to points at 4, and rotating gives 0 2 1 3 4.
    const auto moved = std::stable_partition(expected.begin(), expected.end(), std::not_fn(isMoved));
    auto to = where == OdDbSortentsTable::kToFront ? moved : expected.begin();
    if (where == OdDbSortentsTable::kBelow || where == OdDbSortentsTable::kAbove)
      to = std::find(expected.begin(), moved, reference) + (where == OdDbSortentsTable::kAbove);
    std::rotate(to, moved, expected.end());
    ASSERT_TRUE(std::ranges::equal(order->getFullDrawOrder(), expected)) << round;
  }
}

TEST(NewDrawing, HoldsWhatIsLookedUpByName) {
  OdDbDatabase drawing;
  EXPECT_EQ(open<OdDbLayerTableRecord>(drawing.clayer())->getName(), L"0");
  EXPECT_EQ(drawing.currentSpaceId(), drawing.getModelSpaceId());
  struct {
    const wchar_t *name, *value;
  } const texts[] = {{L"CLAYER", L"0"},           {L"CELTYPE", L"ByLayer"},
                     {L"CECOLOR", L"BYLAYER"},    {L"CTAB", L"Model"},
                     {L"TEXTSTYLE", L"Standard"}, {L"DIMSTYLE", L"Standard"},
                     {L"CMLSTYLE", L"Standard"},  {L"CANNOSCALE", L"1:1"},
                     {L"DIMTXSTY", L"Standard"},  {L"DIMBLK", L""}};
  OdResBuf value;
  for (auto& [name, text] : texts) {
    EXPECT_TRUE(drawing.headerVar(name, value)) << utf8(name);
    EXPECT_EQ(value.text(), text) << utf8(name);
  }
  EXPECT_TRUE(drawing.headerVar(L"dimtxt", value));
  EXPECT_EQ(value.real(), 2.5);
}

TEST(Header, WrongValuesAreRefusedAndLeaveEverythingAsItWas) {
  OdDbDatabase drawing;
  const OdDbObjectId layer = addLayer(drawing, L"Walls");
  // Allowed, as Walls is not current. Being frozen, it is then refused as the current layer.
  open<OdDbLayerTableRecord>(layer, OdDb::kForWrite)->setIsFrozen(true);
  EXPECT_EQ(drawing.setClayer(layer), eInvalidInput);
  EXPECT_EQ(drawing.setClayer({}), eNullObjectId);
  // A name that isn't found gives the same error as a null id.
  EXPECT_EQ(drawing.setHeaderVar(L"CLAYER", {RTSTR, L"Missing"}), eNullObjectId);
  EXPECT_EQ(drawing.setHeaderVar(L"DIMTXT", {RTREAL, -1.0}), eOutOfRange);
  EXPECT_EQ(drawing.setHeaderVar(L"DIMLFAC", {RTREAL, 0.0}), eOutOfRange);
  EXPECT_EQ(drawing.setHeaderVar(L"LTSCALE", {RTSTR, L"x"}), eInvalidInput);
  EXPECT_EQ(drawing.setHeaderVar(L"NO_SUCH", {RTREAL, 1.0}), eKeyNotFound);
  // The same rule from the other side: the current layer can't be frozen.
  EXPECT_EQ(open<OdDbLayerTableRecord>(drawing.getLayerZeroId(), OdDb::kForWrite)->setIsFrozen(true), eInvalidInput);
  EXPECT_EQ(drawing.clayer(), drawing.getLayerZeroId());
}

TEST(Layouts, TheSheetOnTheScreenIsPaperSpace) {
  OdDbDatabase drawing;
  const OdDbObjectId first = drawing.getPaperSpaceId();
  auto block = std::make_unique<OdDbBlockTableRecord>();
  block->setName(L"*Paper_Space0");
  auto second = drawing.getBlockTable(OdDb::kForWrite)->add(std::move(block));
  auto layout = drawing.getLayoutDictionary(OdDb::kForWrite)->setAt(L"Plan", std::make_unique<OdDbLayout>());
  layout->setLayoutName(L"Plan");
  // Layout and block point at each other, and both directions are set by hand.
  layout->setBlockTableRecordId(second->objectId());
  second->setLayoutId(layout->objectId());

  EXPECT_EQ(drawing.setHeaderVar(L"CTAB", {RTSTR, L"plan"}), eOk);
  EXPECT_FALSE(drawing.tilemode());
  EXPECT_EQ(drawing.currentSpaceId(), second->objectId());
  // The names move along: the block of the sheet on the screen is called *Paper_Space, and the one
  // shown before gets the numbered name that became free.
  EXPECT_EQ(second->getName(), L"*Paper_Space");
  EXPECT_EQ(open<OdDbBlockTableRecord>(first)->getName(), L"*Paper_Space0");
  EXPECT_EQ(drawing.setTilemode(true), eOk);
  EXPECT_EQ(drawing.currentSpaceId(), drawing.getModelSpaceId());
  // Goes back to the sheet used last, not to the first one.
  EXPECT_EQ(drawing.setTilemode(false), eOk);
  EXPECT_EQ(drawing.currentSpaceId(), second->objectId());
}

TEST(Layouts, SheetsKnowTheModelViewportThatWasUsedLast) {
  OdDbDatabase drawing;
  auto other = std::make_unique<OdDbViewportTableRecord>();
  ASSERT_EQ(other->setName(L"*Active"), eOk);
  const OdDbObjectId second = drawing.getViewportTable(OdDb::kForWrite)->add(std::move(other))->objectId();
  drawing.setActiveViewport(second);
  // Switching to a sheet must leave the choice of the model viewport as it is.
  ASSERT_EQ(drawing.setTilemode(false), eOk);
  EXPECT_EQ(drawing.getViewportTable()->getActiveViewportId(), second);
}
