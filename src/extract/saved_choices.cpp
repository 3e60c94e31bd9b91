#include "extract/saved_choices.h"

#include "core/path.h"
#include "extract/wizard.h"
#include "packages/comma_text.h"

static const std::vector<OdString> firstLine{L"Data extraction", L"1"};

bool SavedChoices::read(const OdString& path) {
  CommaText file;
  OdString text;
  std::string bytes;
  if (!fileExists(path) || !readSupportBytes(path, bytes)) return false;
  decodeText(bytes, text);
  file.take(text);
  if (!file.rows.empty() && file.rows[0] != firstLine) return false;
  pages.clear();
  unseen.clear();
  for (size_t i = 1; i < file.rows.size(); ++i) {
    const std::vector<OdString>& row = file.rows[i];
    const int page = int(std::wcstol(row[0].c_str(), nullptr, 10));
    if (row.size() < 3) continue;
    pages[page].emplace_back(row.begin() + 1, row.end());
    unseen.insert(page);
  }
  const OdString folder = folderOf(absolutePath(path));
  for (OdString* named : files()) *named = absolutePath(joinPath(folder, *named));
  return true;
}

bool SavedChoices::write(const OdString& path) const {
  SavedChoices stored = *this;
  for (OdString* named : stored.files()) {
    const OdString relative = isAbsolutePath(*named) ? relativePath(folderOf(path), *named) : OdString();
    if (!relative.empty()) *named = relative;
  }
  CommaText file;
  file.rows.push_back(firstLine);
  for (const auto& [page, lines] : stored.pages) {
    for (const std::vector<OdString>& line : lines) {
      file.rows.push_back({formatText(L"%d", page)});
      file.rows.back().insert(file.rows.back().end(), line.begin(), line.end());
    }
  }
  return file.write(path);
}

std::vector<OdString*> SavedChoices::files() {
  std::vector<OdString*> files;
  for (std::vector<OdString>& line : pages[kSourcePage]) {
    if (line[0] == L"folder" || line[0] == L"drawing") files.push_back(&line[1]);
    if (line[0] == L"object") files.push_back(&line.back());
  }
  for (std::vector<OdString>& line : pages[kOutputPage])
    if (line[0] == L"text" && !line.back().empty()) files.push_back(&line.back());
  return files;
}
