#include "app/command.h"
#include "core/variables.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "editor/input.h"
#include "editor/output.h"
#include "prompts/prompts.h"
#include "ucs/ucs_listing.h"
#include "view/view_fitting.h"
#include "viewport/plan_view.h"
#include "windows/resources.h"

namespace {

constexpr Text onlyInModelSpace{21296, L"\n**该命令只能在模型空间使用**\n"};
constexpr Text askOption{21290, L"输入选项 [当前 UCS(C)/UCS(U)/世界(W)] <当前 UCS>: "};
constexpr Keywords options{30073, L"Current Ucs World _Current Ucs World"};
constexpr Text askName{21291, L"\n输入 UCS 名称或 [?]: "};
constexpr Text invalidName{21293, L"\nUCS名无效 "}, notFound{21297, L"\n找不到UCS\"%s\""};

constexpr Text askNamesToList{21292, L"\n输入要列出的 UCS 名称<*>: "};
constexpr Text cancelled{21295, L"*取消*"};
constexpr Text currentIsWorld{21298, L"当前 UCS 名称：*世界*"}, currentHasNoName{21299, L"当前 UCS 名称：*没有名称*"};
constexpr Text currentName{21300, L"\n当前 UCS 名称：“%s”"};
constexpr Text savedSystems{21301, L"\n已保存的坐标系:"}, allSavedSystems{21303, L"\n已保存的坐标系\n"};
constexpr Text oneSystem{21302,
                         L"\n\"%s\"\n    原点 = (%s, %s, %s), X 轴 = (%s, %s, %s)\n    Y 轴 = (%s, %s, %s), Z 轴 = "
                         L"(%s, %s, %s)"};
constexpr Text noSuchSystem{21294, L"\n  找不到匹配的 UCS 名称 "}, noSystems{21304, L"\n  找不到匹配的UCS名称"};

class PlanCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"PLANCMD"; }
  int execute() override;
  static HostStatus planOfNamedUcs();
  static HostStatus list();
};

Opened<OdDbUCSTableRecord> savedUcs(const OdString& name) {
  return open<OdDbUCSTableRecord>(curDatabase()->getUCSTable()->getAt(name));
}

void printCurrentUcs() {
  OdString name;
  lmutads::getVar(L"UCSNAME", name);
  if (!name.empty()) return kvutPrintf(currentName, name);
  kvutPrintf(L"%s", OdString(shortVariable(L"WORLDUCS") == 1 ? currentIsWorld : currentHasNoName));
}

int PlanCmd::execute() {
  if (!lmutads::isModelSpace()) {
    kvutPrintf(onlyInModelSpace);
    return RTREJ;
  }
  if (refusesLockedView()) return RTCAN;
  for (;;) {
    kvedInitGet(0, options);
    OdString word;
    const HostStatus status = kvedGetKword(askOption, word);
    if (status == RTCAN) return RTNORM;
    if (status == RTNONE || word == L"Current") return planViewCurrentUcs(), RTNORM;
    if (status != RTNORM) continue;
    if (word == L"World") return planViewWorld(), RTNORM;
    if (word == L"Ucs") return planOfNamedUcs();
  }
}

HostStatus PlanCmd::planOfNamedUcs() {
  for (;;) {
    OdString name;
    if (kvedGetString(true, askName, name) != RTNORM || name.empty()) return RTNORM;
    if (name.find(L'?') != OdString::npos) {
      if (OdString(name).trim() != L"?") {
        kvutPrintf(L"%s", OdString(invalidName));
      } else if (list() != RTNORM) {
        return RTNORM;
      }
    } else if (const auto record = savedUcs(name)) {
      planViewOfUcsRecord(&*record);
      return RTNORM;
    } else {
      printfTerminalLsp(notFound, name);
    }
  }
}

HostStatus PlanCmd::list() {
  OdString name;
  if (kvedGetString(false, askNamesToList, name) != RTNORM) {
    kvutPrintf(L"%s", OdString(cancelled));
    return RTCAN;
  }
  kvedTextScr();
  printCurrentUcs();
  if (!name.empty() && name != L"*") {
    kvutPrintf(savedSystems);
    const auto record = savedUcs(name);
    record ? printUcsRecord(oneSystem, *record) : kvutPrintf(noSuchSystem);
    return RTNORM;
  }
  kvutPrintf(allSavedSystems);
  const OdDbObjectIdArray ids = savedUcsIds();
  if (ids.isEmpty()) kvutPrintf(noSystems);
  for (OdDbObjectId id : ids)
    if (const auto record = open<OdDbUCSTableRecord>(id)) printUcsRecord(oneSystem, *record);
  return RTNORM;
}

ANNOUNCE_COMMAND(PlanCmd);

}  // namespace
