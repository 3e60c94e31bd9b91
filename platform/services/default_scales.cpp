#include "services/default_scales.h"

#include "annotation/annotative.h"
#include "core/units.h"
#include "core/value_format.h"
#include "database/database.h"
#include "database/layout.h"

static void (*showDialog)() = nullptr;
static void (*fillListOfNew)(OdDbDatabase&) = nullptr;

void setScaleListEditDialogFun(void (*show)()) { showDialog = show; }

bool editDefaultScaleList() {
  if (showDialog) showDialog();
  return showDialog != nullptr;
}

void setScalesOfNewDrawings(void (*add)(OdDbDatabase&)) { fillListOfNew = add; }

void addUsualScales(OdDbDatabase& newDrawing) {
  if (fillListOfNew) fillListOfNew(newDrawing);
}

void addScalesWhereNoneWere(OdDbDatabase& drawing) {
  if (!cameWithScales(drawing)) addUsualScales(drawing);
}

std::vector<OdDbAnnotationScale> scalesInUnit(const OdDbDatabase& drawing, OdDb::UnitsValue unit,
                                              OdDb::UnitsValue paper) {
  constexpr std::pair<int, const wchar_t*> inchesForFoot[] = {
      {4, L"3"},    {8, L"1-1/2"}, {12, L"1"},   {16, L"3/4"},   {24, L"1/2"},  {32, L"3/8"},
      {48, L"1/4"}, {64, L"3/16"}, {96, L"1/8"}, {128, L"3/32"}, {192, L"1/16"}};
  constexpr int ratios[] = {1, 2, 5, 10, 20, 25, 50, 100, 200, 250, 500, 1000, 2000, 2500, 5000};
  std::vector<OdDbAnnotationScale> scales;
  const OdString unitName = shortUnitName(unit);
  // The list may have the name for a sheet in the other unit.
  const auto add = [&, paperUnits = oddbGetUnitsConversion(unit, paper)](const OdString& name, int ratio) {
    for (const OdString& free : {name, formatText(L"%s (%s)", name, shortUnitName(paper))}) {
      const auto own = getAnnotataiveScale(&drawing, free);
      if (own && !isScale(*own, paperUnits / ratio)) continue;
      return scales.push_back(own ? *own : OdDbAnnotationScale(free, paperUnits, ratio));
    }
  };
  if (unit == OdDb::kUnitsInches || unit == OdDb::kUnitsFeet)
    for (const auto& [ratio, inches] : inchesForFoot) add(formatText(L"%s\" = 1'-0\"", inches), ratio);
  if (unit != paper && !unitName.empty())
    for (int ratio : ratios) add(formatText(L"1:%d %s", ratio, unitName), ratio);
  return scales;
}

void addScales(OdDbDatabase& drawing, const std::vector<OdDbAnnotationScale>& scales) {
  OdDbObjectContextCollection list(&drawing);
  OdDbObjectIdArray ids;
  for (const OdDbAnnotationScale& scale : scales) {
    list.addContext(scale);  // unless it is there
    ids.append(list.getContext(scale.getName())->uniqueIdentifier());
  }
  list.setOrder(ids);
}

void addScalesInUnit(OdDbDatabase& drawing) {
  addScales(drawing, scalesInUnit(drawing, drawing.insunits(), unitOfSheet(drawing)));
}
