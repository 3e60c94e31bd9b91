#include "database/proxy.h"

#include "database/block_record.h"
#include "database/external_references.h"
#include "database/filer.h"
#include "database/symbol_names.h"

ODRX_DEFINE(OdDbProxyObject, OdDbObject, L"ACAD_PROXY_OBJECT")

bool ProxyHolder::isHolder(const OdRxClass& type) {
  return type.dxfName().starts_with(L"ACAD_PROXY_") || type.dxfName() == L"SURFACE";
}

const ProxyHolder* ProxyHolder::of(const OdDbObject& object) {
  return isHolder(*object.isA()) ? dynamic_cast<const ProxyHolder*>(&object) : nullptr;
}

const OdString& dxfNameOf(const OdDbObject& object) {
  const ProxyHolder* proxy = ProxyHolder::of(object);
  return proxy ? proxy->proxyContent().dxfName : object.isA()->dxfName();
}

// Since 2010 the size of binary data is stored in other groups.
static int sizeGroup(int group, OdDb::DwgVersion version) {
  constexpr std::pair<int, int> groups[] = {{92, 160}, {93, 161}, {96, 162}};
  for (auto [old, now] : groups) {
    if (group == old || group == now) return version < OdDb::k2010 ? old : now;
  }
  return group;
}

void ProxyContent::becomePlainSurface() {
  const auto isMaking = [](const OdResBuf& item) { return item.type == 100 && item.text() != L"AcDbSurface"; };
  groups.erase(std::ranges::find_if(groups, isMaking), groups.end());
  dxfName = L"SURFACE";
}

void ProxyContent::write(OdDbDxfFiler& filer) const {
  if (dxfName.starts_with(L"ACAD_PROXY_") && filer.filerType() == OdDb::kDxfFileFiler) {
    for (OdResBuf item : groups) {
      item.type = sizeGroup(item.type, filer.dwgVersion());
      filer.wrResBuf(item);
    }
  } else {
    filer.wrResBufs(groups);
  }
  for (OdDbObjectId id : parts) {
    if (const auto part = open<OdDbObject>(id)) filer.wrPart(*part);
  }
}

// The anonymous block with the graphics of a proxy is stored as an id, so that it is copied along and may be renamed.
// Layouts and external references aren't owned by the proxy and are stored by name.
static OdResBuf ownBlock(OdDbObjectId id) {
  const auto block = open<OdDbBlockTableRecord>(id);
  const bool isOwn = block && !symbol::isLayoutBlockName(block->getName()) && !belongsToReference(*block);
  return isOwn ? OdResBuf(2, ads_name{{id.asOldId(), 0}}) : OdResBuf(2, block ? block->getName() : OdString());
}

void ProxyContent::read(OdDbDxfFiler& filer) {
  groups.clear();
  parts.clear();
  filer.atSubclassData(L"proxy");  // without markers, restarts at the first group
  OdString marker;
  while (int group = filer.nextItemOfAnyClass()) {
    if (group == OdDbDxfFiler::kPart) {
      parts.push_back(filer.rdObjectId());
    } else if (!filer.wasItemRead()) {
      if (group == 100) marker = filer.rdString();
      const bool hasBlock = group == 2 && (marker == L"AcDbBlockReference" || marker == L"AcDbDimension");
      const OdDbObjectId block = hasBlock ? filer.rdName(NameOf::kBlock) : OdDbObjectId();
      if (block)
        groups.push_back(ownBlock(block));
      else
        filer.rdResBufs(groups);
    }
  }
}

OdResult OdDbProxyObject::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  proxyContent().write(filer);
  return eOk;
}

OdResult OdDbProxyObject::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  proxyContent().read(filer);
  return eOk;
}
