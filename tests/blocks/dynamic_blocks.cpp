/*
 * Checks how a block reference is traced back to its dynamic definition, and which grips such a
 * definition offers. Both tests build their blocks by hand from what a drawing stores: an
 * extension dictionary with an ACAD_ENHANCEDBLOCK entry, extended data on blocks that point to the
 * definition, and raw group lists held by proxy objects. The dictionary has to exist before
 * entries can be set in it, and the results are read once the opened objects are let go.
 */
#include "blocks/block_reference.h"
#include "blocks/dynamic_block.h"
#include "database/dictionary.h"
#include "database/files/bit_output.h"
#include "database/own_groups.h"
#include "database/proxy.h"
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
    // Extended data must belong to a registered application, so the name comes first.
    registerApplication(&drawing, L"AcDbBlockRepBTag");
    for (OdDbObjectId id : {shown, stamp})
      open<OdDbBlockTableRecord>(id, OdDb::kForWrite)
          ->setXData({{1001, L"AcDbBlockRepBTag"}, {1070, 1}, {1005, definition.handle().ascii()}});
  }
  struct Case {
    OdDbObjectId block, definition, anonymous;
  };
  // *U7 and Stamp carry the same extended data with the handle of Door, but it counts only for
  // *U7, which has the name of an anonymous block. Stamp gives two null ids, as Plain does. Door
  // names itself and has no anonymous block.
  for (const Case& c :
       {Case{definition, definition, {}}, {shown, definition, shown}, {plain, {}, {}}, {stamp, {}, {}}}) {
    const OdDbBlockReference reference({}, c.block);
    const OdDbDynBlockReference dynamic(&reference);
    EXPECT_EQ(dynamic.dynamicBlockTableRecord(), c.definition);
    EXPECT_EQ(dynamic.anonymousBlockTableRecord(), c.anonymous);
  }
}

// A line grip at (80,5) as in a .dxf file, and one at (0,7) as in a .dwg file.
TEST_F(DynamicBlocks, HaveGripsInBothFormats) {
  BitOutput bits;
  for (int value : {1, 33, 29}) bits.shortInt32(value);
  bits.shortInt16(40);
  bits.shortReal(12.5);
  for (int value : {4, 33, 29, 0, 2, 3}) bits.shortInt32(value);
  const double place[] = {0, 7, 0};
  bits.shortPoint(place);
  const std::vector<uint8_t> data(bits.data().begin(), bits.data().end());

  const OdDbObjectId definition = addBlock(L"Door");
  auto block = open<OdDbBlockTableRecord>(definition, OdDb::kForWrite);
  block->createExtensionDictionary();
  auto extension = open<OdDbDictionary>(block->extensionDictionary(), OdDb::kForWrite);
  const auto add = [&](const wchar_t* key, const wchar_t* type, OdResBufList groups) {
    auto made = std::make_unique<OdDbProxyObject>();
    made->proxyContent().dxfName = type;
    made->proxyContent().groups = std::move(groups);
    return extension->setAt(key, std::move(made))->objectId();
  };
  // The grips are expected in the order in which the graph lists its nodes, without the
  // parameter's point (1,1). Group 161 gives the length of the data in bits, not bytes.
  const OdDbObjectId nodes[] = {
      add(L"1", L"BLOCKLINEARGRIP", {{91, 2}, {numberOfOwnGroup(1010), OdResBuf::Value(OdGePoint3d(80, 5, 0))}}),
      add(L"2", L"BLOCKFLIPGRIP", {{162, 0}, {161, int(bits.count())}, {310, OdResBuf::Value(data)}}),
      add(L"3", L"BLOCKLINEARPARAMETER", {{numberOfOwnGroup(1010), OdResBuf::Value(OdGePoint3d(1, 1, 0))}})};
  OdResBufList graph;
  for (OdDbObjectId id : nodes) graph.emplace_back(360, OdResBuf::Value(ads_name{{id.asOldId(), 0}}));
  add(L"ACAD_ENHANCEDBLOCK", L"ACAD_EVALUATION_GRAPH", graph);
  extension = {};
  block = {};
  EXPECT_EQ(gripsOfDynamicBlock(definition), (OdGePoint3dArray{{80, 5, 0}, {0, 7, 0}}));
  EXPECT_TRUE(gripsOfDynamicBlock(addBlock(L"Plain")).isEmpty());
}
