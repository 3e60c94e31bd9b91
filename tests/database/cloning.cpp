// Copies within a drawing, into others and into new ones; blocks from drawings; what is in use.
#include <gtest/gtest.h>

#include "core/memory_budget.h"
#include "database/dictionary.h"
#include "database/entity_lists.h"
#include "database/id_mapping.h"
#include "database/insertion_units.h"
#include "database/layout.h"
#include "database/styles/layer_record.h"
#include "database/styles/view_records.h"
#include "images/raster_definition.h"
#include "runner/memory_limit.h"
#include "tests/database/dot.h"

namespace {
class Insertion : public OdDbObject {
  ODRX_CLASS(Insertion, OdDbObject)
 public:
  explicit Insertion(OdDbObjectId block = {}) : block(block) {}
  OdDbObjectId blockTableRecord() const override { return block; }
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override {
    OdDbObject::dxfOutFields(filer);
    filer.wrSubclassMarker(L"Insertion");
    filer.wrName(2, block);
    return eOk;
  }
  OdResult dxfInFields(OdDbDxfFiler& filer) override {
    OdDbObject::dxfInFields(filer);
    if (!filer.atSubclassData(L"Insertion")) return eBadDxfSequence;
    while (int group = filer.nextItem()) {
      if (group == 2) block = filer.rdName(NameOf::kBlock);
    }
    return eOk;
  }
  OdDbObjectId block;
};
ODRX_DEFINE(Insertion, OdDbObject, L"INSERTION")

OdDbObjectId addLayer(OdDbDatabase& drawing, const wchar_t* name, int color) {
  auto layer = std::make_unique<OdDbLayerTableRecord>();
  layer->setName(name);
  layer->setColor(OdCmEntityColor::fromIndex(color));
  return drawing.getLayerTable(OdDb::kForWrite)->add(std::move(layer))->objectId();
}

OdDbObjectId addBlock(OdDbDatabase& drawing, const wchar_t* name, std::vector<double> dots) {
  auto made = std::make_unique<OdDbBlockTableRecord>();
  made->setName(name);
  auto block = drawing.getBlockTable(OdDb::kForWrite)->add(std::move(made));
  for (double x : dots) block->appendOdDbEntity(std::make_unique<Dot>(x));
  return block->objectId();
}

OdDbObjectId addReference(OdDbObjectId space, OdDbObjectId block) {
  return open<OdDbBlockTableRecord>(space, OdDb::kForWrite)
      ->appendOdDbEntity(std::make_unique<Insertion>(block))
      ->objectId();
}

OdString layerOf(OdDbObjectId dot) { return open<OdDbLayerTableRecord>(open<Dot>(dot)->layer)->getName(); }
}  // namespace

TEST(DeepClone, ReferencesAmongTheCopiesLeadToTheCopies) {
  OdDbDatabase drawing;
  const OdDbObjectId layer = addLayer(drawing, L"Walls", 1);
  const OdDbObjectId a = addDot(drawing, 1), b = addDot(drawing, 2), other = addDot(drawing, 3);
  registerApplication(&drawing, L"APP");
  {
    auto dot = open<Dot>(a, OdDb::kForWrite);
    dot->layer = layer;
    dot->partner = b;
    dot->addPersistentReactor(b);
    dot->addPersistentReactor(other);
    dot->setXData({{1001, L"APP"}, {1005, b.handle().ascii()}, {1005, other.handle().ascii()}});
    dot->createExtensionDictionary();
    open<OdDbDictionary>(dot->extensionDictionary(), OdDb::kForWrite)
        ->setAt(L"NOTE", std::make_unique<OdDbXrecord>())
        ->setFromRbChain({{1, L"text"}});
    open<Dot>(b, OdDb::kForWrite)->partner = other;
  }
  OdDbIdMapping mapping;
  ASSERT_EQ(drawing.deepCloneObjects({b, a}, drawing.getModelSpaceId(), mapping), eOk);
  EXPECT_EQ(dotsOf(drawing), (std::vector<double>{1, 2, 3, 2, 1}));
  const OdDbObjectId newA = mapping.find(a), newB = mapping.find(b);
  EXPECT_EQ(mapping.primaryClones(), (OdDbObjectIdArray{newB, newA}));
  auto copy = open<Dot>(newA);
  EXPECT_EQ(copy->partner, newB);
  EXPECT_EQ(open<Dot>(newB)->partner, other);
  EXPECT_EQ(copy->layer, layer);
  EXPECT_EQ(copy->persistentReactors(), std::vector{newB});
  EXPECT_EQ(copy->xData().at(1).text(), newB.handle().ascii());
  EXPECT_EQ(copy->xData().at(2).text(), other.handle().ascii());
  auto dictionary = open<OdDbDictionary>(copy->extensionDictionary());
  ASSERT_TRUE(dictionary);
  EXPECT_NE(dictionary->objectId(), open<Dot>(a)->extensionDictionary());
  EXPECT_EQ(dictionary->getAt<OdDbXrecord>(L"NOTE", OdDb::kForRead)->rbChain().at(0).text(), L"text");
  EXPECT_EQ(dictionary->ownerId(), newA);
}

// The rest is for what follows: undo, the screen, and saving.
TEST(DeepClone, CopiesTakeHalfOfTheMemoryAtMost) {
  OdDbDatabase drawing;
  OdDbObjectIdArray dots;
  for (int i = 0; i < 100000; ++i) dots.append(addDot(drawing, i));
  const MemoryLimit memory(400'000'000);
  const double before = availableMemory();
  OdResult result = eOk;
  for (int i = 0; i < 100 && !result; ++i) {
    OdDbIdMapping mapping;
    result = drawing.deepCloneObjects(dots, drawing.getModelSpaceId(), mapping);
  }
  EXPECT_EQ(result, eOutOfMemory);
  EXPECT_GT(availableMemory(), before / 4);
}

TEST(Wblock, DefinitionsComeAlongAndThoseThatAreThereStay) {
  OdDbDatabase from, to;
  const OdDbObjectId walls = addLayer(from, L"Walls", 1), doors = addLayer(from, L"Doors", 2);
  addLayer(to, L"WALLS", 5);
  const OdDbObjectId inner = addBlock(from, L"Handle", {7}), outer = addBlock(from, L"Door", {8});
  addReference(outer, inner);
  const OdDbObjectId a = addDot(from, 1), b = addDot(from, 2), reference = addReference(from.getModelSpaceId(), outer);
  open<Dot>(a, OdDb::kForWrite)->layer = walls;
  open<Dot>(b, OdDb::kForWrite)->layer = doors;
  open<Dot>(b, OdDb::kForWrite)->partner = addDot(from, 3);  // not copied

  OdDbIdMapping mapping;
  ASSERT_EQ(to.wblockCloneObjects({a, b, reference}, to.getModelSpaceId(), mapping), eOk);
  EXPECT_EQ(layerOf(mapping.find(a)), L"WALLS");
  EXPECT_EQ(open<OdDbLayerTableRecord>(to.getLayerTable()->getAt(L"walls"))->color().colorIndex(), 5);
  EXPECT_EQ(layerOf(mapping.find(b)), L"Doors");
  EXPECT_TRUE(open<Dot>(mapping.find(b))->partner.isNull());
  EXPECT_EQ(mapping.find(reference).database(), &to);
  auto door = open<OdDbBlockTableRecord>(to.getBlockTable()->getAt(L"Door"));
  ASSERT_TRUE(door);
  EXPECT_EQ(door->entityCount(), 2);
  EXPECT_EQ(open<Insertion>(mapping.find(reference))->block, door->objectId());
  EXPECT_TRUE(to.getBlockTable()->has(L"Handle"));

  // Asked for by name, a definition replaces the one that is there; what uses it follows.
  OdDbIdMapping layers;
  ASSERT_EQ(to.wblockCloneObjects({walls}, to.getLayerTableId(), layers), eOk);
  EXPECT_EQ(open<OdDbLayerTableRecord>(open<Dot>(mapping.find(a))->layer)->color().colorIndex(), 1);
}

TEST(Wblock, NewDrawingsHoldWhatIsUsed) {
  OdDbDatabase from;
  addLayer(from, L"Unused", 3);
  open<OdDbLayerTableRecord>(from.getLayerZeroId(), OdDb::kForWrite)->setColor(OdCmEntityColor::fromIndex(4));
  const OdDbObjectId door = addBlock(from, L"Door", {8}), a = addDot(from, 1);
  open<Dot>(a, OdDb::kForWrite)->layer = addLayer(from, L"Used", 2);
  addReference(from.getModelSpaceId(), door);
  from.setLtscale(5);
  from.setClayer(open<Dot>(a)->layer);
  open<OdDbBlockTableRecord>(door, OdDb::kForWrite)->setBlockInsertUnits(OdDb::kUnitsFeet);

  auto all = from.wblock();
  ASSERT_TRUE(all);
  auto layers = all->getLayerTable();
  EXPECT_TRUE(layers->has(L"Used"));
  EXPECT_FALSE(layers->has(L"Unused"));
  EXPECT_EQ(open<OdDbLayerTableRecord>(all->getLayerZeroId())->color().colorIndex(), 4);
  EXPECT_EQ(oddbEntCountInBlockTable(all->getModelSpaceId()), 2);
  EXPECT_EQ(all->ltscale(), 5);
  EXPECT_EQ(open<OdDbLayerTableRecord>(all->clayer())->getName(), L"Used");
  EXPECT_TRUE(all->getLayoutDictionary()->has(L"Layout1"));

  auto block = from.wblock(door);
  ASSERT_TRUE(block);
  EXPECT_EQ(dotsOf(*block), std::vector<double>{8});
  EXPECT_EQ(block->insunits(), OdDb::kUnitsFeet);
  EXPECT_FALSE(block->getBlockTable()->has(L"Door"));

  auto some = from.wblock({a}, {1, 2, 3});
  ASSERT_TRUE(some);
  EXPECT_EQ(dotsOf(*some), std::vector<double>{1});
  EXPECT_EQ(some->insbase(), OdGePoint3d(1, 2, 3));
}

TEST(Wblock, DataLeadsToNothingElseOfThatName) {
  OdDbDatabase from, to;
  const OdDbObjectId dot = addDot(from, 1);
  addBlock(to, L"Prices", {17, 20});
  addBlock(to, L"Door", {8});
  open<Dot>(dot, OdDb::kForWrite)->createExtensionDictionary();
  open<OdDbDictionary>(open<Dot>(dot)->extensionDictionary(), OdDb::kForWrite)
      ->setAt(L"DATA", std::make_unique<OdDbXrecord>())
      ->setFromRbChain({idGroup(340, addBlock(from, L"Prices", {1})), idGroup(340, addBlock(from, L"Door", {8})),
                        idGroup(340, addBlock(from, L"Window", {9}))});
  OdDbIdMapping mapping;
  ASSERT_EQ(to.wblockCloneObjects({dot}, to.getModelSpaceId(), mapping), eOk);
  const auto copy = open<Dot>(mapping.find(dot));
  const auto data = open<OdDbDictionary>(copy->extensionDictionary())->getAt<OdDbXrecord>(L"DATA", OdDb::kForRead);
  OdString led;
  for (const OdResBuf& item : data->rbChain())
    if (const OdDbObjectId id = idOf(item)) led += nameOfObject(id) + L' ';
  EXPECT_EQ(led, L"Door Window ");
}

TEST(Wblock, TakesNothingAlongOfWhichEachDrawingHasItsOwn) {
  OdDbDatabase from;
  const auto record = [] { return std::make_unique<OdDbXrecord>(); };
  auto view = std::make_unique<OdDbViewTableRecord>();
  view->setName(L"Kitchen");
  const auto layers = from.getLayerTable(OdDb::kForWrite);
  layers->createExtensionDictionary();  // of layer states
  const OdDbObjectId dot = addDot(from, 1), material = from.getMaterialDictionary()->entries().front().id;
  open<Dot>(dot, OdDb::kForWrite)->createExtensionDictionary();
  auto data = open<OdDbDictionary>(open<Dot>(dot)->extensionDictionary(), OdDb::kForWrite)->setAt(L"DATA", record());
  data->setFromRbChain({
      idGroup(340, material),
      idGroup(340, from.getGroupDictionary(OdDb::kForWrite)->setAt(L"NOTES", record())->objectId()),  // no group
      idGroup(340, from.getNamedObjectsDictionary(OdDb::kForWrite)->setAt(L"DWGPROPS", record())->objectId()),
      idGroup(340,
              open<OdDbDictionary>(layers->extensionDictionary(), OdDb::kForWrite)->setAt(L"S", record())->objectId()),
      idGroup(340, from.getSymbolTable(from.getViewTableId(), OdDb::kForWrite)->add(std::move(view))->objectId()),
      idGroup(340, from.getPaperSpaceId()),
      idGroup(340, addBlock(from, L"*T", {7})),  // what somebody else's table shows
      idGroup(340, from.getSymbolTable(from.getRegAppTableId())->getAt(L"ACAD")),
  });
  data.close();
  const OdDbObjectId noted = addDot(from, 2);
  open<Dot>(noted, OdDb::kForWrite)->setXData({{1001, L"ACAD"}, {1000, L"text"}});
  from.setHyperlinkBase(L"Smith");
  open<OdDbLayout>(from.getLayoutDictionary()->getAt(L"Layout1"), OdDb::kForWrite)->setLayoutName(L"Offer");
  const auto some = from.wblock({noted, dot}, {});
  ASSERT_TRUE(some);
  EXPECT_EQ(some->hyperlinkBase(), L"");
  EXPECT_TRUE(some->getLayoutDictionary()->has(L"Layout1"));
  const OdDbObjectId copy = *++open<OdDbBlockTableRecord>(some->getModelSpaceId())->newIterator();
  const auto copied =
      open<OdDbDictionary>(open<Dot>(copy)->extensionDictionary())->getAt<OdDbXrecord>(L"DATA", OdDb::kForRead);
  std::vector<OdDbObjectId> kept;
  for (const OdResBuf& item : copied->rbChain())
    if (const OdDbObjectId id = idOf(item)) kept.push_back(id);
  ASSERT_EQ(kept.size(), 2);
  EXPECT_EQ(nameOfObject(kept.front()), nameOfObject(material));
  const auto whole = from.wblock();
  ASSERT_TRUE(whole);
  EXPECT_TRUE(whole->getNamedObjectsDictionary()->has(L"DWGPROPS"));
  EXPECT_EQ(whole->hyperlinkBase(), L"Smith");
  registerApplication(&from, L"PE_URL");
  open<Dot>(noted, OdDb::kForWrite)->setXData({{1001, L"PE_URL"}, {1000, L"door.html"}});
  EXPECT_EQ(from.wblock({noted}, {})->hyperlinkBase(), L"Smith");
}

// Of more levels the middle would be gone when the file is read again, and that may be the user's own.
TEST(Insert, NothingComesThatLiesTooDeep) {
  OdDbDatabase host;
  const auto addLevels = [](OdDbObjectId outer, const wchar_t* name, int levels) {
    for (int i = 0; i < levels; ++i) {
      const OdDbObjectId block = addBlock(*outer.database(), formatText(L"%s%d", name, i).c_str(), {});
      addReference(std::exchange(outer, block), block);
    }
    return outer;
  };
  addLevels(addBlock(host, L"Flat", {}), L"Own", 80);
  for (const auto& [levels, result] : {std::pair(60, eNotApplicable), std::pair(10, eOk)}) {
    OdDbDatabase part;
    addReference(addLevels(part.getModelSpaceId(), L"His", levels), addBlock(part, L"Flat", {}));
    OdDbObjectId id;
    EXPECT_EQ(host.insert(id, L"Detail", part), result);
    EXPECT_EQ(host.getBlockTable()->has(L"His1"), result == eOk);
  }
  OdDbDatabase part;
  addLevels(part.getModelSpaceId(), L"Her", 60);
  OdDbObjectId id;
  EXPECT_EQ(host.insert(id, L"Own79", part), eNotApplicable);  // which already lies in 80 others
}

TEST(Insert, ADrawingBecomesABlockOrReplacesOne) {
  OdDbDatabase host, part;
  addDot(part, 1);
  part.setInsbase({5, 0, 0});
  const OdDbObjectId chair = addBlock(host, L"Chair", {9, 9}), reference = addReference(host.getModelSpaceId(), chair);
  OdDbObjectId id;
  ASSERT_EQ(host.insert(id, L"chair", part), eOk);
  EXPECT_EQ(id, chair);
  EXPECT_EQ(open<Insertion>(reference)->block, chair);
  EXPECT_EQ(open<OdDbBlockTableRecord>(id)->origin(), OdGePoint3d(5, 0, 0));
  EXPECT_EQ(open<OdDbBlockTableRecord>(id)->entityCount(), 1);

  addReference(part.getModelSpaceId(), addBlock(part, L"Chair", {2}));
  EXPECT_EQ(host.insert(id, L"CHAIR", part), eSelfReference);
  EXPECT_TRUE(id.isNull());
  EXPECT_EQ(open<OdDbBlockTableRecord>(chair)->entityCount(), 1);
  EXPECT_EQ(host.insert(id, L"Set", part), eOk);
}

TEST(Insert, ASheetBecomesALayoutOfItsOwn) {
  OdDbDatabase host, part;
  open<OdDbBlockTableRecord>(part.getPaperSpaceId(), OdDb::kForWrite)->appendOdDbEntity(std::make_unique<Dot>(4));
  OdDbObjectId id;
  ASSERT_EQ(host.insert(id, L"*Paper_Space", L"*Paper_Space", part), eOk);
  auto block = open<OdDbBlockTableRecord>(id);
  EXPECT_NE(id, host.getPaperSpaceId());
  EXPECT_EQ(block->entityCount(), oddbEntCountInBlockTable(part.getPaperSpaceId()));
  auto layout = open<OdDbLayout>(block->getLayoutId());
  ASSERT_TRUE(layout);
  EXPECT_EQ(layout->getLayoutName(), L"Layout1 (2)");
  EXPECT_EQ(layout->getBlockTableRecordId(), id);
}

TEST(Usage, ReferencesAreKnownAfterEachChange) {
  OdDbDatabase drawing;
  const OdDbObjectId one = addBlock(drawing, L"One", {}), other = addBlock(drawing, L"Other", {});
  const OdDbObjectId first = addReference(drawing.getModelSpaceId(), one);
  const auto references = [](OdDbObjectId block) { return open<OdDbBlockTableRecord>(block)->getBlockReferenceIds(); };
  EXPECT_EQ(references(one), OdDbObjectIdArray{first});
  drawing.beginStep(L"CHANGE");
  const OdDbObjectId second = addReference(drawing.getModelSpaceId(), one);
  EXPECT_EQ(references(one), (OdDbObjectIdArray{first, second}));
  {
    const auto insertion = open<Insertion>(first, OdDb::kForWrite);
    insertion->assertWriteEnabled();
    insertion->block = other;
  }
  EXPECT_EQ(references(one), OdDbObjectIdArray{second});
  open<Insertion>(second, OdDb::kForWrite)->erase();
  drawing.endStep();
  EXPECT_TRUE(references(one).isEmpty());
  EXPECT_EQ(references(other), OdDbObjectIdArray{first});
  EXPECT_EQ(drawing.undoSteps(1), 1);
  EXPECT_EQ(references(one), OdDbObjectIdArray{first});
  EXPECT_TRUE(references(other).isEmpty());
  EXPECT_EQ(drawing.redoSteps(1), 1);
  EXPECT_TRUE(references(one).isEmpty());
  EXPECT_EQ(references(other), OdDbObjectIdArray{first});
}

TEST(DeepClone, DictionariesMayLieWithinEachOtherAsDeepAsTheyLike) {
  OdDbDatabase drawing;
  const OdDbObjectId dot = addDot(drawing, 1);
  open<Dot>(dot, OdDb::kForWrite)->createExtensionDictionary();
  OdDbObjectId inner = open<Dot>(dot)->extensionDictionary();
  for (int i = 0; i < 15000; ++i)
    inner = open<OdDbDictionary>(inner, OdDb::kForWrite)->setAt(L"A", std::make_unique<OdDbDictionary>())->objectId();
  OdDbIdMapping within, beyond;
  EXPECT_EQ(drawing.deepCloneObjects({dot}, drawing.getModelSpaceId(), within), eOk);
  EXPECT_TRUE(within.find(inner));
  OdDbDatabase other;
  EXPECT_EQ(other.wblockCloneObjects({dot}, other.getModelSpaceId(), beyond, OdDb::kDrcIgnore), eOk);
  EXPECT_TRUE(beyond.find(inner));
}

TEST(Usage, ReferencesLayersAndWhatCanBePurged) {
  OdDbDatabase drawing;
  const OdDbObjectId used = addLayer(drawing, L"Used", 1), unused = addLayer(drawing, L"Unused", 1),
                     current = addLayer(drawing, L"Current", 1);
  const OdDbObjectId inner = addBlock(drawing, L"Inner", {}), outer = addBlock(drawing, L"Outer", {});
  const OdDbObjectId nested = addReference(outer, inner), placed = addReference(drawing.getModelSpaceId(), outer),
                     dot = addDot(drawing, 1);
  open<Dot>(dot, OdDb::kForWrite)->layer = used;
  drawing.setClayer(current);

  auto block = open<OdDbBlockTableRecord>(inner);
  EXPECT_EQ(block->getBlockReferenceIds(), OdDbObjectIdArray{nested});
  EXPECT_EQ(block->getBlockReferenceIds(false), (OdDbObjectIdArray{nested, placed}));
  EXPECT_TRUE(open<OdDbLayerTableRecord>(used)->isInUse());
  EXPECT_FALSE(open<OdDbLayerTableRecord>(current)->isInUse());
  OdDbObjectIdArray ids{used, unused, current, inner, outer};
  drawing.purge(ids);
  EXPECT_EQ(ids, OdDbObjectIdArray{unused});

  open<Dot>(dot, OdDb::kForWrite)->erase();
  open<Insertion>(placed, OdDb::kForWrite)->erase();
  EXPECT_FALSE(open<OdDbLayerTableRecord>(used)->isInUse());
  ids = {used, inner, outer};
  drawing.purge(ids);
  EXPECT_EQ(ids, (OdDbObjectIdArray{used, inner, outer}));
}

TEST(Usage, DataKeepsNothingThatOnlyEntitiesShow) {
  OdDbDatabase drawing;
  const OdDbObjectId cells = addBlock(drawing, L"*T", {}), survey = addBlock(drawing, L"Survey", {});
  const OdDbObjectId picture = open<OdDbDictionary>(drawing.getDictionaryId(L"ACAD_IMAGE_DICT", true), OdDb::kForWrite)
                                   ->setAt(L"Photo", std::make_unique<OdDbRasterImageDef>())
                                   ->objectId();
  const auto layer = open<OdDbLayerTableRecord>(drawing.getLayerZeroId(), OdDb::kForWrite);
  layer->createExtensionDictionary();
  open<OdDbDictionary>(layer->extensionDictionary(), OdDb::kForWrite)
      ->setAt(L"DATA", std::make_unique<OdDbXrecord>())
      ->setFromRbChain({idGroup(340, cells), idGroup(340, survey), idGroup(340, picture)});
  OdDbObjectIdArray ids{cells, survey, picture};
  drawing.purge(ids);
  EXPECT_EQ(ids, (OdDbObjectIdArray{cells, survey, picture}));
  addReference(drawing.getModelSpaceId(), cells);
  drawing.purge(ids);
  EXPECT_EQ(ids, (OdDbObjectIdArray{survey, picture}));
}
