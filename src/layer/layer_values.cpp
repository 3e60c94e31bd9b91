#include "layer/layer_values.h"

#include <cmath>

#include "core/units.h"
#include "core/variables.h"
#include "database/symbol_names.h"
#include "layer/layer_command.h"
#include "linetype/lineweights.h"
#include "linetype/loaded_linetypes.h"
#include "prompts/name_lists.h"
#include "prompts/prompts.h"
#include "windows/resources.h"

static constexpr Text askLinetype{24873, L"\n输入已加载的线型名或 [?] <Continuous>: "};
static constexpr Text askLinetypesToList{24874, L"\n输入要列出的线型名 <*>: "};
static constexpr Text linetypeRefused{24966, L"\n线型名无效。\n"};
static constexpr Text linetypeMissing{24967, L"\n线型“%s”未找到。请用 LINETYPE 命令来加载。\n"};

OdDbObjectId askLayerLinetype() {
  OdString name;
  for (;;) {
    if (askNames(askLinetype, name) != RTNORM) return {};
    if (name.empty()) name = L"Continuous";
    if (name == L"?" || name == L"_?") {
      if (askNames(askLinetypesToList, name) == RTNORM) listLinetypes(name);
      return {};
    }
    const OdString plain = name.starts_with(L'_') ? name.mid(1) : name;
    if (isValidSymbolName(name) && !symbol::isByLayerName(plain) && !symbol::isByBlockName(plain)) break;
    printfTerminalLsp(linetypeRefused);
  }
  const OdDbObjectId linetype = loadedLinetype(name);
  if (linetype.isNull()) printfTerminalLsp(linetypeMissing, name);
  return linetype;
}

// ---- LWeight

static constexpr Text askWeight{24877, L"\n输入线宽 (0.0mm - 2.11mm): "},
    askWeightInches{24878, L"\n输入线宽 (0.0\" - 0.08\")): "};
static constexpr Text weightRefused{24970, L"\n线宽数无效。"}, needsWeight{24969, L"\n需要线宽单位中的权值。"};
static constexpr Text rounded{24880, L"\n线宽圆整为最近的有效值 %.2f mm"};
static constexpr Text roundedInches{24881, L"\n线宽圆整为最近的有效值  %.3f\""};
static constexpr Keywords weightWords{25110, L"? Default _? Default"};

std::optional<OdDb::LineWeight> askLayerLineweight() {
  const bool inches = shortVariable(L"LWUNITS", 1) == 0;
  double width = 0;
  for (;;) {
    kvedInitGet(kAnyText, weightWords);
    const HostStatus status = kvedGetReal(inches ? askWeightInches : askWeight, width);
    if (status == RTNORM && width >= 0) break;
    if (status == RTNORM) {
      printfTerminalLsp(weightRefused);
      continue;
    }
    if (status != RTKWORD) return std::nullopt;
    OdString word;
    kvedGetInput(word);
    if (equalNoCase(word, L"Default")) {
      width = 0;
      break;
    }
    if (word == L"?") {
      printLineweightList(!inches);
    } else {
      printfTerminalLsp(needsWeight);
    }
  }
  const NearestLineweight nearest(width, inches);
  if (nearest.isRounded) kvedPromptF(inches ? roundedInches : rounded, nearest.width);
  return nearest.weight;
}

// ---- TRansparency

static constexpr Text askTransparency{52600, L"\n输入透明度值(0-90):"};
static constexpr Text needsWhole{21105, L"\n需要 0 和 90 之间的整数.\n"};

std::optional<int> askLayerTransparency() {
  double value;
  for (;;) {
    OdString answer;
    if (kvedGetString(false, askTransparency, answer) != RTNORM || answer.empty()) return std::nullopt;
    const bool isNumber = kvdbDisToF(answer, kDecimal, value) == RTNORM && answer.find(L'-') == answer.npos;
    if (isNumber && value >= 0 && value <= 90 && value == std::floor(value)) break;
    printfTerminalLsp(needsWhole);
  }
  return int(value);
}

// ---- Plot style

static constexpr Text askPlotStyle{24925, L"\n输入打印样式名或 [?] <普通>: "};
static constexpr Text plotStyleHeading{24926, L"\n打印样式名:\n================="};
static constexpr Text notForLayers{24986, L"\n无法给图层指定%s打印样式。"}, unknownStyle{24987, L"\n未知打印样式。"};

OdString askLayerPlotStyle() {
  OdString name;
  for (;;) {
    if (askNames(askPlotStyle, name) != RTNORM) return {};
    if (name.empty()) name = L"Normal";
    if (name == L"?" || name == L"_?") {
      kvutPrintf(plotStyleHeading);
      for (const OdString& style : collectPlotStyleNames()) kvutPrintf(L"\n%s", style);
    } else if (symbol::isByLayerName(name) || symbol::isByBlockName(name)) {
      kvutPrintf(notForLayers, name);
    } else if (equalNoCase(name, L"Normal") || plotStyleNamed(name)) {
      break;
    } else {
      printfTerminalLsp(unknownStyle);
    }
  }
  return name;
}
