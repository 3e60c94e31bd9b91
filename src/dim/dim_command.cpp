#include "dim/dim_command.h"

#include <stdexcept>

#include "core/variables.h"

CKvDimRxCommand::CKvDimRxCommand() { lmutads::getVar(L"DIMLFAC", dimLfac_); }

namespace {

// DIMLINEAR with its direction preset.
template <int direction>
class PresetLinearDimension : public CKvDimRxCommand {
  int execute() override {
    auto* make = announced<Maker<RxCommand>>("CKvDimlinearCmd");
    if (!make) throw std::runtime_error("DIMLINEAR is missing");
    const std::unique_ptr<RxCommand> linear = make();
    dynamic_cast<CKvDimRxCommand&>(*linear).setDimTypeCode(direction);
    linear->execute();
    return RTNORM;
  }
};

struct CKvDimhorizontalCmd final : PresetLinearDimension<1> {
  const wchar_t* internalName() const override { return L"DIMHORIZONTALCMD"; }
};
struct CKvDimrotatedCmd final : PresetLinearDimension<2> {
  const wchar_t* internalName() const override { return L"DIMROTATEDCMD"; }
};
struct CKvDimverticalCmd final : PresetLinearDimension<3> {
  const wchar_t* internalName() const override { return L"DIMVERTICALCMD"; }
};

ANNOUNCE_COMMAND(CKvDimhorizontalCmd);
ANNOUNCE_COMMAND(CKvDimrotatedCmd);
ANNOUNCE_COMMAND(CKvDimverticalCmd);

}  // namespace
