// -RENAME, and RENAME when a program starts it.
#include "app/command.h"
#include "database/database.h"
#include "database/symbol_names.h"
#include "editor/document.h"
#include "editor/input.h"
#include "names/renamable.h"
#include "prompts/prompts.h"

namespace {

constexpr Text askKind{27449,
                       L"输入要重命名的对象类型\n"
                       L"[块(B)/标注样式(D)/图层(LA)/线型(LT)/材质(M)/样式(S)/UCS(U)/视图(VI)/视口(VP)]: "};
constexpr Text askKindOrPlotStyle{
    27448,
    L"输入要重命名的对象类型\n"
    L"[块(B)/标注样式(D)/图层(LA)/线型(LT)/材质(M)/打印样式(P)/文字样式(S)/UCS(U)/视图(VI)/视口(VP)]: "};
constexpr Keywords kinds{30088,
                         L"Block LAyer LType Style VIew Ucs VPort Dimstyle Material multileadeRstyle "
                         L"_Block LAyer LType Style VIew Ucs VPort Dimstyle Material multileadeRstyle"};
constexpr Keywords kindsAndPlotStyle{
    30087,
    L"Block LAyer LType textStyle VIew Ucs VPort Dimstyle Plotstyle Material multileadeRstyle "
    L"_Block LAyer LType textStyle VIew Ucs VPort Dimstyle Plotstyle Material multileadeRstyle"};
constexpr Text layerExists{23901, L"图层 (名为“%s”) 已存在。"};
constexpr Text linetypeExists{23902, L"\n线型 (名为“%s”) 已存在。"};
constexpr Text notInPlotStyleTable{23903, L"\n在活动打印样式表中找不到打印样式“%s”。"};

HostStatus askName(const OdString& prompt, OdString& name) {
  const HostStatus status = kvedGetString(true, prompt, name);
  name.trim();
  return status == RTNONE ? RTNORM : status;
}

HostStatus askOldName(const RenamableKind& kind, OdString& name) {
  const bool keepsStrangeNames = kind.isPlotStyle() || std::wstring_view(kind.word) == L"Material";
  for (;;) {
    if (askName(kind.askOldName(), name) != RTNORM || name.empty()) return RTCAN;
    const bool isValid = kind.isValidName(name) || (kind.table && kind.has(name));  // as other programs write them
    if (!isValid && !keepsStrangeNames) {
      printfTerminalLsp(L"\n%s", kind.saysBadName());
      continue;
    }
    if (isValid && !kind.mayRename(name)) {
      printfTerminalLsp(L"\n%s", kind.saysFixed(name));
      if (!kind.table) continue;
      return RTCAN;
    }
    if (kind.has(name)) return RTNORM;
    printfTerminalLsp(L"%s", kind.saysMissing(name));
  }
}

HostStatus askNewName(const RenamableKind& kind, const OdString& oldName, const OdArray<OdString>& plotStyles,
                      OdString& name) {
  for (;;) {
    if (askName(kind.askNewName(), name) != RTNORM || name.empty()) return RTCAN;
    if (name.size() > 255) {
      printfTerminalLsp(L"\n%s", kind.saysBadName());
      continue;
    }
    if (equalNoCase(name, oldName)) return RTNORM;
    applyExtnamesCase(name);
    const bool isOffered = plotStyles.contains(name);
    if (!kind.isValidName(name)) {
      if (isOffered) return RTNORM;
      if (kind.isPlotStyle()) {
        printfTerminalLsp(notInPlotStyleTable, name);
      } else {
        printfTerminalLsp(L"\n%s", kind.saysBadName());
      }
      continue;
    }
    const bool isLayerZero = kind.table == &OdDbDatabase::getLayerTableId && symbol::isLayerZeroName(name);
    const bool isContinuous = kind.table == &OdDbDatabase::getLinetypeTableId && symbol::isContinuousName(name);
    if (isLayerZero || isContinuous) {
      printfTerminalLsp(isLayerZero ? layerExists : linetypeExists, name);
      return RTCAN;
    }
    if (!kind.mayRename(name)) {
      printfTerminalLsp(L"%s", kind.saysFixedTo(oldName, name));
      continue;
    }
    if (kind.has(name)) {
      printfTerminalLsp(L"%s", kind.saysTaken(name));
      return RTCAN;
    }
    if (!kind.isPlotStyle() || isOffered) return RTNORM;
    printfTerminalLsp(notInPlotStyleTable, name);
  }
}

class renameCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"-RENAMECMD"; }
  int execute() override { return renameAtCommandLine(); }
};
ANNOUNCE_COMMAND(renameCmd);

}  // namespace

HostStatus renameAtCommandLine() {
  const OdDbDatabase* drawing = curDatabase();
  if (!drawing) return RTCAN;
  const bool namesPlotStyles = !drawing->plotStyleMode();
  OdString word, oldName, newName;
  kvedInitGet(0, namesPlotStyles ? kindsAndPlotStyle : kinds);
  const HostStatus status = kvedGetKword(namesPlotStyles ? askKindOrPlotStyle : askKind, word);
  if (status != RTNORM) return status;
  const RenamableKind* kind = renamableKind(word);
  if (!kind) return RTCAN;
  OdArray<OdString> plotStyles;
  if (kind->isPlotStyle()) plotStyles = freePlotStyleNames().value_or(plotStyles);
  if (askOldName(*kind, oldName) != RTNORM || askNewName(*kind, oldName, plotStyles, newName) != RTNORM) return RTCAN;
  if (kind->rename(oldName, newName) == eOk) return RTNORM;
  printfTerminalLsp(L"%s", kind->saysFixedTo(oldName, newName));
  return RTCAN;
}
