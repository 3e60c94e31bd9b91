#include "app/command.h"
#include "editor/command_stack.h"
#include "editor/selection.h"
#include "entities/entity.h"

namespace {

class CEraseCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"EraseCmd"; }
  int execute() override;
};

int CEraseCmd::execute() {
  SelectionSet selection;
  const HostStatus status = kvedSSGet(L"_:L:R:C:P:U:A", selection);
  if (status != RTNORM) return status;
  OdDbObjectIdArray erased;
  for (const SelectedObject& object : selection) {
    auto entity = open<OdDbEntity>(object.id, OdDb::kForWrite);
    if (entity && entity->erase() == eOk) erased.append(object.id);
  }
  lmdbSetCommandEraseEntity(erased);
  return RTNORM;
}

ANNOUNCE_COMMAND(CEraseCmd);

}  // namespace
