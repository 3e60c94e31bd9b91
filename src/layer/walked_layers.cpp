#include "layer/walked_layers.h"

#include "database/block_record.h"
#include "database/database.h"
#include "database/styles/layer_record.h"
#include "editor/document.h"
#include "editor/output.h"
#include "editor/views.h"
#include "entities/entity.h"
#include "entities/viewport.h"
#include "layer/layers.h"

// Names that begin with a sign come first.
static bool comesBefore(const WalkedLayer& a, const WalkedLayer& b) {
  const auto isSign = [](const OdString& name) { return name.starts_with(L'!') || name.starts_with(L'_'); };
  return isSign(a.name) != isSign(b.name) ? isSign(a.name) : compareForSorting(a.name, b.name) < 0;
}

WalkedLayers::WalkedLayers() : current_(curDatabase()->clayer()) {
  std::unordered_set<OdDbObjectId> used;
  forEachObject([&](const OdDbBlockTableRecord&, const OdDbEntity& entity) { used.insert(entity.layerId()); });
  if (worksInViewport()) viewport_ = kvedGetCurViewportObjectId();
  const auto viewport = open<OdDbViewport>(viewport_);
  for (OdDbObjectId id : curDatabase()->getLayerTable()->newIterator()) {
    auto layer = open<OdDbLayerTableRecord>(id);
    WalkedLayer walked{id, layer->getName()};
    walked.wasOff = layer->isOff(), walked.wasFrozen = layer->isFrozen();
    walked.wasFrozenInViewport = viewport && viewport->isLayerFrozenInViewport(id);
    walked.isHidden = walked.wasOff || walked.wasFrozen || walked.wasFrozenInViewport;
    walked.isDependent = layer->isDependent();
    walked.isInUse = used.count(id) || walked.isDependent || walked.name == L"0";
    if (walked.wasFrozen && layer.upgradeOpen() == eOk) layer->setIsFrozen(false), layer->setIsOff(true);
    layers.append(walked);
  }
  std::sort(layers.begin(), layers.end(), comesBefore);
}

void WalkedLayers::show(WalkedLayer& walked, bool on) const {
  if (walked.isHidden == !on) return;
  walked.isHidden = !on;
  auto layer = open<OdDbLayerTableRecord>(walked.id, OdDb::kForWrite);
  if (!layer) return;
  layer->setIsOff(!on && !viewport_);
  if (viewport_) kvedVPLayer(viewport_, {walked.id}, on);
}

void WalkedLayers::restore() const {
  if (current_.isResident()) curDatabase()->setClayer(current_);
  OdDbObjectIdArray frozen, thawed;
  for (const WalkedLayer& walked : layers) {
    auto layer = open<OdDbLayerTableRecord>(walked.id, OdDb::kForWrite);
    if (!layer) continue;
    layer->setIsOff(walked.wasOff);
    layer->setIsFrozen(walked.wasFrozen);
    (walked.wasFrozenInViewport ? frozen : thawed).append(walked.id);
  }
  if (viewport_) {
    kvedVPLayer(viewport_, frozen, false);
    kvedVPLayer(viewport_, thawed, true);
  }
  lmutads::KvedRegen();
}

void WalkedLayers::forget(OdDbObjectId layer) {
  std::erase_if(layers, [&](const WalkedLayer& walked) { return walked.id == layer; });
}
