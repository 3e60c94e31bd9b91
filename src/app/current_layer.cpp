#include "app/current_layer.h"

#include "database/database.h"
#include "database/styles/layer_record.h"
#include "editor/document.h"

UnlockedCurrentLayer::UnlockedCurrentLayer() {
  const OdDbDatabase* database = curDatabase();
  auto layer = open<OdDbLayerTableRecord>(database ? database->clayer() : OdDbObjectId());
  if (!layer || !layer->isLocked() || layer.upgradeOpen() != eOk) return;
  layer->setIsLocked(false);
  layer_ = layer->objectId();
}

UnlockedCurrentLayer::~UnlockedCurrentLayer() {
  if (auto layer = open<OdDbLayerTableRecord>(layer_, OdDb::kForWrite)) layer->setIsLocked(true);
}
