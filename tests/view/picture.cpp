/*
 * Saves named views along with the state of the layers. A picture of a view must show the
 * drawing's present entities under the saved layers, and saving or forgetting the layers of a view
 * must leave alone any state that the user made.
 */
#include "../editor/command_line.h"
#include "database/block_record.h"
#include "database/styles/layer_record.h"
#include "database/styles/layer_states.h"
#include "entities/solid.h"
#include "graphics/pixels.h"
#include "view/named_view.h"

using SavedView = CommandLine;

// As the drawing is now, with the layers of the view.
TEST_F(SavedView, ShowsWhatIsThere) {
  OdDbDatabase& drawing = *document->database();
  // The corners run in a Z and not around the square, because a solid joins its second point to
  // the fourth. Going around would give a bow tie.
  auto square = std::make_unique<OdDbSolid>(OdGePoint3d(-1e3, -1e3, 0), OdGePoint3d(1e3, -1e3, 0),
                                            OdGePoint3d(-1e3, 1e3, 0), OdGePoint3d(1e3, 1e3, 0));
  square->setColorIndex(1);
  const OdDbObjectId id = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
                              ->appendOdDbEntity(std::move(square))
                              ->objectId();
  ASSERT_EQ(captureNamedView(L"all"), RTNORM);
  saveLayersWithView(*openNamedView(L"all", OdDb::kForWrite), 3);
  // Looks at the middle of the picture, which the square covers as long as it is shown.
  const auto isRed = [] { return pictureOf(*openNamedView(L"all"), 40, 30)->at(20, 15) == 0xFFFF0000; };
  EXPECT_TRUE(isRed());
  open<OdDbLayerTableRecord>(drawing.getLayerZeroId(), OdDb::kForWrite)->setIsOff(true);
  EXPECT_TRUE(isRed());
  // The layer was on in the view's saved state, so the picture stayed red. Making it must not
  // switch the layer on in the drawing itself.
  EXPECT_TRUE(open<OdDbLayerTableRecord>(drawing.getLayerZeroId())->isOff());
  // Entities aren't saved with a view, so an erased one is gone from its picture as well.
  open<OdDbSolid>(id, OdDb::kForWrite, kOpenOnLockedLayer)->erase();
  EXPECT_FALSE(isRed());
}

// A file may name a state that the user keeps for something else.
TEST_F(SavedView, ChangesOnlyItsOwnLayerState) {
  OdDbLayerStateManager& states = *document->database()->getLayerStateManager();
  states.saveLayerState(L"Print", OdDbLayerStateManager::kFrozen);
  ASSERT_EQ(captureNamedView(L"Plan"), RTNORM);
  const auto view = openNamedView(L"Plan", OdDb::kForWrite);
  view->setLayerState(L"Print");
  // Forgetting may cut the tie to "Print" but must not delete that state, which the view only
  // names.
  forgetLayersOfView(*view);
  EXPECT_TRUE(states.hasLayerState(L"Print"));
  view->setLayerState(L"Print");
  saveLayersWithView(*view, OdDbLayerStateManager::kOn);
  int mask = 0;
  states.getLayerStateMask(L"Print", mask);
  // Print was saved as kFrozen and the view with kOn, so an overwritten mask would show here. The
  // view moves to a state named after itself instead.
  EXPECT_EQ(mask, OdDbLayerStateManager::kFrozen);
  EXPECT_EQ(view->getLayerState(), L"ACAD_VIEWS_Plan");
  view->erase();
  ASSERT_EQ(captureNamedView(L"Plan"), RTNORM);  // one that is made anew takes its state again
  saveLayersWithView(*openNamedView(L"Plan", OdDb::kForWrite), OdDbLayerStateManager::kOn);
  EXPECT_EQ(openNamedView(L"Plan")->getLayerState(), L"ACAD_VIEWS_Plan");
}
