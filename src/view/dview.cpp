#include "app/command.h"

namespace {

class CDviewCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"DviewCmd"; }
  int execute() override {
    kvutPrintf(L"\nNot implement yet.\n");
    return RTNORM;
  }
};
ANNOUNCE_COMMAND(CDviewCmd);

}  // namespace
