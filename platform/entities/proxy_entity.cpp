/*
 * Saves, loads and draws an entity from the raw groups in its proxy content. Drawing first looks
 * for a block that holds the entity's looks, as dimensions, tables and block references name one
 * in their groups, and draws its entities at the place worked out from those groups. Without such
 * a block it falls back to the cached picture among the foreign groups.
 */
#include "entities/proxy_entity.h"

#include "database/block_record.h"
#include "database/database.h"
#include "database/filer.h"
#include "database/files/foreign_groups.h"
#include "database/object_access.h"
#include "database/symbol_tables.h"
#include "entities/proxy_picture.h"
#include "graphics/draw.h"

ODRX_DEFINE(OdDbProxyEntity, OdDbEntity, L"ACAD_PROXY_ENTITY")

void OdDbProxyEntity::describe(Facts& facts) const {
  facts.append({L"made as", proxyContent().dxfName});
  if (!proxyContent().application.empty()) facts.append({L"made by", proxyContent().application});
}

OdResult OdDbProxyEntity::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  proxyContent().write(filer);
  return eOk;
}

OdResult OdDbProxyEntity::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  proxyContent().read(filer);
  return eOk;
}

namespace {

// Tables and dimensions keep what they look like in a block of their own.
struct OwnBlock {
  OdDbObjectId id;
  OdGeMatrix3d place;
};
// A marker (group 100) tells which class the groups after it belong to, since the same group
// number means different things in different classes. A dimension yields just a name; origin,
// scale and rotation keep their defaults. The id is null without a drawing, a name or usable axes.
OwnBlock ownBlock(const OdDbProxyEntity& entity) {
  OdString marker, name;
  OdGePoint3d origin;
  OdGeVector3d x, z = OdGeVector3d::kZAxis;
  OdGeScale3d scale;
  double rotation = 0;
  for (const OdResBuf& item : entity.proxyContent().groups) {
    if (item.type == 100) marker = item.text();
    const bool isReference = marker == L"AcDbBlockReference";
    if (item.type == 2 && (isReference || marker == L"AcDbDimension")) name = item.text();
    if (item.type == 11 && marker == L"AcDbTable") x = item.point().asVector();
    if (!isReference) continue;
    if (item.type == 10) origin = item.point();
    if (item.type == 41) scale.sx = item.real();
    if (item.type == 42) scale.sy = item.real();
    if (item.type == 43) scale.sz = item.real();
    if (item.type == 50) rotation = item.real() * OdaPI / 180;
    if (item.type == 210) z = item.point().asVector();
  }
  const OdDbDatabase* drawing = entity.database();
  const auto blocks = drawing && !name.empty() ? drawing->getBlockTable() : Opened<OdDbBlockTable>();
  if (!blocks || z.isZeroLength()) return {};
  // A table's own direction wins; otherwise the rotation turns the default axis of the plane.
  if (x.isZeroLength()) x = z.perpVector().rotateBy(rotation, z);
  const OdGeVector3d y = z.crossProduct(x);
  if (y.isZeroLength()) return {};
  // Scaling applies first, in the block's own axes. The origin is given in the plane of the
  // normal, hence planeToWorld.
  return {blocks->getAt(name),
          OdGeMatrix3d::coordSystem(OdGeMatrix3d::planeToWorld(z) * origin, x.normal(), y.normal(), z.normal()) *
              OdGeMatrix3d::scaling(scale)};
}

}  // namespace

bool OdDbProxyEntity::subWorldDraw(OdGiWorldDraw* draw) const {
  // A damaged file may put an entity into its own block.
  static thread_local int depth = 0;
  constexpr int deepest = 8;
  // At depth 8 the id stays null, so that proxy shows its cached picture and the recursion ends.
  const OwnBlock own = depth < deepest ? ownBlock(*this) : OwnBlock();
  if (const auto block = open<OdDbBlockTableRecord>(own.id)) {
    ++depth;
    // Moves the block's base point to zero first, so that it lands on the insertion point.
    draw->geometry().pushModelTransform(own.place * OdGeMatrix3d::translation(OdGePoint3d::kOrigin - block->origin()));
    for (OdDbObjectId id : block->newIterator()) {
      const auto entity = open<OdDbEntity>(id);
      if (entity && entity->isA()->dxfName() != L"ATTDEF") draw->geometry().draw(entity.get());
    }
    draw->geometry().popModelTransform();
    --depth;
    return true;
  }
  const ObjectExtras* extras = ObjectAccess::extrasIfAny(*this);
  if (!extras || !extras->foreign) return true;
  for (const ForeignGroups::Part& part : extras->foreign->parts) {
    for (const OdResBuf& item : part.groups) {
      const auto* picture = std::get_if<std::vector<uint8_t>>(&item.value);
      if (part.marker == L"AcDbEntity" && item.type == 310 && picture) drawProxyPicture(*picture, database(), *draw);
    }
  }
  return true;
}
