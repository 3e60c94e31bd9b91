// Which class stands behind an object of a file or list.
#pragma once
#include <span>
#include <string_view>

#include "database/filer.h"

struct ClassRecord {
  OdString className, application;
  int flags = 0;  // what may be done with an object while its program is missing
};
// What other programs want to know of a class in order to keep its objects. Empty for one that nobody knows.
ClassRecord usualClassRecord(std::wstring_view dxfName);

// Types that files themselves call proxies. They tell their class by its place among all, counted from the first one.
inline bool isProxyType(std::wstring_view dxfName) { return dxfName.starts_with(L"ACAD_PROXY_"); }
constexpr int firstProxyClass = 500;

// By the last class that the groups name; by type and flags where they name none. Null for an unknown class.
const OdRxClass* classOfGroups(std::wstring_view type, std::span<const DxfItem> groups);

// Those that the class of this type has, without what other programs keep behind markers of their own.
std::span<const DxfItem> ownGroups(std::wstring_view type, std::span<const DxfItem> groups);

// The same for the objects of a file, which are mostly like others before them.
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
