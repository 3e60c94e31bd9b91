#include "core/color_books.h"

#include <algorithm>

#include "core/find_files.h"
#include "core/path.h"
#include "core/profile.h"
#include "core/text_file.h"

static std::vector<OdString> files() {
  std::vector<OdString> found;
  for (const OdString& folder : {profileFolder(), visiblePath(resourceFolder())}) {
    for (const OdString& file : findFiles(joinPath(folder, L"colorbooks/*.txt"))) found.push_back(file);
  }
  return found;
}
static OdString bookOf(const OdString& file) { return withoutExtension(fileName(file)); }

std::vector<OdString> EnumBookNames() {
  std::vector<OdString> names;
  for (const OdString& file : files()) {
    const auto isSame = [name = bookOf(file)](const OdString& other) { return equalNoCase(name, other); };
    if (std::ranges::none_of(names, isSame)) names.push_back(bookOf(file));
  }
  return names;
}

std::vector<OdCmColor> colorsOfBook(std::wstring_view book) {
  std::vector<OdCmColor> colors;
  OdString text;
  for (const OdString& file : files()) {
    if (!equalNoCase(bookOf(file), book) || !readListFile(file, text)) continue;
    for (OdString& line : linesOf(text)) {
      const size_t gap = line.trim().find_last_of(L" \t");
      OdCmColor color;
      if (gap == line.npos || !colorFromText(line.substr(gap + 1), false, color) || !color.isByColor()) continue;
      color.setNames(line.left(int(gap)).trim(), bookOf(file));
      colors.push_back(color);
    }
    break;
  }
  return colors;
}

bool kvcmGetColorFromColorBookName(OdCmColor& color, std::wstring_view book, std::wstring_view name) {
  const std::vector<OdCmColor> colors = colorsOfBook(book);
  const auto found = std::ranges::find_if(colors, [&](const OdCmColor& c) { return equalNoCase(c.colorName(), name); });
  if (found == colors.end()) return false;
  color = *found;
  return true;
}
