#include "layer/typed_layer.h"

#include "core/wildcards.h"
#include "database/database.h"
#include "database/symbol_names.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "layer/layers.h"
#include "prompts/name_lists.h"
#include "prompts/prompts.h"
#include "windows/resources.h"

static constexpr Text askName{21032, L"\n输入图层名称或 [?]: "}, askPattern{21033, L"输入要列出的图层名称 <*>: "};
static constexpr Text noneFound{21034, L"未找到匹配的名称。\n"}, nameRefused{21035, L"图层名无效。\n"};
static constexpr Text askAnyName{28167, L"输入图层名称: "};
static constexpr Text askCreate{28168, L"图层不存在。是否创建它？ [是(Y)/否(N)] <是(Y)>: "};
static constexpr Text theseCharacters{21220, L"\n不支持以下字符:\n   \\ < > / ? \" : ; * | , = ` "};

void listLayers(const OdString& pattern) {
  bool found = false;
  for (const OdString& name : ownLayerNames()) {
    if (isHiddenLayer(name) || !kvutWcMatchEx(name, pattern.empty() ? OdString(L"*") : pattern)) continue;
    kvutPrintf(L"\n%s", name);
    found = true;
  }
  if (!found) kvutPrintf(noneFound);
}

HostStatus askExistingLayer(OdString& name) {
  for (;;) {
    const HostStatus status = kvedGetString(true, askName, name);
    if (status != RTNORM) return status;
    if (name.trim().empty()) return RTNONE;
    if (name == L"?") {
      OdString pattern;
      if (kvedGetString(true, askPattern, pattern) == RTNORM) listLayers(pattern.trim());
      continue;
    }
    const OdDbObjectId id = lmutads::layerName2Id(name);
    const OdString spelled = getSymbolRecordNameChecked(id);
    if (id && !isHiddenLayer(spelled) && spelled.find(L'|') == spelled.npos) return name = spelled, RTNORM;
    printfTerminalLsp(nameRefused);
  }
}

bool askOrMakeLayer(OdString& name) {
  for (;;) {
    if (kvedGetString(true, askAnyName, name) != RTNORM || name.empty()) return false;
    if (OdString(name).trim() == name && isValidSymbolName(name)) break;
    kvutPrintf(L"%s\n", OdString(theseCharacters));
  }
  if (lmutads::layerName2Id(name)) return true;
  bool yes = false;
  return askYesNo(askCreate, true, yes) == RTNORM && yes && makeWhiteLayerLikeCurrent(name);
}
