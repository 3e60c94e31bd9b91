#pragma once
#include "database/follow_up.h"
#include "database/proxy.h"
#include "entities/entity.h"

class OdDbBlockReference;

// Represents an entity of an unknown class. It preserves the data and general properties, and is drawn as its block or
// preview graphics from the file. It can't be transformed.
class OdDbProxyEntity final : public OdDbEntity, public ProxyHolder, public SharingCopy {
  ODRX_CLASS(OdDbProxyEntity, OdDbEntity)
 public:
  // Tables and dimensions have an anonymous block with their graphics; null if there is none.
  std::unique_ptr<OdDbBlockReference> ownBlock() const;
  int proxyFlags() const { return proxyContent().flags; }  // permitted operations; 1 erase
  // Layers and linetypes used by its preview graphics, in order.
  std::vector<OdDbObjectId> shownRecords() const;

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  void copiedFrom(const OdDbObject& source) override;

 protected:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;
  OdResult subTransformBy(const OdGeMatrix3d&) override { return eProxyRefused; }

 private:
  std::vector<OdDbObjectId> records_;  // those of a copy that is being created
};
