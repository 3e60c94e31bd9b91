// Marks within field codes, such as "%<\_ObjIdx 3>%": a number that refers to something else.
#pragma once
#include <functional>
#include <map>

#include "database/id.h"

constexpr std::wstring_view placeMark = L"%<\\_ObjIdx ", endMark = L">%";  // with the index in the list of objects

OdString withMark(std::wstring_view mark, uint64_t number);
// Replaces each mark of this kind. The function gets its number and the whole mark.
OdString changeMarks(const OdString& text, std::wstring_view mark,
                     const std::function<OdString(uint64_t number, const OdString& whole)>& change);

// Gives each object one index in a list.
class ObjectPlaces {
 public:
  explicit ObjectPlaces(std::vector<OdDbObjectId>& objects);
  size_t of(OdDbObjectId id);
  // Converts a code whose indices refer to the list `from`.
  OdString moved(const OdString& code, const std::vector<OdDbObjectId>& from);

 private:
  std::vector<OdDbObjectId>& objects_;
  std::map<OdDbObjectId, size_t> places_;
};
