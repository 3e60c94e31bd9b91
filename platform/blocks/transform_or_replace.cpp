#include "blocks/transform_or_replace.h"

#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/id_mapping.h"

static std::unique_ptr<OdDbEntity> inBlock(const OdDbEntity& entity, const OdGeMatrix3d& place) {
  OdDbDatabase& drawing = *entity.database();
  auto record = std::make_unique<OdDbBlockTableRecord>();
  record->setName(L"*U");
  const OdDbObjectId block = drawing.getBlockTable(OdDb::kForWrite)->add(std::move(record))->objectId();
  auto reference = std::make_unique<OdDbBlockReference>(OdGePoint3d(), block);
  OdDbIdMapping mapping;
  if (reference->setBlockTransform(place) || drawing.deepCloneObjects({entity.objectId()}, block, mapping)) {
    open<OdDbBlockTableRecord>(block, OdDb::kForWrite)->erase();
    return nullptr;
  }
  reference->setProperties(entity.properties());
  return reference;
}

bool transformOrReplace(OdDbEntity& entity, const OdGeMatrix3d& transform) {
  const OdResult result = transform.isEqualTo(OdGeMatrix3d::kIdentity) ? eOk : entity.transformBy(transform);
  if (!result) return true;
  std::unique_ptr<OdDbEntity> other;
  if (result == eProxyRefused) {
    other = inBlock(entity, transform);
  } else {
    entity.getTransformedCopy(transform, other);
  }
  if (!other) return false;
  entity.handOverTo(std::move(other), result != eProxyRefused, result != eProxyRefused);
  return true;
}
