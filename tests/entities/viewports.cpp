#include "blocks/block_reference.h"
#include "blocks/spatial_filter.h"
#include "database/dictionary.h"
#include "database/layout.h"
#include "database/styles/layer_record.h"
#include "database/styles/view_records.h"
#include "entities/line.h"
#include "entities/viewport.h"
#include "graphics/draw.h"
#include "tests/entities/drawing_test.h"

using Viewports = DrawingTest;

TEST_F(Viewports, SheetComesFirst) {
  auto made = std::make_unique<OdDbViewport>();
  EXPECT_EQ(made->number(), 0);
  const OdDbObjectId id = add(std::move(made), drawing.getPaperSpaceId());
  auto viewport = open<OdDbViewport>(id, OdDb::kForWrite);
  EXPECT_EQ(viewport->number(), 2);
  viewport->setOff();
  EXPECT_EQ(viewport->number(), 0);
  auto layout = open<OdDbLayout>(open<OdDbBlockTableRecord>(drawing.getPaperSpaceId())->getLayoutId());
  EXPECT_TRUE(open<OdDbViewport>(layout->getViewportArray().first())->isPaperSpaceViewport());
}

TEST_F(Viewports, NumbersCloseUpAndOpenAgain) {
  const OdDbObjectId paper = drawing.getPaperSpaceId(), first = add(std::make_unique<OdDbViewport>(), paper),
                     second = add(std::make_unique<OdDbViewport>(), paper);
  const auto numbers = [&] {
    return std::pair(open<OdDbViewport>(first)->number(), open<OdDbViewport>(second)->number());
  };
  EXPECT_EQ(numbers(), std::pair(2, 3));
  open<OdDbEntity>(first, OdDb::kForWrite)->erase();
  EXPECT_EQ(open<OdDbViewport>(second)->number(), 2);
  const OdDbObjectId third = add(std::make_unique<OdDbViewport>(), paper);
  EXPECT_EQ(open<OdDbViewport>(third)->number(), 3);
  OpenedObject(first, OdDb::kForWrite, kOpenErased).object()->erase(false);
  EXPECT_EQ(numbers(), std::pair(2, 3));
  EXPECT_EQ(open<OdDbViewport>(third)->number(), 4);
}

// Other programs note the sheet as its own last active viewport.
TEST_F(Viewports, TheSheetIsNoWindowToTheModel) {
  add(std::make_unique<OdDbViewport>(), drawing.getPaperSpaceId());
  auto layout = open<OdDbLayout>(open<OdDbBlockTableRecord>(drawing.getPaperSpaceId())->getLayoutId(), OdDb::kForWrite);
  layout->setActiveViewportId(layout->getViewportArray().first());
  drawing.setTilemode(false);
  EXPECT_EQ(drawing.currentSpaceId(), drawing.getPaperSpaceId());
  drawing.setTilemode(true);
  layout->setActiveViewportId(layout->getViewportArray().last());
  drawing.setTilemode(false);
  EXPECT_EQ(drawing.currentSpaceId(), drawing.getModelSpaceId());
}

TEST_F(Viewports, VisualStyleOfTheOneAtWork) {
  setWorkingDatabase(&drawing);
  const OdDbObjectId hidden = drawing.getVisualStyleDictionary()->getAt(L"Hidden");
  EXPECT_EQ(kvdbSetViewportVisualStyle({}), eNullObjectId);
  EXPECT_EQ(kvdbSetViewportVisualStyle(hidden), eOk);
  EXPECT_EQ(open<OdDbViewportTableRecord>(drawing.activeViewportId())->visualStyle(), hidden);
  add(std::make_unique<OdDbViewport>(), drawing.getPaperSpaceId());
  drawing.setTilemode(false);
  drawing.setActiveViewportNumber(2);
  EXPECT_EQ(kvdbSetViewportVisualStyle(hidden), eOk);
  open<OdDbLayerTableRecord>(drawing.getLayerZeroId(), OdDb::kForWrite)->setIsLocked(true);
  EXPECT_EQ(kvdbSetViewportVisualStyle(hidden), eOnLockedLayer);
  setWorkingDatabase(nullptr);
}

TEST_F(Viewports, ScaleAndView) {
  OdDbViewport viewport;
  viewport.setCenterPoint({100, 50, 0});
  viewport.setWidth(80);
  viewport.setHeight(40);
  viewport.setViewTarget({7, 0, 0});
  viewport.setViewCenter({3, 1});
  viewport.setCustomScale(0.5);
  EXPECT_DOUBLE_EQ(viewport.viewHeight(), 80);
  EXPECT_EQ(sketch(viewport.modelToPaper() * OdGePoint3d(10, 1, 0)), "100,50");
  EXPECT_EQ(sketch(viewport.modelToPaper() * OdGePoint3d(12, 1, 0)), "101,50");
  viewport.setViewDirection(OdDb::kFrontView);
  EXPECT_EQ(sketch(viewport.modelToPaper() * OdGePoint3d(10, 99, 1)).substr(0, 6), "100,50");
  viewport.transformBy(OdGeMatrix3d::scaling(2));
  EXPECT_DOUBLE_EQ(viewport.width(), 160);
  EXPECT_DOUBLE_EQ(viewport.customScale(), 0.5);
}

// Into another drawing, too, with the layers and linetypes that it takes.
TEST_F(Viewports, TakesTheLooksOfItsLayersAlong) {
  auto record = std::make_unique<OdDbLayerTableRecord>();
  record->setName(L"Walls");
  auto layer = drawing.getLayerTable(OdDb::kForWrite)->add(std::move(record));
  const OdDbObjectId paper = drawing.getPaperSpaceId();
  const OdDbObjectId id = add(std::make_unique<OdDbViewport>(), paper),
                     left = add(std::make_unique<OdDbViewport>(), paper);
  layer->setColor(OdCmEntityColor::fromIndex(3), id);
  layer->setLinetypeObjectId(drawing.getLinetypeByBlockId(), id);
  layer->setColor(OdCmEntityColor::fromIndex(4), left);
  layer.close();
  open<OdDbEntity>(left, OdDb::kForWrite)->erase();

  const auto made = drawing.wblock(paper);
  const auto copy = open<OdDbLayerTableRecord>(made->getLayerTable()->getAt(L"Walls"));
  ASSERT_TRUE(copy);
  int seen = 0;
  for (OdDbObjectId viewport : open<OdDbBlockTableRecord>(made->getPaperSpaceId())->viewports()) {
    bool differs = false;
    const int color = copy->color(viewport, differs).colorIndex();
    if (!differs) continue;
    ++seen;
    EXPECT_EQ(color, 3);
    EXPECT_EQ(copy->linetypeObjectId(viewport, differs), made->getLinetypeByBlockId());
  }
  EXPECT_EQ(seen, 1);
}

// The clip belongs to the reference: it moves with it, until it is switched off.
TEST_F(Viewports, ClippedReference) {
  setWorkingDatabase(&drawing);
  const OdDbObjectId block = addBlock(L"Map");
  add(std::make_unique<OdDbLine>(OdGePoint3d(0, 0, 0), OdGePoint3d(10, 10, 0)), block);
  const OdDbObjectId id = add(std::make_unique<OdDbBlockReference>(OdGePoint3d(100, 0, 0), block));
  OdDbSpatialFilter::Definition frame;
  {
    auto reference = open<OdDbBlockReference>(id, OdDb::kForWrite);
    frame.points = {{102, 2}, {106, 5}};
    frame.worldToBlock = reference->blockTransform().inverse();
    auto filter = std::make_unique<OdDbSpatialFilter>();
    ASSERT_EQ(filter->setDefinition(frame), eOk);
    setSpatialFilter(*reference, std::move(filter));
    reference->transformBy(OdGeMatrix3d::translation({0, 50, 0}));
  }
  const auto box = [&] {
    OdGeExtents3d extents;
    open<OdDbEntity>(id)->getGeomExtents(extents);
    return sketch(extents.minPoint) + " " + sketch(extents.maxPoint);
  };
  EXPECT_EQ(box(), "102,52 106,55");
  open<OdDbSpatialFilter>(spatialFilterOf(*open<OdDbEntity>(id)), OdDb::kForWrite)->setDefinition(frame, false);
  EXPECT_EQ(box(), "100,50 110,60");
  OdGiClipBoundary clip;
  EXPECT_FALSE(open<OdDbBlockReference>(id)->clipBoundary(clip));
  setWorkingDatabase(nullptr);
}
