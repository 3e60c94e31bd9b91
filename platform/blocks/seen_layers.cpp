#include "blocks/seen_layers.h"

#include <unordered_map>

#include "database/database.h"
#include "database/styles/layer_record.h"
#include "entities/viewport.h"

namespace {
const SeenLayers* innermost = nullptr;
OdDbObjectId lookedThrough;
}  // namespace

struct SeenLayers::Known {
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

SeenLayers::SeenLayers(const OdDbEntity& reference)
    : outer_(innermost),
      known_(outer_ ? outer_->known_ : std::make_shared<Known>(reference.blockTableRecord().database())),
      layer_(outer_ ? outer_->layerOf(reference) : reference.layerId()) {
  innermost = this;
}
SeenLayers::~SeenLayers() { innermost = outer_; }

OdDbObjectId SeenLayers::layerOf(const OdDbEntity& part) const {
  return part.layerId().isNull() || part.layerId() == known_->zero ? layer_ : part.layerId();
}

bool SeenLayers::areAsked() { return innermost; }
bool SeenLayers::show(const OdDbEntity& part) {
  if (!innermost) return true;
  const Known::State state = innermost->known_->of(innermost->layerOf(part));
  // If a layer is off, nested references on it remain visible.
  return !state.isFrozen && (!state.isOff || !part.blockTableRecord().isNull());
}

SeenLayers::Ignored::Ignored() : before_(std::exchange(innermost, nullptr)) {}
SeenLayers::Ignored::~Ignored() { innermost = before_; }

SeenLayers::Through::Through(OdDbObjectId viewport) : before_(std::exchange(lookedThrough, viewport)) {}
SeenLayers::Through::~Through() { lookedThrough = before_; }

bool isAsPaper(const OdCmEntityColor& color) {
  const OdCmEntityColor turns = OdCmEntityColor::fromIndex(7);
  return color != turns && color.rgb() == turns.rgb();
}
