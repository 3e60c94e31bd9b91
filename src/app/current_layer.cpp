#include "app/current_layer.h"

#include "database/database.h"
#include "database/styles/layer_record.h"
#include "editor/document.h"

UnlockedCurrentLayer::UnlockedCurrentLayer() {
  OdDbDatabase* database = curDatabase();
  const OdDbObjectId current = database ? database->clayer() : OdDbObjectId();
  const auto layer = open<OdDbLayerTableRecord>(current);
  if (!layer || !layer->isLocked()) return;
  unlocked_.emplace(database, [current](bool isOn) {
    if (const auto changed = open<OdDbLayerTableRecord>(current, OdDb::kForWrite)) changed->setIsLocked(!isOn);
  });
}
