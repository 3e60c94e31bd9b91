#include "app/command.h"
#include "core/units.h"
#include "core/variables.h"
#include "editor/current_space.h"
#include "editor/current_ucs.h"
#include "editor/input.h"
#include "editor/output.h"
#include "prompts/prompts.h"
#include "view/view_fitting.h"
#include "view/viewpoint.h"
#include "windows/resources.h"

namespace {

constexpr Keywords options{35083, L"Rotate Tripod _Rotate Tripod"};
constexpr Text currentDirection{22678, L"\n当前视图方向:  VIEWDIR="};
constexpr Text askViewpoint{22679, L"指定视点或 [旋转(R)] <显示指南针和三轴架>: "};
constexpr Text askInPlane{22680, L"输入 XY 平面中与 X 轴的夹角 "}, askFromPlane{22681, L"输入与 XY 平面的夹角 "};
constexpr Text invalid{22682, L"\n输入无效。请重试。"},
    onlyInModelSpace{22685, L"\n** 该命令只能在模型空间中使用 **\n"};
constexpr Text toWorld{22683, L"\n*** 切换至 WCS ***"}, backToUcs{22684, L"\n*** 返回 UCS ***"};

class CKvVPointCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"VPointCmd"; }
  int execute() override;
  static HostStatus ask();
  static HostStatus rotate(const OdGeVector3d& now);
};

int CKvVPointCmd::execute() {
  if (refusesLockedView()) return RTCAN;
  if (!lmutads::isModelSpace()) {
    kvutPrintf(onlyInModelSpace);
    return RTREJ;
  }
  // The viewpoint counts in the WCS then.
  const bool leavesUcs = !shortVariable(L"WORLDUCS", 1) && shortVariable(L"WORLDVIEW") == 1;
  if (!leavesUcs) return ask();
  kvedPrompt(toWorld);
  const TemporaryUcs world{OdGeMatrix3d()};
  const HostStatus status = ask();
  kvedPrompt(backToUcs);
  return status;
}

HostStatus CKvVPointCmd::ask() {
  for (;;) {
    OdGeVector3d now;
    lmutads::getVar(L"VIEWDIR", now);
    kvedPrompt(OdString(currentDirection) + kvdbRToS(now.x) + L"," + kvdbRToS(now.y) + L"," + kvdbRToS(now.z) + L"\n");
    OdGePoint3d point;
    kvedInitGet(kNoLimits | kAnyText, options);
    const HostStatus status = kvedGetPoint(nullptr, askViewpoint, point);
    if (status == RTNORM) {
      if (point == OdGePoint3d::kOrigin) point.z = 1;
      return lookFrom(kvdbUcs2Wcs(point.asVector()));
    }
    if (status == RTNONE) return chooseViewpoint(), RTNORM;
    if (status != RTKWORD) return status;
    OdString word;
    kvedGetInput(word);
    if (equalNoCase(word, L"Rotate")) return rotate(now);
    if (equalNoCase(word, L"Tripod")) return chooseViewpoint(), RTNORM;
    printfTerminalLsp(invalid);
  }
}

HostStatus CKvVPointCmd::rotate(const OdGeVector3d& now) {
  OdGePoint3d base;
  lmutads::getVar(L"LASTPOINT", base);
  ViewpointAngles angles = anglesOf(now);
  const auto withDefault = [](const Text& prompt, double angle) {
    const OdString shown = kvdbRawAngToS(std::abs(angle));
    const bool isNegative = angle < -1e-8 && shown.find_first_of(L"123456789") != OdString::npos;
    return formatText(isNegative ? L"%s<-%s>: " : L"%s<%s>: ", OdString(prompt), shown);
  };
  const HostStatus first = kvedGetAngle(&base, withDefault(askInPlane, angles.fromX), angles.fromX);
  if (first == RTCAN) return RTCAN;
  const HostStatus second = kvedGetAngle(&base, withDefault(askFromPlane, angles.fromPlane), angles.fromPlane);
  if (second == RTCAN) return RTCAN;
  if (first == RTNONE && second == RTNONE) return RTNORM;
  return lookFrom(kvdbUcs2Wcs(directionOf(angles)));
}

ANNOUNCE_COMMAND(CKvVPointCmd);

}  // namespace
