#include "graphics/truetype.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include <hb-ft.h>
#include <hb-ot.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include FT_TRUETYPE_TABLES_H

#include <fstream>

#include "core/moved_file.h"
#include "graphics/untrusted_font.h"

namespace {

FT_Library library() {
  static FT_Library library = [] {
    FT_Library made = nullptr;
    return FT_Init_FreeType(&made) ? nullptr : made;
  }();
  return library;
}

struct OutlineReader {
  std::vector<OdGePoint2dArray> contours;
  double scale;

  OdGePoint2d at(const FT_Vector* v) const { return {v->x * scale, v->y * scale}; }
  static OutlineReader* self(void* data) { return static_cast<OutlineReader*>(data); }
  static int moveTo(const FT_Vector* to, void* data) {
    self(data)->contours.push_back({self(data)->at(to)});
    return 0;
  }
  static int lineTo(const FT_Vector* to, void* data) {
    self(data)->contours.back().push_back(self(data)->at(to));
    return 0;
  }
  // Number of chords that keeps the error below 1/500 of the letter height.
  static int chords(double bow) { return std::clamp(int(std::ceil(std::sqrt(bow * 125))), 1, 16); }
  static int conicTo(const FT_Vector* control, const FT_Vector* to, void* data) {
    OdGePoint2dArray& points = self(data)->contours.back();
    OdGePoint2d a = points.back(), b = self(data)->at(control), c = self(data)->at(to);
    int steps = chords(((a - b) + (c - b)).length());
    for (int i = 1; i <= steps; ++i) {
      double t = double(i) / steps;
      points.push_back(lerp(lerp(a, b, t), lerp(b, c, t), t));
    }
    return 0;
  }
  static int cubicTo(const FT_Vector* one, const FT_Vector* two, const FT_Vector* to, void* data) {
    OdGePoint2dArray& points = self(data)->contours.back();
    OdGePoint2d a = points.back(), b = self(data)->at(one), c = self(data)->at(two), d = self(data)->at(to);
    int steps = chords(3 * std::max(((a - b) + (c - b)).length(), ((b - c) + (d - c)).length()));
    for (int i = 1; i <= steps; ++i) {
      double t = double(i) / steps;
      OdGePoint2d bc = lerp(b, c, t);
      points.push_back(lerp(lerp(lerp(a, b, t), bc, t), lerp(bc, lerp(c, d, t), t), t));
    }
    return 0;
  }
};

class TrueTypeFont final : public OutlineFont {
 public:
  explicit TrueTypeFont(FT_Face face) : face_(face) {
    if (auto* os2 = static_cast<TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2)); os2 && os2->version >= 2) {
      capHeight_ = os2->sCapHeight;
    }
    if (capHeight_ <= 0 && FT_Load_Char(face_, 'H', FT_LOAD_NO_SCALE) == 0) {
      capHeight_ = face_->glyph->metrics.horiBearingY;
    }
    if (capHeight_ <= 0) capHeight_ = std::max<double>(face_->units_per_EM, 1) * 0.7;
  }
  ~TrueTypeFont() override {
    hb_font_destroy(joins_);
    FT_Done_Face(face_);
  }
  TrueTypeFont(const TrueTypeFont&) = delete;

  double descent() const override { return -face_->descender / capHeight_; }
  std::vector<OdString> getFontNames() const override {
    return {fromUtf8(face_->family_name ? face_->family_name : "")};
  }
  double emSize() const { return face_->units_per_EM / capHeight_; }
  FT_Face face() const { return face_; }

  const Glyph* glyph(char32_t letter, bool) const override {
    auto [at, isNew] = glyphs_.try_emplace(letter);
    if (isNew) {
      const FT_UInt index = FT_Get_Char_Index(face_, letter);
      if (index) at->second = read(index);
    }
    return at->second ? &*at->second : nullptr;
  }

  std::vector<ShapedGlyph> join(std::u32string_view letters, bool fromRight) const override {
    if (!joins_) {
      hb_face_t* face = hb_ft_face_create_referenced(face_);
      joins_ = hb_font_create(face);
      hb_face_destroy(face);
      hb_font_set_scale(joins_, face_->units_per_EM, face_->units_per_EM);
      hb_ot_font_set_funcs(joins_);
    }
    const std::unique_ptr<hb_buffer_t, decltype(&hb_buffer_destroy)> buffer(hb_buffer_create(), hb_buffer_destroy);
    hb_buffer_add_utf32(buffer.get(), reinterpret_cast<const uint32_t*>(letters.data()), int(letters.size()), 0,
                        int(letters.size()));
    hb_buffer_set_direction(buffer.get(), fromRight ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
    hb_buffer_guess_segment_properties(buffer.get());
    const hb_feature_t asWideAsEver{HB_TAG('k', 'e', 'r', 'n'), 0, 0, unsigned(-1)};
    hb_shape(joins_, buffer.get(), &asWideAsEver, 1);
    unsigned count = 0;
    const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer.get(), &count);
    const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer.get(), &count);
    std::vector<ShapedGlyph> joined;
    for (unsigned i = 0; i < count; ++i) {
      auto [at, isNew] = joined_.try_emplace(glyphs[i].codepoint);
      if (isNew) at->second = read(glyphs[i].codepoint);
      if (!at->second) continue;
      joined.push_back({glyphs[i].cluster, &*at->second,
                        OdGeVector2d(places[i].x_offset, places[i].y_offset) / capHeight_,
                        OdGeVector2d(places[i].x_advance, 0) / capHeight_});
    }
    return joined;
  }

 private:
  std::optional<Glyph> read(FT_UInt index) const {
    if (FT_Load_Glyph(face_, index, FT_LOAD_NO_SCALE | FT_LOAD_NO_BITMAP)) return std::nullopt;
    Glyph glyph;
    glyph.advance = {face_->glyph->metrics.horiAdvance / capHeight_, 0};
    if (face_->glyph->format != FT_GLYPH_FORMAT_OUTLINE) return glyph;
    static constexpr FT_Outline_Funcs functions{
        OutlineReader::moveTo, OutlineReader::lineTo, OutlineReader::conicTo, OutlineReader::cubicTo, 0, 0};
    OutlineReader reader{{}, 1 / capHeight_};
    FT_Outline_Decompose(&face_->glyph->outline, &functions, &reader);
    for (auto& contour : reader.contours) {
      for (OdGePoint2d p : contour) glyph.box.addPoint(p);
    }
    glyph.contours = std::move(reader.contours);
    return glyph;
  }

  FT_Face face_;
  double capHeight_ = 0;
  mutable std::unordered_map<char32_t, std::optional<Glyph>> glyphs_;
  mutable std::unordered_map<FT_UInt, std::optional<Glyph>> joined_;  // by glyph index
  mutable hb_font_t* joins_ = nullptr;                                // created on demand
};

std::shared_ptr<const TrueTypeFont> fontOf(FT_Face face) {
  if (FT_IS_SCALABLE(face)) return std::make_shared<TrueTypeFont>(face);
  FT_Done_Face(face);
  return nullptr;
}

std::shared_ptr<const TrueTypeFont> openFace(const std::string& path, int index = 0) {
  FT_Face face = nullptr;
  if (!library() || FT_New_Face(library(), path.c_str(), index, &face)) return nullptr;
  return fontOf(face);
}

struct PatternCloser {
  void operator()(FcPattern* pattern) const { FcPatternDestroy(pattern); }
};
using Pattern = std::unique_ptr<FcPattern, PatternCloser>;

Pattern bestMatch(FcPattern* wanted) {
  FcConfigSubstitute(nullptr, wanted, FcMatchPattern);
  FcDefaultSubstitute(wanted);
  FcResult result;
  return Pattern(FcFontMatch(nullptr, wanted, &result));
}

std::shared_ptr<const TrueTypeFont> openPattern(FcPattern* found) {
  FcChar8* file = nullptr;
  int index = 0;
  if (!found || FcPatternGetString(found, FC_FILE, 0, &file) != FcResultMatch) return nullptr;
  FcPatternGetInteger(found, FC_INDEX, 0, &index);
  static std::map<std::pair<std::string, int>, std::shared_ptr<const TrueTypeFont>> fonts;
  const std::string path = reinterpret_cast<const char*>(file);
  auto& font = fonts[{path, index}];
  if (!font) font = openFace(path, index);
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

KnownFonts& knownFonts() {
  static FcConfig* from = nullptr;
  static KnownFonts known;
  FcInitBringUptoDate();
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
    known.files.emplace(fromUtf8(path.substr(path.rfind('/') + 1)), path);
  }
  if (fonts) FcFontSetDestroy(fonts);
  FcObjectSetDestroy(wanted);
  FcStrList* settings = FcConfigGetConfigFiles(nullptr);
  while (const FcChar8* path = FcStrListNext(settings)) {
    std::ifstream file(reinterpret_cast<const char*>(path));
    for (std::string part; std::getline(file, part, '<');)  // matches "string>Arial"
      known.families.insert(plainName(fromUtf8(part.substr(part.find('>') + 1))));
  }
  FcStrListDone(settings);
  return known;
}

bool hasFamily(FcPattern* found, std::wstring_view typeface) {
  FcChar8* family = nullptr;
  for (int i = 0; FcPatternGetString(found, FC_FAMILY, i, &family) == FcResultMatch; ++i) {
    if (equalNoCase(fromUtf8(reinterpret_cast<const char*>(family)), typeface)) return true;
  }
  return false;
}

}  // namespace

OutlineFace outlineFaceOf(const OdFont& font) {
  const auto* outlines = dynamic_cast<const TrueTypeFont*>(&font);
  if (!outlines) return {};
  const FT_Long style = outlines->face()->style_flags;
  return {outlines->face(), outlines->emSize(), bool(style & FT_STYLE_FLAG_BOLD), bool(style & FT_STYLE_FLAG_ITALIC)};
}

std::vector<ShapedGlyph> joinedGlyphs(const OdFont& font, std::u32string_view letters, bool fromRight) {
  const auto* outlines = dynamic_cast<const OutlineFont*>(&font);
  if (!outlines) return {};
  std::vector<ShapedGlyph> joined = outlines->join(letters, fromRight);
  for (size_t i = 0, next = 0; i < joined.size(); i = next) {
    ShapedGlyph& first = joined[i];
    for (; next < joined.size() && joined[next].letter == first.letter; ++next) first.width += joined[next].advance.x;
    const size_t following = fromRight ? i - 1 : next;  // next one in reading order
    const size_t end = following < joined.size() ? joined[following].letter : letters.size();
    first.read = letters.substr(first.letter, end - first.letter);
    if (fromRight) std::ranges::reverse(first.read);
  }
  return joined;
}

std::shared_ptr<const OdFont> readTrueTypeFile(const OdString& path) {
  const OdString installed = installedFile(fileName(path));
  return isSameFile(path, installed) ? openFace(nativePath(installed)) : readUntrustedFont(path);
}

std::shared_ptr<const OdFont> fontInMemory(const std::string& bytes) {
  FT_Face face = nullptr;
  const auto* data = reinterpret_cast<const FT_Byte*>(bytes.data());
  if (!library() || FT_New_Memory_Face(library(), data, FT_Long(bytes.size()), 0, &face)) return nullptr;
  return fontOf(face);
}

// All unknown names share one entry: a file may contain thousands of them.
static FcPattern* nearestFace(std::wstring_view typeface, bool bold, bool italic) {
  KnownFonts& known = knownFonts();
  std::string family = plainName(typeface);
  if (!known.families.contains(family)) family.clear();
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
  if (isWide && !equalNoCase(typeface, L"Arial")) return OdFontTable::loadSimilar(L"Arial", bold, italic);
  return openPattern(found);
}

std::vector<InstalledFace> installedFaces() {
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
    const bool isBold = weight >= FC_WEIGHT_BOLD;
    constexpr char32_t usualChinese = 0x4E2D;
    FcCharSet* letters = nullptr;
    const bool isChinese = FcPatternGetCharSet(fonts->fonts[i], FC_CHARSET, 0, &letters) == FcResultMatch &&
                           FcCharSetHasChar(letters, usualChinese);
    // List the face under each of its names. For narrow or light faces skip the first name, which is that of the normal
    // face.
    const OdString other = text(fonts->fonts[i], FC_FAMILY, 1);
    const bool isUsualWeight = weight == FC_WEIGHT_REGULAR || weight == FC_WEIGHT_BOLD;
    const bool isLight = !isUsualWeight && other.starts_with(text(fonts->fonts[i], FC_FAMILY));
    const int first = !other.empty() && (width != FC_WIDTH_NORMAL || isLight);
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
  static std::vector<std::shared_ptr<const TrueTypeFont>> fonts;
  const auto drawn = [&](const std::shared_ptr<const TrueTypeFont>& font) {
    const Glyph* glyph = font->glyph(letter, false);
    const bool isDrawn = glyph && !glyph->contours.empty();
    if (isDrawn) lender = font;
    return isDrawn ? glyph : nullptr;
  };
  for (const auto& font : fonts)
    if (const Glyph* glyph = drawn(font)) return glyph;
  static std::set<char32_t> nowhere;
  if (nowhere.contains(letter)) return nullptr;
  Pattern wanted(FcPatternCreate());
  FcCharSet* letters = FcCharSetCreate();
  FcCharSetAddChar(letters, letter);
  FcPatternAddCharSet(wanted.get(), FC_CHARSET, letters);
  FcPatternAddBool(wanted.get(), FC_SCALABLE, FcTrue);
  FcCharSetDestroy(letters);
  auto font = openPattern(bestMatch(wanted.get()).get());
  const Glyph* glyph = font ? drawn(font) : nullptr;
  glyph ? fonts.push_back(std::move(font)) : void(nowhere.insert(letter));
  return glyph;
}
