#include "extract/saved_choices.h"

#include "core/path.h"
#include "extract/wizard.h"
#include "packages/comma_text.h"

static const std::vector<OdString> firstLine{L"Data extraction", L"1"};

bool SavedChoices::read(const OdString& path) {
  CommaText file;
  if (!fileExists(path) || !file.read(path)) return false;
  if (!file.rows.empty() && file.rows[0] != firstLine) return false;
  pages.clear(), unseen.clear();
  for (size_t i = 1; i < file.rows.size(); ++i) {
    const std::vector<OdString>& row = file.rows[i];
    const int page = int(std::wcstol(row[0].c_str(), nullptr, 10));
    if (row.size() < 3) continue;
    pages[page].emplace_back(row.begin() + 1, row.end());
    unseen.insert(page);
  }
  return true;
}

bool SavedChoices::write(const OdString& path) const {
  CommaText file;
  file.rows.push_back(firstLine);
  for (const auto& [page, lines] : pages) {
    for (const std::vector<OdString>& line : lines) {
      file.rows.push_back({formatText(L"%d", page)});
      file.rows.back().insert(file.rows.back().end(), line.begin(), line.end());
    }
  }
  return file.write(path);
}

void SavedChoices::removePaths() {
  for (int page : {kSourcePage, kOutputPage})
    for (std::vector<OdString>& line : pages[page])
      for (OdString& value : line) value = fileName(value);
}
