// What EXPLODE makes of block references, and where the parts go.
#include "edit/explode.h"

#include "blocks/block_reference.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "edit/non_uniform_copies.h"
#include "editor/current_space.h"
#include "entities/circle.h"
#include "entities/line.h"
#include "entities/polyline.h"
#include "tests/editor/command_line.h"
#include "tests/entities/sketch.h"

// Prepares a block with a circle and a polyline of two segments, inserts it at 10,0 in different
// scales, and explodes whatever is in the space. Unlike the drawing tests it leaves the objects
// there, so a refused reference can be tried again.
class Exploding : public CommandLine {
 protected:
  Exploding() {
    auto block = std::make_unique<OdDbBlockTableRecord>();
    block->setName(L"Part");
    auto stored = curDatabase()->getBlockTable(OdDb::kForWrite)->add(std::move(block));
    stored->appendOdDbEntity(std::make_unique<OdDbCircle>(OdGePoint3d(0, 0, 0), OdGeVector3d::kZAxis, 1));
    auto polyline = std::make_unique<OdDbPolyline>();
    for (OdGePoint2d p : {OdGePoint2d(0, 0), OdGePoint2d(1, 0), OdGePoint2d(1, 1)}) {
      polyline->addVertexAt(polyline->numVerts(), p);
    }
    stored->appendOdDbEntity(std::move(polyline));
    part = stored->objectId();
  }
  OdDbObjectId insert(const OdGeScale3d& scale) {
    auto reference = std::make_unique<OdDbBlockReference>(OdGePoint3d(10, 0, 0), part);
    reference->setScaleFactors(scale);
    return lmutads::postToDb(std::move(reference));
  }
  std::string explodeAll() {
    // Forgets earlier messages, so that a test sees just those of this run.
    shown = L"";
    type(L"ALL\n\n");
    findRegistered<Maker<RxCommand>>("CKvExplodeCmd")()->execute();
    std::string all;
    auto space = open<OdDbBlockTableRecord>(curDatabase()->currentSpaceId());
    for (OdDbObjectId id : space->newIterator()) all += (all.empty() ? "" : " | ") + sketch(open<OdDbEntity>(id).get());
    return all;
  }
  OdDbObjectId part;
};

TEST_F(Exploding, GivesTheContentsOfABlock) {
  insert({2, 2, 2});
  // A point x,y of the block becomes 10+2x,2y, and an even scale keeps the polyline whole.
  EXPECT_EQ(explodeAll(), "circle 10,0 r2 | poly 10,0 12,0 12,2");
}

TEST_F(Exploding, GivesContentsOfAnUnevenBlockTheirShape) {
  insert({2, 1, 1});
  // The circle becomes an ellipse with half axes 2 and 1, and the polyline comes apart into lines.
  EXPECT_EQ(explodeAll(), "ellipse 10,0 2,0 0.5 0..360 | line 10,0 12,0 | line 12,0 12,1");
  // The class that helps with uneven copies must not stay registered after the command.
  EXPECT_FALSE(OdRxClass::find(L"CKvNonUniformCopyPE"));
}

TEST_F(Exploding, RefusesWhatMayNotBeExploded) {
  insert({2, 1, 1});
  const TemporaryVariable mode(L"EXPLMODE", 0);
  EXPECT_EQ(explodeAll(), "AcDbBlockReference");
  EXPECT_TRUE(wasShown(L"1"));
  // Uneven scales are allowed from here on, so the second refusal can only come from the block
  // itself.
  setVariable(L"EXPLMODE", OdResBuf(RTSHORT, 1));
  open<OdDbBlockTableRecord>(part, OdDb::kForWrite)->setExplodable(false);
  EXPECT_EQ(explodeAll(), "AcDbBlockReference");
}

// The parts of an object in a block definition stay there.
TEST_F(Exploding, LeavesPartsWhereTheObjectWas) {
  OdDbObjectIdArray ids;
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(part)->newIterator()) ids.append(id);
  CKvExplodeCmd exploding;
  exploding.explodeObjectIds({ids[1]});
  EXPECT_EQ(exploding.resultIds().length(), 2);
  // The circle and the two new lines make three: the polyline is gone from the definition.
  EXPECT_EQ(open<OdDbBlockTableRecord>(part)->entityCount(), 3);
}
