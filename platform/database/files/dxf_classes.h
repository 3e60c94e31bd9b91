// Maps the types of stored objects to classes.
#pragma once
#include <span>
#include <string_view>

#include "database/filer.h"

struct ClassRecord {
  OdString className, application;
  int flags = 0;  // permitted operations on a proxy while the application is missing
};
// The class record that other programs need to preserve objects of this type. Empty for an unknown type.
ClassRecord usualClassRecord(std::wstring_view dxfName);

// Proxy types as named in files, and their numbers. They refer to their class by its index in the class list, starting
// at firstProxyClass.
inline bool isProxyType(std::wstring_view dxfName) { return dxfName.starts_with(L"ACAD_PROXY_"); }
constexpr int proxyEntity = 498, proxyObject = 499, firstProxyClass = 500;

// Class for a type and its groups: by the last subclass marker, otherwise by type and flags. Null if unknown.
const OdRxClass* classOfGroups(std::wstring_view type, std::span<const DxfItem> groups);

// Groups up to the last marker of the type's own classes, without those of other programs after it.
std::span<const DxfItem> ownGroups(std::wstring_view type, std::span<const DxfItem> groups);

// Caches the result for the objects of a file, since most resemble earlier ones.
class ClassFinder {
 public:
  const OdRxClass* find(std::string_view type, std::span<const DxfItem> groups);

 private:
  struct Known {
    std::string type, marker;
    const OdRxClass* found;
  };
  std::vector<Known> known_;
};
