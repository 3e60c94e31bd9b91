// Drawings shown inside others.
#include "database/external_references.h"
#include "core/write_file.h"
#include "database/nesting.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "annotation/multileader.h"
#include "annotation/multileader_style.h"
#include "blocks/block_reference.h"
#include "core/path.h"
#include "core/temporary_folder.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/filer.h"
#include "database/files/drawing_files.h"
#include "database/followed_files.h"
#include "database/objects_of_class.h"
#include "database/styles/layer_record.h"
#include "database/styles/linetype_file.h"
#include "database/styles/linetype_record.h"
#include "database/styles/material.h"
#include "entities/line.h"

namespace {
OdDbObjectId addLayer(OdDbDatabase& drawing, const wchar_t* name, int color) {
  auto layer = std::make_unique<OdDbLayerTableRecord>();
  layer->setName(name);
  layer->setColor(OdCmEntityColor::fromIndex(color));
  return drawing.getLayerTable(OdDb::kForWrite)->add(std::move(layer))->objectId();
}

// Returns the entity still open, so that the caller can go on setting it after the drawing has
// taken it over.
template <class Entity>
Opened<Entity> add(OdDbDatabase& drawing, std::unique_ptr<Entity> entity) {
  return open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)->appendOdDbEntity(std::move(entity));
}

// A file with a line on layer "Walls", of a material that tells the name of the file, and what it shows itself.
struct File {
  // Only the saved file outlives the constructor, as the drawing is local to it. With an empty
  // `shows` there is no reference; otherwise that file has to be on disk already, because it is
  // attached here under the name Inner.
  explicit File(const wchar_t* name, int color = 1, const OdString& shows = {}) {
    path = temporaryFolder() + name + L".dwg";
    OdDbDatabase drawing(true, true);
    drawing.setFilename(path);
    const auto line = add(drawing, std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(1, 0, 0)));
    line->setLayer(addLayer(drawing, L"Walls", color));
    const auto material =
        drawing.getMaterialDictionary(OdDb::kForWrite)->setAt(L"Brick", std::make_unique<OdDbMaterial>());
    material->setDescription(name);
    line->setMaterial(material->objectId());
    open<OdDbLayerTableRecord>(line->layerId(), OdDb::kForWrite)->setMaterialId(material->objectId());
    if (!shows.empty()) {
      OdDbObjectId block;
      // The result is kept for the test to check, since ASSERT macros can't be used in a
      // constructor.
      status = attachReference(drawing, shows, L"Inner", false, block);
      if (block) add(drawing, std::make_unique<OdDbBlockReference>(OdGePoint3d(), block));
    }
    EXPECT_EQ(drawing.saveAs(path, false, OdDb::k2018), eOk);
  }
  // A File must live as long as a test still loads from its path; some tests remove or replace the
  // file earlier.
  ~File() { removeFile(path); }
  OdString path;
  OdResult status = eOk;
};

OdString layerOfFirst(OdDbObjectId block) {
  // Returns in the first turn of the loop; the dash tells of a block without entities.
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(block)->newIterator()) return open<OdDbEntity>(id)->layer();
  return L"-";
}
}  // namespace

TEST(ExternalReferences, ComeWithNamesOfTheirOwnAndGo) {
  const File part(L"part");
  OdDbDatabase host;
  addLayer(host, L"Walls", 5);
  OdDbObjectId id;
  ASSERT_EQ(attachReference(host, part.path, L"Part", false, id), eOk);
  const OdDbObjectId first = id;
  // The name differs only in case, so the block attached before is returned and no second one is
  // made.
  EXPECT_EQ(attachReference(host, part.path, L"PART", true, id), eOk);
  EXPECT_EQ(id, first);
  EXPECT_FALSE(isOutdated(id));
  EXPECT_EQ(layerOfFirst(id), L"Part|Walls");
  auto layer = open<OdDbLayerTableRecord>(host.getLayerTable()->getAt(L"part|walls"));
  EXPECT_TRUE(layer->isDependent());
  EXPECT_TRUE(layer->isResolved());
  auto block = open<OdDbBlockTableRecord>(id);
  // Loaded but inserted nowhere yet; the status becomes resolved as soon as a block reference
  // shows it.
  EXPECT_EQ(block->xrefStatus(), OdDb::kXrfUnreferenced);
  add(host, std::make_unique<OdDbBlockReference>(OdGePoint3d(), id));
  EXPECT_EQ(block->xrefStatus(), OdDb::kXrfResolved);

  EXPECT_EQ(OdDbXRefMan::unload(id), eOk);
  EXPECT_EQ(block->xrefStatus(), OdDb::kXrfUnloaded);
  // Unloading empties the block but keeps its record and its layer, which is marked unresolved, so
  // that load can fill the same id again.
  EXPECT_EQ(block->entityCount(), 0);
  EXPECT_FALSE(layer->isResolved());
  EXPECT_EQ(OdDbXRefMan::load(id), eOk);
  EXPECT_EQ(block->entityCount(), 1);
  removeFile(part.path);
  EXPECT_EQ(OdDbXRefMan::load(id), eFileNotFound);
  EXPECT_EQ(block->entityCount(), 1);  // what was there stays
  // The test closes its own open records before something changes them: the layer before binding
  // renames it, the block before detach erases it.
  layer.close();
  EXPECT_EQ(bindSymbols({host.getLayerTable()->getAt(L"Part|Walls")}, false), eOk);
  EXPECT_TRUE(host.getLayerTable()->has(L"Part$0$Walls"));
  block.close();
  EXPECT_EQ(OdDbXRefMan::detach(id), eOk);
  EXPECT_TRUE(id.isErased());
  // Detaching takes the block reference in model space along with it.
  EXPECT_EQ(oddbEntCountInBlockTable(host.getModelSpaceId()), 0);
}

TEST(ExternalReferences, LeaveNothingBehindWhenLoadedAgain) {
  const OdString path = temporaryFolder() + L"dashed.dwg";
  OdDbDatabase part;
  auto dashed = std::make_unique<OdDbLinetypeTableRecord>();
  dashed->setName(L"Dashed");
  dashed->setNumDashes(2);
  // A dash with a shape needs a text style, here the one for signs.shx, and the linetype also gets
  // an extension dictionary. These are the objects besides the linetype itself that a second load
  // could leave over.
  OdDbLinetypeTableRecord::Dash sign;
  sign.length = -1;
  sign.shapeNumber = 132;
  sign.style = styleOfShapes(part, L"signs.shx");
  dashed->setDashLengthAt(0, 1);
  dashed->setDashAt(1, sign);
  auto linetype = part.getSymbolTable(part.getLinetypeTableId(), OdDb::kForWrite)->add(std::move(dashed));
  linetype->createExtensionDictionary();
  add(part, std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(1, 0, 0)))->setLinetype(linetype->objectId());
  linetype.close();
  ASSERT_EQ(part.saveAs(path, false, OdDb::k2018), eOk);

  OdDbDatabase host;
  OdDbObjectId id;
  ASSERT_EQ(attachReference(host, path, L"Part", false, id), eOk);
  // Attaching has loaded the file already, so this is the count after a first load; the second
  // must replace those objects rather than add to them.
  const size_t count = host.objectIds().size();
  EXPECT_EQ(OdDbXRefMan::load(id), eOk);
  EXPECT_EQ(host.objectIds().size(), count);
  removeFile(path);
}

TEST(ExternalReferences, BecomeOrdinaryBlocks) {
  const File part(L"part");
  for (bool insert : {false, true}) {
    OdDbDatabase host;
    // The host already holds the name that binding would choose. Without insert the number goes
    // up, from Part$0$Walls to Part$1$Walls; with insert the prefix falls away and the line ends
    // on the host's own Walls.
    addLayer(host, insert ? L"Walls" : L"Part$0$Walls", 5);
    OdDbObjectId id;
    ASSERT_EQ(attachReference(host, part.path, L"Part", false, id), eOk);
    ASSERT_EQ(OdDbXRefMan::bind(id, insert), eOk);
    EXPECT_EQ(layerOfFirst(id), insert ? L"Walls" : L"Part$1$Walls");
    EXPECT_FALSE(host.getLayerTable()->has(L"Part|Walls"));
    EXPECT_EQ(OdDbXRefMan::bind(id, insert), eNotApplicable);
    const auto block = open<OdDbBlockTableRecord>(id);
    // What marked the block as a reference has to go too, with its extension dictionary and xdata.
    EXPECT_FALSE(block->isFromExternalReference() || block->extensionDictionary());
    EXPECT_TRUE(block->xData().empty());
  }
}

// The next day the middle of them would be gone.
TEST(ExternalReferences, StayWhereBlocksWouldLieTooDeep) {
  const OdString path = temporaryFolder() + L"deep.dwg";
  OdDbDatabase part, host;
  OdDbObjectId inner = findOrMakeBlock(L"0", &part, [](OdDbBlockTableRecord&) {});
  // Builds blocks 0 to mostLevels - 1, each showing the one before, which uses up the depth.
  // Binding would make Part one more block around them: if mostLevels were 3, blocks 0, 1 and 2
  // would fit and Part would be the fourth.
  for (int i = 1; i < mostLevels; ++i)
    inner = findOrMakeBlock(formatText(L"%d", i), &part, [&](OdDbBlockTableRecord& block) {
      block.appendOdDbEntity(std::make_unique<OdDbBlockReference>(OdGePoint3d(), inner));
    });
  add(part, std::make_unique<OdDbBlockReference>(OdGePoint3d(), inner));
  ASSERT_EQ(part.saveAs(path, false, OdDb::k2018), eOk);
  OdDbObjectId id;
  ASSERT_EQ(attachReference(host, path, L"Part", false, id), eOk);
  // A refusal leaves the reference as it was, so the same id serves for both ways of binding.
  for (bool insert : {false, true}) EXPECT_EQ(OdDbXRefMan::bind(id, insert), eNotApplicable);
  removeFile(path);
}

TEST(ExternalReferences, BecomeOrdinaryWhateverTheLengthOfTheirNames) {
  const OdString path = temporaryFolder() + L"long.dwg", name(300, L'x');
  OdDbDatabase part, host;
  const auto draw = [](OdDbBlockTableRecord& block) { block.appendOdDbEntity(std::make_unique<OdDbLine>()); };
  add(part, std::make_unique<OdDbBlockReference>(OdGePoint3d(), findOrMakeBlock(name, &part, draw)));
  ASSERT_EQ(part.saveAs(path, false, OdDb::k2018), eOk);
  OdDbObjectId id;
  ASSERT_EQ(attachReference(host, path, L"Part", false, id), eOk);
  ASSERT_EQ(OdDbXRefMan::bind(id, false), eOk);
  // The prefix of 7 characters makes this a name of 307, which must come through uncut.
  EXPECT_TRUE(host.getBlockTable()->has(L"Part$0$" + name));
  removeFile(path);
}

// Dimensions find what they measure by its handle, unless the file was written anew.
TEST(ExternalReferences, TellHowTheirFileHasChanged) {
  const File part(L"part"), next(L"next", 3);
  OdDbDatabase host;
  OdDbObjectId id;
  ASSERT_EQ(attachReference(host, part.path, L"Part", false, id), eOk);
  // A second load of the same file gives something to compare with, and finds no change.
  ASSERT_EQ(OdDbXRefMan::load(id), eOk);
  EXPECT_EQ(lastChangeOf(id), FileChange::kNone);
  ASSERT_TRUE(copyFile(next.path, part.path));
  EXPECT_TRUE(isOutdated(id));
  for (int i = 0; i < 2; ++i) {
    // The second turn reads a file that hasn't changed since the first, yet the answer must not
    // fall back to kNone.
    ASSERT_EQ(OdDbXRefMan::load(id), eOk);
    EXPECT_EQ(lastChangeOf(id), FileChange::kWrittenAnew);  // until they have followed
  }
  noteFollowed(id);
  ASSERT_EQ(OdDbXRefMan::load(id), eOk);
  EXPECT_EQ(lastChangeOf(id), FileChange::kNone);
}

TEST(ExternalReferences, NestAndNeverShowThemselves) {
  // The order matters: outer attaches inner while it is built, so inner must be on disk first, and
  // it is removed last.
  const File inner(L"inner", 3), outer(L"outer", 1, inner.path);
  EXPECT_EQ(outer.status, eOk);
  OdDbDatabase host;
  OdDbObjectId id;
  ASSERT_EQ(attachReference(host, outer.path, L"Outer", false, id), eOk);
  add(host, std::make_unique<OdDbBlockReference>(OdGePoint3d(), id));
  // The prefix is the nested block's own name alone, not a chain through Outer.
  EXPECT_TRUE(host.getLayerTable()->has(L"Inner|Walls"));
  EXPECT_EQ(layerOfFirst(host.getBlockTable()->getAt(L"Inner")), L"Inner|Walls");
  OdDbXrefGraph graph;
  ASSERT_EQ(OdDbXrefGraph::getFrom(&host, graph), eOk);
  ASSERT_EQ(graph.rootNode()->outgoing.size(), 1u);
  const auto* below = graph.rootNode()->outgoing.front();
  EXPECT_EQ(below->name, L"Outer");
  // Inner is there because Outer shows it, so it can't be detached by itself.
  EXPECT_EQ(OdDbXRefMan::detach(host.getBlockTable()->getAt(L"Inner")), eNotAllowedForThisEntry);
  ASSERT_EQ(below->outgoing.size(), 1u);
  EXPECT_EQ(below->outgoing[0]->name, L"Inner");

  // Files keep the reference, not what it shows.
  const File saved(L"saved", 2, outer.path);
  OdDbDatabase again(false);
  ASSERT_EQ(again.readDwgFile(saved.path), eOk);
  // File calls whatever it shows Inner, so in this drawing the name means outer.dwg, not
  // inner.dwg.
  auto block = open<OdDbBlockTableRecord>(again.getBlockTable()->getAt(L"Inner"));
  ASSERT_TRUE(block);
  EXPECT_EQ(block->entityCount(), 0);
  loadReferences(again);
  EXPECT_GT(block->entityCount(), 0);
  EXPECT_EQ(block->xrefStatus(), OdDb::kXrfResolved);

  // The next one shows what it is shown in: that meets here only.
  OdDbDatabase next;
  ASSERT_EQ(attachReference(next, outer.path, L"Outer", false, id), eOk);
  add(next, std::make_unique<OdDbBlockReference>(OdGePoint3d(), id));
  // Saving over inner.dwg closes a circle: outer shows inner, which now shows outer. The loads
  // below must still come to an end with eOk.
  ASSERT_EQ(next.saveAs(inner.path, false, OdDb::k2018), eOk);
  for (const wchar_t* name : {L"Inner", L"Outer", L"Inner"})
    EXPECT_EQ(OdDbXRefMan::load(host.getBlockTable()->getAt(name)), eOk) << utf8(name);

  // Only now does a reference lead to the host's own file; the circle before lay among the
  // references alone.
  host.setFilename(inner.path);
  EXPECT_EQ(OdDbXRefMan::load(host.getBlockTable()->getAt(L"Inner")), eSelfReference);
}

TEST(ExternalReferences, NeverShowTheirOwnDrawing) {
  const TemporaryFolder folder(L"plans");
  const File part(L"part");
  const OdString own = joinPath(folder.path(), L"plan.dwg");
  // The host's file really exists, so the refusal below can't come from a missing file.
  ASSERT_TRUE(copyFile(part.path, own));
  // The link has a name of its own but leads to plan.dwg, so comparing names isn't enough.
  std::filesystem::create_symlink("plan.dwg", nativePath(joinPath(folder.path(), L"itself.dwg")));
  OdDbDatabase plan;
  plan.setFilename(own);
  OdDbObjectId id;
  ASSERT_EQ(attachReference(plan, part.path, L"Part", false, id), eOk);
  for (const wchar_t* name : {L"plan.dwg", L"itself.dwg"}) {
    storePath(id, name);
    EXPECT_EQ(OdDbXRefMan::load(id), eSelfReference) << utf8(name);
  }
}

// Its drawings lie in one folder and what they show in another: the whole project gets another name, twice.
TEST(ExternalReferences, MoveWithTheProjectOfTheirDrawing) {
  const TemporaryFolder folder(L"projects");
  const auto pathOf = [&](const wchar_t* name) { return joinPath(folder.path(), name); };
  const File part(L"part");
  ASSERT_TRUE(createFolder(pathOf(L"house\\plans")) && createFolder(pathOf(L"house\\parts")) &&
              copyFile(part.path, pathOf(L"house\\parts\\part.dwg")));
  {
    OdDbDatabase plan;
    plan.setFilename(pathOf(L"house\\plans\\plan.dwg"));
    OdDbObjectId id;
    ASSERT_EQ(attachReference(plan, pathOf(L"house\\parts\\part.dwg"), L"Part", false, id), eOk);
    ASSERT_EQ(plan.saveAs(plan.getFilename(), false, OdDb::k2018), eOk);
    OdResBuf folderNoted;
    EXPECT_TRUE(plan.headerVar(L"FOLDERWHENSAVED", folderNoted));
    // The drawing lies in house\plans and the part in house\parts. They share house, so that is
    // noted by name, and a star takes the place of plans.
    EXPECT_EQ(folderNoted.text(), pathOf(L"house\\*"));  // no names that the reference doesn't tell
  }
  // Each turn builds on the save in the one before: what was written under villa has to be enough
  // to find the part after villa has become castle.
  for (const auto& [before, now] : {std::pair(L"house", L"villa"), std::pair(L"villa", L"castle")}) {
    std::filesystem::rename(nativePath(pathOf(before)), nativePath(pathOf(now)));
    OdDbDatabase plan(false, true);
    const OdString path = joinPath(pathOf(now), L"plans\\plan.dwg");
    ASSERT_EQ(readDrawingFile(plan, path), eOk);
    EXPECT_TRUE(
        isSamePath(findReferenceFile(plan.getBlockTable()->getAt(L"Part")), joinPath(pathOf(now), L"parts\\part.dwg")));
    ASSERT_EQ(plan.saveAs(path, false, OdDb::k2018), eOk);
  }
  // The second time while the drawing is open: it is saved to the new place.
  const auto rename = [&](const wchar_t* before, const wchar_t* now) {
    std::filesystem::rename(nativePath(pathOf(before)), nativePath(pathOf(now)));
  };
  rename(L"castle", L"manor");
  OdDbDatabase plan(false, true);
  ASSERT_EQ(readDrawingFile(plan, pathOf(L"manor\\plans\\plan.dwg")), eOk);
  rename(L"manor", L"palace");
  // keep makes the new name last; without it the temporary MovedDrawing would put the old one back
  // at the end of this statement.
  MovedDrawing(plan, pathOf(L"palace\\plans\\plan.dwg")).keep();
  ASSERT_EQ(plan.saveAs(plan.getFilename(), false, OdDb::k2018), eOk);
  EXPECT_TRUE(isSamePath(findReferenceFile(plan.getBlockTable()->getAt(L"Part")), pathOf(L"palace\\parts\\part.dwg")));
}

// A project is copied as the start of a variant, while the original stays.
TEST(ExternalReferences, OfACopiedProjectAreItsOwn) {
  const TemporaryFolder folder(L"variants");
  const OdString part = joinPath(folder.path(), L"house\\part.dwg"), plan = joinPath(folder.path(), L"house\\plan.dwg");
  // The temporary File lasts to the end of this whole expression, so its file is still there to be
  // copied and is removed right after.
  ASSERT_TRUE(createFolder(folderOf(part)) && copyFile(File(L"part").path, part));
  const auto storedIn = [&](const wchar_t* name) {
    OdDbDatabase drawing(false, true);
    EXPECT_EQ(readDrawingFile(drawing, joinPath(folder.path(), name)), eOk);
    loadReferences(drawing);
    return open<OdDbBlockTableRecord>(drawing.getBlockTable()->getAt(L"Part"))->pathName();
  };
  OdDbDatabase drawing;
  drawing.setFilename(plan);
  OdDbObjectId id;
  ASSERT_EQ(attachReference(drawing, part, L"Part", false, id), eOk);
  // Stores the full path, which in the copied folder would still lead to house\part.dwg. The copy
  // must turn it to variant\part.dwg, while the original keeps the very text it had.
  storePath(id, part);
  ASSERT_EQ(drawing.saveAs(plan, false, OdDb::k2018), eOk);
  std::filesystem::copy(nativePath(folderOf(plan)), nativePath(joinPath(folder.path(), L"variant")));
  EXPECT_TRUE(isSamePath(storedIn(L"variant\\plan.dwg"), joinPath(folder.path(), L"variant\\part.dwg")));
  EXPECT_EQ(storedIn(L"house\\plan.dwg"), part);
}

// Its user goes on in the same file, which stays of the same version.
TEST(MovedDrawing, StaysWhatItWasWhereMemoryEndsOnTheWay) {
  const OdString own = temporaryFolder() + L"plan.dxf";
  OdDbDatabase plan;
  plan.setFilename(own);
  plan.setOriginalFile(own, OdDb::k2018);
  try {
    // No keep follows, so when the exception leaves the block the destructor must restore both the
    // filename and the file version, even though the version was changed after `moved` was made.
    const MovedDrawing moved(plan, temporaryFolder() + L"his.dxf");
    plan.setOriginalFile(own, OdDb::kR12);
    throw std::bad_alloc();
  } catch (const std::bad_alloc&) {
  }
  EXPECT_EQ(plan.getFilename(), own);
  EXPECT_EQ(plan.originalFileVersion(), OdDb::k2018);
}

TEST(ExternalReferences, FromOtherMachinesAreFoundAfterTheDrawingMoved) {
  const File part(L"moved-part");
  OdDbDatabase drawing;
  drawing.setFilename(temporaryFolder() + L"host.dwg");
  OdDbObjectId block;
  ASSERT_EQ(attachReference(drawing, part.path, L"Part", false, block), eOk);
  // The test counts on this path not existing here. The file is found by its name in the drawing's
  // folder, and the move then replaces the foreign path by one relative to the new folder.
  storePath(block, L"K:\\plans\\moved-part.dwg");
  EXPECT_TRUE(isSamePath(findReferenceFile(block), part.path));
  MovedDrawing(drawing, temporaryFolder() + L"elsewhere\\host.dwg").keep();
  EXPECT_EQ(open<OdDbBlockTableRecord>(block)->pathName(), L"..\\moved-part.dwg");

  // One that lies on a disk that isn't mounted now keeps its path, whatever is found meanwhile.
  const OdString disk = temporaryFolder() + L"unmounted", there = disk + L"\\plans\\moved-part.dwg";
  // The empty folder plays the mount point: it exists while the folders below it don't, which sets
  // this case apart from K:, whose path was rewritten.
  ASSERT_TRUE(createFolder(disk));
  storePath(block, there);
  drawing.setFilename(temporaryFolder() + L"host.dwg");
  EXPECT_TRUE(isSamePath(findReferenceFile(block), part.path));
  MovedDrawing(drawing, temporaryFolder() + L"elsewhere\\host.dwg").keep();
  EXPECT_EQ(open<OdDbBlockTableRecord>(block)->pathName(), there);
  removeFolder(disk);
}

TEST(ExternalReferences, MovedAlongWithTheirDrawingKeepTheirPaths) {
  const OdString project = temporaryFolder() + L"renamed";
  ASSERT_TRUE(createFolder(project) && createFolder(project + L"\\a") && createFolder(project + L"\\b"));
  ASSERT_TRUE(writeFile(project + L"\\a\\part.dwg", "x"));
  OdDbDatabase drawing;
  OdDbObjectId block;
  const File part(L"part-before");
  ASSERT_EQ(attachReference(drawing, part.path, L"Part", false, block), eOk);
  for (const wchar_t* path : {L"..\\a\\part.dwg", L"..\\a\\missing.dwg"}) {
    // The test never makes this folder, so the old place can't help. From the new b folder the
    // first path finds the part and the second finds nothing, and both must stay as written.
    drawing.setFilename(temporaryFolder() + L"before\\b\\host.dwg");  // the name that the project had
    storePath(block, path);
    MovedDrawing(drawing, project + L"\\b\\host.dwg").keep();
    EXPECT_EQ(storedPath(block), path);
  }
  removeFile(project + L"\\a\\part.dwg");
  // The inner folders go first; the empty name is the project itself, last.
  for (const wchar_t* folder : {L"\\a", L"\\b", L""}) removeFolder(project + folder);
}

// Walls of another house may have the same name there.
TEST(ExternalReferences, GoOnMeaningTheirFileInAnotherFolder) {
  const TemporaryFolder theirs(L"theirs"), own(L"own");
  // The contents decide below: walls.dwg holds other bytes in the two folders, door.dwg the same,
  // tiles.dwg lies only in own and roof.dwg in neither.
  for (const wchar_t* name : {L"walls.dwg", L"door.dwg"})
    ASSERT_TRUE(writeFile(joinPath(theirs.path(), name), utf8(name)));
  for (const wchar_t* name : {L"walls.dwg", L"door.dwg", L"tiles.dwg"})
    ASSERT_TRUE(writeFile(joinPath(own.path(), name), "door.dwg"));
  OdDbDatabase drawing;
  OdDbObjectId block;
  const File part(L"part");
  ASSERT_EQ(attachReference(drawing, part.path, L"Part", false, block), eOk);
  // Each call puts the drawing back into theirs, because keep in the call before has moved it to
  // own.
  const auto savedThere = [&](const wchar_t* name) {
    drawing.setFilename(joinPath(theirs.path(), L"plan.dwg"));
    storePath(block, name);
    MovedDrawing(drawing, joinPath(own.path(), L"plan.dwg")).keep();
    return storedPath(block);
  };
  // The plain name would now find the other walls.dwg, so the stored path has to lead back to
  // theirs.
  EXPECT_TRUE(isSamePath(joinPath(own.path(), savedThere(L"walls.dwg")), joinPath(theirs.path(), L"walls.dwg")));
  EXPECT_EQ(savedThere(L"door.dwg"), L"door.dwg");                                // a copy
  for (const wchar_t* name : {L"tiles.dwg", L"roof.dwg", L"..\\roof\\roof.dwg"})  // it came without these
    EXPECT_EQ(savedThere(name), name);

  // So do fonts: others of their names would write its texts.
  ASSERT_TRUE(writeFile(joinPath(theirs.path(), L"signs.shx"), "theirs"));
  ASSERT_TRUE(writeFile(joinPath(own.path(), L"signs.shx"), "own"));
  const OdDbObjectId style = drawing.getSymbolTable(drawing.getTextStyleTableId())->getAt(L"Standard");
  drawing.setFilename(joinPath(theirs.path(), L"plan.dwg"));
  storePath(style, L"signs.shx");
  MovedDrawing(drawing, joinPath(own.path(), L"plan.dwg")).keep();
  EXPECT_TRUE(isSamePath(fileBehind(style), joinPath(theirs.path(), L"signs.shx")));
  MovedDrawing(drawing, joinPath(theirs.path(), L"plan.dwg")).keep();
  EXPECT_EQ(storedPath(style), L"signs.shx");  // where that means it again
}

TEST(ExternalReferences, KeepThePathThatTheUserGaveThemWithinOthers) {
  const File inner(L"inner"), part(L"part", 1, inner.path), own(L"own", 3);
  // Removed only after part.dwg was written, which needed it. Inner then comes into the host
  // without its file, and the user can give it another.
  ASSERT_TRUE(removeFile(inner.path));
  OdDbDatabase host;
  OdDbObjectId outer;
  ASSERT_EQ(attachReference(host, part.path, L"Part", false, outer), eOk);
  const OdDbObjectId nested = host.getBlockTable()->getAt(L"Inner");
  ASSERT_EQ(storeReferencePath(nested, own.path), eOk);
  // part.dwg still tells the old path of inner.dwg; loading it again must not put that over the
  // one stored in the host.
  EXPECT_EQ(OdDbXRefMan::load(outer), eOk);
  EXPECT_EQ(storedPath(nested), own.path);
  EXPECT_EQ(open<OdDbBlockTableRecord>(nested)->entityCount(), 1);
}

// A plan around it that is called alike doesn't make it a way back to that.
TEST(ExternalReferences, AwayForAMomentGoOnShowing) {
  const TemporaryFolder folder(L"plans");
  const File core(L"core"), floor(L"floor", 1, core.path), plan(L"plan", 1, floor.path);
  const OdString another = joinPath(folder.path(), L"core.dwg");
  // The plan shows floor, and floor shows core. Once the real core.dwg is gone, a search by name
  // could come upon this copy of the plan, which lies further out in the same chain.
  ASSERT_TRUE(copyFile(plan.path, another));
  OdDbDatabase host;
  OdDbObjectId id;
  ASSERT_EQ(attachReference(host, another, L"Plan", false, id), eOk);
  add(host, std::make_unique<OdDbBlockReference>(OdGePoint3d(), id));
  ASSERT_TRUE(removeFile(core.path));
  for (const wchar_t* name : {L"Inner", L"Inner", L"Plan"}) {
    EXPECT_EQ(OdDbXRefMan::load(host.getBlockTable()->getAt(name)), eOk);
    // Both nested references are called Inner in their files, so the deeper one, core, becomes
    // Inner1. One entity confirms it: floor has two, its line and its own block reference.
    const auto shown = open<OdDbBlockTableRecord>(host.getBlockTable()->getAt(L"Inner1"));
    ASSERT_TRUE(shown) << utf8(name);
    EXPECT_EQ(shown->entityCount(), 1) << utf8(name);
    EXPECT_EQ(shown->getBlockReferenceIds().size(), 1) << utf8(name);
  }
}

// With a style goes what the next leader or table would begin with: of a reference nobody begins any.
TEST(ExternalReferences, StylesComeWithoutWhatTheyBeginWith) {
  const File file(L"office");
  OdDbDatabase drawing(false, true);
  ASSERT_EQ(readDrawingFile(drawing, file.path), eOk);
  auto style = std::make_unique<OdDbMLeaderStyle>();
  style->setDefaultText(L"79500");
  const OdDbObjectId prices = open<OdDbDictionary>(drawing.getMLeaderStyleDictionaryId(), OdDb::kForWrite)
                                  ->setAt(L"Prices", std::move(style))
                                  ->objectId();
  // The leader uses the style, so the style is needed wherever the file's model space is shown.
  add(drawing, std::make_unique<OdDbMLeader>())->setMLeaderStyle(prices);
  ASSERT_EQ(drawing.saveAs(file.path, false, OdDb::k2018), eOk);
  OdDbDatabase host;
  OdDbObjectId id;
  ASSERT_EQ(attachReference(host, file.path, L"Office", false, id), eOk);
  int came = 0;
  for (OdDbObjectId one : objectsOfClass(host, OdDbMLeaderStyle::desc()))
    if (isDefinedByReference(*open<OdDbObject>(one)) && open<OdDbMLeaderStyle>(one)->defaultText().empty()) ++came;
  EXPECT_EQ(came, 1);
  ASSERT_EQ(OdDbXRefMan::bind(id, false), eOk);  // now they are the drawing's
  int whole = 0;
  for (OdDbObjectId one : objectsOfClass(host, OdDbMLeaderStyle::desc()))
    whole += open<OdDbMLeaderStyle>(one)->defaultText() == L"79500";
  EXPECT_EQ(whole, 1);
}
