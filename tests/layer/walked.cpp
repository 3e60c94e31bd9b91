/*
 * Checks that layer changes made through WalkedLayers disappear while a WithoutTemporaryChanges
 * lives, return when it ends, and are undone once the WalkedLayers itself is gone.
 */
#include "database/database.h"
#include "database/styles/layer_record.h"
#include "layer/layers.h"
#include "layer/walked_layers.h"
#include "tests/editor/command_line.h"

using LayerWalk = CommandLine;

// Ctrl+S while objects are selected in it, and copies after a crash.
TEST_F(LayerWalk, FilesLackWhatItHides) {
  OdDbDatabase& drawing = *curDatabase();
  const OdDbObjectId zero = drawing.getLayerZeroId(), frozen = makeLayer(L"Frozen");
  // Frozen beforehand, so the walk has to thaw it and the undo has to freeze it again.
  open<OdDbLayerTableRecord>(frozen, OdDb::kForWrite)->setIsFrozen(true);
  const auto isAsBefore = [&] {
    return drawing.clayer() == zero && !open<OdDbLayerTableRecord>(zero)->isOff() &&
           open<OdDbLayerTableRecord>(frozen)->isFrozen();
  };
  const auto showsOther = [&] {
    return drawing.clayer() == frozen && open<OdDbLayerTableRecord>(zero)->isOff() &&
           !open<OdDbLayerTableRecord>(frozen)->isFrozen();
  };
  {
    WalkedLayers walked;
    // One flag per layer, zero first: false turns zero off, true thaws the frozen one.
    walked.show({false, true});
    walked.makeCurrent(frozen);
    EXPECT_TRUE(showsOther());
    {
      const WithoutTemporaryChanges writing;
      EXPECT_TRUE(isAsBefore());
    }
    EXPECT_TRUE(showsOther());
  }
  EXPECT_TRUE(isAsBefore());
}
