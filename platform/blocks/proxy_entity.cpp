#include "blocks/proxy_entity.h"

#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/entity_lists.h"
#include "database/filer.h"
#include "database/files/foreign_groups.h"
#include "database/object_access.h"
#include "database/symbol_tables.h"
#include "entities/plane_image.h"
#include "entities/proxy_picture.h"
#include "graphics/draw.h"

ODRX_DEFINE(OdDbProxyEntity, OdDbEntity, L"ACAD_PROXY_ENTITY")

void OdDbProxyEntity::describe(Facts& facts) const {
  const ProxyContent& content = proxyContent();
  facts.append({L"made as", content.standsFor.empty() ? content.dxfName : content.standsFor});
  if (!content.application.empty()) facts.append({L"made by", content.application});
}

std::unique_ptr<OdDbBlockReference> OdDbProxyEntity::ownBlock() const {
  OdString marker;
  OdDbObjectId block;
  OdGePoint3d origin;
  OdGeVector3d x, z = OdGeVector3d::kZAxis;
  OdGeScale3d scale;
  double rotation = 0;
  for (const OdResBuf& item : proxyContent().groups) {
    if (item.type == 100) marker = item.text();
    const bool isReference = marker == L"AcDbBlockReference";
    if (item.type == 2 && idOf(item)) block = idOf(item);
    if (item.type == 11 && marker == L"AcDbTable") x = item.point().asVector();
    if (!isReference) continue;
    if (item.type == 10) origin = item.point();
    if (item.type == 41) scale.sx = item.real();
    if (item.type == 42) scale.sy = item.real();
    if (item.type == 43) scale.sz = item.real();
    if (item.type == 50) rotation = item.real() * OdaPI / 180;
    if (item.type == 210) z = item.point().asVector();
  }
  if (!open<OdDbBlockTableRecord>(block)) return nullptr;
  auto reference = std::make_unique<OdDbBlockReference>(OdGePoint3d(), block);
  reference->setNormal(z);
  reference->setPosition(OdGeMatrix3d::planeToWorld(reference->normal()) * origin);
  reference->setRotation(x.isZeroLength() ? rotation : ecsAngle(x, reference->normal()));
  reference->setScaleFactors(scale);
  return reference;
}

namespace {

// Calls `take` for each chunk of the preview graphics, which follow a group with their size.
void forEachPiece(auto& groups, const auto& take) {
  const auto isSize = [](const OdResBuf& item) { return item.type == 92 || item.type == 160; };
  for (auto at = std::ranges::find_if(groups, isSize); at != groups.end() && ++at != groups.end();) {
    auto* piece = std::get_if<std::vector<uint8_t>>(&at->value);
    if (at->type != 310 || !piece) break;
    take(*piece);
  }
}
std::vector<uint8_t> pictureIn(const OdResBufList& groups) {
  std::vector<uint8_t> picture;
  forEachPiece(groups, [&](const auto& piece) { picture.insert(picture.end(), piece.begin(), piece.end()); });
  return picture;
}

// Files that store the entity as a proxy usually contain the preview graphics in the proxy's own data.
std::vector<uint8_t> ownPicture(const OdDbProxyEntity& entity) {
  const ProxyContent& content = entity.proxyContent();
  return content.dxfName == entity.isA()->dxfName() ? pictureIn(content.groups) : std::vector<uint8_t>();
}
std::vector<uint8_t> pictureOf(const OdDbProxyEntity& entity) {
  if (std::vector<uint8_t> own = ownPicture(entity); !own.empty()) return own;
  const ObjectExtras* extras = ObjectAccess::extrasIfAny(entity);
  if (!extras || !extras->foreign) return {};
  const auto& parts = extras->foreign->parts;
  const auto part = std::ranges::find(parts, L"AcDbEntity", &ForeignGroups::Part::marker);
  return part == parts.end() ? std::vector<uint8_t>() : pictureIn(part->groups);
}

constexpr const wchar_t* recordsOfCopy = L"TarnPictureRecords";

}  // namespace

std::vector<OdDbObjectId> OdDbProxyEntity::shownRecords() const {
  std::vector<uint8_t> picture = database() ? pictureOf(*this) : std::vector<uint8_t>();
  return picture.empty() ? std::vector<OdDbObjectId>() : recordsOfPicture(picture, *database());
}

// Layers and linetypes used by the preview graphics are copied, and have other handles in the copy.
OdResult OdDbProxyEntity::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  if (filer.filerType() == OdDb::kCopyFiler || filer.filerType() == OdDb::kIdFiler) {
    filer.wrSubclassMarker(recordsOfCopy);
    for (OdDbObjectId id : shownRecords()) filer.wrObjectId(340, id);
  }
  proxyContent().write(filer);
  return eOk;
}

OdResult OdDbProxyEntity::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  records_.clear();
  if (filer.filerType() == OdDb::kCopyFiler && filer.atSubclassData(recordsOfCopy))
    while (filer.nextItem()) records_.push_back(filer.rdObjectId());
  proxyContent().read(filer);
  return eOk;
}

void OdDbProxyEntity::copiedFrom(const OdDbObject&) {
  const std::vector<OdDbObjectId> records = std::exchange(records_, {});
  std::vector<uint8_t> picture = pictureOf(*this);
  if (records.empty() || picture.empty()) return;
  remapRecords(records, picture, *database());
  const auto putInto = [&](OdResBufList& groups) {
    auto next = picture.begin();
    forEachPiece(groups,
                 [&](auto& piece) { next = std::ranges::copy_n(next, ptrdiff_t(piece.size()), piece.begin()).in; });
  };
  assertWriteEnabled();
  if (!ownPicture(*this).empty()) return putInto(proxyContent().groups);
  ObjectExtras& extras = ObjectAccess::extras(*this);
  auto foreign = std::make_shared<ForeignGroups>(*extras.foreign);
  putInto(std::ranges::find(foreign->parts, L"AcDbEntity", &ForeignGroups::Part::marker)->groups);
  extras.foreign = std::move(foreign);
}

bool OdDbProxyEntity::subWorldDraw(OdGiWorldDraw* draw) const {
  if (const auto block = ownBlock()) return block->worldDraw(draw);
  drawProxyPicture(pictureOf(*this), database(), *draw);
  return true;
}

OdResult OdDbProxyEntity::getGeomExtents(OdGeExtents3d& extents) const {
  const auto block = ownBlock();
  return block ? block->getGeomExtents(extents) : OdDbEntity::getGeomExtents(extents);
}
