// The command OOPS: restores the objects that ERASE removed last, also after other commands.
#include "annotation/scale_representations.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "core/translation.h"
#include "database/filer.h"
#include "database/symbol_tables.h"
#include "editor/command_stack.h"
#include "editor/input.h"
#include "entities/entity.h"
#include "host_commands.h"

namespace {

// Restores deleted styles, linetypes and blocks that a restored object uses.
class DeletedReferences final : public OdDbDwgFiler {
 public:
  void restoreReferencesOf(const OdDbObject& object) {
    object.dxfOutFields(*this);
    while (!found_.empty()) {
      const OdDbObjectId id = found_.back();
      found_.pop_back();
      auto deleted = open<OdDbSymbolTableRecord>(id, OdDb::kForWrite, kOpenErased);
      if (!deleted || !id.isErased()) continue;
      renameIfTaken(*deleted);
      if (deleted->erase(false) == eOk) deleted->dxfOutFields(*this);
    }
  }

 private:
  void wrHardPointerId(OdDbObjectId id) override {
    if (id && id.isErased()) found_.push_back(id);
  }
  static void renameIfTaken(OdDbSymbolTableRecord& record) {
    const auto table = open<OdDbSymbolTable>(record.ownerId());
    const OdString name = record.getName();
    for (int i = 2; table && table->has(record.getName()); ++i) record.setName(formatText(L"%s_%d", name, i));
  }
  std::vector<OdDbObjectId> found_;
};

void oops() {
  int count = 0;
  for (OdDbObjectId id : lastErasedEntities()) {
    auto entity = open<OdDbEntity>(id, OdDb::kForWrite, kOpenErased | kOpenOnLockedLayer);
    if (!entity || !id.isErased() || entity->erase(false) != eOk) continue;
    DeletedReferences().restoreReferencesOf(*entity);
    restoreScalesOf(*entity);
    if (const auto* reference = castTo<OdDbBlockReference>(entity.get()))
      for (const OdDbAttribute* attribute : reference->attributes()) restoreScalesOf(*attribute);
    ++count;
  }
  if (!count) return kvutPrintf(Text{0, L"\nThere is nothing to restore."});
  kvutPrintf(Text{0, L"\n%d found"}, count);
}

}  // namespace

void addOopsCommand() { addHostCommand(L"OOPS", oops); }
