#include "modify/attached_dimensions.h"

#include "annotation/dimension.h"
#include "annotation/dimension_association.h"
#include "database/database.h"
#include "database/styles/dimension_style.h"
#include "editor/document.h"
#include "editor/selection.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/line.h"
#include "entities/polyline.h"

static size_t countDimStyleReactors(OdDbDatabase& database) {
  size_t count = 0;
  auto styles = database.getSymbolTable(database.getDimStyleTableId());
  for (OdDbObjectId id : styles->newIterator()) count += open<OdDbObject>(id)->persistentReactors().size();
  return count;
}

void detachDimensionsFromStyles(const SelectionSet& selection) {
  constexpr int manyObjects = 100;
  constexpr size_t manyReactors = 300;
  OdDbDatabase* database = curDatabase();
  if (!database || selection.length() < manyObjects || countDimStyleReactors(*database) < manyReactors) return;
  std::vector<std::pair<OdDbObjectId, std::vector<OdDbObjectId>>> groups;  // by style, in order of appearance
  for (const SelectedObject& object : selection) {
    const OdRxClass* type = object.id.objectClass();
    if (type == OdDbLine::desc() || type == OdDbPolyline::desc() || type == OdDbCircle::desc()) continue;
    auto dimension = open<OdDbDimension>(object.id);
    if (!dimension || !object.parts.isEmpty()) continue;
    const OdDbObjectId style = dimension->dimensionStyle();
    auto group = std::ranges::find(groups, style, [](const auto& g) { return g.first; });
    if (group == groups.end()) group = groups.insert(group, {style, {}});
    group->second.push_back(object.id);
  }
  for (const auto& [id, dimensions] : groups) {
    auto style =
        dimensions.size() > 1 ? open<OdDbDimStyleTableRecord>(id, OdDb::kForWrite) : Opened<OdDbDimStyleTableRecord>();
    if (!style) continue;
    for (OdDbObjectId dimension : dimensions) style->removePersistentReactor(dimension);
  }
}
