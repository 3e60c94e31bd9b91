#include "blocks/block_reference.h"
#include "blocks/dynamic_block.h"
#include "database/dictionary.h"
#include "tests/entities/drawing_test.h"

using DynamicBlocks = DrawingTest;

TEST_F(DynamicBlocks, ChangedReferencesNameTheirDefinition) {
  const OdDbObjectId definition = addBlock(L"Door"), shown = addBlock(L"*U7"), plain = addBlock(L"Plain"),
                     stamp = addBlock(L"Stamp");
  {
    auto block = open<OdDbBlockTableRecord>(definition, OdDb::kForWrite);
    block->createExtensionDictionary();
    open<OdDbDictionary>(block->extensionDictionary(), OdDb::kForWrite)
        ->setAt(L"ACAD_ENHANCEDBLOCK", std::make_unique<OdDbDictionary>());
    registerApplication(&drawing, L"AcDbBlockRepBTag");
    for (OdDbObjectId id : {shown, stamp})
      open<OdDbBlockTableRecord>(id, OdDb::kForWrite)
          ->setXData({{1001, L"AcDbBlockRepBTag"}, {1070, 1}, {1005, definition.handle().ascii()}});
  }
  struct Case {
    OdDbObjectId block, definition, anonymous;
  };
  for (const Case& c :
       {Case{definition, definition, {}}, {shown, definition, shown}, {plain, {}, {}}, {stamp, {}, {}}}) {
    const OdDbBlockReference reference({}, c.block);
    const OdDbDynBlockReference dynamic(&reference);
    EXPECT_EQ(dynamic.dynamicBlockTableRecord(), c.definition);
    EXPECT_EQ(dynamic.anonymousBlockTableRecord(), c.anonymous);
  }
}
