// THICKEN: loose faces become solids of a given thickness.
#include "app/command.h"
#include "app/command_services.h"
#include "app/remembered.h"
#include "core/units.h"
#include "core/variables.h"
#include "editor/input.h"
#include "editor/output.h"
#include "editor/selection.h"
#include "solids/solid3d.h"
#include "windows/resources.h"

namespace {

constexpr Text askSurfaces{22787, L"\n选择要加厚的曲面: "}, noneSelected{22789, L"\n未选定曲面。"};
constexpr Text filtered{22786, L"\n已过滤 %d 个\n"}, askThickness{22788, L"指定厚度 <%s>: "};
constexpr Text failedText{22793, L"\n有 %d 个曲面不能以指定值加厚。对象自交。"};
constexpr Remembered<double> lastThickness(L"Thickness");

class CKvThickenCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"ThickenCmd"; }
  int execute() override;
};

int CKvThickenCmd::execute() {
  RxSelectSet selection = RxSelectSet::editable();
  selection.setSubentity(false);
  if (selection.impliedSelect() != kSelected && selection.userSelect(askSurfaces) != kSelected) {
    return kvutPrintf(noneSelected), RTCAN;
  }
  OdDbObjectIdArray surfaces;
  for (OdDbObjectId id : selection.ids()) {
    if (castTo<OdDbBody>(open<OdDbEntity>(id).get())) surfaces.append(id);
  }
  if (surfaces.length() < selection.length()) kvutPrintf(filtered, selection.length() - surfaces.length());
  if (surfaces.isEmpty()) return kvutPrintf(noneSelected), RTERROR;
  double thickness = lastThickness.get();
  kvedInitGet(0);
  const HostStatus status = kvedGetDist(nullptr, formatText(askThickness, kvdbRToS(thickness)), thickness);
  if (status != RTNORM && status != RTNONE) return status;
  if (std::abs(thickness) <= 1e-7) return RTCAN;
  int failed = 0;
  for (OdDbObjectId id : surfaces) {
    auto surface = open<OdDbBody>(id, OdDb::kForWrite);
    const BodyShape shape = surface ? modeller().thicken(surface->shape(), thickness, false) : nullptr;
    auto solid = std::make_unique<OdDb3dSolid>();
    if (!shape || solid->setShape(shape) != eOk || solid->isNull()) {
      ++failed;
      continue;
    }
    solid->setPropertiesFrom(surface.get());
    if (!appendEntityToCurrentSpace(std::move(solid)).isNull() && shortVariable(L"DELOBJ")) surface->erase();
  }
  if (failed) return kvutPrintf(failedText, failed), RTERROR;
  return lastThickness.set(thickness), RTNORM;
}

ANNOUNCE_COMMAND(CKvThickenCmd);

}  // namespace
