/*
 * Answers questions about an object from the slot its id points to; a null id gives false or null
 * values.
 */
#include "database/id.h"

#include "core/text.h"
#include "database/slot.h"

constinit const OdDbObjectId OdDbObjectId::kNull;

OdDbHandle::OdDbHandle(const OdString& hex) : value_(std::wcstoull(hex.c_str(), nullptr, 16)) {}
OdString OdDbHandle::ascii() const { return formatText(L"%llX", value_); }

bool OdDbObjectId::isValid() const { return stub_ && stub_->database; }
bool OdDbObjectId::isErased() const { return stub_ && stub_->isErased(); }
// A null id is neither erased nor resident, so this isn't the negation of isErased.
bool OdDbObjectId::isResident() const { return stub_ && !stub_->isErased(); }
OdRxClass* OdDbObjectId::objectClass() const { return stub_ && stub_->object ? stub_->object->isA() : nullptr; }
OdDbHandle OdDbObjectId::handle() const { return stub_ ? OdDbHandle(stub_->handle) : OdDbHandle(); }
OdDbDatabase* OdDbObjectId::database() const { return stub_ ? stub_->database : nullptr; }

OdDbObjectId& OdDbObjectId::setFromOldId(int64_t id) {
  // Checked before the cast, so that a number that is no slot gives a null id.
  stub_ = Slots::isSlot(uint64_t(id)) ? reinterpret_cast<OdDbStub*>(intptr_t(id)) : nullptr;
  return *this;
}
