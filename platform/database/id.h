// The id of a database object. It remains valid as long as the drawing exists, also while the object is erased
// or its creation is undone.
#pragma once
#include <cstdint>
#include <functional>

#include "core/array.h"

class OdDbDatabase;
class OdDbObject;
class OdDbStub;  // the slot that an id points to
class OdRxClass;
class OdString;

class OdDbHandle {
 public:
  constexpr OdDbHandle(uint64_t value = 0) : value_(value) {}
  explicit OdDbHandle(const OdString& hex);
  explicit operator uint64_t() const { return value_; }
  bool isNull() const { return !value_; }
  OdString ascii() const;  // upper-case hex without leading zeros
  auto operator<=>(const OdDbHandle&) const = default;

 private:
  uint64_t value_;
};

class OdDbObjectId {
 public:
  constexpr OdDbObjectId() = default;
  constexpr explicit OdDbObjectId(OdDbStub* stub) : stub_(stub) {}
  static const OdDbObjectId kNull;

  bool isNull() const { return !stub_; }
  explicit operator bool() const { return stub_; }
  bool isValid() const;            // refers to a slot that contains or has contained an object
  bool isErased() const;           // also if its owner is erased or its creation was undone
  bool isResident() const;         // not null and not erased
  OdRxClass* objectClass() const;  // works without opening, also for erased objects
  OdDbHandle handle() const;
  OdDbDatabase* database() const;
  int64_t asOldId() const { return int64_t(reinterpret_cast<intptr_t>(stub_)); }
  OdDbObjectId& setFromOldId(int64_t id);  // null if the number doesn't identify an object
  OdDbStub* stub() const { return stub_; }
  bool operator==(const OdDbObjectId&) const = default;
  auto operator<=>(const OdDbObjectId&) const = default;

 private:
  OdDbStub* stub_ = nullptr;
};

template <>
struct std::hash<OdDbObjectId> {
  size_t operator()(const OdDbObjectId& id) const { return std::hash<const void*>()(id.stub()); }
};

using OdDbObjectIdArray = OdArray<OdDbObjectId>;
