#include "services/default_scales.h"

#include "annotation/annotative.h"
#include "core/units.h"
#include "core/value_format.h"
#include "database/block_record.h"
#include "database/copy_filer.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/layout.h"
#include "database/styles/dimension_style.h"
#include "entities/viewport.h"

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

static bool isInFeet(OdDb::UnitsValue unit) { return unit == OdDb::kUnitsInches || unit == OdDb::kUnitsFeet; }
static OdDb::UnitsValue paperFor(OdDb::UnitsValue unit) {
  return isInFeet(unit) ? OdDb::kUnitsInches : OdDb::kUnitsMillimeters;
}

std::vector<OdDbAnnotationScale> scalesInUnit(const OdDbDatabase& drawing, OdDb::UnitsValue unit,
                                              OdDb::UnitsValue paper) {
  constexpr std::pair<int, const wchar_t*> inchesForFoot[] = {
      {4, L"3"},    {8, L"1-1/2"}, {12, L"1"},   {16, L"3/4"},   {24, L"1/2"},  {32, L"3/8"},
      {48, L"1/4"}, {64, L"3/16"}, {96, L"1/8"}, {128, L"3/32"}, {192, L"1/16"}};
  constexpr int ratios[] = {1, 2, 5, 10, 20, 25, 50, 100, 200, 250, 500, 1000, 2000, 2500, 5000};
  std::vector<OdDbAnnotationScale> scales;
  const OdString unitName = shortUnitName(unit);
  const bool isOnUsualPaper = paper == paperFor(unit);
  // Those for a sheet in the other unit say so. The list may have the name for one, too.
  const auto add = [&, paperUnits = oddbGetUnitsConversion(unit, paper)](const OdString& name, int ratio) {
    for (const OdString& free : {name, formatText(L"%s (%s)", name, shortUnitName(paper))}) {
      const auto own = getAnnotataiveScale(&drawing, free);
      if (own ? !isScale(*own, paperUnits / ratio) : free == name && !isOnUsualPaper) continue;
      return scales.push_back(own ? *own : OdDbAnnotationScale(free, paperUnits, ratio));
    }
  };
  if (isInFeet(unit))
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

// Texts, dimensions and hatches are as large as their paper wants them.
static bool isWritten(const OdDbDatabase& drawing) {
  for (const auto& [name, id] : drawing.getLayoutDictionary()->entries()) {
    const auto layout = open<OdDbLayout>(id);
    for (OdDbObjectId entity : open<OdDbBlockTableRecord>(layout->getBlockTableRecordId())->newIterator()) {
      const OdRxClass* type = entity.objectClass();
      if (type != OdDbViewport::desc() && (!layout->modelType() || !type || type->getX(OdDbAnnotativeObjectPE::desc())))
        return true;
    }
  }
  return false;
}

// What nobody has changed becomes as large as in new drawings.
static void takeUsualSizes(OdDbDatabase& drawing, bool metric) {
  const auto take = [&](OdDbDimStyleTableRecord& style) {
    for (size_t i = 0; i < size_t(Dim::kCount); ++i) {
      const DimensionVariable& variable = dimensionVariable(Dim(i));
      if (!variable.isId() && style.value(Dim(i)) == initialValue(variable, !metric))
        style.setValue(Dim(i), initialValue(variable, metric));
    }
  };
  OdDbDimStyleTableRecord atWork;
  drawing.getDimstyleData(atWork);
  take(atWork);
  for (OdDbObjectId id : drawing.getSymbolTable(drawing.getDimStyleTableId())->newIterator())
    take(*open<OdDbDimStyleTableRecord>(id, OdDb::kForWrite));
  drawing.setDimstyleData(atWork);
  const auto former = makeDrawing(!metric);
  if (drawing.textsize() == former->textsize()) drawing.setTextsize(makeDrawing(metric)->textsize());
  drawing.setMeasurement(metric);
  for (const wchar_t* styles : {L"ACAD_MLEADERSTYLE", L"ACAD_TABLESTYLE"}) {
    const auto standard = [&](const OdDbDatabase& one) {
      return open<OdDbDictionary>(one.getDictionaryId(styles))->getAt(L"Standard");
    };
    const auto own = open<OdDbObject>(standard(drawing), OdDb::kForWrite);
    if (own && isSameByItself(*own, *open<OdDbObject>(standard(*former)))) own->erase();
  }
  drawing.addMissingContents();
}

void drawSheetIn(OdDbLayout& sheet, OdDb::UnitsValue unit) {
  const double size = oddbGetUnitsConversion(sheet.unitOfSheet(), unit);
  if (size == 1) return;
  auto settings = sheet.settings();
  settings.paperUnits = unit == OdDb::kUnitsMillimeters, settings.scaleNumerator = settings.scaleDenominator = 1;
  sheet.setSettings(settings);
  if (sheet.modelType()) return;
  auto space = sheet.space();
  for (OdGePoint2d* limit : {&space.limitsMin, &space.limitsMax}) limit->x *= size, limit->y *= size;
  sheet.setSpace(space);
  if (sheet.getBlockTableRecordId() == sheet.database()->getPaperSpaceId()) sheet.giveToHeader();
  for (OdDbObjectId id : sheet.getViewportArray()) {
    const auto viewport = open<OdDbViewport>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    viewport->transformBy(OdGeMatrix3d::scaling(size));
    if (!viewport->isSheet()) continue;
    auto view = viewport->view();
    view.height *= size, view.center.x *= size, view.center.y *= size;
    viewport->setView(view);
  }
}

void takeUnit(OdDbDatabase& drawing, OdDb::UnitsValue before) {
  const OdDb::UnitsValue unit = drawing.insunits(), paper = paperFor(unit);
  if (unit && unit != before && !isWritten(drawing)) {
    for (const OdDbAnnotationScale& scale : scalesInUnit(drawing, before, unitOfSheet(drawing)))
      OdDbObjectContextCollection(&drawing).removeContext(scale.getName());
    takeUsualSizes(drawing, paper == OdDb::kUnitsMillimeters);
    for (const auto& [name, id] : drawing.getLayoutDictionary()->entries())
      drawSheetIn(*open<OdDbLayout>(id, OdDb::kForWrite), paper);
  }
  addScales(drawing, scalesInUnit(drawing, unit, unitOfSheet(drawing)));
  if (!modelScale(drawing)) drawing.setHeaderVar(L"CANNOSCALE", {RTSTR, L"1:1"});
}
