/*
 * Sends three selections through one filter to check what a command is given in the end. Objects
 * that the command refuses are taken out and reported to it, and parts of a block reference are
 * replaced by copies in the drawing. The filter remembers which parts it has copied, and the
 * copies are erased when it goes out of scope. The selections are changed in place, so the test
 * reads the results from the sets it passed in.
 */
#include "app/selection_filter.h"

#include <gtest/gtest.h>

#include "app/command.h"
#include "app/command_services.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "database/database.h"
#include "editor/document.h"
#include "entities/circle.h"
#include "entities/line.h"

namespace {

// Refuses by class and keeps the reported ids, so the test can see what the filter took out.
struct NoCircles final : RxCommand {
  int execute() override { return RTNORM; }
  bool rejectSelectedObject(OdDbObjectId id) override { return id.objectClass() == OdDbCircle::desc(); }
  void reportRejectedObjects(const OdDbObjectIdArray&, const OdDbObjectIdArray&,
                             const OdDbObjectIdArray& rejected) override {
    refused = rejected;
  }
  OdDbObjectIdArray refused;
};

// The object's id is that of the whole reference; the path leads from there to the part inside it.
// The transform is what brings the part to its place in the world.
SelectedObject partOf(OdDbObjectId reference, OdDbObjectId part, const OdGeMatrix3d& toWorld = {}) {
  SelectedObject object;
  object.id = reference;
  object.path = {reference, part};
  object.transform = toWorld;
  return object;
}

}  // namespace

TEST(SelectionFilter, RefusesObjectsAndCopiesPartsOfBlocks) {
  kvDocManagerPtr()->open(std::make_unique<OdDbDatabase>(), L"Test");
  auto record = std::make_unique<OdDbBlockTableRecord>();
  record->setName(L"DOOR");
  auto block = curDatabase()->getBlockTable(OdDb::kForWrite)->add(std::move(record));
  const OdDbObjectId blockId = block->objectId();
  const OdDbObjectId line =
      block->appendOdDbEntity(std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(1, 0, 0)))->objectId();
  block.close();
  const OdDbObjectId reference =
      appendEntityToCurrentSpace(std::make_unique<OdDbBlockReference>(OdGePoint3d(5, 5, 0), blockId));
  const OdDbObjectId tag = open<OdDbBlockReference>(reference, OdDb::kForWrite)
                               ->appendAttribute(std::make_unique<OdDbAttribute>(OdGePoint3d(5, 5, 0), L"12", L"NUM"));
  const OdDbObjectId circle =
      appendEntityToCurrentSpace(std::make_unique<OdDbCircle>(OdGePoint3d(), OdGeVector3d::kZAxis, 1));

  SelectionSet added;
  {
    // The filter holds a pointer to the command, so the command is declared first and outlives it.
    NoCircles command;
    CCommandSSGetFilterReactor filter(&command);
    added.add(circle);
    // The reference stands at 5,5, so the line's end at 1,0 in the block is expected at 6,5 in the
    // copy.
    added.add(partOf(reference, line, open<OdDbBlockReference>(reference)->blockTransform()));
    filter.ssgetAddFilter({}, added);
    EXPECT_EQ(command.refused, OdDbObjectIdArray{circle});
    ASSERT_EQ(added.length(), 1);
    EXPECT_EQ(open<OdDbLine>(added[0].id)->endPoint(), OdGePoint3d(6, 5, 0));

    SelectionSet again;
    again.add(partOf(reference, line));  // copied once, selected once
    // The line is known from the first call and its copy is already selected, so nothing is left
    // to add.
    filter.ssgetAddFilter(added, again);
    EXPECT_TRUE(again.isEmpty());

    SelectionSet attribute;
    attribute.add(partOf(reference, tag));
    filter.ssgetAddFilter(added, attribute);
    ASSERT_EQ(attribute.length(), 1);
    // An attribute is copied as a plain text, not as another attribute.
    EXPECT_EQ(attribute[0].id.objectClass(), OdDbText::desc());
  }
  EXPECT_TRUE(added[0].id.isErased());
}
