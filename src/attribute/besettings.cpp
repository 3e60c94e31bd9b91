#include "app/command.h"
#include "core/translation.h"
#include "editor/output.h"

namespace {

class CKvBesettingsCmd final : public RxCommand {
  int execute() override {
    kvedPrompt(Text{0, L"\nThere are no settings for the block editor."});
    return RTNORM;
  }
};
REGISTER_COMMAND(CKvBesettingsCmd);

}  // namespace
