/*
 * Finds numbered marks in field codes and lets a callback replace them. ObjectPlaces uses this to
 * translate indices of one object list into those of another, which grows as new ids turn up.
 */
#include "tables/field_marks.h"

OdString withMark(std::wstring_view mark, uint64_t number) {
  return OdString(mark) + std::to_wstring(number) + OdString(endMark);
}

OdString changeMarks(const OdString& text, std::wstring_view mark,
                     const std::function<OdString(uint64_t number, const OdString& whole)>& change) {
  OdString changed;
  size_t copied = 0;
  for (size_t at = 0; (at = text.find(mark, copied)) != text.npos;) {
    const size_t number = at + mark.size(), end = text.find(endMark, number);
    // A mark without an end stays as it is, together with all text after it.
    if (end == text.npos) break;
    changed += text.substr(copied, at - copied);
    copied = end + endMark.size();
    changed += change(std::wcstoull(text.c_str() + number, nullptr, 10), text.substr(at, copied - at));
  }
  return changed + text.substr(copied);
}

ObjectPlaces::ObjectPlaces(std::vector<OdDbObjectId>& objects) : objects_(objects) {
  // If the list has duplicates, try_emplace keeps the first index.
  for (size_t i = 0; i < objects.size(); ++i) places_.try_emplace(objects[i], i);
}

size_t ObjectPlaces::of(OdDbObjectId id) {
  const auto [place, isNew] = places_.try_emplace(id, objects_.size());
  if (isNew) objects_.push_back(id);
  return place->second;
}

OdString ObjectPlaces::moved(const OdString& code, const std::vector<OdDbObjectId>& from) {
  return changeMarks(code, placeMark, [&](uint64_t place, const OdString&) {
    // An index outside `from` becomes that of a null id, which then takes a place in the list.
    return withMark(placeMark, of(place < from.size() ? from[place] : OdDbObjectId()));
  });
}
