#include "app/command.h"
#include "core/translation.h"
#include "editor/output.h"

namespace {

class CKvBesettingsCmd final : public RxCommand {
  int execute() override {
    kvedPrompt(Text{8800021, L"\nThe block editor has nothing to set."});
    return RTNORM;
  }
};
ANNOUNCE_COMMAND(CKvBesettingsCmd);

}  // namespace
