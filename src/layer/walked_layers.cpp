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

// Sorts names that start with "!" or "_" first.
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
    const auto layer = open<OdDbLayerTableRecord>(id);
    WalkedLayer walked{id, layer->getName()};
    walked.before = {layer->isOff(), layer->isFrozen(), viewport && viewport->isLayerFrozenInViewport(id)};
    walked.now = {layer->isOff() || layer->isFrozen(), false, walked.before.isFrozenInViewport};
    walked.isDependent = layer->isDependent();
    walked.isInUse = used.count(id) || walked.isDependent || walked.name == L"0";
    layers.append(walked);
  }
  std::sort(layers.begin(), layers.end(), comesBefore);
  walking_.emplace(curDatabase(), [this](bool isOn) {
    if (isOn) currentBefore_ = curDatabase()->clayer();
    put(isOn);
  });
}

void WalkedLayers::put(bool isWalking) {
  // Before any layer is frozen again, as the current one can't be.
  if (!isWalking) curDatabase()->setClayer(currentBefore_);
  OdDbObjectIdArray frozen, thawed;
  for (const WalkedLayer& walked : layers) {
    const WalkedLayer::Look& look = isWalking ? walked.now : walked.before;
    auto layer = open<OdDbLayerTableRecord>(walked.id, OdDb::kForWrite);
    if (!layer) continue;
    layer->setIsOff(look.isOff);
    layer->setIsFrozen(look.isFrozen);
    (look.isFrozenInViewport ? frozen : thawed).append(walked.id);
  }
  if (viewport_) {
    kvedVPLayer(viewport_, frozen, false);
    kvedVPLayer(viewport_, thawed, true);
  }
  if (isWalking) curDatabase()->setClayer(current_);
}

void WalkedLayers::show(const std::vector<bool>& shown) {
  for (size_t i = 0; i < shown.size(); ++i) {
    WalkedLayer::Look& look = layers[i].now;
    if (look.isHidden() == shown[i]) look = {!shown[i] && !viewport_, false, !shown[i] && viewport_};
  }
  put(true);
}

void WalkedLayers::makeCurrent(OdDbObjectId layer) { curDatabase()->setClayer(current_ = layer); }

void WalkedLayers::purge(const OdDbObjectIdArray& unused) {
  {
    const WithoutTemporaryChanges asBefore;
    if (unused.contains(curDatabase()->clayer())) curDatabase()->setClayer(curDatabase()->getLayerZeroId());
    eraseLayers(unused);
  }
  std::erase_if(layers, [&](const WalkedLayer& walked) { return unused.contains(walked.id); });
}

void WalkedLayers::keep() {
  walking_.reset();
  put(true);
}
