#pragma once
#include "database/follow_up.h"
#include "database/proxy.h"
#include "entities/entity.h"

class OdDbBlockReference;

// Stands for an entity whose class is not there. It keeps its layer, colour … and its data, and looks as the file says:
// like its block, or like the picture that it carries. It can't be moved.
class OdDbProxyEntity final : public OdDbEntity, public ProxyHolder, public SharingCopy {
  ODRX_CLASS(OdDbProxyEntity, OdDbEntity)
 public:
  // Tables and dimensions keep what they look like in a block; null where there is none.
  std::unique_ptr<OdDbBlockReference> ownBlock() const;
  int proxyFlags() const { return proxyContent().flags; }  // what may be done with it; 1 erase
  std::vector<OdDbObjectId> shownRecords() const;          // layers and linetypes of its picture, in their order

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  void copiedFrom(const OdDbObject& source) override;

 protected:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;
  OdResult subTransformBy(const OdGeMatrix3d&) override { return eProxyRefused; }

 private:
  std::vector<OdDbObjectId> records_;  // of a copy that is being made: what its picture names
};
