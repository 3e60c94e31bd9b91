// FREESCALE in a turned UCS, and on what can't hold an uneven scale.
#include "app/command.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "entities/circle.h"
#include "entities/line.h"
#include "tests/editor/command_line.h"
#include "tests/entities/sketch.h"

class FreeScaling : public CommandLine {
 protected:
  // Queues the answers, runs the command and returns sketches of what the current space then
  // holds, joined by bars. Each object is erased once it is sketched, so a second call in the same
  // test starts from an empty space.
  std::string scaled(const wchar_t* answers) {
    type(answers);
    findRegistered<Maker<RxCommand>>("CKvFreeScaleCmd")()->execute();
    std::string all;
    auto space = open<OdDbBlockTableRecord>(curDatabase()->currentSpaceId());
    for (OdDbObjectId id : space->newIterator()) {
      all += (all.empty() ? "" : " | ") + sketch(open<OdDbEntity>(id).get());
      open<OdDbEntity>(id, OdDb::kForWrite)->erase();
    }
    return all;
  }
};

TEST_F(FreeScaling, FollowsTheAxesOfTheUcs) {
  // The x axis of this UCS runs along the world's y, and its y axis along the world's -x. So UCS
  // 1,1 is 99,1 in the world; the factors 2 and 3 make it UCS 2,3, which is 97,2. The height of 5
  // stays.
  kvedSetCurrentUCS(
      OdGeMatrix3d::coordSystem({100, 0, 0}, OdGeVector3d::kYAxis, -OdGeVector3d::kXAxis, OdGeVector3d::kZAxis));
  const auto add = [] {
    lmutads::postToDb(std::make_unique<OdDbLine>(kvdbUcs2Wcs(OdGePoint3d(1, 1, 5)), kvdbUcs2Wcs(OdGePoint3d(2, 2, 5))));
  };
  add();
  EXPECT_EQ(scaled(L"ALL\n\n0,0 2 3\n"), "line 97,2,5 94,4,5");
  add();
  // The line's box from 1,1 to 2,2 is fitted between the two corners, with factors 4 and 1.
  EXPECT_EQ(scaled(L"ALL\n\nR 10,10 14,11\n"), "line 90,10 89,14");
}

TEST_F(FreeScaling, TakesBlocksApartThatCantHoldIt) {
  auto block = std::make_unique<OdDbBlockTableRecord>();
  block->setName(L"Part");
  auto stored = curDatabase()->getBlockTable(OdDb::kForWrite)->add(std::move(block));
  stored->appendOdDbEntity(std::make_unique<OdDbLine>(OdGePoint3d(0, 0, 0), OdGePoint3d(1, 0, 0)));
  const OdDbObjectId id = stored->objectId();
  stored.close();
  // Unturned, the reference can take the uneven factors and stays a block. Turned by 45 degrees it
  // can't, so its line from 10,0 to 10.7071,0.7071 is left with x doubled, and its attribute
  // becomes a text.
  for (double angle : {0.0, OdaPI / 4}) {
    auto reference = std::make_unique<OdDbBlockReference>(OdGePoint3d(10, 0, 0), id);
    reference->setRotation(angle);
    const OdDbObjectId added = lmutads::postToDb(std::move(reference));
    open<OdDbBlockReference>(added, OdDb::kForWrite)
        ->appendAttribute(std::make_unique<OdDbAttribute>(OdGePoint3d(10, 5, 0), L"12", L"NUMBER"));
  }
  const std::string got = scaled(L"ALL\n\n0,0 2 1\n");
  EXPECT_NE(got.find("AcDbBlockReference"), std::string::npos) << got;
  EXPECT_NE(got.find("line 20,0 21.4142,0.7071 | AcDbText"), std::string::npos) << got;
}
