// LIST: prints the properties of the selected objects.
#include "app/command.h"
#include "database/open.h"
#include "editor/input.h"
#include "editor/selection.h"
#include "entities/entity.h"

namespace {

class ListCmd final : public RxCommand {
  int execute() override {
    SelectionSet selection;
    const HostStatus status = kvedSSGet(L":C:P", selection);
    for (OdDbObjectId id : selection.ids()) {
      if (kvedUsrBrk()) break;
      if (const auto entity = open<OdDbEntity>(id)) entity->list();
    }
    return status;
  }
};
REGISTER_COMMAND(ListCmd);

}  // namespace
