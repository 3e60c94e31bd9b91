/*
 * Changes the view, the current space or a viewport through the calls that commands use, then
 * reads the effect back from the screen matrix, projected points, temporary strokes, printed text
 * or a drawn picture. The tests share the document that the CommandLine fixture provides, so the
 * current space matters: what is posted lands in the model or on the sheet depending on tilemode
 * and layout at that moment. Viewports are posted or created first and then opened again by their
 * id, for writing where they change.
 */
#include "editor/views.h"
#include "../editor/command_line.h"
#include "app/current_layer.h"
#include "app/object_lists.h"
#include "core/path.h"
#include "database/block_record.h"
#include "database/filer.h"
#include "database/id_mapping.h"
#include "database/styles/layer_record.h"
#include "database/styles/view_records.h"
#include "drag/markers.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "entities/circle.h"
#include "entities/face.h"
#include "entities/line.h"
#include "entities/picture.h"
#include "entities/polyline.h"
#include "entities/viewport.h"
#include "graphics/view.h"
#include "plot/layout_manager.h"
#include "viewport/plan_view.h"
#include "viewport/viewport_maker.h"
#include "xref/clip_outline.h"

using ViewsAndMarks = CommandLine;

TEST_F(ViewsAndMarks, PlanShowsTheDrawingAlongTheAxesOfTheUcs) {
  lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(0, 0, 0), OdGePoint3d(100, 100, 0)));
  // The third system turns by 1 radian about a slanted axis through (50, 0, 0), so its plane is
  // tilted and its origin moved as well. A plan that handled just turns about Z would pass the
  // first two.
  const OdGeMatrix3d systems[] = {
      {}, OdGeMatrix3d::rotation(0.5, OdGeVector3d::kZAxis), OdGeMatrix3d::rotation(1, {1, 2, 3}, {50, 0, 0})};
  for (const OdGeMatrix3d& system : systems) {
    kvedSetCurrentUCS(system);
    planViewCurrentUcs();
    const OdGeMatrix3d toScreen = lmutads::getCurViewWcs2DcsMatrix();
    EXPECT_TRUE((toScreen * ucsXDir()).isEqualTo(OdGeVector3d::kXAxis));
    EXPECT_TRUE((toScreen * ucsYDir()).isEqualTo(OdGeVector3d::kYAxis));
    EXPECT_TRUE(lmutads::isWCSPntInScreen({0, 0, 0}));
    EXPECT_TRUE(lmutads::isWCSPntInScreen({100, 100, 0}));
    // The two points would also be on the screen in a view that is far too large. The line is
    // about 141 long, so a fit with some margin stays well below 300.
    EXPECT_LT(currentView().height, 300);
  }
}

TEST_F(ViewsAndMarks, AMaximizedViewportFillsTheScreen) {
  layoutManager()->setCurrentLayout(L"Layout1");
  auto made = std::make_unique<OdDbViewport>();
  made->setCenterPoint({20, 30, 0});
  made->setWidth(10);
  made->setHeight(5);
  const OdDbObjectId id = lmutads::postToDb(std::move(made));
  open<OdDbViewport>(id, OdDb::kForWrite)->setOn();
  kvedSetCurrentVPort(open<OdDbViewport>(id)->number());
  // Taken before maximize() as the contrast: the frame of 10 by 5 covers less than half of the
  // screen, so the full width below can come from nothing but the call.
  EXPECT_LT(placeOnScreen(id).Width(), wholeScreen().x / 2);
  open<OdDbViewport>(id, OdDb::kForWrite)->maximize();
  EXPECT_EQ(placeOnScreen(id).left, 0);
  EXPECT_EQ(placeOnScreen(id).right, wholeScreen().x);
}

TEST_F(ViewsAndMarks, AnEyeStepsBackUntilItSeesAnObject) {
  const OdGePoint3d ends[] = {{-10, 0, 50}, {10, 0, 50}};
  const OdDbObjectId line = lmutads::postToDb(std::make_unique<OdDbLine>(ends[0], ends[1]));
  ViewState view = currentView();
  view.perspective = true;
  setCurrentView(view);
  kvedZoomObject({line});
  for (const OdGePoint3d& end : ends) {
    const auto seen = currentGsView().project(end);
    // project() may give no point, and the lines below dereference what it gives, so the test has
    // to stop here in that case.
    ASSERT_TRUE(seen);
    EXPECT_GT(seen->x, 0);
    EXPECT_LT(seen->x, screenSize().x);
  }
}

TEST_F(ViewsAndMarks, WhatShowsAsAPointComesIntoTheMiddleAtTheSameScale) {
  const double height = currentView().height;
  // Seen from above, this upright line has neither width nor height, so there is no size to fit.
  // The old height must stay exactly the same, hence EXPECT_EQ without a tolerance, and just the
  // centre moves.
  kvedZoomObject({lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(70, 30, 0), OdGePoint3d(70, 30, 9)))});
  EXPECT_EQ(currentView().height, height);
  EXPECT_EQ(currentView().center, OdGePoint2d(70, 30));
}

TEST_F(ViewsAndMarks, ExtentsFitWithTheirMargin) {
  // The screen is twice as wide as high. An extent of 100 by 100 is bound by its height and needs
  // a width of 200; 5 of 1000 pixels add 1, which gives 201 by 100.5. A width of 400 grows by 2 in
  // the same way. For 100 and 0 that share would be 0.5 and nothing, but 1 is added: the margin
  // has a least size, which also keeps a single point from giving an empty view.
  const struct {
    OdGePoint3d max;
    OdGePoint2d size;
  } cases[] = {{{100, 100, 0}, {201, 100.5}}, {{400, 100, 0}, {402, 201}}, {{100, 0, 0}, {101, 50.5}}, {{}, {1, 0.5}}};
  for (const auto& c : cases) EXPECT_TRUE(fitExtentsToView({}, {1000, 500}, 5, {}, c.max) == c.size) << c.max.x;
}

TEST_F(ViewsAndMarks, MarksKeepTheirSizeOnTheScreen) {
  ViewState view = currentView();
  view.height = 100;
  setCurrentView(view);
  // Clears the strokes drawn earlier, since the count below takes in whatever temporaryVectors()
  // holds: two for the cross and three for the arrow.
  kvedRedraw();
  drawVertexCrossMarker({10, 10, 0});
  drawDirectionArrowMarker({0, 0, 0}, {0, 3, 0});
  const auto& strokes = temporaryVectors();
  ASSERT_EQ(strokes.size(), 5u);
  // In a view 100 high the cross spans 4 units, a 25th of it. The shaft of the arrow is 12.5 long,
  // an eighth, although the direction passed in is 3 long.
  EXPECT_TRUE(strokes[0].from == OdGePoint3d(8, 12, 0) && strokes[0].to == OdGePoint3d(12, 8, 0));
  EXPECT_TRUE(strokes[2].from == OdGePoint3d(0, -6.25, 0) && strokes[2].to == OdGePoint3d(0, 6.25, 0));
  EXPECT_LT(strokes[3].from.y, 6.25) << "the barbs point back";
}

TEST_F(ViewsAndMarks, OutlinesThatCantClip) {
  EXPECT_FALSE(isPolygonSelfIntersecting({{0, 0}, {1, 0}, {1, 1}, {0, 1}}, true));
  EXPECT_TRUE(isPolygonSelfIntersecting({{0, 0}, {1, 1}, {1, 0}, {0, 1}}, true));
  // Open outline: its third side, from (1, 1) to (1, -1), crosses the first at (1, 0), so the
  // crossing is found without a closing side. In the triangle below all sides touch at their ends,
  // which doesn't count.
  EXPECT_TRUE(isPolygonSelfIntersecting({{0, 0}, {2, 0}, {1, 1}, {1, -1}}, false));
  EXPECT_FALSE(isPolygonSelfIntersecting({{0, 0}, {1, 1}, {1, 0}}, true));
  EXPECT_EQ(classifyDegenerateCurve(OdDbLine({0, 0, 0}, {5, 0, 0})), CurveExtent::kThin);
  OdDbPolyline folded;
  // The points (0, 0), (1, 1) and (0.5, 0.5) run out and back along one diagonal. The extents are
  // 1 by 1, so this isn't thin as the line above is, yet it encloses nothing.
  for (double x : {0.0, 1.0, 0.5}) folded.addVertexAt(folded.numVerts(), {x, x});
  folded.setClosed(true);
  EXPECT_EQ(classifyDegenerateCurve(folded), CurveExtent::kWithoutArea);
}

TEST_F(ViewsAndMarks, LockedLayerIsLockedAgain) {
  const OdDbObjectId layer = document->database()->clayer();
  const auto isLocked = [&] { return open<OdDbLayerTableRecord>(layer)->isLocked(); };
  { EXPECT_FALSE(UnlockedCurrentLayer().wasLocked()); }
  EXPECT_FALSE(isLocked());
  open<OdDbLayerTableRecord>(layer, OdDb::kForWrite)->setIsLocked(true);
  {
    // The layer is unlocked for as long as this object lives, so the inner block decides when the
    // lock returns. The temporary above shows the other case: a layer found unlocked must not be
    // locked at the end.
    const UnlockedCurrentLayer unlocked;
    EXPECT_FALSE(isLocked());
  }
  EXPECT_TRUE(isLocked());
}

TEST_F(ViewsAndMarks, DrawingAnewIsToldOfTheSheetToo) {
  updateEntitiesAndReport({}, true);
  EXPECT_TRUE(wasShown(L"model") && !wasShown(L"layout"));
  document->database()->setTilemode(false);
  // Made before kvedMspace(), which needs a viewport on the sheet to enter.
  CKvUtility().createViewport({50, 40, 0}, 100, 80);
  ASSERT_EQ(kvedMspace(), RTNORM);
  updateEntitiesAndReport({}, true);
  EXPECT_TRUE(wasShown(L"layout")) << "also from within a viewport";
}

TEST_F(ViewsAndMarks, NewViewportLooksLikeItsContext) {
  OdDbDatabase* drawing = document->database();
  EXPECT_TRUE(CKvUtility().appendToBlock(std::make_unique<OdDbLine>(), L"no such block").isNull());
  drawing->setTilemode(false);
  OdDbViewTableRecord fromFront;
  fromFront.setViewDirection(OdGeVector3d(0, -1, 0));
  fromFront.setTarget({1, 2, 3});
  const OdDbObjectId first = CKvUtility().createViewport({50, 40, 0}, 100, 80, &fromFront);
  // No view is passed, so direction and target come from the viewport given to the constructor.
  // Centre and size are still the arguments.
  const OdDbObjectId second = CKvUtility(first).createViewport({200, 40, 0}, 100, 80);
  const auto viewport = open<OdDbViewport>(second);
  ASSERT_TRUE(viewport);
  EXPECT_TRUE(viewport->isOn());
  EXPECT_TRUE(viewport->centerPoint() == OdGePoint3d(200, 40, 0)) << "the frame is its own";
  EXPECT_EQ(viewport->width(), 100);
  EXPECT_TRUE(viewport->viewDirection() == OdGeVector3d(0, -1, 0));
  EXPECT_TRUE(viewport->viewTarget() == OdGePoint3d(1, 2, 3));

  const OdDbObjectId outline =
      lmutads::postToDb(std::make_unique<OdDbCircle>(OdGePoint3d(50, 40, 0), OdGeVector3d::kZAxis, 30));
  open<OdDbViewport>(first, OdDb::kForWrite)->setNonRectClipEntityId(outline);
  open<OdDbViewport>(first, OdDb::kForWrite)->setNonRectClipOn();
  OdDbObjectIdArray outlines;
  EXPECT_EQ(CKvUtility().collectViewportClipEntities(outlines), RTNORM);
  EXPECT_EQ(outlines, OdDbObjectIdArray{outline});
  drawing->setTilemode(true);
  EXPECT_EQ(CKvUtility().collectViewportClipEntities(outlines), RTERROR);

  // In a file it may be anything, which would go with the viewport when that is erased.
  const OdDbObjectId inModel =
      lmutads::postToDb(std::make_unique<OdDbCircle>(OdGePoint3d(50, 40, 0), OdGeVector3d::kZAxis, 30));
  // Tilemode was switched on above, so this circle lies in the model while the viewport lies on
  // the sheet. Such a link must be gone after reading, whereas the outline on the same sheet
  // stays.
  open<OdDbViewport>(second, OdDb::kForWrite)->setNonRectClipEntityId(inModel);
  const OdString path = temporaryFolder() + L"outlines.dwg";
  ASSERT_EQ(drawing->saveAs(path, false, OdDb::k2018), eOk);
  OdDbDatabase back(false);
  ASSERT_EQ(back.readDwgFile(path), eOk);
  // Ids differ between databases, but handles are kept in the file, so they find the same
  // viewports in the one read back.
  EXPECT_TRUE(open<OdDbViewport>(back.getOdDbObjectId(first.handle()))->nonRectClipEntityId());
  EXPECT_FALSE(open<OdDbViewport>(back.getOdDbObjectId(second.handle()))->nonRectClipEntityId());
  removeFile(path);
}

TEST_F(ViewsAndMarks, CopiedViewportsShowLayersAsBefore) {
  OdDbDatabase& drawing = *document->database();
  drawing.setTilemode(false);
  const OdDbObjectId viewport = CKvUtility().createViewport({50, 40, 0}, 100, 80);
  // Given with a viewport id, the colour holds for that viewport alone. The copy has a new id, so
  // the layer needs an entry for it too, while its own colour stays 7.
  open<OdDbLayerTableRecord>(drawing.clayer(), OdDb::kForWrite)->setColor(OdCmEntityColor::fromIndex(1), viewport);
  OdDbIdMapping mapping;
  ASSERT_EQ(drawing.deepCloneObjects({viewport}, drawing.getPaperSpaceId(), mapping), eOk);
  const auto layer = open<OdDbLayerTableRecord>(drawing.clayer());
  bool isOverride = false;
  EXPECT_EQ(layer->color(mapping.find(viewport), isOverride).colorIndex(), 1);
  EXPECT_TRUE(isOverride);
  EXPECT_EQ(layer->color().colorIndex(), 7);
}

TEST_F(ViewsAndMarks, FacesClipWhatAViewportShows) {
  auto line = std::make_unique<OdDbLine>(OdGePoint3d(-50, 0, 0), OdGePoint3d(50, 0, 0));
  line->setColorIndex(1);
  lmutads::postToDb(std::move(line));
  layoutManager()->setCurrentLayout(L"Layout1");
  const OdDbObjectId sheet = lmutads::getCurrentSpaceId();
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(sheet)->viewports())
    if (!isPaperSpaceViewport(id)) open<OdDbViewport>(id, OdDb::kForWrite)->erase();
  auto made = std::make_unique<OdDbViewport>();
  made->setCenterPoint({50, 50, 0});
  made->setWidth(100);
  made->setHeight(100);
  const OdDbObjectId viewport = lmutads::postToDb(std::move(made));
  // Covers x from 0 to 50 of a frame that reaches from 0 to 100, its left half.
  const OdDbObjectId face = lmutads::postToDb(std::make_unique<OdDbFace>(
      OdGePoint3d(0, 0, 0), OdGePoint3d(50, 0, 0), OdGePoint3d(50, 100, 0), OdGePoint3d(0, 100, 0)));
  auto opened = open<OdDbViewport>(viewport, OdDb::kForWrite);
  auto view = opened->view();
  view.center = {0, 0};
  view.height = 100;
  opened->setView(view);
  opened->setOn();
  const OdGsView sheetView = viewOfAll(sheet, 400, 400);
  // Counts columns, not pixels, so the thickness of the line and softened edges don't matter. A
  // column counts when red exceeds blue by more than 20 somewhere in it.
  const auto redColumns = [&] {
    const Pixels picture = drawPicture(sheetView, sheet, 400, 400);
    std::set<int> columns;
    for (int i = 0; i < 400 * 400; ++i)
      if ((picture.argb[size_t(i)] >> 16 & 255) > (picture.argb[size_t(i)] & 255) + 20) columns.insert(i % 400);
    return int(columns.size());
  };
  const int whole = redColumns();
  ASSERT_GT(whole, 50);
  opened->setNonRectClipEntityId(face);
  opened->setNonRectClipOn();
  EXPECT_NEAR(redColumns(), whole / 2, 2);
}
