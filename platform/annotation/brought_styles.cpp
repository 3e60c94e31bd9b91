#include "annotation/brought_styles.h"

#include "annotation/dimension.h"
#include "annotation/dimension_overrides.h"
#include "annotation/feature_control_frame.h"
#include "annotation/leader.h"
#include "core/units.h"
#include "database/block_record.h"
#include "database/objects_of_class.h"
#include "database/styles/dimension_style.h"
#include "entities/entity.h"

// Styles and blocks of references are as their files have them, until they are bound.
static bool isOfReference(OdDbObjectId id) {
  const auto record = open<OdDbSymbolTableRecord>(id);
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
  if (factor == 1) return;
  for (OdDbObjectId table : {drawing.getDimStyleTableId(), drawing.getBlockTableId()})
    for (OdDbObjectId id : drawing.getSymbolTable(table)->newIterator())
      if (!isOfReference(id)) known_.insert(id);
}

static bool tellsSizeOfAny(const OdDbDimStyleTableRecord& style) {
  return std::ranges::any_of(style.persistentReactors(), [](OdDbObjectId id) {
    const auto follower = open<OdDbEntity>(id);
    if (!dynamic_cast<const DimensionSettings*>(follower.get())) return false;
    DimensionOverrides own;
    own.takenFrom(follower->xData(L"ACAD"), follower->database());
    return !own.values.contains(Dim::DIMSCALE);
  });
}

std::unordered_set<OdDbObjectId> stylesSetForNoUnit(const OdDbDatabase& source, const OdDbDatabase& drawing) {
  std::unordered_set<OdDbObjectId> found;
  const auto styles = drawing.getSymbolTable(drawing.getDimStyleTableId());
  for (OdDbObjectId id : source.getSymbolTable(source.getDimStyleTableId())->newIterator()) {
    const auto there = open<OdDbDimStyleTableRecord>(id);
    const auto here = open<OdDbDimStyleTableRecord>(styles->getAt(there->getName()));
    if (here && there->dimtxt() == here->dimtxt() &&
        (there->dimscale() == here->dimscale() || (here->dimscale() == 1 && !tellsSizeOfAny(*here))))
      found.insert(here->objectId());
  }
  return found;
}

// A style that came earlier has been converted: what follows it in the other drawing says how large it is there.
template <class T>
static void keepScales(const OdDbDatabase& source, const OdDbDatabase& drawing, double factor,
                       const std::unordered_set<OdDbObjectId>& setForNoUnit) {
  const auto styles = drawing.getSymbolTable(drawing.getDimStyleTableId());
  for (OdDbObjectId id : objectsOfClass(source, T::desc())) {
    const auto object = open<T>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    const auto old = open<OdDbDimStyleTableRecord>(object ? object->dimensionStyle() : OdDbObjectId());
    const auto here = open<OdDbDimStyleTableRecord>(old ? styles->getAt(old->getName()) : OdDbObjectId());
    if (!here || old->dimscale() <= 0 || object->dimscale() <= 0) continue;
    if (resizesAsWhole(*object) || setForNoUnit.contains(here->objectId()) ||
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
  const std::unordered_set<OdDbObjectId> setForNoUnit = stylesSetForNoUnit(source, drawing_);
  keepScales<OdDbDimension>(source, drawing_, factor, setForNoUnit);
  keepScales<OdDbLeader>(source, drawing_, factor, setForNoUnit);
  keepScales<OdDbFcf>(source, drawing_, factor, setForNoUnit);
}

static constexpr wchar_t drawnUnitData[] = L"TARN_DRAWN_UNIT";

OdDb::UnitsValue unitOfFormerDrawing(const OdDbBlockTableRecord& block) {
  const OdResBufList data = block.xData(drawnUnitData);
  return data.size() == 2 && data[1].type == 1070 ? OdDb::UnitsValue(data[1].integer()) : OdDb::kUnitsUndefined;
}

void BroughtDimensionStyles::noteUnitOfBlocks() const {
  for (OdDbObjectId id : drawing_.getBlockTable()->newIterator()) {
    if (known_.contains(id)) continue;
    const auto block = open<OdDbBlockTableRecord>(id);
    const bool isPicture = block->getName().starts_with(L"*D");
    if (isPicture || block->isLayout() || block->isDependent() || block->isFromExternalReference() ||
        block->blockInsertUnits() == numbers_.unit || unitOfFormerDrawing(*block))
      continue;
    registerApplication(&drawing_, drawnUnitData);
    open<OdDbBlockTableRecord>(id, OdDb::kForWrite)->setXData({{1001, drawnUnitData}, {1070, int(numbers_.unit)}});
  }
}

void BroughtDimensionStyles::keepSizes() const {
  if (numbers_.factor == 1) return;
  noteUnitOfBlocks();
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
