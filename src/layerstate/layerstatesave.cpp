#include "app/command.h"
#include "database/styles/layer_states.h"
#include "layerstate/exported_commands.h"
#include "layerstate/new_state_dialog.h"
#include "layerstate/saved_states.h"

namespace {

class CKvLayerstateSaveCmd final : public RxCommand {
 public:
  int execute() override {
    NewStateDialog dialog;
    if (dialog.DoModal() != IDOK) return RTCAN;
    return saveState(dialog.name, dialog.description, OdDbLayerStateManager::kAll) ? RTNORM : RTERROR;
  }
};

REGISTER_COMMAND(CKvLayerstateSaveCmd);

}  // namespace

int kvStartLayerStateSaveCmd() { return CKvLayerstateSaveCmd().execute() == RTNORM; }
