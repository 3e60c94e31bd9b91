#include "app/command.h"
#include "core/translation.h"

namespace {

class CDviewCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"DviewCmd"; }
  int execute() override {
    kvutPrintf(Text{
        0, L"\nDVIEW is not available. Use VPOINT, or drag with Shift and the mouse wheel, to rotate the view.\n"});
    return RTNORM;
  }
};
REGISTER_COMMAND(CDviewCmd);

}  // namespace
