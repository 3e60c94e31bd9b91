#include "tablestyle/table_words.h"

#include "tables/table_style.h"

static constexpr std::pair<const wchar_t*, Text> cellStyles[] = {{OdDbTableStyle::kTitle, {27144, L"标题"}},
                                                                 {OdDbTableStyle::kHeader, {27145, L"表头"}},
                                                                 {OdDbTableStyle::kData, {27146, L"数据"}}};

OdString shownCellStyle(const OdString& name) {
  for (const auto& [known, shown] : cellStyles) {
    if (equalNoCase(known, name)) return shown;
  }
  return name;
}

OdString cellStyleOfShown(const OdString& text) {
  for (const auto& [known, shown] : cellStyles) {
    if (equalNoCase(OdString(shown), text)) return known;
  }
  return text;
}

static constexpr std::pair<OdValue::DataType, OdValue::UnitType> types[] = {
    {OdValue::kDouble, OdValue::kPercentage}, {OdValue::kGeneral, OdValue::kUnitless},
    {OdValue::k3dPoint, OdValue::kUnitless},  {OdValue::kDouble, OdValue::kCurrency},
    {OdValue::kDouble, OdValue::kAngle},      {OdValue::kDate, OdValue::kUnitless},
    {OdValue::kString, OdValue::kUnitless},   {OdValue::kDouble, OdValue::kUnitless},
    {OdValue::kLong, OdValue::kUnitless}};

CellData cellDataOf(OdValue::DataType type, OdValue::UnitType unit) {
  const auto found = std::find(std::begin(types), std::end(types), std::pair(type, unit));
  return found != std::end(types) ? CellData(found - std::begin(types)) : CellData::kGeneral;
}

std::pair<OdValue::DataType, OdValue::UnitType> typesOf(CellData data) {
  return types[std::clamp(int(data), 0, int(CellData::kCount) - 1)];
}

const Text cellDataNames[] = {{27148, L"百分比"}, {27026, L"常规"}, {27149, L"点"},
                              {27150, L"货币"},   {27151, L"角度"}, {27152, L"日期"},
                              {27027, L"文字"},   {27153, L"小数"}, {27154, L"整数"}};
const Text cellAlignmentNames[] = {{27135, L"左上"}, {27136, L"中上"}, {27137, L"右上"},
                                   {27138, L"左中"}, {27139, L"正中"}, {27140, L"右中"},
                                   {27141, L"左下"}, {27142, L"中下"}, {27143, L"右下"}};
const Text cellClassNames[] = {{27146, L"数据"}, {27147, L"标签"}};
const Text linearUnitNames[] = {{27155, L"(无)"}, {27156, L"当前单位"}, {27157, L"小数"}, {27158, L"建筑"},
                                {27159, L"工程"}, {27160, L"分数"},     {27161, L"科学"}};
const Text angularUnitNames[] = {{27155, L"(无)"},     {27156, L"当前单位"}, {27162, L"Decimal Degrees"},
                                 {27163, L"度/分/秒"}, {27164, L"百分度"},   {27165, L"弧度"},
                                 {27166, L"勘测单位"}};
const Text letterCaseNames[] = {
    {27155, L"(无)"}, {27175, L"大写"}, {27176, L"小写"}, {27177, L"首字母大写"}, {27178, L"标题大小写"}};

std::span<const wchar_t* const> cellDateFormats() {
  static constexpr const wchar_t* formats[] = {L"M/d/yyyy",
                                               L"dddd, MMMM dd, yyyy",
                                               L"MMMM d, yyyy",
                                               L"M/d/yy",
                                               L"yyyy-MM-dd",
                                               L"d-MMM-yy",
                                               L"M.d.yyyy",
                                               L"MMM. d, yy",
                                               L"d MMMM yyyy",
                                               L"dd.MM.yyyy",
                                               L"dd/MM/yyyy",
                                               L"yyyy/MM/dd",
                                               L"yyyy-M-d",
                                               L"MMMM yy",
                                               L"MMM-yy",
                                               L"M/d/yyyy h:mm tt",
                                               L"M/d/yyyy h:mm:ss tt",
                                               L"h:mm tt",
                                               L"h:mm:ss tt",
                                               L"HH:mm",
                                               L"HH:mm:ss",
                                               L"%#x",
                                               L"%#c",
                                               L"%x",
                                               L"%c",
                                               L"%X"};
  return formats;
}
