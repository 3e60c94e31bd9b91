/*
 * Reads glyph outlines with FreeType, joins letters with HarfBuzz and gives the results in cap
 * heights. The two opening functions pass a face to fontOf(), which wraps it in a TrueTypeFont
 * that owns it. Glyphs are read in font units, flattened into chords by OutlineReader and cached,
 * so pointers to them stay valid as long as the font. joinedGlyphs() works with any OutlineFont:
 * it calls join() and then adds the letters and width of each cluster.
 */
#include "graphics/truetype.h"

#include <ft2build.h>
#include <hb-ft.h>
#include <hb-ot.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include FT_TRUETYPE_TABLES_H

namespace {

FT_Library library() {
  // Made once, at the first use. After a failure it stays null, so the opening functions check it.
  static FT_Library library = [] {
    FT_Library made = nullptr;
    return FT_Init_FreeType(&made) ? nullptr : made;
  }();
  return library;
}

struct OutlineReader {
  std::vector<OdGePoint2dArray> contours;
  // From font units to cap heights: if capitals are 1400 units high, y = 700 becomes 0.5.
  double scale;

  OdGePoint2d at(const FT_Vector* v) const { return {v->x * scale, v->y * scale}; }
  static OutlineReader* self(void* data) { return static_cast<OutlineReader*>(data); }
  // FreeType calls these functions in outline order, beginning each contour with moveTo, so the
  // others can rely on contours.back(). A result other than 0 would stop the reading.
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
    // The argument is |a - 2b + c|. With n chords the error is a quarter of it divided by n², so a
    // value of 0.2 gives sqrt(0.2 * 125) = 5 chords and an error of 0.002. Above about 2 the limit
    // of 16 chords applies and the error grows.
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
    // The second derivative of a cubic curve has the factor 6 where a quadratic one has 2, hence
    // the 3. It lies between its values at the two ends, so the larger one is a bound.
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
    // The OS/2 table contains the cap height only from version 2 on. Otherwise the top of the
    // letter H is used, and then 0.7 of the em square. The result is greater than 0, which the
    // divisions by capHeight_ need.
    if (auto* os2 = static_cast<TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2)); os2 && os2->version >= 2) {
      capHeight_ = os2->sCapHeight;
    }
    if (capHeight_ <= 0 && FT_Load_Char(face_, 'H', FT_LOAD_NO_SCALE) == 0) {
      capHeight_ = face_->glyph->metrics.horiBearingY;
    }
    if (capHeight_ <= 0) capHeight_ = std::max<double>(face_->units_per_EM, 1) * 0.7;
  }
  ~TrueTypeFont() override {
    // joins_ is null if no text was joined; HarfBuzz accepts that. Its face holds its own
    // reference to the FreeType face.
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
      // Index 0 means that the font lacks the letter. The empty entry stays in the cache, so the
      // font isn't searched for it again.
      if (index) at->second = read(index);
    }
    return at->second ? &*at->second : nullptr;
  }

  std::vector<ShapedGlyph> join(std::u32string_view letters, bool fromRight) const override {
    if (!joins_) {
      hb_face_t* face = hb_ft_face_create_referenced(face_);
      joins_ = hb_font_create(face);
      hb_face_destroy(face);
      // With this scale HarfBuzz measures in font units, like FT_LOAD_NO_SCALE, so dividing by
      // capHeight_ suits both.
      hb_font_set_scale(joins_, face_->units_per_EM, face_->units_per_EM);
      hb_ot_font_set_funcs(joins_);
    }
    const std::unique_ptr<hb_buffer_t, decltype(&hb_buffer_destroy)> buffer(hb_buffer_create(), hb_buffer_destroy);
    hb_buffer_add_utf32(buffer.get(), reinterpret_cast<const uint32_t*>(letters.data()), int(letters.size()), 0,
                        int(letters.size()));
    hb_buffer_set_direction(buffer.get(), fromRight ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
    // Fills in script and language from the letters. It leaves the direction alone because that is
    // already set.
    hb_buffer_guess_segment_properties(buffer.get());
    const hb_feature_t asWideAsEver{HB_TAG('k', 'e', 'r', 'n'), 0, 0, unsigned(-1)};
    hb_shape(joins_, buffer.get(), &asWideAsEver, 1);
    unsigned count = 0;
    const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer.get(), &count);
    const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer.get(), &count);
    std::vector<ShapedGlyph> joined;
    for (unsigned i = 0; i < count; ++i) {
      // After shaping, `codepoint` holds a glyph index instead of a letter, so these glyphs can't
      // share the cache of glyph().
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
    // A glyph without an outline still has its advance, so the letters after it keep their place.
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

std::shared_ptr<const OdFont> fontOf(FT_Face face) {
  if (FT_IS_SCALABLE(face)) return std::make_shared<TrueTypeFont>(face);
  // The face belongs to this function, and no TrueTypeFont takes it over here.
  FT_Done_Face(face);
  return nullptr;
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
  // Glyphs with the same `letter` form a cluster, and its first glyph gets the text and width.
  // Example from right to left: four letters, of which 1 and 2 are joined, give glyphs with the
  // letters 3, 1, 0. The second glyph reads from 1 up to 3, its left neighbour, and the text is
  // then reversed. For the leftmost glyph i - 1 wraps around to a huge number, so its text extends
  // to the end.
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

std::shared_ptr<const OdFont> openTrueTypeFile(const std::string& path, int index) {
  FT_Face face = nullptr;
  if (!library() || FT_New_Face(library(), path.c_str(), index, &face)) return nullptr;
  return fontOf(face);
}

std::shared_ptr<const OdFont> fontInMemory(const std::string& bytes) {
  FT_Face face = nullptr;
  const auto* data = reinterpret_cast<const FT_Byte*>(bytes.data());
  if (!library() || FT_New_Memory_Face(library(), data, FT_Long(bytes.size()), 0, &face)) return nullptr;
  return fontOf(face);
}
