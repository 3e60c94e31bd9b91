// Format of opm.cfg: the number of records, then for each record the object type, the category, and 1 if it is
// collapsed. Numbers are 32-bit little-endian; strings start with FF FE FF and their length.
#include "properties/folded_categories.h"

#include <map>

#include "core/path.h"
#include "core/write_file.h"
#include "services/folders.h"

namespace {

using States = std::map<std::pair<OdString, int>, bool>;

OdString filePath() { return joinPath(kvutGetAppDataDir(), L"opm.cfg"); }

struct Reader {
  const std::string& bytes;
  size_t at = 0;
  bool good = true;

  uint32_t number(int size) {
    uint32_t value = 0;
    if (at + size_t(size) > bytes.size()) {
      good = false;
      return 0;
    }
    for (int i = 0; i < size; ++i) value |= uint32_t(uint8_t(bytes[at + size_t(i)])) << 8 * i;
    at += size_t(size);
    return value;
  }
  OdString text() {
    bool isWide = false;
    uint32_t length = number(1);
    if (length == 0xFF && bytes.compare(at, 2, "\xFE\xFF") == 0) {
      at += 2;
      isWide = true;
      length = number(1);
    }
    if (length == 0xFF) length = number(2);
    if (length == 0xFFFF) length = number(4);
    OdString text;
    for (uint32_t i = 0; i < length && good; ++i) text += wchar_t(number(isWide ? 2 : 1));
    return text;
  }
};

void addNumber(std::string& bytes, uint32_t value, int size = 4) {
  for (int i = 0; i < size; ++i) bytes += char(value >> 8 * i);
}

States load() {
  States states;
  std::string bytes;
  if (!readFile(filePath(), bytes)) return states;
  Reader reader{bytes};
  for (uint32_t count = reader.number(4); count > 0 && reader.good; --count) {
    const OdString kind = reader.text();
    const int category = int(reader.number(4));
    states.try_emplace({kind, category}, reader.number(4) != 0);
  }
  return reader.good ? states : States();
}

States& states() {
  static States all = load();
  return all;
}

}  // namespace

bool isCategoryFolded(const OdString& kind, int category) { return states()[{kind, category}]; }
void setCategoryFolded(const OdString& kind, int category, bool folded) { states()[{kind, category}] = folded; }

void storeFoldedCategories() {
  if (states().empty()) return;
  std::string bytes;
  addNumber(bytes, uint32_t(states().size()));
  for (const auto& [key, folded] : states()) {
    const auto& [kind, category] = key;
    bytes += "\xFF\xFE\xFF";
    if (kind.size() >= 0xFF) addNumber(bytes, 0xFF, 1);
    addNumber(bytes, uint32_t(kind.size()), kind.size() < 0xFF ? 1 : 2);
    for (wchar_t c : kind) addNumber(bytes, uint32_t(c), 2);
    addNumber(bytes, uint32_t(category));
    addNumber(bytes, folded);
  }
  writeFile(filePath(), bytes);
}
