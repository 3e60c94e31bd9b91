#include "database/oldest_viewport.h"

#include "database/filer.h"

namespace {

// In the order of the data. A group below 0 is a part of a point: -12 the X of 12, -22 its Y.
struct Entry {
  int type, group;
  double usual;
};
constexpr Entry entries[] = {
    {1070, 0, 16},  // version of the data
    {1010, 17, 0},   {1010, 16, 0},   {1040, 51, 0},   {1040, 45, 1},   {1040, -12, 0}, {1040, -22, 0}, {1040, 42, 50},
    {1040, 43, 0},   {1040, 44, 0},   {1070, 90, 0},   {1070, 72, 100}, {1070, 0, 1},   {1070, 74, 3},  {1070, 0, 0},
    {1070, 0, 0},    {1070, 0, 0},    {1070, 0, 0},    {1040, 50, 0},   {1040, -13, 0}, {1040, -23, 0}, {1040, -14, 10},
    {1040, -24, 10}, {1040, -15, 10}, {1040, -25, 10}, {1070, 0, 0},
};

const OdResBuf* find(const OdResBufList& groups, int group) {
  auto at = std::find_if(groups.begin(), groups.end(), [&](const OdResBuf& item) { return item.type == group; });
  return at == groups.end() ? nullptr : &*at;
}

// One axis of a point, which may stand as two numbers.
double axisOf(const OdResBufList& groups, int group, double usual) {
  const bool isY = group / 10 == 2;
  if (const OdResBuf* number = find(groups, group); number && std::holds_alternative<double>(number->value)) {
    return number->real();
  }
  const OdResBuf* point = find(groups, isY ? group - 10 : group);
  if (!point || !std::holds_alternative<OdGePoint3d>(point->value)) return usual;
  return isY ? point->point().y : point->point().x;
}

}  // namespace

OdResBufList oldestViewportData(const OdResBufList& groups) {
  OdResBufList data = {{1001, L"ACAD"}, {1000, L"MVIEW"}, {1002, L"{"}};
  for (const Entry& entry : entries) {
    const OdResBuf* item = entry.group > 0 ? find(groups, entry.group) : nullptr;
    if (entry.type == 1010) {
      data.emplace_back(1010, OdResBuf::Value(item ? item->point() : OdGePoint3d(0, 0, entry.group == 16)));
    } else if (entry.type == 1070) {
      data.emplace_back(1070, OdResBuf::Value(int64_t(item ? item->integer() & 0x7FFF : entry.usual)));
    } else {
      const double value = entry.group < 0 ? axisOf(groups, -entry.group, entry.usual)
                           : item          ? item->real(entry.usual)
                                           : entry.usual;
      data.emplace_back(1040, OdResBuf::Value(value));
    }
  }
  data.insert(data.end(), {{1002, L"{"}, {1002, L"}"}, {1002, L"}"}});  // no layers are frozen
  return data;
}

OdResBufList viewportGroups(const OdResBufList& data) {
  OdResBufList groups;
  auto at = std::find_if(data.begin(), data.end(), [](const OdResBuf& item) { return item.text() == L"MVIEW"; });
  if (data.end() - at < 2 + std::ptrdiff_t(std::size(entries))) return groups;
  at += 2;
  double x = 0;
  for (const Entry& entry : entries) {
    const OdResBuf& item = *at++;
    if (entry.group > 0) groups.emplace_back(entry.group, item.value);
    if (entry.group > -20 && entry.group < 0) x = item.real();
    if (entry.group < -20) groups.emplace_back(-entry.group - 10, OdResBuf::Value(OdGePoint3d(x, item.real(), 0)));
  }
  return groups;
}
