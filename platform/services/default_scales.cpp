/*
 * Builds the lists of annotation scales that suit a drawing's unit and its paper, and adapts a
 * drawing when its unit changes. If the drawing's paper sizes are all still defaults, the paper
 * unit follows the drawing unit, and styles, layouts and viewports are converted with it;
 * otherwise just the scales change. To find out, the drawing is compared with a new one that was
 * brought to the same paper unit. The scale dialog and the scales of new drawings come from
 * functions that other modules register, and without them those steps are skipped.
 */
#include "services/default_scales.h"

#include <span>

#include "annotation/annotative.h"
#include "annotation/metric_scales.h"
#include "annotation/multileader_style.h"
#include "core/path.h"
#include "core/units.h"
#include "core/value_format.h"
#include "database/copy_filer.h"
#include "database/database.h"
#include "database/layout.h"
#include "database/objects_of_class.h"
#include "database/styles/dimension_style.h"
#include "database/styles/linetype_record.h"
#include "database/styles/text_style.h"
#include "database/unrecorded.h"
#include "entities/viewport.h"
#include "tables/table_style.h"

static void (*showDialog)() = nullptr;
static void (*fillListOfNew)(OdDbDatabase&) = nullptr;

void setScaleListEditDialogFun(void (*show)()) { showDialog = show; }

bool editDefaultScaleList() {
  if (showDialog) showDialog();
  return showDialog != nullptr;
}

void setScalesOfNewDrawings(void (*add)(OdDbDatabase&)) { fillListOfNew = add; }

void addStandardScales(OdDbDatabase& newDrawing) {
  if (fillListOfNew) fillListOfNew(newDrawing);
}

void addMissingScales(OdDbDatabase& drawing) {
  const FollowsFromFile follows(drawing);
  if (!hasStoredScaleList(drawing)) addStandardScales(drawing);
}

static bool isInFeet(OdDb::UnitsValue unit) { return unit == OdDb::kUnitsInches || unit == OdDb::kUnitsFeet; }
static OdDb::UnitsValue paperFor(OdDb::UnitsValue unit) {
  // Units other than inches and feet, including none at all, go with millimetres.
  return isInFeet(unit) ? OdDb::kUnitsInches : OdDb::kUnitsMillimeters;
}

std::vector<OdDbAnnotationScale> scalesInUnit(const OdDbDatabase& drawing, OdDb::UnitsValue unit,
                                              OdDb::UnitsValue paper) {
  // The ratio is 12 inches divided by the inches on paper: 3/4" for a foot is 12 / 0.75 = 16, and
  // 3/32" is 128.
  constexpr std::pair<int, const wchar_t*> inchesForFoot[] = {
      {4, L"3"},    {8, L"1-1/2"}, {12, L"1"},   {16, L"3/4"},   {24, L"1/2"},  {32, L"3/8"},
      {48, L"1/4"}, {64, L"3/16"}, {96, L"1/8"}, {128, L"3/32"}, {192, L"1/16"}};
  constexpr int ratios[] = {1, 2, 5, 10, 20, 25, 50, 100, 200, 250, 500, 1000, 2000, 2500, 5000};
  std::vector<OdDbAnnotationScale> scales;
  const OdString unitName = shortUnitName(unit);
  const bool isOnUsualPaper = paper == paperFor(unit);
  // Scales for layouts in the other unit have that unit in their name. The drawing may already use the plain name for
  // such a scale.
  const double paperUnits = oddbGetUnitsConversion(unit, paper);
  // Tries the plain name, then the one with the paper unit. A scale of the drawing is taken over
  // if its factor fits; if it doesn't, the name counts as occupied. A plain name that isn't in use
  // is given out for the usual paper alone. If neither name will do, the scale is left out.
  const auto add = [&](const OdString& name, int ratio) {
    for (const OdString& free : {name, formatText(L"%s (%s)", name, shortUnitName(paper))}) {
      const auto own = getAnnotataiveScale(&drawing, free);
      if (own ? !isScale(*own, paperUnits / ratio) : free == name && !isOnUsualPaper) continue;
      // For metres on millimetre paper paperUnits is 1000, so "1:100" stands for 1000 paper units
      // to 100 drawing units, or 10 mm for a metre.
      return scales.push_back(own ? *own : OdDbAnnotationScale(free, paperUnits, ratio));
    }
  };
  if (isInFeet(unit))
    for (const auto& [ratio, inches] : inchesForFoot) add(formatText(L"%s\" = 1'-0\"", inches), ratio);
  // Nothing is added if drawing and paper have the same unit or the unit has no name. Feet on inch
  // paper get both lists.
  for (int ratio : unit != paper && !unitName.empty() ? std::span(ratios) : std::span<const int>()) {
    const OdString name = formatText(L"1:%d", ratio);
    const auto own = getAnnotataiveScale(&drawing, name);
    // The unit is added to the name if it isn't the drawing's own, or if the drawing uses the
    // plain name for a different factor.
    const bool isOther = unit != drawing.insunits() || (isOnUsualPaper && own && !isScale(*own, paperUnits / ratio));
    add(isOther ? OdString(name + L" " + unitName) : name, ratio);
  }
  return scales;
}

void addScales(OdDbDatabase& drawing, const std::vector<OdDbAnnotationScale>& scales) {
  OdDbObjectContextCollection list(&drawing);
  OdDbObjectIdArray ids;
  for (const OdDbAnnotationScale& scale : scales) {
    list.addContext(scale);  // does nothing if it exists
    // Looked up by name after adding, so a scale that was there before contributes its own id to
    // the order.
    ids.append(list.getContext(scale.getName())->uniqueIdentifier());
  }
  list.setOrder(ids);
}

void changeLayoutUnit(OdDbLayout& layout, OdDb::UnitsValue unit) {
  // From inches to millimetres this is 25.4, and 1 means that nothing has to change.
  const double size = oddbGetUnitsConversion(layout.layoutUnit(), unit);
  if (size == 1) return;
  auto settings = layout.settings();
  settings.paperUnits = unit == OdDb::kUnitsMillimeters;
  layout.setSettings(settings);
  // The model has no sheet and no viewports to convert, so its settings are enough.
  if (layout.modelType()) return;
  auto space = layout.space();
  space.limitsMax = unit == OdDb::kUnitsInches ? OdGePoint2d(17, 11) : OdGePoint2d(420, 297);  // ANSI B or ISO A3
  layout.setSpace(space);
  // The current layout has a second copy of these values in the header, which has to follow.
  if (layout.getBlockTableRecordId() == layout.database()->getPaperSpaceId()) layout.saveToHeader();
  for (OdDbObjectId id : layout.getViewportArray()) {
    const auto viewport = open<OdDbViewport>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    // Read before transformBy() and written back afterwards, so the view is scaled exactly once.
    // Viewport and view grow by the same factor, which keeps the scale between them.
    auto view = viewport->view();
    viewport->transformBy(OdGeMatrix3d::scaling(size));
    view.height *= size;
    view.center.x *= size;
    view.center.y *= size;
    viewport->setView(view);
  }
}

// Changes the paper unit of a drawing whose paper sizes are all still defaults.
static void changePaperUnit(OdDbDatabase& drawing, OdDb::UnitsValue unit) {
  const bool metric = unit == OdDb::kUnitsMillimeters;
  if (drawing.measurement() == metric) return;
  // Set before the steps below, which fill in defaults for the new measurement.
  drawing.setMeasurement(metric);
  drawing.setTextsize(VariableName(L"TEXTSIZE")->initialValue(metric).real());
  const auto style = open<OdDbDimStyleTableRecord>(drawing.dimstyle(), OdDb::kForWrite);
  for (size_t i = 0; i < size_t(Dim::kCount); ++i) {
    const DimensionVariable& variable = dimensionVariable(Dim(i));
    // Variables that refer to other objects, such as text styles, are kept; the numbers and
    // switches return to their defaults.
    if (!variable.isId()) style->setValue(Dim(i), initialValue(variable, metric));
  }
  drawing.setDimstyleData(*style);
  // These styles are erased rather than converted, and addMissingContents() then supplies what the
  // drawing lacks.
  for (const OdRxClass* made : {OdDbMLeaderStyle::desc(), OdDbTableStyle::desc()})
    for (OdDbObjectId id : objectsOfClass(drawing, made)) open<OdDbObject>(id, OdDb::kForWrite)->erase();
  drawing.addMissingContents();
  for (OdDbObjectId id : objectsOfClass(drawing, OdDbLayout::desc()))
    changeLayoutUnit(*open<OdDbLayout>(id, OdDb::kForWrite), unit);
}

// True if the model contains only plain geometry, the layouts are empty, and everything with a size on paper has its
// default. False for drawings from files, whose sizes somebody has chosen.
static bool isPaperUntouched(const OdDbDatabase& drawing) {
  if (isAbsolutePath(drawing.originalFileName())) return false;
  for (OdDbObjectId id : objectsOfClass(drawing, OdDbEntity::desc())) {
    const auto entity = open<OdDbEntity>(id);
    const bool isNote = entity->isA()->getX(OdDbAnnotativeObjectPE::desc());
    // Viewports are compared further down. Other entities must lie in the model and be of a class
    // that can't be annotative.
    if (!castTo<OdDbViewport>(entity.get()) && (isNote || entity->ownerId() != drawing.getModelSpaceId())) return false;
  }
  OdDbDatabase fresh;
  changePaperUnit(fresh, drawing.measurement() ? OdDb::kUnitsMillimeters : OdDb::kUnitsInches);
  const auto isSame = [](const OdDbObjectId& one, const OdDbObjectId& other) {
    return isSameByItself(*open<OdDbObject>(one), *open<OdDbObject>(other));
  };
  // The order of the objects doesn't matter, but each needs an equal partner, so an additional or
  // changed style makes the drawing count as touched.
  for (const OdRxClass* type :
       {OdDbTextStyleTableRecord::desc(), OdDbDimStyleTableRecord::desc(), OdDbLinetypeTableRecord::desc(),
        OdDbMLeaderStyle::desc(), OdDbTableStyle::desc(), OdDbPlotSettings::desc(), OdDbViewport::desc()})
    if (!std::ranges::is_permutation(objectsOfClass(drawing, type), objectsOfClass(fresh, type), isSame)) return false;
  // The dimension settings at work can differ from those of the style, so they are compared
  // separately.
  OdDbDimStyleTableRecord atWork, usual;
  drawing.getDimstyleData(atWork);
  fresh.getDimstyleData(usual);
  return isSameByItself(atWork, usual) && drawing.textsize() == fresh.textsize() &&
         drawing.ltscale() == fresh.ltscale();
}

void changeScalesToUnit(OdDbDatabase& drawing, OdDb::UnitsValue before) {
  const OdDb::UnitsValue unit = drawing.insunits();
  // Taken before the paper unit can change, because adaptScales() needs the old relation between
  // drawing and paper.
  const double fullSizeBefore = oddbGetUnitsConversion(before, layoutUnit(drawing));
  if (unit && unit != before && isPaperUntouched(drawing)) {
    // Finds the old names with the old paper unit, so it has to precede changePaperUnit().
    for (const OdDbAnnotationScale& scale : scalesInUnit(drawing, before, layoutUnit(drawing)))
      OdDbObjectContextCollection(&drawing).removeContext(scale.getName());
    changePaperUnit(drawing, paperFor(unit));
  }
  adaptScales(drawing, fullSizeBefore);
  // Asks for the layout unit again, since it may have changed above.
  addScales(drawing, scalesInUnit(drawing, unit, layoutUnit(drawing)));
  // The current scale of the model may have been among those removed.
  if (!modelScale(drawing)) drawing.setHeaderVar(L"CANNOSCALE", {RTSTR, L"1:1"});
}
