/*
 * Copies an object by letting it write its groups into memory and having a new object of the same
 * class read them back. Ids are translated during the writing, so the reader only meets the
 * translated ones. Each copy starts by clearing the lists, so a filer can be reused, but only for
 * one copy at a time.
 */
#include "database/copy_filer.h"

#include "database/object_access.h"
#include "database/proxy.h"

// The source keeps its place and takes over the contents of the copy, which therefore gets the
// source's extras first.
OdResult replaceInSlot(OdDbObject& copy, OdDbObject& source) {
  if (const ObjectExtras* extras = ObjectAccess::extrasIfAny(source)) {
    ObjectAccess::extras(copy).xData = extras->xData;
    ObjectAccess::extras(copy).foreign = extras->foreign;
  }
  source.assertWriteEnabled();
  return source.copyFrom(&copy);
}

std::unique_ptr<OdDbObject> CopyFiler::copyOf(const OdDbObject& source) {
  items_.clear();
  texts_.clear();
  shared_.clear();
  // Any result other than eOk, which is zero, ends the copy with null.
  if (source.dxfOutFields(*this)) return nullptr;
  readFrom(items_);
  std::unique_ptr<OdRxObject> made = source.isA()->create();
  auto copy = castOwned<OdDbObject>(made);
  if (!copy || copy->dxfInFields(*this)) return nullptr;
  if (const ProxyHolder* proxy = ProxyHolder::of(source)) {  // the groups of a proxy don't contain its class
    const ProxyContent& from = proxy->proxyContent();
    ProxyContent& to = dynamic_cast<ProxyHolder&>(*copy).proxyContent();
    to.dxfName = from.dxfName;
    to.className = from.className;
    to.application = from.application;
    to.standsFor = from.standsFor;
    to.flags = from.flags;
    to.isDerived = from.isDerived;
  }
  return copy;
}

DxfItem& CopyFiler::add(int group, DxfItem::Kind kind) {
  DxfItem& item = items_.emplace_back();
  item.group = group;
  item.kind = kind;
  return item;
}

void CopyFiler::addText(int group, DxfItem::Kind kind, std::string text) {
  // The item only points at these characters, so the string must stay in place until the items are
  // read.
  const std::string& kept = texts_.emplace_back(std::move(text));
  DxfItem& item = add(group, kind);
  item.text = kept.data();
  item.length = uint32_t(kept.size());
}

void CopyFiler::writeString(int group, std::wstring_view value) { addText(group, DxfItem::kText, utf8(value)); }

void CopyFiler::writeBytes(int group, std::span<const uint8_t> value) {
  // The length is stored separately, so zero bytes survive.
  addText(group, DxfItem::kBytes, std::string(value.begin(), value.end()));
}

void CopyFiler::writePoint3d(int group, const OdGePoint3d& value) {
  DxfItem& item = add(group, DxfItem::kPoint);
  item.length = 3;
  item.real[0] = value.x;
  item.real[1] = value.y;
  item.real[2] = value.z;
}

void CopyFiler::writeObjectId(int group, OdDbObjectId value) {
  // A null id stays null without asking for a counterpart.
  add(group, DxfItem::kId).id = (value ? counterpart_(value) : value).stub();
}

void CopyFiler::writePart(const OdDbObject& part) { writeObjectId(kPart, part.objectId()); }
