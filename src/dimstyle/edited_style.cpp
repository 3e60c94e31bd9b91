#include "dimstyle/edited_style.h"

#include "annotation/annotative.h"
#include "database/database.h"
#include "database/symbol_names.h"
#include "dimstyle/records.h"
#include "editor/document.h"

namespace {

// Settings that are stored in extended data, as the style record has no field for them.
struct Setting {
  const wchar_t* application;
  int variable, group;
};
constexpr Setting breakSetting{L"ACAD_DSTYLE_DIMBREAK", 391, 1040}, jogSetting{L"ACAD_DSTYLE_DIMJAG", 388, 1040},
    alignmentSetting{L"ACAD_DSTYLE_DIMTALN", 392, 1070};

double read(const OdDbDimStyleTableRecord& record, const Setting& setting, double otherwise) {
  const OdResBufList data = record.xData(setting.application);
  return data.size() > 2 && data[1].integer() == setting.variable ? data[2].real() : otherwise;
}

void store(OdDbDimStyleTableRecord& record, const Setting& setting, double value) {
  kvdbRegApp(setting.application);
  const OdResBuf stored = setting.group == 1070 ? OdResBuf(1070, int(value)) : OdResBuf(1040, value);
  record.setXData({{1001, setting.application}, {1070, setting.variable}, stored});
}

}  // namespace

EditedStyle EditedStyle::of(const OdDbDimStyleTableRecord& record) {
  EditedStyle style;
  style.takeValues(record);
  style.name = record.getName();
  style.isAnnotative = getObjectAnnotative(&record);
  style.breakSize = read(record, breakSetting, curDatabase()->measurement() == 0 ? 0.125 : 3.75);
  style.jogHeight = read(record, jogSetting, 1.5);
  style.alignsDecimals = read(record, alignmentSetting, 0) == 1;
  return style;
}

void EditedStyle::takeValues(const DimensionSettings& settings) {
  for (size_t i = 0; i < size_t(Dim::kCount); ++i) values.setValue(Dim(i), settings.value(Dim(i)));
}

void EditedStyle::storeIn(OdDbDimStyleTableRecord& record) const {
  const EditedStyle now = of(record);
  for (size_t i = 0; i < size_t(Dim::kCount); ++i) {
    if (values.value(Dim(i)) != now.values.value(Dim(i))) record.setValue(Dim(i), values.value(Dim(i)));
  }
  if (breakSize != now.breakSize) store(record, breakSetting, breakSize);
  if (jogHeight != now.jogHeight) store(record, jogSetting, jogHeight);
  if (alignsDecimals != now.alignsDecimals) store(record, alignmentSetting, alignsDecimals);
  setDimStyleAnnotative(record, isAnnotative);
}

void EditedStyle::follow(const EditedStyle& before, const EditedStyle& after) {
  for (size_t i = 0; i < size_t(Dim::kCount); ++i) {
    if (values.value(Dim(i)) == before.values.value(Dim(i))) values.setValue(Dim(i), after.values.value(Dim(i)));
  }
  const auto take = [](auto& own, const auto& old, const auto& now) {
    if (own == old) own = now;
  };
  take(breakSize, before.breakSize, after.breakSize);
  take(jogHeight, before.jogHeight, after.jogHeight);
  take(alignsDecimals, before.alignsDecimals, after.alignsDecimals);
}
