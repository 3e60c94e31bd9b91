#include "annotation/brought_styles.h"

#include "annotation/dimension_overrides.h"
#include "core/units.h"
#include "database/styles/dimension_style.h"
#include "entities/entity.h"

BroughtDimensionStyles::BroughtDimensionStyles(OdDbDatabase& drawing) : drawing_(drawing) {
  for (OdDbObjectId id : drawing.getSymbolTable(drawing.getDimStyleTableId())->newIterator()) known_.insert(id);
}

void BroughtDimensionStyles::keepSizes(OdDb::UnitsValue unit) const {
  if (kvdbGetUnitsConversion(unit, drawing_.insunits()) == 1) return;
  for (OdDbObjectId id : drawing_.getSymbolTable(drawing_.getDimStyleTableId())->newIterator()) {
    if (known_.contains(id)) continue;
    const OdDbObjectIdArray followers = open<OdDbObject>(id)->persistentReactors();
    for (OdDbObjectId follower : followers) {
      const auto entity = open<OdDbEntity>(follower, OdDb::kForWrite, kOpenOnLockedLayer);
      if (entity) ownNumbers(*entity);
      auto* settings = dynamic_cast<DimensionSettings*>(entity.get());
      if (settings && settings->dimscale() > 0) settings->setDimscale(settings->dimscale());
    }
  }
}
