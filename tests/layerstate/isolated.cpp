/*
 * Isolates layers by command, tampers with the saved state, then checks that unisolating removes
 * that state yet keeps a later plottable change.
 */
#include "app/command.h"
#include "database/database.h"
#include "database/styles/layer_record.h"
#include "database/styles/layer_states.h"
#include "editor/current_space.h"
#include "entities/line.h"
#include "tests/editor/command_line.h"

using IsolatedLayers = CommandLine;

// A partner's file may tell anything of the layers before.
TEST_F(IsolatedLayers, ComeBackOnlyInWhatWasTaken) {
  lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(1, 0, 0)));
  type(L"ALL\n\n");
  findRegistered<Maker<RxCommand>>("CKvLayisoCmd")()->execute();
  OdDbLayerStateManager* states = curDatabase()->getLayerStateManager();
  // With kAll the state claims plottability too, so a restore that followed this mask would make
  // layer zero plottable again and fail the last check.
  ASSERT_EQ(states->setLayerStateMask(L"_LAYISO_STATE", OdDbLayerStateManager::kAll), eOk);
  open<OdDbLayerTableRecord>(curDatabase()->getLayerZeroId(), OdDb::kForWrite)->setIsPlottable(false);
  findRegistered<Maker<RxCommand>>("CKvLayunisoCmd")()->execute();
  EXPECT_FALSE(states->hasLayerState(L"_LAYISO_STATE"));
  EXPECT_FALSE(open<OdDbLayerTableRecord>(curDatabase()->getLayerZeroId())->isPlottable());
}
