// Who uses what: layers, blocks, and anything that might be purged.
#include "database/block_record.h"
#include "database/drawing_state.h"
#include "database/filer.h"
#include "database/header_variables.h"
#include "database/styles/layer_record.h"

const DrawingState::Usage& DrawingState::usage() {
  if (usage_.asOf == changes) return usage_;
  usage_ = {changes, {}, {}};
  slots.forEach([&](const OdDbStub& slot) {
    if (slot.isErased()) return;
    if (OdDbObjectId layer = slot.object->layerId()) usage_.layers.insert(layer);
    if (OdDbObjectId block = slot.object->blockTableRecord()) {
      usage_.references[block].push_back(slot.object->objectId());
    }
  });
  return usage_;
}

bool OdDbLayerTableRecord::isInUse() const {
  return database() && database()->state().usage().layers.count(objectId());
}

OdDbObjectIdArray OdDbBlockTableRecord::getBlockReferenceIds(bool directOnly) const {
  OdDbObjectIdArray ids;
  if (!database()) return ids;
  const auto& references = database()->state().usage().references;
  std::vector<OdDbObjectId> blocks{objectId()};
  std::unordered_set<OdDbObjectId> seen{objectId()};
  for (size_t i = 0; i < blocks.size(); ++i) {
    auto found = references.find(blocks[i]);
    if (found == references.end()) continue;
    for (OdDbObjectId id : found->second) {
      ids.push_back(id);
      const OdDbObjectId owner = OpenedObject(id, OdDb::kForRead).object()->ownerId();
      if (!directOnly && seen.insert(owner).second) blocks.push_back(owner);
    }
  }
  return ids;
}

// Takes out of a set what objects refer to.
namespace {
class Referred final : public OdDbDwgFiler {
 public:
  explicit Referred(std::unordered_set<OdDbObjectId>& unused) : unused_(unused) {}
  void look(const OdDbObject& object) {
    object_ = object.objectId();
    object.dxfOutFields(*this);
  }
  void refers(OdDbObjectId id) {
    if (id != object_) unused_.erase(id);
  }

 private:
  // Layer states, filters and viewports only name layers.
  void wrSoftPointerId(OdDbObjectId id) override {
    if (id.objectClass() != OdDbLayerTableRecord::desc()) refers(id);
  }
  void wrHardPointerId(OdDbObjectId id) override { refers(id); }

  std::unordered_set<OdDbObjectId>& unused_;
  OdDbObjectId object_;
};
}  // namespace

void OdDbDatabase::purge(OdDbObjectIdArray& ids) const {
  std::unordered_set<OdDbObjectId> unused(ids.begin(), ids.end());
  Referred referred(unused);
  for (const HeaderValue& value : state_->header) {
    if (auto* id = std::get_if<OdDbObjectId>(&value)) referred.refers(*id);
  }
  for (const DimensionValue& value : state_->dimensionValues) {
    if (auto* id = std::get_if<OdDbObjectId>(&value)) referred.refers(*id);
  }
  state_->slots.forEach([&](const OdDbStub& slot) {
    if (!unused.empty() && !slot.isErased()) referred.look(*slot.object);
  });
  std::erase_if(ids, [&](OdDbObjectId id) { return !unused.count(id); });
}
