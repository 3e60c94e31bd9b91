#include "services/block_definitions.h"

#include "../editor/command_line.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "core/path.h"
#include "database/block_record.h"
#include "database/filer.h"
#include "entities/line.h"

class BlockDefinitions : public CommandLine {
 protected:
  BlockDefinitions() : blocks(document->database()) {}
  static OdDbEntityArray lines(std::initializer_list<double> lengths) {
    OdDbEntityArray made;
    for (double length : lengths)
      made.append(std::make_unique<OdDbLine>(OdGePoint3d::kOrigin, OdGePoint3d(length, 0, 0)));
    return made;
  }
  double widthOf(const wchar_t* name) const {
    OdGeExtents3d box;
    return blocks.getBlockExtents(name, box) ? box.maxPoint.x - box.minPoint.x : 0;
  }
  OdDbObjectId insert(const wchar_t* name, const wchar_t* target = L"*Model_Space") const {
    return blocks.insertBlockReference(name, target, {10, 5, 0}, {2, 3, 4}, OdaPI2, {{L"NUMBER", L"12"}});
  }

  BlockDefinitionHelper blocks;
};

TEST_F(BlockDefinitions, CanBeCreatedRedefinedAndErased) {
  BlockDefProps props{L"A door", OdDb::kUnitsMeters, false, true, {1, 2, 0}}, read;
  EXPECT_TRUE(blocks.createBlockFromEntities(L"", lines({3}), props, false).isNull());
  EXPECT_TRUE(blocks.createBlockFromIds(L"Door", {}, props, false).isNull());
  const OdDbObjectId door = blocks.createBlockFromEntities(L"Door", lines({3, 4}), props, false);
  EXPECT_EQ(blocks.findBlockId(L"DOOR"), door);
  EXPECT_EQ(widthOf(L"Door"), 4);
  EXPECT_TRUE(blocks.readBlockPropsById(door, read));
  EXPECT_TRUE(read.description == L"A door" && read.insertUnits == 6 && !read.explodable && read.scaleUniformly);
  read.description = L"Another";
  EXPECT_TRUE(blocks.writeBlockPropsById(door, read));
  EXPECT_TRUE(open<OdDbBlockTableRecord>(door)->origin() == OdGePoint3d(1, 2, 0)) << "the base point is unchanged";

  const OdDbObjectId reference = insert(L"Door");
  EXPECT_EQ(blocks.createBlockFromEntities(L"Door", lines({7}), props, false), door)
      << "the same block with new contents";
  EXPECT_EQ(widthOf(L"Door"), 7);
  EXPECT_FALSE(reference.isErased());
  EXPECT_NE(blocks.createBlockFromEntities(L"Door", lines({8}), props, true), door);
  EXPECT_TRUE(reference.isErased() && door.isErased());
  EXPECT_FALSE(blocks.eraseBlock(L"*Model_Space"));
  EXPECT_TRUE(blocks.eraseBlock(L"Door"));
  EXPECT_TRUE(blocks.findBlockId(L"Door").isNull());
}

TEST_F(BlockDefinitions, CopiesAreScaledFromUnitToUnit) {
  blocks.createBlockFromEntities(L"Inches", lines({1}), {{}, OdDb::kUnitsInches, true, false, {}}, false);
  OdDbObjectIdArray ids;
  ASSERT_TRUE(blocks.collectBlockEntities(L"Inches", ids));
  EXPECT_FALSE(blocks.createBlockFromIds(L"Metric", ids, {}, false).isNull());
  EXPECT_NEAR(widthOf(L"Metric"), 25.4, 1e-9);
  EXPECT_FALSE(blocks.copyBlockContents(L"Metric", L"METRIC", {}));
  EXPECT_TRUE(blocks.copyBlockContents(L"Metric", L"Inches", OdGeMatrix3d::scaling(2)));
  EXPECT_NEAR(widthOf(L"Inches"), 50.8, 1e-9);
  double factor = 0;
  EXPECT_TRUE(blocks.blockUnitFactor(L"Metric", L"Inches", factor));
  EXPECT_NEAR(factor, 1 / 25.4, 1e-12);
  for (int unit = 1; unit <= 20; ++unit) EXPECT_TRUE(blocks.unitFactor(unit, 6, factor)) << utf8(blocks.unitName(unit));
  EXPECT_FALSE(blocks.unitFactor(4, 21, factor));

  // A block can't contain itself. What fails leaves everything as it was.
  ASSERT_FALSE(insert(L"Metric", L"Inches").isNull());
  EXPECT_FALSE(blocks.copyBlockContents(L"Inches", L"Metric", {}));
  EXPECT_TRUE(insert(L"Inches", L"Metric").isNull());
  EXPECT_TRUE(blocks.createBlockFromIds(L"Metric", {insert(L"Inches")}, {}, false).isNull());
  EXPECT_NEAR(widthOf(L"Metric"), 25.4, 1e-9);
}

TEST_F(BlockDefinitions, AreInsertedWithAttributes) {
  OdDbEntityArray contents = lines({1});
  for (const wchar_t* tag : {L"NUMBER", L"MAKER"})
    contents.append(std::make_unique<OdDbAttributeDefinition>(OdGePoint3d(1, 0, 0), L"default", tag, L""));
  blocks.createBlockFromEntities(L"Window", std::move(contents), {{}, {}, true, true, {}}, false);
  const auto reference = open<OdDbBlockReference>(insert(L"Window"));
  ASSERT_TRUE(reference);
  EXPECT_TRUE(reference->scaleFactors() == OdGeScale3d(2)) << "scales uniformly";
  ASSERT_EQ(reference->attributes().size(), 2u);
  EXPECT_EQ(reference->attributes()[0]->textString(), L"12");
  EXPECT_EQ(reference->attributes()[1]->textString(), L"default");
  EXPECT_TRUE(reference->attributes()[0]->position() == OdGePoint3d(10, 7, 0));
  EXPECT_TRUE(insert(L"No such block").isNull());
}

TEST_F(BlockDefinitions, AreFilledFromFiles) {
  const OdString file = withExtension(makeTemporaryFile(L"block"), L".DXF");
  OdDbDatabase source;
  BlockDefinitionHelper(&source).createBlockFromEntities(L"Inner", lines({6}), {}, false);
  BlockDefinitionHelper(&source).insertBlockReference(L"Inner", L"*Model_Space", {}, {}, 0);
  EXPECT_TRUE(blocks.insertDrawingAsBlock(L"Chair", file, false).isNull()) << "no such file";
  ASSERT_EQ(source.dxfOut(file, 16, OdDb::k2018), eOk);
  const OdDbObjectId chair = blocks.insertDrawingAsBlock(L"Chair", file, false);
  EXPECT_EQ(widthOf(L"Chair"), 6);
  EXPECT_EQ(blocks.insertDrawingAsBlock(L"Chair", file, false), chair);
  EXPECT_TRUE(blocks.insertDrawingAsBlock(L"Inner", file, false).isNull()) << "it would contain itself";
  EXPECT_EQ(widthOf(L"Inner"), 6);
  EXPECT_TRUE(blocks.insertDrawingAsBlock(L"Chair", withExtension(file, L".txt"), false).isNull());
  removeFile(file);
}
