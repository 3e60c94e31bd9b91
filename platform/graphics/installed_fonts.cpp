/*
 * Asks fontconfig which faces are installed and which comes closest to a wanted one, and opens the
 * files it names. Requests by typeface go through nearestFace, and its callers differ in whether
 * they accept a match of another family. Names, files and matches live together in knownFonts and
 * are dropped together when fontconfig takes up a new configuration. Fonts opened from a match are
 * kept apart from these, by path and face index, and outlast such a change.
 */
#include "graphics/installed_fonts.h"

#include <fontconfig/fontconfig.h>

#include <fstream>

#include "core/find_files.h"
#include "graphics/truetype.h"
#include "graphics/untrusted_font.h"

namespace {

struct PatternCloser {
  void operator()(FcPattern* pattern) const { FcPatternDestroy(pattern); }
};
using Pattern = std::unique_ptr<FcPattern, PatternCloser>;

// The substitutions change the pattern passed in and must come before the match, or the aliases
// and defaults of the settings have no effect. The caller owns the result, which may be null.
Pattern bestMatch(FcPattern* wanted) {
  FcConfigSubstitute(nullptr, wanted, FcMatchPattern);
  FcDefaultSubstitute(wanted);
  FcResult result;
  return Pattern(FcFontMatch(nullptr, wanted, &result));
}

// The pattern is only borrowed, so its file name is copied. An entry left null by a failed opening
// is tried again at the next call.
std::shared_ptr<const OdFont> openPattern(FcPattern* found) {
  FcChar8* file = nullptr;
  int index = 0;
  if (!found || FcPatternGetString(found, FC_FILE, 0, &file) != FcResultMatch) return nullptr;
  FcPatternGetInteger(found, FC_INDEX, 0, &index);
  static std::map<std::pair<std::string, int>, std::shared_ptr<const OdFont>> fonts;
  const std::string path = reinterpret_cast<const char*>(file);
  auto& font = fonts[{path, index}];
  if (!font) font = openTrueTypeFile(path, index);
  return font;
}

// Without spaces and in lower case, as fontconfig compares names.
std::string plainName(const OdString& family) {
  OdString name = family.lower();
  std::erase(name, L' ');
  return utf8(name);
}

// Cache, valid until fonts are installed or removed. It includes families that the fontconfig settings mention, because
// these may have substitutes.
struct KnownFonts {
  std::set<std::string> families;                     // installed and mentioned in the settings
  std::map<OdString, std::string, LessNoCase> files;  // paths by file name
  std::map<std::tuple<std::string, bool, bool>, Pattern> nearest;
};

// A call that finds a new configuration empties what earlier references point to. Use patterns
// taken from `nearest` before calling this again.
KnownFonts& knownFonts() {
  static FcConfig* from = nullptr;
  static KnownFonts known;
  FcInitBringUptoDate();
  // `from` takes the current configuration while its old value is compared: the lists are built at
  // the first call, when it is null, and after a change.
  if (std::exchange(from, FcConfigGetCurrent()) == FcConfigGetCurrent()) return known;
  known = {};
  const Pattern any(FcPatternCreate());
  FcObjectSet* wanted = FcObjectSetBuild(FC_FAMILY, FC_FILE, nullptr);
  FcFontSet* fonts = FcFontList(nullptr, any.get(), wanted);
  for (int i = 0; fonts && i < fonts->nfont; ++i) {
    FcChar8* text = nullptr;
    for (int name = 0; FcPatternGetString(fonts->fonts[i], FC_FAMILY, name, &text) == FcResultMatch; ++name)
      known.families.insert(plainName(fromUtf8(reinterpret_cast<const char*>(text))));
    if (FcPatternGetString(fonts->fonts[i], FC_FILE, 0, &text) != FcResultMatch) continue;
    const std::string path = reinterpret_cast<const char*>(text);
    // Without a slash, npos + 1 wraps to 0 and the whole path is the name. Of several files with
    // one name, emplace keeps the first.
    known.files.emplace(fromUtf8(path.substr(path.rfind('/') + 1)), path);
  }
  if (fonts) FcFontSetDestroy(fonts);
  FcObjectSetDestroy(wanted);
  FcStrList* settings = FcConfigGetConfigFiles(nullptr);
  while (const FcChar8* path = FcStrListNext(settings)) {
    // Cut at each '<', "<family>Arial</family>" yields "arial" and an empty name. Text of other
    // elements gets in too; a name too many merely gets its own entries in `nearest`.
    std::ifstream file(reinterpret_cast<const char*>(path));
    for (std::string part; std::getline(file, part, '<');)  // matches "string>Arial"
      known.families.insert(plainName(fromUtf8(part.substr(part.find('>') + 1))));
  }
  FcStrListDone(settings);
  return known;
}

// Ignores case but, unlike plainName, not spaces.
bool hasFamily(FcPattern* found, std::wstring_view typeface) {
  FcChar8* family = nullptr;
  for (int i = 0; FcPatternGetString(found, FC_FAMILY, i, &family) == FcResultMatch; ++i) {
    if (equalNoCase(fromUtf8(reinterpret_cast<const char*>(family)), typeface)) return true;
  }
  return false;
}

}  // namespace

std::shared_ptr<const OdFont> readTrueTypeFile(const OdString& path) {
  // The lookup goes by name alone, so isSameFile has to confirm it. Then the installed file is
  // opened, not the one at `path`.
  const OdString installed = installedFile(fileName(path));
  return isSameFile(path, installed) ? openTrueTypeFile(nativePath(installed)) : readUntrustedFont(path);
}

// All unknown names share one entry: a file may contain thousands of them.
static FcPattern* nearestFace(std::wstring_view typeface, bool bold, bool italic) {
  KnownFonts& known = knownFonts();
  std::string family = plainName(typeface);
  if (!known.families.contains(family)) family.clear();
  // The map keeps owning the pattern, so callers must not destroy it. If nothing matched, the
  // entry stays null and the next call asks again.
  Pattern& nearest = known.nearest[{family, bold, italic}];
  if (nearest) return nearest.get();
  const Pattern wanted(FcPatternCreate());
  if (!family.empty()) FcPatternAddString(wanted.get(), FC_FAMILY, reinterpret_cast<const FcChar8*>(family.c_str()));
  FcPatternAddInteger(wanted.get(), FC_WEIGHT, bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
  FcPatternAddInteger(wanted.get(), FC_SLANT, italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
  nearest = bestMatch(wanted.get());
  return nearest.get();
}

// The general fallback face is wider than most fonts. Use one with the widths of Arial instead, so that lines keep
// their length.
std::shared_ptr<const OdFont> similarFont(std::wstring_view typeface, bool bold, bool italic) {
  FcPattern* found = nearestFace(typeface, bold, italic);
  const bool isWide = found && hasFamily(found, L"DejaVu Sans") && !equalNoCase(typeface, L"Verdana");
  // A request for Arial itself goes on to openPattern, or it would turn into the same request
  // again.
  if (isWide && !equalNoCase(typeface, L"Arial")) return OdFontTable::loadSimilar(L"Arial", bold, italic);
  return openPattern(found);
}

std::vector<InstalledFace> installedFaces() {
  // Empty also where the face has no value at this index, which ends the loop over its names
  // below.
  const auto text = [](FcPattern* face, const char* what, int index = 0) {
    FcChar8* value = nullptr;
    const bool has = FcPatternGetString(face, what, index, &value) == FcResultMatch;
    return has ? fromUtf8(reinterpret_cast<const char*>(value)) : OdString();
  };
  Pattern scalable(FcPatternCreate());
  FcPatternAddBool(scalable.get(), FC_SCALABLE, FcTrue);
  FcObjectSet* wanted =
      FcObjectSetBuild(FC_FAMILY, FC_STYLE, FC_FILE, FC_WEIGHT, FC_SLANT, FC_WIDTH, FC_CHARSET, nullptr);
  FcFontSet* fonts = FcFontList(nullptr, scalable.get(), wanted);
  struct Found : InstalledFace {
    int strangeness;  // sorts unusual weights after the regular one
  };
  std::vector<Found> faces;
  for (int i = 0; fonts && i < fonts->nfont; ++i) {
    int weight = FC_WEIGHT_REGULAR, slant = FC_SLANT_ROMAN, width = FC_WIDTH_NORMAL;
    FcPatternGetInteger(fonts->fonts[i], FC_WIDTH, 0, &width);
    FcPatternGetInteger(fonts->fonts[i], FC_WEIGHT, 0, &weight);
    FcPatternGetInteger(fonts->fonts[i], FC_SLANT, 0, &slant);
    OdString file = text(fonts->fonts[i], FC_FILE);
    file.erase(0, file.rfind(L'/') + 1);
    // A semi-bold face of weight 180 counts as regular with strangeness 100, a black one of 210 as
    // bold with 10.
    const bool isBold = weight >= FC_WEIGHT_BOLD;
    constexpr char32_t usualChinese = 0x4E2D;
    FcCharSet* letters = nullptr;
    const bool isChinese = FcPatternGetCharSet(fonts->fonts[i], FC_CHARSET, 0, &letters) == FcResultMatch &&
                           FcCharSetHasChar(letters, usualChinese);
    // List the face under each of its names. For narrow or light faces skip the first name, which is that of the normal
    // face.
    const OdString other = text(fonts->fonts[i], FC_FAMILY, 1);
    const bool isUsualWeight = weight == FC_WEIGHT_REGULAR || weight == FC_WEIGHT_BOLD;
    // For a light face named "DejaVu Sans" and "DejaVu Sans Light" the second name extends the
    // first, so the list starts at index 1. A second name that is a translation usually doesn't,
    // and both are listed.
    const bool isLight = !isUsualWeight && other.starts_with(text(fonts->fonts[i], FC_FAMILY));
    const int first = !other.empty() && (width != FC_WIDTH_NORMAL || isLight);
    // The style at the same index as the name is tried first; a face with a single style falls
    // back on that.
    OdString style = text(fonts->fonts[i], FC_STYLE, first);
    if (style.empty()) style = text(fonts->fonts[i], FC_STYLE);
    for (int name = first; !text(fonts->fonts[i], FC_FAMILY, name).empty(); ++name) {
      faces.push_back(
          {{text(fonts->fonts[i], FC_FAMILY, name), style, file, isBold, slant != FC_SLANT_ROMAN, isChinese},
           std::abs(weight - (isBold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR))});
    }
  }
  if (fonts) FcFontSetDestroy(fonts);
  FcObjectSetDestroy(wanted);
  std::sort(faces.begin(), faces.end(), [](const Found& a, const Found& b) {
    const int order = compareNoCase(a.family, b.family);
    return order ? order < 0 : std::tie(a.bold, a.italic, a.strangeness) < std::tie(b.bold, b.italic, b.strangeness);
  });
  return {faces.begin(), faces.end()};
}

std::shared_ptr<const OdFont> installedFont(std::wstring_view typeface, bool bold, bool italic) {
  FcPattern* found = nearestFace(typeface, bold, italic);
  // For a family it lacks, fontconfig offers a substitute, so the match must carry the name asked
  // for.
  return found && hasFamily(found, typeface) ? openPattern(found) : nullptr;
}

OdString installedFaceFile(std::wstring_view typeface, bool bold, bool italic) {
  FcPattern* found = nearestFace(typeface, bold, italic);
  FcChar8* file = nullptr;
  const bool isIt =
      found && hasFamily(found, typeface) && FcPatternGetString(found, FC_FILE, 0, &file) == FcResultMatch;
  return isIt ? visiblePath(reinterpret_cast<const char*>(file)) : OdString();
}

OdString installedFile(std::wstring_view fileName) {
  const auto& files = knownFonts().files;
  const auto at = files.find(fileName);
  return at == files.end() ? OdString() : visiblePath(at->second);
}

const Glyph* OdFontTable::fallbackGlyph(char32_t letter, std::shared_ptr<const OdFont>& lender) {
  // Search for another font only if none of those already used has the letter: one usually serves most letters of a
  // text.
  static std::vector<std::shared_ptr<const OdFont>> fonts;
  // A glyph without contours counts as missing. `lender` changes only on success.
  const auto drawn = [&](const std::shared_ptr<const OdFont>& font) {
    const Glyph* glyph = font->glyph(letter, false);
    const bool isDrawn = glyph && !glyph->contours.empty();
    if (isDrawn) lender = font;
    return isDrawn ? glyph : nullptr;
  };
  for (const auto& font : fonts)
    if (const Glyph* glyph = drawn(font)) return glyph;
  static std::set<char32_t> nowhere;
  // Asked only after the fonts in use, since one added later for another letter may have this one
  // too.
  if (nowhere.contains(letter)) return nullptr;
  Pattern wanted(FcPatternCreate());
  FcCharSet* letters = FcCharSetCreate();
  FcCharSetAddChar(letters, letter);
  FcPatternAddCharSet(wanted.get(), FC_CHARSET, letters);
  FcPatternAddBool(wanted.get(), FC_SCALABLE, FcTrue);
  FcCharSetDestroy(letters);
  auto font = openPattern(bestMatch(wanted.get()).get());
  // The best match is merely the nearest and may lack the letter, so it is checked before it joins
  // `fonts`.
  const Glyph* glyph = font ? drawn(font) : nullptr;
  if (glyph)
    fonts.push_back(std::move(font));
  else
    nowhere.insert(letter);
  return glyph;
}
