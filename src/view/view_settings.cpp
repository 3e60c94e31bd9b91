// -VIEW: category, layers, coordinate system and visual style of saved views.
#include "core/variables.h"
#include "database/styles/layer_states.h"
#include "database/styles/visual_style.h"
#include "database/symbol_names.h"
#include "editor/input.h"
#include "editor/output.h"
#include "prompts/prompts.h"
#include "view/named_view.h"
#include "view/view_command_line.h"
#include "visualstyle/styles.h"
#include "windows/resources.h"

namespace {

constexpr Keywords options{
    35074, L"Background Categorize Layer Section Ucs Visual _Background Categorize Layer Section Ucs Visual"};
constexpr Text askOption{21424, L"输入选项 [背景(B)/分类(C)/图层快照(L)/活动截面(S)/UCS(U)/视觉样式(V)]: "};
constexpr Text nothingFound{21406, L"未找到匹配的视图名。"};

constexpr Text savedCategories{21425, L"\n已保存的类别:\n"}, noCategory{21426, L"\n类别名"};
constexpr Text askToCategorize{21427, L"\n输入要分类的视图名称或 [?]: "};
constexpr Text askCategory{21428, L"输入类别名，输入 * 代表无，或输入 [?]: <\"%s\"> "};
constexpr Text askCategoriesToList{21429, L"\n输入要列出的类别名 <*>: "}, invalidCategory{21430, L"\n类别名无效。"};

constexpr Text askForLayers{21431, L"输入要编辑图层快照的视图名称或 [?]: "};
constexpr Keywords layerOptions{35075, L"Save Delete Cancel _Save Delete Cancel"};
constexpr Text askLayerOption{21432, L"输入选项 [保存(S)/删除(D)] <取消>: "};

constexpr Text askUcs{21433, L"\n是否将当前 UCS 与命名视图一起保存？"};

constexpr Text askForStyle{21435, L"\n输入要编辑视觉样式的视图名称或 [?]: "};
constexpr Text askStyle{21436, L"\n输入视觉样式名称或输入 * 表示无，或 [?]: <%s>: "};
constexpr Text askStylesToList{21437, L"\n输入要列出的视觉样式名称 <*>: "},
    invalidStyle{21438, L"\n视觉样式名称无效。"};
constexpr Text noStyles{21439, L"\n  未找到匹配的视觉样式。"};

// Those of the others.
void listCategories(const OdString& view, const OdString& pattern) {
  kvutPrintf(savedCategories);
  std::set<OdString, LessNoCase> categories;
  for (OdDbObjectId id : namedViewIds()) {
    const auto other = open<OdDbViewTableRecord>(id);
    const OdString category = other->getCategoryName();
    if (equalNoCase(other->getName(), view)) continue;
    if (pattern.empty() || pattern == L"*" || pattern == L"?" || equalNoCase(pattern, category))
      categories.insert(category);
  }
  for (const OdString& category : categories)
    kvutPrintf(L"%s\n", category.empty() ? OdString(noCategory) : L"\n" + category);
}

void listStyles(const OdString& pattern) {
  bool isFound = false;
  for (const VisualStyleEntry& style : visualStyles()) {
    if (!pattern.empty() && pattern != L"*" && !equalNoCase(pattern, style.shownName)) continue;
    kvutPrintf(L"\n%s", style.shownName);
    isFound = true;
  }
  if (!isFound) kvutPrintf(L"%s", OdString(noStyles));
}

OdString styleNameOf(OdDbObjectId id) {
  if (id.isNull()) return L"*";
  for (const VisualStyleEntry& style : visualStyles())
    if (style.id == id) return style.shownName;
  return {};
}

}  // namespace

HostStatus CKvsubViewCmd::promptViewSettings() {
  for (;;) {
    OdString option;
    kvedInitGet(0, options);
    const HostStatus status = kvedGetKword(askOption, option);
    if (status != RTNORM) return status;
    if (option == L"Categorize") promptCategorizeView();
    if (option == L"Layer") promptLayerSnapshot();
    if (option == L"Ucs") promptUcsWithView();
    if (option == L"Visual") promptViewVisualStyle();
  }
}

HostStatus CKvsubViewCmd::askForView(const OdString& prompt, OdString& name) {
  for (;;) {
    if (const HostStatus status = kvedGetString(true, prompt, name); status != RTNORM) return status;
    if (name.trim().empty() || name == L"?") {
      promptListViews();
    } else if (openNamedView(name)) {
      return RTNORM;
    } else {
      printfTerminalLsp(L"%s", OdString(nothingFound));
    }
  }
}

HostStatus CKvsubViewCmd::promptCategorizeView() {
  OdString name, category;
  if (const HostStatus status = askForView(askToCategorize, name); status != RTNORM) return status;
  for (;;) {
    const OdString prompt = formatText(L"\n" + OdString(askCategory), openNamedView(name)->getCategoryName());
    if (const HostStatus status = kvedGetString(true, prompt, category); status != RTNORM) return status;
    category.trim();
    if (category.empty()) return RTNORM;
    if (category == L"?") {
      OdString pattern;
      if (kvedGetString(true, askCategoriesToList, pattern) == RTNORM) listCategories(name, pattern.trim());
    } else if (category == L"*" || isValidSymbolName(category)) {
      openNamedView(name, OdDb::kForWrite)->setCategoryName(category == L"*" ? OdString() : category);
      return RTNORM;
    } else {
      printfTerminalLsp(invalidCategory);
    }
  }
}

HostStatus CKvsubViewCmd::promptLayerSnapshot() {
  OdString name, option;
  if (const HostStatus status = askForView(L"\n" + OdString(askForLayers), name); status != RTNORM) return status;
  kvedInitGet(0, layerOptions);
  if (const HostStatus status = kvedGetKword(askLayerOption, option); status != RTNORM) return status;
  auto record = openNamedView(name, OdDb::kForWrite);
  if (option == L"Save") saveLayersWithView(*record, OdDbLayerStateManager::kOn);
  if (option == L"Delete") forgetLayersOfView(*record);
  return RTNORM;
}

HostStatus CKvsubViewCmd::promptUcsWithView() {
  bool withUcs = shortVariable(L"UCSVIEW") != 0;
  if (promptYesNo(askUcs, withUcs, withUcs) == RTCAN) return RTCAN;
  return lmutads::setVar(L"UCSVIEW", int(withUcs));
}

HostStatus CKvsubViewCmd::promptViewVisualStyle() {
  OdString name, typed;
  if (const HostStatus status = askForView(askForStyle, name); status != RTNORM) return status;
  for (;;) {
    const OdString prompt = formatText(askStyle, styleNameOf(openNamedView(name)->visualStyle()));
    if (const HostStatus status = kvedGetString(true, prompt, typed); status != RTNORM) return status;
    typed.trim();
    if (typed.empty()) return RTNORM;
    if (typed == L"?") {
      if (kvedGetString(true, askStylesToList, typed) == RTNORM) listStyles(typed.trim());
      continue;
    }
    const OdDbObjectId style = findVisualStyleByName(typed);
    if (typed == L"*" || style) {
      openNamedView(name, OdDb::kForWrite)->setVisualStyle(style);
      return RTNORM;
    }
    printfTerminalLsp(L"%s", OdString(invalidStyle));
  }
}
