#include "annotation/unit_scales.h"

#include <set>

#include "annotation/annotative.h"
#include "annotation/scale_looks.h"
#include "core/length_unit.h"
#include "core/units.h"
#include "core/value_format.h"
#include "database/database.h"
#include "database/layout.h"
#include "database/objects_of_class.h"
#include "entities/viewport.h"

static std::optional<double> factorOf(const OdDbAnnotationScale& scale) {
  double factor = 0;
  return scale.getScale(factor) == eOk ? std::optional(factor) : std::nullopt;
}
static bool isSameFactor(double a, double b) { return std::abs(a - b) <= 1e-6 * a; }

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

// Inches on paper for a foot, as builders say it.
constexpr std::pair<int, const wchar_t*> inchesForFoot[] = {{4, L"3"},    {8, L"1-1/2"},  {12, L"1"},    {16, L"3/4"},
                                                            {24, L"1/2"}, {32, L"3/8"},   {48, L"1/4"},  {64, L"3/16"},
                                                            {96, L"1/8"}, {128, L"3/32"}, {192, L"1/16"}};
static OdString nameInFeet(const wchar_t* inches) { return formatText(L"%s\" = 1'-0\"", inches); }
static bool isInFeet(OdDb::UnitsValue unit) { return unit == OdDb::kUnitsInches || unit == OdDb::kUnitsFeet; }

// 50 for "1:50 m" in a drawing in metres; 0: the name says nothing of this unit.
static double ratioByName(OdString name, OdDb::UnitsValue unit) {
  const wchar_t* const known = shortNameOf(unit);
  if (!known) return 0;
  const OdString suffix = OdString(L" ") + known;
  const bool hasUnit = name.ends_with(suffix);
  if (hasUnit) name.resize(name.size() - suffix.size());
  if (isInFeet(unit))
    for (const auto& [ratio, inches] : inchesForFoot)
      if (name == nameInFeet(inches)) return ratio;
  double ratio = 0;
  return hasUnit && std::swscanf(name.c_str(), L"1:%lf", &ratio) == 1 && ratio > 0 ? ratio : 0;
}

// Which paper its factor is for, and with it the heights of annotative objects. None: the factor isn't what the name
// says on any.
static std::optional<OdDb::UnitsValue> paperOf(const OdDbAnnotationScale& scale, OdDb::UnitsValue unit) {
  const double ratio = ratioByName(scale.getName(), unit);
  if (ratio > 0)
    for (OdDb::UnitsValue paper : {OdDb::kUnitsInches, OdDb::kUnitsMillimeters})
      if (isScale(scale, oddbGetUnitsConversion(unit, paper) / ratio)) return paper;
  return {};
}

// All scales of a drawing are for the same paper: an annotative text is as high on a sheet in inches as on one in
// millimetres.
static OdDb::UnitsValue paperOfScales(const OdDbDatabase& drawing, OdDb::UnitsValue unit, bool isPaperInInches) {
  if (unit == OdDb::kUnitsMillimeters) return unit;
  for (const OdDbAnnotationScale& own : getDatabaseScaleList(&drawing))
    if (const auto paper = paperOf(own, unit)) return *paper;
  return unitOfPaper(isPaperInInches);
}

// Then 1:50 needs no unit.
static bool countsLikePaper(const OdDbDatabase& drawing, OdDb::UnitsValue unit, bool isPaperInInches) {
  return unit == unitOfPaper(isPaperInInches) && unit == paperOfScales(drawing, unit, isPaperInInches);
}

double factorOnPaper(const OdDbDatabase& drawing, const OdDbAnnotationScale& scale, bool isPaperInInches) {
  auto paper = paperOf(scale, drawing.insunits());
  if (!paper) paper = paperOf(scale, OdDb::kUnitsMeters);  // of a drawing that doesn't say so
  return factorOf(scale).value_or(0) * (paper ? oddbGetUnitsConversion(*paper, unitOfPaper(isPaperInInches)) : 1);
}

// In lists for drawings in inches these names mean other factors than in one in feet: then the unit tells them apart.
static OdDbAnnotationScale scaleInFeet(const OdDbDatabase& drawing, const wchar_t* inches, OdDb::UnitsValue unit,
                                       double paperUnits, double drawingUnits) {
  const OdString name = nameInFeet(inches);
  for (const OdString& free : {name, OdString(name + L" " + shortNameOf(unit))}) {
    const auto own = getAnnotataiveScale(&drawing, free);
    if (!own) return {free, paperUnits, drawingUnits};
    if (paperOf(*own, unit)) return *own;
  }
  return {formatText(L"1:%g %s", drawingUnits, shortNameOf(unit)), paperUnits, drawingUnits};
}

std::vector<OdDbAnnotationScale> scalesInUnit(const OdDbDatabase& drawing, OdDb::UnitsValue unit,
                                              bool isPaperInInches) {
  constexpr int ratios[] = {1, 2, 5, 10, 20, 25, 50, 100, 200, 250, 500, 1000, 2000, 2500, 5000};
  constexpr int largestOfBuildings = 1000;
  const wchar_t* const known = shortNameOf(unit);
  std::vector<OdDbAnnotationScale> scales;
  if (!known) return scales;
  const double paperUnits = oddbGetUnitsConversion(unit, paperOfScales(drawing, unit, isPaperInInches));
  if (isInFeet(unit))
    for (const auto& [ratio, inches] : inchesForFoot)
      scales.push_back(scaleInFeet(drawing, inches, unit, paperUnits, ratio));
  if (countsLikePaper(drawing, unit, isPaperInInches)) return scales;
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
  const bool repeatsNone = countsLikePaper(drawing, drawing.insunits(), isPaperInInches);  // 1:4 beside 3" = 1'-0"
  std::vector<OdDbAnnotationScale> others;
  std::optional<std::set<OdDbObjectId>> used;
  for (const OdDbAnnotationScale& own : getDatabaseScaleList(&drawing)) {
    const auto isSame = [&](const auto& scale) { return scale.getName() == own.getName(); };
    if (std::ranges::any_of(scales, isSame)) continue;
    const auto isAsLarge = [&, factor = factorOnPaper(drawing, own, isPaperInInches)](const auto& scale) {
      return isSameFactor(factorOnPaper(drawing, scale, isPaperInInches), factor);
    };
    if (!repeatsNone && isUsual(own) && std::ranges::any_of(scales, isAsLarge)) {
      if (!used) used = scalesAtWork(drawing);
      if (!used->contains(own.uniqueIdentifier())) continue;
    }
    others.push_back(own);
  }
  scales.insert(scales.end(), others.begin(), others.end());
  return scales;
}

// A sheet may also be drawn in inches and plotted on paper in millimetres, 25.4 of them for each.
static bool isPaperInInches(const OdDbDatabase& drawing) {
  const auto sheet = open<OdDbLayout>(drawing.currentLayoutId());
  if (!sheet) return false;
  const OdDbPlotSettings::Settings& s = sheet->settings();
  const bool isInInches = sheet->plotPaperUnits() == 0;
  const double plotted = s.scaleDenominator > 0 ? s.scaleNumerator / s.scaleDenominator : 1,
               toOther = isInInches ? 1 / 25.4 : 25.4;
  return isInInches != (std::abs(plotted / toOther - 1) < 0.01);
}

static bool isMillimetreSheetAtWork() {
  const OdDbDatabase* drawing = workingDatabase();
  return drawing && drawing->currentSpaceId() != drawing->getModelSpaceId() && !isPaperInInches(*drawing);
}
static const bool isTold = (isSheetInMillimetres = isMillimetreSheetAtWork);

OdDb::UnitsValue unitOfSheet(const OdDbDatabase& drawing) { return unitOfPaper(isPaperInInches(drawing)); }

double scaleOfView(const OdDbDatabase& drawing, const OdDbAnnotationScale& scale) {
  return factorOnPaper(drawing, scale, isPaperInInches(drawing));
}
bool isScaleOfView(const OdDbDatabase& drawing, const OdDbAnnotationScale& scale, double factor) {
  return isSameFactor(scaleOfView(drawing, scale), factor);
}

std::vector<OdDbAnnotationScale> offeredScales(const OdDbDatabase& drawing) {
  return offeredScales(drawing, isPaperInInches(drawing));
}

double paperUnitsInUnit(const OdDbDatabase& drawing) {
  const OdDb::UnitsValue unit = drawing.insunits();
  return shortNameOf(unit) ? oddbGetUnitsConversion(unit, unitOfSheet(drawing)) : 1;
}

OdString nameInUnit(const OdDbDatabase& drawing, double factor) {
  const double paperUnits = paperUnitsInUnit(drawing);
  return paperUnits == 1 ? OdString() : nameOfRatio(factor / paperUnits) + L" " + shortNameOf(drawing.insunits());
}

// Builders say 3" = 1'-0", who makes machines in inches says 1:4.
OdString nameOfKnownScale(const OdDbDatabase& drawing, double factor) {
  const bool isInInches = isPaperInInches(drawing);
  OdResBuf format;
  const bool isForBuilders =
      drawing.headerVar(L"LUNITS", format) && (format.integer() == kArchitectural || format.integer() == kEngineering);
  std::vector<OdDbAnnotationScale> inUnit = scalesInUnit(drawing, drawing.insunits(), isInInches),
                                   own = getDatabaseScaleList(&drawing);
  if (!isForBuilders && countsLikePaper(drawing, drawing.insunits(), isInInches)) std::swap(inUnit, own);
  for (const auto& scales : {inUnit, own}) {
    for (const OdDbAnnotationScale& scale : scales)
      if (isSameFactor(factorOnPaper(drawing, scale, isInInches), factor) &&
          !scale.getName().ends_with(suffixOfReferenceScales))
        return scale.getName();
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
