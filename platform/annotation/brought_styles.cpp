#include "annotation/brought_styles.h"

#include "annotation/dimension.h"
#include "annotation/dimension_overrides.h"
#include "annotation/feature_control_frame.h"
#include "annotation/leader.h"
#include "core/units.h"
#include "database/objects_of_class.h"
#include "database/styles/dimension_style.h"
#include "entities/entity.h"

// Those of references are as their files have them, until they are bound.
static bool isOfReference(OdDbObjectId style) {
  const auto record = open<OdDbDimStyleTableRecord>(style);
  return !record || record->isDependent();
}

static bool hasPlainNumbers(const OdDbDatabase& drawing) {
  return std::ranges::any_of(objectsOfClass(drawing, OdDbDimension::desc()), [](OdDbObjectId id) {
    const auto dimension = open<OdDbDimension>(id);
    return dimension && isPlainNumber(*dimension);
  });
}

BroughtDimensionStyles::BroughtDimensionStyles(OdDbDatabase& drawing, const OdDbDatabase& source)
    : BroughtDimensionStyles(drawing, source, source.insunits(), drawing.insunits()) {}

BroughtDimensionStyles::BroughtDimensionStyles(OdDbDatabase& drawing, const OdDbDatabase& source, OdDb::UnitsValue from,
                                               OdDb::UnitsValue to)
    : drawing_(drawing) {
  const double factor = oddbGetUnitsConversion(from, to);
  numbers_ = {from, factor, factor != 1 && hasPlainNumbers(source)};
  for (OdDbObjectId id : drawing.getSymbolTable(drawing.getDimStyleTableId())->newIterator())
    if (!isOfReference(id)) known_.insert(id);
}

bool isSetForNoUnit(const OdDbDimStyleTableRecord& there, const OdDbDimStyleTableRecord& here) {
  return there.dimscale() == here.dimscale() && there.dimtxt() == here.dimtxt();
}

// A style that came earlier has been converted: what follows it in the other drawing says how large it is there.
template <class T>
static void keepScales(const OdDbDatabase& source, const OdDbDatabase& drawing, double factor) {
  const auto styles = drawing.getSymbolTable(drawing.getDimStyleTableId());
  for (OdDbObjectId id : objectsOfClass(source, T::desc())) {
    const auto object = open<T>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    const auto old = open<OdDbDimStyleTableRecord>(object ? object->dimensionStyle() : OdDbObjectId());
    const auto here = open<OdDbDimStyleTableRecord>(old ? styles->getAt(old->getName()) : OdDbObjectId());
    if (!here || old->dimscale() <= 0 || object->dimscale() <= 0) continue;
    if (resizesAsWhole(*object) || isSetForNoUnit(*old, *here) ||
        std::abs(here->dimscale() / old->dimscale() / factor - 1) < 1e-6)
      object->setDimscale(object->dimscale());
  }
}

// A style of the same name here may have another one.
static void keepFactors(const OdDbDatabase& source, const OdDbDatabase& drawing) {
  const auto styles = drawing.getSymbolTable(drawing.getDimStyleTableId());
  for (OdDbObjectId id : objectsOfClass(source, OdDbDimension::desc())) {
    const auto dimension = open<OdDbDimension>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    if (!dimension) continue;
    const auto old = open<OdDbDimStyleTableRecord>(dimension->dimensionStyle());
    const auto here = open<OdDbDimStyleTableRecord>(old ? styles->getAt(old->getName()) : OdDbObjectId());
    if (here && here->dimlfac() != dimension->dimlfac()) dimension->setDimlfac(dimension->dimlfac());
  }
}

void BroughtDimensionStyles::keepNumbers(const OdDbDatabase& source) const {
  const double factor = numbers_.factor;
  if (factor == 1) return keepFactors(source, drawing_);
  for (OdDbObjectId id : objectsOfClass(source, OdDbDimension::desc()))
    if (const auto dimension = open<OdDbDimension>(id, OdDb::kForWrite, kOpenOnLockedLayer))
      ownNumbers(*dimension, *dimension);
  keepScales<OdDbDimension>(source, drawing_, factor);
  keepScales<OdDbLeader>(source, drawing_, factor);
  keepScales<OdDbFcf>(source, drawing_, factor);
}

void BroughtDimensionStyles::keepSizes() const {
  if (numbers_.factor == 1) return;
  for (OdDbObjectId id : drawing_.getSymbolTable(drawing_.getDimStyleTableId())->newIterator()) {
    if (known_.contains(id) || isOfReference(id)) continue;
    const OdDbObjectIdArray followers = open<OdDbObject>(id)->persistentReactors();
    for (OdDbObjectId follower : followers) {
      const auto entity = open<OdDbEntity>(follower, OdDb::kForWrite, kOpenOnLockedLayer);
      if (entity) ownNumbers(*entity, *entity);
      auto* settings = dynamic_cast<DimensionSettings*>(entity.get());
      if (settings && settings->dimscale() > 0) settings->setDimscale(settings->dimscale());
    }
    if (const auto style = open<OdDbDimStyleTableRecord>(id, OdDb::kForWrite)) {
      convertNumbers(*style, numbers_);
      style->setDimscale(style->dimscale() * numbers_.factor);
    }
  }
}
