#include "app/command.h"
#include "editor/input.h"
#include "editor/output.h"
#include "editor/views.h"
#include "view/view_fitting.h"
#include "windows/resources.h"

namespace {

constexpr Text askBase{25966, L"指定基点或位移: "}, needsPoints{25967, L"\n需要两点或后跟 ENTER 的位移。"};
constexpr Text askSecond{25968, L" 指定第二点: "}, needsSecond{25969, L"\n需要两点或后跟 ENTER 的位移。\n"};

class tarn_PanCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"-PANCMD"; }
  int execute() override;
  static HostStatus ask(const OdGePoint3d* base, const Text& prompt, const Text& otherwise, OdGePoint3d& point);
};

// Enter counts with a base only.
HostStatus tarn_PanCmd::ask(const OdGePoint3d* base, const Text& prompt, const Text& otherwise, OdGePoint3d& point) {
  for (;;) {
    kvedInitGet(kNoLimits | kNoObjectSnap);
    const HostStatus status = kvedGetPoint(base, prompt, point);
    if (status == RTNORM || status == RTCAN || (base && status == RTNONE)) return status;
    kvutPrintf(otherwise);
    noteRefusal();
  }
}

int tarn_PanCmd::execute() {
  if (refusesLockedView()) return RTCAN;
  OdGePoint3d from, to;
  if (const HostStatus status = ask(nullptr, askBase, needsPoints, from); status != RTNORM) return status;
  const HostStatus status = ask(&from, askSecond, needsSecond, to);
  if (status == RTCAN) return RTCAN;
  if (status == RTNONE) to = from, from = {};
  const ViewState view = currentView();
  return setViewHeightAt(view.height, view.center - (inDisplay(to) - inDisplay(from)));
}

ANNOUNCE_COMMAND(tarn_PanCmd);

}  // namespace
