#include "text/font_catalogue.h"

#include <algorithm>
#include <array>

#include "core/displayed_path.h"
#include "core/find_files.h"
#include "core/missing_files.h"
#include "core/path.h"
#include "database/database.h"
#include "database/external_references.h"
#include "database/followed_files.h"
#include "database/styles/text_style.h"
#include "database/symbol_tables.h"
#include "editor/document.h"
#include "graphics/font.h"
#include "graphics/installed_fonts.h"
#include "services/folders.h"
#include "windows/controls.h"

namespace {

// Common shape fonts; if missing, the built-in font replaces them.
constexpr const wchar_t* usualFonts[] = {L"txt.shx", L"simplex.shx", L"romans.shx", L"isocp.shx"};

std::vector<FontEntry>& entries() {
  static std::vector<FontEntry> all;
  return all;
}

bool isShapeFile(const OdString& path) { return equalNoCase(fileExtension(path), L".shx"); }
// Outline fonts count only if they aren't installed: those are listed by family.
bool isFontFile(const OdString& path) {
  const auto hasEnding = [&](const wchar_t* ending) { return equalNoCase(fileExtension(path), ending); };
  const bool isOutlines = std::ranges::any_of(std::array{L".ttf", L".ttc", L".otf"}, hasEnding);
  return isOutlines ? installedFile(fileName(path)).empty() : isShapeFile(path);
}

// Adds a font file. The first line of a shape file says what it contains; text fonts have a shape 0.
void addFile(const OdString& path) {
  const OdString name = fileName(path);
  for (const FontEntry& known : entries()) {
    if (equalNoCase(known.name, name)) return;
  }
  std::string bytes;
  if (!readFilePart(path, 0, 40, bytes)) return;
  FontEntry entry{FontEntry::kShapeFont, name, {{fontName(*curDatabase(), name, path), name, {}, {}}}};
  if (bytes.find("bigfont") != bytes.npos) {
    entry.kind = FontEntry::kBigFont;
  } else if (isShapeFile(path)) {
    const auto font = std::dynamic_pointer_cast<const OdShxFont>(OdFontTable::load(path));
    if (!font || !font->glyph('A')) return;  // contains only symbols
  }
  entries().push_back(std::move(entry));
}

void sort() {
  std::stable_sort(entries().begin(), entries().end(),
                   [](const FontEntry& a, const FontEntry& b) { return SortsBefore()(a.name, b.name); });
}

void fill() {
  entries().clear();
  for (const wchar_t* name : usualFonts) entries().push_back({FontEntry::kShapeFont, name, {{name, name, {}, {}}}});
  const std::vector<InstalledFace> installed = installedFaces();
  // The prefix "@" selects glyphs for vertical text.
  for (const OdString& sign : {OdString(), OdString(L"@")}) {
    for (const InstalledFace& face : installed) {
      if (!sign.empty() && !face.isChinese) continue;
      const OdString family = sign + face.family;
      if (entries().back().name != family) entries().push_back({FontEntry::kTrueType, family, {}});
      entries().back().faces.push_back(
          {sign + face.file, family + L" " + face.style, family, face.style, face.bold, face.italic});
    }
  }
  for (const OdString& folder : searchFolders()) {
    for (const OdString& path : findFiles(joinPath(folder, L"*")))
      if (isFontFile(path)) addFile(path);
  }
  // Font files that came with inserted parts are in other folders.
  for (OdDbObjectId style : curDatabase()->getSymbolTable(curDatabase()->getTextStyleTableId())->newIterator())
    for (const PathIn& place : pathsIn(style))
      if (const OdString path = fileBehind(place); isFontFile(path)) addFile(path);
  sort();
}

bool faceMatchesName(const OdString& name, const FontFace& face) {
  return equalNoCase(name, face.fullName) || equalNoCase(name, face.typeface) ||
         equalNoCase(fileName(name), fileName(face.file));
}

}  // namespace

const std::vector<FontEntry>& fontCatalogue() {
  static std::pair<OdString, int> known;  // the list depends on the drawing's folders and its text styles
  const std::pair now(pathOfDrawing(*curDatabase()), OdDbTextStyleTableRecord::revision());
  if (std::exchange(known, now) != now) fill();
  return entries();
}

bool isMissing(const FontEntry& entry) {
  return entry.kind == FontEntry::kShapeFont && !isBuiltInFont(entry.name) &&
         OdFontTable::fileOf(entry.faces[0].file).empty();
}

OdString addFontFile(const OdString& name) {
  fontCatalogue();
  const bool isMereName = name == fileName(name);
  OdString path = isMereName ? OdFontTable::fileOf(name) : OdString();
  const auto isMeant = [&](const OdString& usual) { return equalNoCase(withExtension(name, L".shx"), usual); };
  const bool isKnown = !path.empty() || std::ranges::any_of(usualFonts, isMeant);
  if (!isKnown && kvedFindFile(name, path) != RTNORM && fileExtension(name).empty()) kvedFindFile(name + L".shx", path);
  if (!isFontFile(path)) return {};
  addFile(path);
  sort();
  beginSearchRound();  // so that texts search for the font again
  return fontName(*curDatabase(), fileName(path), path);
}

const FontFace* findFontFace(FontEntry::Kind kind, const OdString& name) {
  if (name.empty()) return nullptr;
  for (const FontEntry& entry : fontCatalogue()) {
    if (entry.kind != kind) continue;
    for (const FontFace& face : entry.faces) {
      if (faceMatchesName(name, face)) return &face;
    }
  }
  return nullptr;
}

const FontFace* findFontFaceOrShx(FontEntry::Kind kind, const OdString& name) {
  const FontFace* face = findFontFace(kind, name);
  return face || name.empty() || equalNoCase(fileExtension(name), L".shx") ? face : findFontFace(kind, name + L".shx");
}

const FontEntry* findFontEntry(const OdString& shownName) {
  for (const FontEntry& entry : fontCatalogue()) {
    if (equalNoCase(entry.name, shownName)) return &entry;
  }
  return nullptr;
}

void selectFont(CComboBox& list, const OdString& stored, bool isTypeface) {
  constexpr wchar_t mark[] = L"(X)";
  const OdString name = displayedSavedPath(stored);
  const OdString file =
      isTypeface || name.ends_with(mark) || !fileExtension(name).empty() ? name : OdString(name + L".shx");
  int row = list.FindStringExact(-1, name);
  if (row < 0) row = list.FindStringExact(-1, file);
  if (row < 0) row = list.FindStringExact(-1, file + mark);
  const bool isMissing = !name.ends_with(mark) && (isTypeface || OdFontTable::fileOf(file).empty());
  if (row < 0) row = list.AddString(isMissing ? OdString(file + mark) : name);
  list.SetCurSel(row);
}

bool isReservedProxyFontName(const OdString& name) {
  return name.size() == 7 && equalNoCase(name.left(6), L"Proxy ") && name[6] >= '1' && name[6] <= '9';
}

bool fontSupportsVertical(const OdString& name) {
  if (findFontFace(FontEntry::kTrueType, name)) return false;
  const auto font = OdFontTable::load(name);
  if (font) return font->isVertical();
  // The built-in font, which replaces it, supports vertical text.
  return isBuiltInFont(name) || findFontFaceOrShx(FontEntry::kShapeFont, name);
}
