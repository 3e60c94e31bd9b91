#include "app/dim_command.h"

#include "core/variables.h"

// With DIMASSOC 0 the dimension is exploded into separate objects, so its text can't be edited later.
bool CKvDimRxCommand::asksText() const { return isDimMode() || shortVariable(L"DIMASSOC") == 0; }

namespace {

// DIMLINEAR with a fixed direction.
template <int direction>
class PresetLinearDimension : public CKvDimRxCommand {
  int execute() override {
    const std::unique_ptr<RxCommand> linear = findRegistered<Maker<RxCommand>>("CKvDimlinearCmd")();
    dynamic_cast<CKvDimRxCommand&>(*linear).setDimTypeCode(direction);
    return linear->execute();
  }
};

struct CKvDimhorizontalCmd final : PresetLinearDimension<1> {};
struct CKvDimrotatedCmd final : PresetLinearDimension<2> {};
struct CKvDimverticalCmd final : PresetLinearDimension<3> {};

REGISTER_COMMAND(CKvDimhorizontalCmd);
REGISTER_COMMAND(CKvDimrotatedCmd);
REGISTER_COMMAND(CKvDimverticalCmd);

}  // namespace
