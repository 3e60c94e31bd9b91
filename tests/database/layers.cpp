// Layers: what differs in single viewports, saved states, filters.
#include <gtest/gtest.h>

#include "core/path.h"
#include "database/dictionary.h"
#include "database/filer.h"
#include "database/styles/layer_filters.h"
#include "database/styles/layer_record.h"
#include "database/styles/layer_states.h"
#include "database/styles/linetype_record.h"
#include "tests/database/dot.h"

namespace {
OdDbObjectId addLayer(OdDbDatabase& drawing, const wchar_t* name, int color = 7) {
  auto layer = std::make_unique<OdDbLayerTableRecord>();
  layer->setName(name);
  layer->setColor(OdCmEntityColor::fromIndex(color));
  layer->setLinetypeObjectId(drawing.getLinetypeContinuousId());
  return drawing.getLayerTable(OdDb::kForWrite)->add(std::move(layer))->objectId();
}
// The layer stays open for writing as long as the returned pointer lives: to the end of the
// statement in change(a)->setName(), longer where a test keeps it.
auto change(OdDbObjectId layer) { return open<OdDbLayerTableRecord>(layer, OdDb::kForWrite); }

// Off, frozen, locked, colour.
OdString lookOf(OdDbObjectId id) {
  auto layer = open<OdDbLayerTableRecord>(id);
  // 010 2, for example, is a layer that is on, frozen, not locked and of colour 2.
  return formatText(L"%d%d%d %d", layer->isOff(), layer->isFrozen(), layer->isLocked(), layer->color().colorIndex());
}
struct TemporaryFile {
  OdString path = temporaryFolder() + L"layers.las";
  ~TemporaryFile() { removeFile(path); }
};
}  // namespace

TEST(LayerOverrides, ArePerViewportAndReadFromTheirLists) {
  OdDbDatabase drawing;
  // Dots stand in for viewports: overrides are looked up by id, and the test needs no more than
  // two different ones.
  const OdDbObjectId id = addLayer(drawing, L"Walls", 1), one = addDot(drawing, 1), two = addDot(drawing, 2);
  auto layer = change(id);
  // Starts as true so that the false below must have been written by color().
  bool isOverride = true;
  EXPECT_EQ(layer->color(one, isOverride).colorIndex(), 1);
  EXPECT_FALSE(isOverride);
  layer->setColor(OdCmEntityColor::fromIndex(3), one);
  layer->setColor(OdCmEntityColor(1, 2, 3), two);
  layer->setColor(OdCmEntityColor::fromIndex(4), one);
  layer->setLineWeight(OdDb::kLnWt025, one);
  EXPECT_EQ(layer->color(one, isOverride).colorIndex(), 4);
  EXPECT_TRUE(isOverride);
  EXPECT_EQ(layer->color(two, isOverride).rgb(), 0x010203u);
  EXPECT_FALSE(layer->hasOverrides(id));

  // Others take the list away and put it back.
  auto list = open<OdDbDictionary>(layer->extensionDictionary())
                  ->getAt<OdDbXrecord>(L"ADSK_XREC_LAYER_COLOR_OVR", OdDb::kForWrite);
  ASSERT_TRUE(list);
  const OdResBufList kept = list->rbChain();
  // Takes away the colour of one viewport alone. Its line weight stays until
  // removeViewportOverrides, and the colour of the other is untouched.
  layer->removeColorOverride(one);
  EXPECT_EQ(layer->color(one, isOverride).colorIndex(), 1);
  EXPECT_EQ(layer->color(two, isOverride).rgb(), 0x010203u);
  // Writes the list past the layer, which must look into it again: a colour remembered from the
  // removal would still be 1, not 4.
  list->setFromRbChain(kept);
  EXPECT_EQ(layer->color(one, isOverride).colorIndex(), 4);
  layer->removeViewportOverrides(one);
  EXPECT_FALSE(layer->hasOverrides(one));
  EXPECT_TRUE(layer->hasOverrides(two));
}

TEST(Layers, KeepInFilesWhatTheirGroupsHaveNoPlaceFor) {
  OdDbDatabase drawing, read(false);
  const OdString path = temporaryFolder() + L"layers.dxf";
  auto layer = change(addLayer(drawing, L"Glass"));
  layer->setTransparency(OdCmTransparency::fromPercent(50));
  layer->setIsReconciled(false);
  layer->setDescription(L"see-through");
  layer.close();
  ASSERT_EQ(drawing.dxfOut(path, 16, OdDb::k2018), eOk);
  ASSERT_EQ(read.dxfIn(path), eOk);
  removeFile(path);
  auto glass = open<OdDbLayerTableRecord>(read.getLayerTable()->getAt(L"Glass"));
  ASSERT_TRUE(glass);
  EXPECT_EQ(glass->transparency().percent(), 50);
  EXPECT_FALSE(glass->isReconciled());
  EXPECT_EQ(glass->description(), L"see-through");
  EXPECT_TRUE(open<OdDbLayerTableRecord>(read.getLayerZeroId())->isReconciled());
}

TEST(LayerStates, BringBackWhatTheMaskNames) {
  OdDbDatabase drawing;
  const OdDbObjectId a = addLayer(drawing, L"A", 1), b = addLayer(drawing, L"B", 2);
  auto& states = *drawing.getLayerStateManager();
  drawing.setClayer(a);
  change(b)->setIsFrozen(true);
  ASSERT_EQ(states.saveLayerState(L"Plan", OdDbLayerStateManager::kAll), eOk);
  EXPECT_TRUE(states.compareLayerStateToDb(L"plan"));

  // Changes in both layers what the saved state can bring back. The current layer is switched
  // first, because the current one refuses to be frozen.
  const auto spoil = [&] {
    drawing.setClayer(drawing.getLayerZeroId());
    change(a)->setIsFrozen(true);
    change(a)->setColor(OdCmEntityColor::fromIndex(5));
    change(b)->setIsFrozen(false);
    change(b)->setIsLocked(true);
  };
  spoil();
  const OdDbObjectId later = addLayer(drawing, L"Later");
  EXPECT_FALSE(states.compareLayerStateToDb(L"Plan"));
  // Later was added after saving, so the state knows nothing of it. kUndefTurnOff turns such
  // layers off, hence 100 7 below.
  EXPECT_EQ(states.restoreLayerState(L"Plan", {}, OdDbLayerStateManager::kUndefTurnOff), eOk);
  EXPECT_EQ(lookOf(a), L"000 1");
  EXPECT_EQ(lookOf(b), L"010 2");
  EXPECT_EQ(lookOf(later), L"100 7");
  EXPECT_EQ(drawing.clayer(), a);
  OdString last;
  OdDbObjectId viewport;
  EXPECT_EQ(states.getLastRestoredLayerState(last, viewport), eOk);
  EXPECT_EQ(last, L"Plan");

  spoil();
  // The mask given here narrows the saved kAll to colours: b is not frozen again and stays locked,
  // 001 2 instead of 010 2.
  states.restoreLayerState(L"Plan", {}, 0, OdDbLayerStateManager::kColor);
  EXPECT_EQ(lookOf(a), L"000 1");  // thawed: it became the current one
  EXPECT_EQ(lookOf(b), L"001 2");

  change(a)->setName(L"C");
  change(b)->setName(L"A");  // one takes the name that the other has just left
  drawing.setClayer(drawing.getLayerZeroId());
  // The state has to know its layers by more than their names: by name alone b, now called A,
  // would become current instead of a.
  states.restoreLayerState(L"Plan");
  EXPECT_EQ(drawing.clayer(), a);
}

TEST(LayerStates, OfOtherProgramsNameOnlyLayersThatWereThere) {
  OdDbDatabase theirs, drawing(false);
  addLayer(theirs, L"Walls", 3);
  auto& saved = *theirs.getLayerStateManager();
  saved.saveLayerState(L"Print", OdDbLayerStateManager::kAll);
  // Layer1 is named in the states but doesn't exist in theirs, neither now nor when the file is
  // written.
  std::vector<LayerInState> named(2);
  named[0].layerName = L"Walls";
  named[1].layerName = L"Layer1";
  saved.setContents(L"Print", named, L"Layer1");
  named[1].flags = LayerInState::kFrozen;
  saved.saveLayerState(OdDbLayerStateManager::keptWhileIsolated, OdDbLayerStateManager::kAll);
  saved.setContents(OdDbLayerStateManager::keptWhileIsolated, named, L"0");
  const TemporaryFile file;
  ASSERT_EQ(theirs.dxfOut(file.path, 16, OdDb::k2018), eOk);
  ASSERT_EQ(drawing.dxfIn(file.path), eOk);

  // This Layer1 comes into being after the file was read. It merely shares its name with the one
  // in the states, so restoring must pass over it.
  const OdDbObjectId walls = drawing.getLayerTable()->getAt(L"Walls"), prices = addLayer(drawing, L"Layer1");
  drawing.getLayerStateManager()->restoreLayerState(OdDbLayerStateManager::keptWhileIsolated);
  EXPECT_FALSE(open<OdDbLayerTableRecord>(prices)->isFrozen());
  change(walls)->setName(L"Masonry");
  change(prices)->setName(L"Prices");
  change(walls)->setIsFrozen(true);
  change(prices)->setIsFrozen(true);
  // Walls is thawed under its new name, while Prices stays frozen although Print lists Layer1 as
  // not frozen.
  drawing.getLayerStateManager()->restoreLayerState(L"Print", {}, 0, OdDbLayerStateManager::kFrozen);
  EXPECT_FALSE(open<OdDbLayerTableRecord>(walls)->isFrozen());
  EXPECT_TRUE(open<OdDbLayerTableRecord>(prices)->isFrozen());
}

TEST(LayerStates, TravelInFilesAndBetweenDrawings) {
  OdDbDatabase from, to;
  TemporaryFile file;
  auto linetype = std::make_unique<OdDbLinetypeTableRecord>();
  linetype->setName(L"HEDGE");
  const OdDbObjectId hedge =
      from.getSymbolTable(from.getLinetypeTableId(), OdDb::kForWrite)->add(std::move(linetype))->objectId();
  change(addLayer(from, L"Wände", 3))->setLinetypeObjectId(hedge);
  auto &source = *from.getLayerStateManager(), &target = *to.getLayerStateManager();
  source.saveLayerState(L"Plan", OdDbLayerStateManager::kAll);
  source.setLayerStateDescription(L"Plan", L"two\nlines");
  ASSERT_EQ(source.exportLayerState(L"Plan", file.path), eOk);

  // Differs from the saved name in case, also in a letter beyond ASCII, and in colour, so that
  // restoring can show that the two were matched.
  const OdDbObjectId walls = addLayer(to, L"WÄNDE", 1);
  OdString name, text;
  EXPECT_EQ(target.importLayerState(file.path, name), eLinetypesMissing);  // done, but for that one
  EXPECT_EQ(name, L"Plan");
  EXPECT_EQ(target.getLayerStateDescription(L"Plan", text), eOk);
  EXPECT_EQ(text, L"two\nlines");
  target.restoreLayerState(L"Plan");
  EXPECT_EQ(lookOf(walls), L"000 3");
  // The state's name is taken by now. It is told even so, along with the error.
  EXPECT_EQ(target.importLayerState(file.path, name), eDuplicateKey);
  EXPECT_EQ(name, L"Plan");
  EXPECT_EQ(target.importLayerStateFromDb(L"Plan", &from), eAlreadyInDb);
  EXPECT_EQ(target.deleteLayerState(L"Plan"), eOk);
  // From an open drawing the missing linetype can be fetched too, so this gives eOk, and the
  // restored layer ends up with HEDGE.
  EXPECT_EQ(target.importLayerStateFromDb(L"Plan", &from), eOk);
  target.restoreLayerState(L"Plan");
  EXPECT_EQ(nameOfObject(open<OdDbLayerTableRecord>(walls)->linetypeObjectId()), L"HEDGE");
  EXPECT_EQ(target.importLayerState(L"/no/such/file.las", name), eFileNotFound);
}

TEST(LayerFilters, AreKeptAndRead) {
  OdDbDatabase drawing;
  const OdDbObjectId walls = addLayer(drawing, L"Walls", 1), doors = addLayer(drawing, L"Doors", 2);
  auto manager = odlyGetLayerFilterManager(&drawing);
  std::unique_ptr<OdLyLayerFilter> root;
  OdLyLayerFilter* current = nullptr;
  // root owns the tree, and current points into it. A new drawing already has a nested filter, and
  // that one can't be deleted.
  ASSERT_EQ(manager.getFilters(root, current), eOk);
  EXPECT_FALSE(root->getNestedFilters().at(0)->allowDelete());

  auto red = std::make_unique<OdLyLayerFilter>();
  red->setName(L"Red");
  EXPECT_EQ(red->setFilterExpression(L"COLOUR==\"1\""), eInvalidInput);
  // AND binds more closely than OR. Walls passes by name and colour, while Doors fails both sides
  // until it is locked; the filter looks at a layer at the time of the call.
  EXPECT_EQ(red->setFilterExpression(L"NAME==\"W*\" AND COLOR==\"1\" OR LOCKED==\"True\""), eOk);
  EXPECT_TRUE(red->filter(walls));
  EXPECT_FALSE(red->filter(doors));
  change(doors)->setIsLocked(true);
  EXPECT_TRUE(red->filter(doors));
  auto group = std::make_unique<OdLyLayerGroup>();
  group->setName(L"Some");
  group->addLayerId(doors);
  EXPECT_EQ(group->addNested(std::make_unique<OdLyLayerFilter>()), eInvalidInput);
  // Taken before the group moves into red and red into root. The pointer stays valid, as moving a
  // unique_ptr leaves the object where it is.
  auto* chosen = group.get();
  red->addNested(std::move(group));
  root->addNested(std::move(red));
  ASSERT_EQ(manager.setFilters(*root, chosen), eOk);

  ASSERT_EQ(manager.getFilters(root, current), eOk);
  ASSERT_EQ(current->name(), L"Some");
  EXPECT_EQ(current->parent()->name(), L"Red");
  EXPECT_TRUE(current->filter(doors));
  EXPECT_FALSE(current->filter(walls));
}

TEST(LayerFilters, OfOtherProgramsStayAndHideNothing) {
  OdDbDatabase drawing;
  const OdDbObjectId walls = addLayer(drawing, L"Walls", 1), doors = addLayer(drawing, L"Doors", 2);
  const auto table = drawing.getLayerTable(OdDb::kForWrite);
  table->createExtensionDictionary();
  const auto extension = open<OdDbDictionary>(table->extensionDictionary(), OdDb::kForWrite);
  // Looks the dictionary up at each call, so that after setFilters the records are counted in what
  // the table holds then.
  const auto records = [&] { return open<OdDbDictionary>(extension->getAt(L"ACLYDICTIONARY"), OdDb::kForWrite); };
  extension->setAt(L"ACLYDICTIONARY", std::make_unique<OdDbDictionary>());
  // SHADE is not a property that filters know. That part must not shut everything out, while NAME
  // still counts: Walls passes and Doors doesn't.
  const OdResBufList known = {{290, 1}, {1, L"AcLyLayerFilter"}, {300, L"W"}, {301, L"SHADE==\"2\" AND NAME==\"W*\""}};
  const OdResBufList unknown = {{1, L"AcLyCustomFilter"}, {300, L"Other"}};
  // The key * asks for a made-up name, so the second record doesn't replace the first.
  for (const OdResBufList& data : {known, unknown})
    records()->setAt(L"*", std::make_unique<OdDbXrecord>())->setFromRbChain(data);

  auto manager = odlyGetLayerFilterManager(&drawing);
  std::unique_ptr<OdLyLayerFilter> root;
  OdLyLayerFilter* current = nullptr;
  ASSERT_EQ(manager.getFilters(root, current), eOk);
  EXPECT_TRUE(current->filter(walls));
  EXPECT_FALSE(current->filter(doors));
  ASSERT_EQ(manager.setFilters(*root, root.get()), eOk);
  int found = 0;
  // Adds 1 for a record equal to the foreign one. A total of 1 means that writing the filters
  // neither dropped nor doubled it.
  for (const auto& entry : records()->entries()) found += open<OdDbXrecord>(entry.id)->rbChain() == unknown;
  EXPECT_EQ(found, 1);
}
