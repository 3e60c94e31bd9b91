#include "annotation/unit_scales.h"

#include <set>

#include "annotation/annotative.h"
#include "annotation/scale_looks.h"
#include "core/value_format.h"
#include "database/database.h"
#include "database/layout.h"
#include "database/objects_of_class.h"
#include "entities/viewport.h"

static std::optional<double> factorOf(const OdDbAnnotationScale& scale) {
  double factor = 0;
  return scale.getScale(factor) == eOk ? std::optional(factor) : std::nullopt;
}

// Inches on paper for a foot, as builders say it. In lists for drawings in inches these names mean other factors: then
// the unit tells them apart.
static OdDbAnnotationScale scaleInFeet(const OdDbDatabase& drawing, const wchar_t* inches, const wchar_t* unit,
                                       double paperUnits, double drawingUnits) {
  const OdString name = formatText(L"%s\" = 1'-0\"", inches);
  for (const OdString& free : {name, OdString(name + L" " + unit)}) {
    const auto own = getAnnotataiveScale(&drawing, free);
    if (!own) return {free, paperUnits, drawingUnits};
    if (isScale(*own, paperUnits / drawingUnits)) return *own;
  }
  return {formatText(L"1:%g %s", drawingUnits, unit), paperUnits, drawingUnits};
}

// Null: nobody draws in it.
static const wchar_t* shortNameOf(OdDb::UnitsValue unit) {
  constexpr std::pair<OdDb::UnitsValue, const wchar_t*> units[] = {
      {OdDb::kUnitsInches, L"in"},      {OdDb::kUnitsFeet, L"ft"},       {OdDb::kUnitsMillimeters, L"mm"},
      {OdDb::kUnitsCentimeters, L"cm"}, {OdDb::kUnitsDecimeters, L"dm"}, {OdDb::kUnitsMeters, L"m"},
      {OdDb::kUnitsKilometers, L"km"}};
  const auto known = std::ranges::find(units, unit, [](const auto& entry) { return entry.first; });
  return known == std::end(units) ? nullptr : known->second;
}

static OdDb::UnitsValue unitOfPaper(bool isInInches) {
  return isInInches ? OdDb::kUnitsInches : OdDb::kUnitsMillimeters;
}

std::vector<OdDbAnnotationScale> scalesInUnit(const OdDbDatabase& drawing, OdDb::UnitsValue unit,
                                              bool isPaperInInches) {
  constexpr int ratios[] = {1, 2, 5, 10, 20, 25, 50, 100, 200, 250, 500, 1000, 2000, 2500, 5000};
  constexpr int largestOfBuildings = 1000;
  constexpr std::pair<int, const wchar_t*> inchesForFoot[] = {
      {4, L"3"},    {8, L"1-1/2"}, {12, L"1"},   {16, L"3/4"},   {24, L"1/2"},  {32, L"3/8"},
      {48, L"1/4"}, {64, L"3/16"}, {96, L"1/8"}, {128, L"3/32"}, {192, L"1/16"}};
  const wchar_t* const known = shortNameOf(unit);
  const OdDb::UnitsValue ofPaper = unitOfPaper(isPaperInInches);
  std::vector<OdDbAnnotationScale> scales;
  if (!known || unit == ofPaper) return scales;
  const double paperUnits = oddbGetUnitsConversion(unit, ofPaper);
  if (unit == OdDb::kUnitsInches || unit == OdDb::kUnitsFeet)
    for (const auto& [ratio, inches] : inchesForFoot)
      scales.push_back(scaleInFeet(drawing, inches, known, paperUnits, ratio));
  const bool isForLand = unit == OdDb::kUnitsMeters || unit == OdDb::kUnitsKilometers;
  for (int ratio : ratios) {
    if (ratio > largestOfBuildings && !isForLand) break;
    const OdString name = formatText(L"1:%d %s", ratio, known);
    const auto own = getAnnotataiveScale(&drawing, name);
    scales.push_back(own ? *own : OdDbAnnotationScale(name, paperUnits, ratio));
  }
  return scales;
}

OdString nameOfRatio(double factor) {
  const auto number = [](double ratio) { return ValueFormat(L"%lu2%pr2%zs8").text(ratio); };
  return factor <= 1 ? L"1:" + number(1 / factor) : number(factor) + L":1";
}

// Those that new drawings begin with, like 1:50 or 10:1: nobody has made them for this one.
static bool isUsual(const OdDbAnnotationScale& scale) {
  constexpr int ratios[] = {1, 2, 4, 5, 8, 10, 16, 20, 30, 40, 50, 100};
  const double paper = scale.getPaperUnits(), model = scale.getDrawingUnits();
  return std::min(paper, model) == 1 && std::ranges::find(ratios, std::max(paper, model)) != std::end(ratios) &&
         scale.getName() == formatText(L"%g:%g", paper, model);
}

static std::set<OdDbObjectId> scalesAtWork(const OdDbDatabase& drawing) {
  std::set<OdDbObjectId> used{modelAnnotationScale(drawing)};
  for (OdDbObjectId id : objectsOfClass(drawing, OdDbViewport::desc()))
    if (const auto viewport = open<OdDbViewport>(id)) used.insert(annotationScaleOf(*viewport));
  for (OdDbObjectId id : objectsOfClass(drawing, OdDbAnnotScaleObjectContextData::desc()))
    if (const auto look = open<OdDbAnnotScaleObjectContextData>(id)) used.insert(look->scale());
  return used;
}

// What only repeats a scale of the unit under another name is left out, unless somebody made or uses it.
std::vector<OdDbAnnotationScale> offeredScales(const OdDbDatabase& drawing, bool isPaperInInches) {
  std::vector<OdDbAnnotationScale> scales = scalesInUnit(drawing, drawing.insunits(), isPaperInInches);
  if (scales.empty()) return getDatabaseScaleList(&drawing);
  std::vector<OdDbAnnotationScale> others;
  std::optional<std::set<OdDbObjectId>> used;
  for (const OdDbAnnotationScale& own : getDatabaseScaleList(&drawing)) {
    const auto isSame = [&](const auto& scale) { return scale.getName() == own.getName(); };
    if (std::ranges::any_of(scales, isSame)) continue;
    const auto factor = factorOf(own);
    const bool isThere =
        factor && std::ranges::any_of(scales, [&](const auto& scale) { return isScale(scale, *factor); });
    if (isThere && isUsual(own)) {
      if (!used) used = scalesAtWork(drawing);
      if (!used->contains(own.uniqueIdentifier())) continue;
    }
    others.push_back(own);
  }
  scales.insert(scales.end(), others.begin(), others.end());
  return scales;
}

static bool isPaperInInches(const OdDbDatabase& drawing) {
  const auto sheet = open<OdDbLayout>(drawing.currentLayoutId());
  return sheet && sheet->plotPaperUnits() == 0;
}

std::vector<OdDbAnnotationScale> offeredScales(const OdDbDatabase& drawing) {
  return offeredScales(drawing, isPaperInInches(drawing));
}

double paperUnitsInUnit(const OdDbDatabase& drawing) {
  const OdDb::UnitsValue unit = drawing.insunits();
  return shortNameOf(unit) ? oddbGetUnitsConversion(unit, unitOfPaper(isPaperInInches(drawing))) : 1;
}

OdString nameInUnit(const OdDbDatabase& drawing, double factor) {
  const double paperUnits = paperUnitsInUnit(drawing);
  return paperUnits == 1 ? OdString() : nameOfRatio(factor / paperUnits) + L" " + shortNameOf(drawing.insunits());
}

OdString nameOfKnownScale(const OdDbDatabase& drawing, double factor) {
  for (const auto& scales :
       {scalesInUnit(drawing, drawing.insunits(), isPaperInInches(drawing)), getDatabaseScaleList(&drawing)}) {
    for (const OdDbAnnotationScale& scale : scales)
      if (isScale(scale, factor) && !scale.getName().ends_with(suffixOfReferenceScales)) return scale.getName();
  }
  return {};
}

OdDbAnnotationScale takeScale(OdDbDatabase& drawing, const OdDbAnnotationScale& scale) {
  OdDbObjectContextCollection(&drawing).addContext(scale);  // unless it is there
  const auto own = getAnnotataiveScale(&drawing, scale.getName());
  return own ? *own : scale;
}

std::unique_ptr<OdDbAnnotationScale> takeScale(OdDbDatabase& drawing, const OdString& name) {
  if (auto own = getAnnotataiveScale(&drawing, name)) return own;  // it may not be offered
  for (const OdDbAnnotationScale& scale : offeredScales(drawing))
    if (scale.getName() == name) return std::make_unique<OdDbAnnotationScale>(takeScale(drawing, scale));
  return nullptr;
}
