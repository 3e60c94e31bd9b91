#include "annotation/unit_scales.h"

#include "annotation/annotative.h"
#include "database/database.h"
#include "database/layout.h"

std::vector<OdDbAnnotationScale> scalesInUnit(const OdDbDatabase& drawing, OdDb::UnitsValue unit,
                                              bool isPaperInInches) {
  constexpr std::pair<OdDb::UnitsValue, const wchar_t*> units[] = {
      {OdDb::kUnitsInches, L"in"},      {OdDb::kUnitsFeet, L"ft"},       {OdDb::kUnitsMillimeters, L"mm"},
      {OdDb::kUnitsCentimeters, L"cm"}, {OdDb::kUnitsDecimeters, L"dm"}, {OdDb::kUnitsMeters, L"m"},
      {OdDb::kUnitsKilometers, L"km"}};
  constexpr int ratios[] = {1, 2, 5, 10, 20, 25, 50, 100, 200, 500, 1000};
  const auto known = std::ranges::find(units, unit, [](const auto& entry) { return entry.first; });
  const OdDb::UnitsValue ofPaper = isPaperInInches ? OdDb::kUnitsInches : OdDb::kUnitsMillimeters;
  std::vector<OdDbAnnotationScale> scales;
  if (known == std::end(units) || unit == ofPaper) return scales;
  for (int ratio : ratios) {
    const OdString name = formatText(L"1:%d %s", ratio, known->second);
    const auto own = getAnnotataiveScale(&drawing, name);
    scales.push_back(own ? *own : OdDbAnnotationScale(name, oddbGetUnitsConversion(unit, ofPaper), ratio));
  }
  return scales;
}

std::vector<OdDbAnnotationScale> offeredScales(const OdDbDatabase& drawing, bool isPaperInInches) {
  std::vector<OdDbAnnotationScale> scales = scalesInUnit(drawing, drawing.insunits(), isPaperInInches);
  const size_t count = scales.size();
  for (const OdDbAnnotationScale& own : getDatabaseScaleList(&drawing)) {
    const auto isSame = [&](const auto& scale) { return scale.getName() == own.getName(); };
    if (std::none_of(scales.begin(), scales.begin() + ptrdiff_t(count), isSame)) scales.push_back(own);
  }
  return scales;
}

std::vector<OdDbAnnotationScale> offeredScales(const OdDbDatabase& drawing) {
  const auto sheet = open<OdDbLayout>(drawing.currentLayoutId());
  return offeredScales(drawing, sheet && sheet->plotPaperUnits() == 0);
}

OdDbAnnotationScale takeScale(OdDbDatabase& drawing, const OdDbAnnotationScale& scale) {
  OdDbObjectContextCollection(&drawing).addContext(scale);  // unless it is there
  const auto own = getAnnotataiveScale(&drawing, scale.getName());
  return own ? *own : scale;
}

std::unique_ptr<OdDbAnnotationScale> takeScale(OdDbDatabase& drawing, const OdString& name) {
  for (const OdDbAnnotationScale& scale : offeredScales(drawing))
    if (scale.getName() == name) return std::make_unique<OdDbAnnotationScale>(takeScale(drawing, scale));
  return nullptr;
}
