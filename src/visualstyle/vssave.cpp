#include "app/command.h"
#include "core/variables.h"
#include "database/database.h"
#include "database/styles/visual_style.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "editor/input.h"
#include "editor/output.h"
#include "prompts/prompts.h"
#include "visualstyle/styles.h"
#include "windows/resources.h"

namespace {

constexpr Text isWireframe{23427, L"\n当前视觉样式是二维线框视觉样式，因此不能保存。"};
constexpr Text askName{23428, L"\n将当前视觉样式另存为或 [?]: "};
constexpr Text invalidName{23429, L"“%s”是无效的视觉样式名称。\n 以下字符在视觉样式名称中无效:  <>/\":;?*|,='"};
constexpr Text needsModel{23430, L"\n** 模型空间视口必须为当前视口以保存视觉样式 **"};
constexpr Text isBuiltIn{23431, L"** 不能覆盖默认视觉样式“%s”。请输入其他名称。**"}, exists{23432, L"“%s”已存在"};
constexpr Text isInUse{23433, L"\n视觉样式“%s”正在使用，因此不能替换。"};
constexpr Text askReplace{23434, L"\n是否替换现有视觉样式？[是(Y)/否(N)/重试(T)] <重试>: "};
constexpr Keywords replaceOptions{35086, L"Yes No Try _Yes No Try"};

class CKvVSSaveCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"VSSaveCmd"; }
  int execute() override;
  static HostStatus askForName(OdDbObjectId current, OdString& name);
};

int CKvVSSaveCmd::execute() {
  if (!lmutads::isModelSpace()) return kvutPrintf(needsModel), RTNORM;
  const OdDbObjectId current = styleOfCurrentViewport();
  const auto style = open<OdDbVisualStyle>(current);
  if (!style) return RTNONE;
  if (style->type() == OdGiVisualStyle::k2DWireframe) return kvutPrintf(isWireframe), RTNORM;
  OdString name;
  if (const HostStatus status = askForName(current, name); status != RTNORM) return status;
  // Known under this key already: it is only made current.
  for (const VisualStyleEntry& entry : visualStyles())
    if (entry.isBuiltIn && equalNoCase(entry.name, name)) return setViewportVisualStyleChecked(entry.id), RTNORM;
  const OdDbObjectId saved = storeVisualStyle(name, style->description(), style.get());
  if (!saved) return RTERROR;
  setViewportVisualStyleChecked(saved);
  return RTNORM;
}

HostStatus CKvVSSaveCmd::askForName(OdDbObjectId current, OdString& name) {
  for (;;) {
    kvedInitGet(kNoEnter);
    if (kvedGetString(true, askName, name) != RTNORM) return RTCAN;
    name.trim(L" ");
    if (name.empty()) continue;
    const auto styles = visualStyles();
    if (name == L"?") {
      for (const VisualStyleEntry& style : styles) kvutPrintf(L"\n%s", style.shownName);
      kvutPrintf(L"\n");
      continue;
    }
    if (name.find_first_of(L"\\<>/\":;?*|,='") != name.npos) {
      printfTerminalLsp(invalidName, name);
      continue;
    }
    const auto same = std::ranges::find_if(styles, [&](const auto& s) { return equalNoCase(s.shownName, name); });
    if (same == styles.end()) return RTNORM;
    if (same->isBuiltIn) {
      printfTerminalLsp(isBuiltIn, name);
      continue;
    }
    kvutPrintf(exists, name);
    OdString answer;
    kvedInitGet(0, replaceOptions);
    const HostStatus status = kvedGetKword(askReplace, answer);
    if (status == RTNORM && answer == L"No") return RTCAN;
    if (status != RTNORM || answer != L"Yes") continue;
    if (same->id != current) return RTNORM;
    kvutPrintf(isInUse, name);
    return RTCAN;
  }
}

ANNOUNCE_COMMAND(CKvVSSaveCmd);

}  // namespace
