#include "trim/trim_command.h"

namespace {

class CKvExtendCmd final : public CKvTrimCmd {
  const wchar_t* internalName() const override { return L"ExtendCmd"; }
  int execute() override { return run(false); }
};

ANNOUNCE_COMMAND(CKvExtendCmd);

}  // namespace
