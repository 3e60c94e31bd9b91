// BESETTINGS: settings of the block editor.
#include "app/command.h"
#include "editor/output.h"

namespace {

class CKvBesettingsCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"besettingscmd"; }
  int execute() override {
    kvedPrompt(L"\nThe block editor has nothing to set.");
    return RTNORM;
  }
};
ANNOUNCE_COMMAND(CKvBesettingsCmd);

}  // namespace
