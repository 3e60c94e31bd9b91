#include "solids/unreadable_objects.h"

#include <map>

#include "blocks/block_reference.h"
#include "blocks/proxy_entity.h"
#include "core/translation.h"
#include "database/objects_of_class.h"
#include "database/proxy.h"
#include "solids/solid3d.h"

void reportUnreadableObjects(const OdDbDatabase& drawing) {
  std::map<OdString, int> unseen;
  const auto look = [&](const OdRxClass* type, const auto& isSeen) {
    for (OdDbObjectId id : objectsOfClass(drawing, type))
      if (const auto entity = open<OdDbEntity>(id); entity && !isSeen(*entity)) ++unseen[dxfNameOf(*entity)];
  };
  const auto hasShape = [](const OdDbEntity& entity) {
    return dynamic_cast<const BodyEntity&>(entity).shape() != nullptr;
  };
  look(OdDb3dSolid::desc(), hasShape);
  look(OdDbBody::desc(), hasShape);
  look(OdDbProxyEntity::desc(), [](const OdDbEntity& entity) {
    OdGeExtents3d extents;
    return OdDbProxyEntity::cast(&entity)->ownBlock() || entity.getGeomExtents(extents) == eOk;
  });
  OdString all;
  for (const auto& [name, count] : unseen) all += formatText(all.empty() ? L"%d %s" : L", %d %s", count, name);
  if (!all.empty()) kvutPrintf(Text{0, L"\nObjects not shown because their geometry cannot be read: %s."}, all);
}
