// Marks within the codes of fields, "%<\_ObjIdx 3>%": a number that leads to something else.
#pragma once
#include <functional>
#include <map>

#include "database/id.h"

constexpr std::wstring_view placeMark = L"%<\\_ObjIdx ";  // in front of an object's place in the list

OdString withMark(std::wstring_view mark, uint64_t number);
// With what each mark of this kind becomes: the function gets its number and the mark as it stands.
OdString changeMarks(const OdString& text, std::wstring_view mark,
                     const std::function<OdString(uint64_t number, const OdString& whole)>& change);

// Gives each object one place in a list.
class ObjectPlaces {
 public:
  explicit ObjectPlaces(std::vector<OdDbObjectId>& objects);
  size_t of(OdDbObjectId id);
  // A code that names places in another list.
  OdString moved(const OdString& code, const std::vector<OdDbObjectId>& from);

 private:
  std::vector<OdDbObjectId>& objects_;
  std::map<OdDbObjectId, size_t> places_;
};
