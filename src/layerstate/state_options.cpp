// The option stAte of -LAYER.
#include "core/shown_path.h"
#include "core/variables.h"
#include "core/writing_failed.h"
#include "database/styles/layer_states.h"
#include "database/symbol_names.h"
#include "editor/refusal.h"
#include "layer/layer_command.h"
#include "layerstate/saved_states.h"
#include "layerstate/state_dialogs.h"
#include "prompts/prompts.h"
#include "services/folders.h"
#include "windows/file_dialog.h"
#include "windows/resources.h"

namespace {

constexpr Text askOption{24853, L"\n输入选项 [?/保存(S)/恢复(R)/编辑(E)/名称(N)/删除(D)/输入(I)/输出(EX)]: "};
constexpr Text heading{24929, L"\n图层状态\n-----------------------------"},
    askNewName{24909, L"\n输入新图层状态的名称: "};
constexpr Text nameRefused{24982, L"\n“%s”是无效的图层状态名。"}, exists{24983, L"\n图层状态名“%s”已经存在。"};
constexpr Text askProperty{24851,
                           L"\n输入要更改的状态\n[开(O)/冻结(F)/锁定(L)/打印(P)/新视口冻结(N)/颜色(C)/线型(T)/线宽(W)/"
                           L"透明度(TR)/打印样式(S)]: "};
constexpr Text propertyHeading{24932, L"\n状态"}, yesText{24933, L"是"}, noText{24934, L"否"};
constexpr Text askToRestore{24920, L"\n输入要恢复的图层状态名称或 [?]: "};
constexpr Text askToEdit{24919, L"\n输入要编辑的图层状态名称或 [?]: "};
constexpr Text askToRename{24918, L"\n输入要重命名的图层状态名称或 [?]: "};
constexpr Text askToDelete{24910, L"\n输入要删除的图层状态名称或 [?]: "}, unknown{24979, L"\n图层状态名未知。"};
constexpr Text cantRename{249981, L"\nCannot rename an Xref dependent layer state."};
constexpr Text cantDelete{249983, L"\nCannot delete an Xref dependent layer state."};
constexpr Text nameTaken{24978, L"\n无法重命名图层状态。\n%s 已经存在。"};
constexpr Text askToExport{24917, L"\n指定要输出的图层状态名称或 [?]: "},
    askExportFile{24916, L"输出状态文件名 <%s>: "};
constexpr Text cantExportReference{249982, L"\nCannot export an Xref dependent layer state."};
constexpr Text cantExport{24994, L"\n无法输出图层状态。\n"},
    askOverwrite{24897, L"\n%s已经存在，是否覆盖？[是(Y)/否(N)] <N>: "};
constexpr Text askImportFile{24915, L"\n指定输入文件名 <%s>: "}, chooseFile{24996, L"选择图层状态文件"};
constexpr Text askReplace{24913, L"\n是否替换现有的状态？[是(Y)/否(N)]? <N> "};
constexpr Text cantImport{24984, L"\n无法从提供的文件输入图层状态。\n"};
constexpr Keywords options{
    25061, L"? Save Restore Edit Name Delete Import EXport _? Save Restore Edit Name Delete Import EXport"};
constexpr Keywords properties{25062,
                              L"On Frozen Lock Plot Newvpfreeze Color lineType lineWeight TRansparency plotStyle _On "
                              L"Frozen Lock Plot Newvpfreeze Color lineType lineWeight TRansparency plotStyle"};

// In the order of the keywords.
struct Property {
  Text name;
  int bit;
};
constexpr Property propertyRows[] = {
    {{24935, L"开"}, OdDbLayerStateManager::kOn},
    {{24937, L"冻结"}, OdDbLayerStateManager::kFrozen},
    {{24938, L"锁定"}, OdDbLayerStateManager::kLocked},
    {{24939, L"打印"}, OdDbLayerStateManager::kPlot},
    {{24940, L"新视口冻结"}, OdDbLayerStateManager::kNewViewport},
    {{24941, L"颜色"}, OdDbLayerStateManager::kColor},
    {{24942, L"线型"}, OdDbLayerStateManager::kLineType},
    {{24943, L"线宽"}, OdDbLayerStateManager::kLineWeight},
    {{249531, L"TRansparency"}, OdDbLayerStateManager::kTransparency},
    {{24944, L"打印样式"}, OdDbLayerStateManager::kPlotStyle},
};

void listStates() {
  kvutPrintf(heading);
  for (const SavedState& state : savedStates()) kvutPrintf(L"\n%s", state.name);
}

// Each property typed is switched; Enter ends it. False: the user gave up.
bool askMask(int& mask) {
  for (;;) {
    kvutPrintf(propertyHeading);
    for (const Property& row : propertyRows) {
      kvutPrintf(L"\n%-20s%s", OdString(row.name), OdString(mask & row.bit ? yesText : noText));
    }
    kvedInitGet(0, properties);
    OdString word;
    const HostStatus status = kvedGetKword(askProperty, word);
    if (status != RTNORM) return status == RTNONE;
    if (const int property = chosenKeyword(properties)) mask ^= propertyRows[property - 1].bit;
  }
}

void save() {
  OdString name;
  for (;;) {
    if (askNames(askNewName, name) != RTNORM || name.empty()) return;
    if (!isValidSymbolName(name)) {
      printfTerminalLsp(nameRefused, name);
    } else if (hasState(name)) {
      printfTerminalLsp(exists, name);
    } else {
      break;
    }
  }
  int mask = OdDbLayerStateManager::kAll;
  if (askMask(mask)) saveState(name, {}, mask);
}

// A state that exists. Those of references are refused with a message, if there is one.
bool askState(const Text& prompt, OdString& name, const Text* refusal = nullptr) {
  while (askNames(prompt, name) == RTNORM && !name.empty()) {
    if (name == L"?" || name == L"_?") {
      listStates();
    } else if (!hasState(name)) {
      printfTerminalLsp(unknown);
    } else if (refusal && isFromReference(name)) {
      printfTerminalLsp(*refusal);
    } else {
      return true;
    }
  }
  return false;
}

void restore() {
  OdString name;
  if (askState(askToRestore, name)) restoreState(name);
}

void edit() {
  OdString name;
  int mask = 0;
  if (!askState(askToEdit, name) || layerStates().getLayerStateMask(name, mask) != eOk) return;
  if (askMask(mask)) layerStates().setLayerStateMask(name, mask);
}

void rename() {
  OdString name, newName;
  if (!askState(askToRename, name, &cantRename) || askNames(askNewName, newName) != RTNORM || newName.empty()) return;
  if (!isValidSymbolName(newName)) return printfTerminalLsp(nameRefused, newName);
  if (hasState(newName) && !equalNoCase(name, newName)) return kvutPrintf(nameTaken, newName);
  layerStates().renameLayerState(name, newName);
}

void deleteState() {
  OdString name;
  if (askState(askToDelete, name, &cantDelete)) layerStates().deleteLayerState(name);
}

// ---- Files

OdString withEnding(const OdString& name) {
  return equalNoCase(fileExtension(name), L".las") ? name : OdString(name + L".las");
}

void exportState() {
  OdString name, file;
  if (!askState(askToExport, name, &cantExportReference)) return;
  if (askNames(formatText(askExportFile, name), file) != RTNORM) return;
  if (file.starts_with(L'~')) {
    OdResBufList chosen;
    if (kvedGetFileNavDialog(L"Export Layer State", withEnding(name), L"las", L"LayerStates", kNewFile, chosen) !=
        RTNORM) {
      return;
    }
    file = chosen[0].text();
  } else {
    file = withEnding(file.empty() ? name : file);
    bool yes = true;
    if (fileExists(file)) getYesNoByString(formatText(askOverwrite, shownPath(file)), yes = false, yes);
    if (!yes) return;
  }
  const OdResult result = layerStates().exportLayerState(name, file);
  if (result == eFileAccessErr) return kvedRefuse(L"\n%s", writingFailed(file));
  if (result != eOk) printfTerminalLsp(cantExport);
}

void importState() {
  OdString drawing, folder, file;
  lmutads::getVar(L"DWGNAME", drawing);
  if (shortVariable(L"DWGTITLED")) lmutads::getVar(L"DWGPREFIX", folder);
  const OdString usual = folder + withoutExtension(drawing);
  if (askNames(formatText(askImportFile, usual), file) != RTNORM) return;
  if (file.starts_with(L'~')) {
    OdResBufList chosen;
    if (kvedGetFileNavDialog(chooseFile, withEnding(usual), L"las;dwg;dxf;dwt;dws", L"LayerStates", 0, chosen) !=
        RTNORM) {
      return;
    }
    file = chosen[0].text();
    if (!equalNoCase(fileExtension(file), L".las")) {
      importStatesOfDrawing(file, nullptr);
      return;
    }
  } else {
    file = withEnding(file.empty() ? usual : file);
  }
  OdString path, name;
  if (kvedFindFile(file, path) != RTNORM) path = file;
  OdDbLayerStateManager& states = layerStates();
  OdResult result = states.importLayerState(path, name);
  if (result == eDuplicateKey) {
    kvutPrintf(exists, name);
    bool yes = false;
    getYesNoByString(askReplace, false, yes);
    if (!yes) return;
    states.deleteLayerState(name);
    result = states.importLayerState(path, name);
  }
  if (result != eOk && result != eLinetypesMissing && result != ePlotStylesMissing) printfTerminalLsp(cantImport);
}

}  // namespace

void layerOptionState() {
  void (*const steps[])() = {listStates, save, restore, edit, rename, deleteState, importState, exportState};
  for (;;) {
    kvedInitGet(0, options);
    OdString word;
    if (kvedGetKword(askOption, word) != RTNORM) return;
    if (const int option = chosenKeyword(options)) steps[option - 1]();
  }
}
