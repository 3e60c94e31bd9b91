/*
 * Corrects the units of a drawing's scales when its layouts use another unit, but not before a
 * scale is needed. Callers who choose a scale or draw something get it after the correction, with
 * the new units. One affected scale in use is enough to leave them all as they are.
 */
#include "annotation/metric_scales.h"

#include <set>

#include "annotation/annotative.h"
#include "annotation/scale_representations.h"
#include "database/database.h"
#include "database/layout.h"
#include "database/objects_of_class.h"
#include "entities/viewport.h"

// The scales of annotative objects and viewports.
static std::set<OdDbObjectId> usedScales(const OdDbDatabase& drawing) {
  std::set<OdDbObjectId> used;
  for (OdDbObjectId id : objectsOfClass(drawing, OdDbAnnotScaleObjectContextData::desc()))
    used.insert(open<OdDbAnnotScaleObjectContextData>(id)->scale());
  for (OdDbObjectId id : objectsOfClass(drawing, OdDbViewport::desc()))
    used.insert(annotationScaleOf(*open<OdDbViewport>(id)));
  return used;
}

void adaptScales(OdDbDatabase& drawing, double fullSizeBefore) {
  const double fullSize = fullSizeFactor(drawing);
  if (fullSize == fullSizeBefore) return;
  std::vector<OdDbAnnotationScale> changed = getDatabaseScaleList(&drawing);
  // Works on copies: scales for which changeFullSize() reports no change drop out, and the stored
  // ones get their new units in the last loop, once it is clear that none is used.
  std::erase_if(changed, [&](OdDbAnnotationScale& scale) { return !scale.changeFullSize(fullSizeBefore, fullSize); });
  if (changed.empty()) return;
  // Objects that already use one of these scales were drawn for its present factor, so the whole list stays.
  const std::set<OdDbObjectId> used = usedScales(drawing);
  if (std::ranges::any_of(changed, [&](const auto& scale) { return used.contains(scale.uniqueIdentifier()); })) return;
  for (const OdDbAnnotationScale& scale : changed) {
    const auto stored = open<OdDbScale>(scale.uniqueIdentifier(), OdDb::kForWrite);
    stored->setPaperUnits(scale.getPaperUnits());
    stored->setDrawingUnits(scale.getDrawingUnits());
  }
}

void adaptMetricScales(OdDbDatabase& drawing) {
  const OdDb::UnitsValue unit = drawing.insunits();
  // The 1 means one layout unit per drawing unit. With metres on millimetre layouts, 1:100 has to
  // end as 1 mm for 0.1 drawing units.
  if (unit != OdDb::kUnitsInches && unit != OdDb::kUnitsFeet && layoutUnit(drawing) == OdDb::kUnitsMillimeters)
    adaptScales(drawing, 1);
}

std::unique_ptr<OdDbAnnotationScale> scaleOfNewObjects(OdDbDatabase& drawing) {
  adaptMetricScales(drawing);
  return drawing.cannoscale();
}

std::unique_ptr<OdDbAnnotationScale> chosenScale(OdDbDatabase& drawing, const OdString& name) {
  // An unknown name must leave the drawing unchanged. The second lookup picks up units that the
  // correction may have changed.
  if (!getAnnotataiveScale(&drawing, name)) return nullptr;
  adaptMetricScales(drawing);
  return getAnnotataiveScale(&drawing, name);
}
