#include "blocks/layer_visibility.h"

#include <unordered_map>

#include "database/database.h"
#include "database/styles/layer_record.h"
#include "entities/viewport.h"

namespace {
const LayerVisibility* innermost = nullptr;
OdDbObjectId lookedThrough;
}  // namespace

struct LayerVisibility::Known {
  struct State {
    bool isFrozen = false, isOff = false;
  };
  OdDbObjectId zero;
  OdDbObjectIdArray frozenThere;
  std::unordered_map<OdDbObjectId, State> states;

  explicit Known(OdDbDatabase* drawing) {
    if (!drawing) return;
    zero = drawing->getLayerZeroId();
    if (const auto viewport = open<OdDbViewport>(lookedThrough ? lookedThrough : drawing->activeViewportId()))
      frozenThere = viewport->getFrozenLayerList();
  }
  State of(OdDbObjectId layer) {
    const auto [at, isNew] = states.try_emplace(layer);
    if (!isNew) return at->second;
    if (const auto record = open<OdDbLayerTableRecord>(layer))
      at->second = {record->isFrozen() || frozenThere.contains(layer), record->isOff()};
    return at->second;
  }
};

LayerVisibility::LayerVisibility(const OdDbEntity& reference)
    : outer_(innermost),
      known_(outer_ ? outer_->known_ : std::make_shared<Known>(reference.blockTableRecord().database())),
      layer_(outer_ ? outer_->layerOf(reference) : reference.layerId()) {
  innermost = this;
}
LayerVisibility::~LayerVisibility() { innermost = outer_; }

OdDbObjectId LayerVisibility::layerOf(const OdDbEntity& part) const {
  return part.layerId().isNull() || part.layerId() == known_->zero ? layer_ : part.layerId();
}

bool LayerVisibility::areAsked() { return innermost; }
bool LayerVisibility::show(const OdDbEntity& part) {
  if (!innermost) return true;
  const Known::State state = innermost->known_->of(innermost->layerOf(part));
  // If a layer is off, nested references on it remain visible.
  return !state.isFrozen && (!state.isOff || !part.blockTableRecord().isNull());
}

LayerVisibility::Ignored::Ignored() : before_(std::exchange(innermost, nullptr)) {}
LayerVisibility::Ignored::~Ignored() { innermost = before_; }

LayerVisibility::Through::Through(OdDbObjectId viewport) : before_(std::exchange(lookedThrough, viewport)) {}
LayerVisibility::Through::~Through() { lookedThrough = before_; }
