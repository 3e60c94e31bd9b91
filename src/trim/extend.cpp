#include "trim/trim_command.h"

namespace {

class CKvExtendCmd final : public CKvTrimCmd {
  int execute() override { return run(false); }
};

REGISTER_COMMAND(CKvExtendCmd);

}  // namespace
