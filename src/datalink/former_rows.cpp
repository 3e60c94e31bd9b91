#include "datalink/former_rows.h"

#include <list>
#include <unordered_map>

static OdString joined(const std::vector<OdString>& texts) {
  OdString all;
  for (const OdString& text : texts) all += text + L"\t";
  return all;
}

std::vector<int> formerRows(const CellTexts& before, const CellTexts& now, IsChangedRow isChanged) {
  std::vector<int> former(now.size(), -1);
  std::unordered_map<std::wstring, std::list<int>> places;
  for (size_t i = 0; i < before.size(); ++i) places[joined(before[i])].push_back(int(i));
  for (size_t i = 0; i < now.size(); ++i) {
    const auto same = places.find(joined(now[i]));
    if (same == places.end() || same->second.empty()) continue;
    former[i] = same->second.front();
    same->second.pop_front();
  }
  std::list<int> left;
  for (const auto& [text, rows] : places) left.insert(left.end(), rows.begin(), rows.end());
  left.sort();
  constexpr int nearby = 100;  // limits the time for long lists in which every row has changed
  for (size_t i = 0; i < now.size(); ++i) {
    if (former[i] >= 0) continue;
    auto row = left.begin();
    for (int tried = 0; row != left.end() && !isChanged(before[size_t(*row)], now[i]);)
      row = ++tried < nearby ? std::next(row) : left.end();
    if (row == left.end()) continue;
    former[i] = *row;
    left.erase(row);
  }
  return former;
}
