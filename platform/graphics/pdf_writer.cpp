#include "graphics/pdf_writer.h"

#include <ft2build.h>
#include <hb-ft.h>
#include <hb-subset.h>
#include <zlib.h>
#include FT_FREETYPE_H
#include FT_CID_H

#include <charconv>
#include <ctime>

#include "core/path.h"
#include "core/write_file.h"
#include "graphics/image_file.h"
#include "graphics/truetype.h"

// Object numbers that are reserved from the start, although these objects are written last.
enum { kCatalog = 1, kPages, kFirstFree };

static constexpr unsigned lettersInPart = 256;  // glyphs per invisible font
static constexpr double unitsInPoint = 100;     // numbers on a page are integers of this fraction of a point

struct PdfWriter::Font {
  std::shared_ptr<const OdFont> font;
  int number;
  struct Letter {
    char32_t code;
    double width;  // in thousandths of the em square
  };
  std::map<unsigned, Letter> letters;  // by glyph index
};

struct PdfWriter::Deflater {
  std::string bytes;
  z_stream stream{};

  Deflater() { deflateInit(&stream, 4); }  // level 4: a tenth larger than the best compression, in a third of the time
  ~Deflater() { deflateEnd(&stream); }
  Deflater(const Deflater&) = delete;
  void add(std::string_view text, int flush = Z_NO_FLUSH) {
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(text.data()));
    stream.avail_in = uInt(text.size());
    char out[1 << 16];
    do {
      stream.next_out = reinterpret_cast<Bytef*>(out);
      stream.avail_out = sizeof out;
      deflate(&stream, flush);
      bytes.append(out, sizeof out - stream.avail_out);
    } while (stream.avail_out == 0);
  }
};

static std::string packed(std::string_view bytes) {
  uLongf size = compressBound(bytes.size());
  std::string out(size, 0);
  compress2(reinterpret_cast<Bytef*>(out.data()), &size, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size(), 4);
  out.resize(size);
  return out;
}

template <class T>
static void append(std::string& out, const T& part) {
  if constexpr (std::is_arithmetic_v<T>) {
    char digits[64];
    std::to_chars_result end{};
    if constexpr (std::is_floating_point_v<T>) {
      end = std::to_chars(digits, std::end(digits), std::clamp(part, -1e12, 1e12), std::chars_format::fixed, 4);
    } else {
      end = std::to_chars(digits, std::end(digits), part);
    }
    out.append(digits, end.ptr);
  } else {
    out += part;
  }
}

template <class... T>
static std::string joined(const T&... parts) {
  std::string out;
  (append(out, parts), ...);
  return out;
}

static std::string hexadecimal(unsigned value) {  // always four digits
  std::string out;
  for (int shift = 12; shift >= 0; shift -= 4) out += "0123456789ABCDEF"[value >> shift & 15];
  return out;
}

static std::string colorParts(uint32_t rgb) {
  return joined((rgb >> 16 & 255) / 255.0, " ", (rgb >> 8 & 255) / 255.0, " ", (rgb & 255) / 255.0);
}

PdfWriter::PdfWriter(std::string nativePath, double width, double height)
    : path_(std::move(nativePath)), offsets_(kFirstFree - 1) {
  file_ = "%PDF-1.5\n%\xB5\xED\xAE\xFB\n";
  beginPage(width, height);
}
PdfWriter::~PdfWriter() = default;

void PdfWriter::beginPage(double width, double height) {
  pages_.push_back({width, height, 0, {}});
  packed_ = std::make_unique<Deflater>();
  states_ = {State()};
  // Round caps and joins.
  put(joined("0.01 0 0 -0.01 0 ", height, " cm 1 J 1 j\n"));
}

void PdfWriter::endPage() {
  packed_->add(content_, Z_FINISH);
  content_.clear();
  pages_.back().contents = addPacked("", packed_->bytes);
}

void PdfWriter::nextPage(double width, double height) {
  endPage();
  beginPage(width, height);
}

int PdfWriter::addObject(std::string_view text) {
  offsets_.push_back(file_.size());
  file_ += joined(offsets_.size(), " 0 obj\n", text, "\nendobj\n");
  return int(offsets_.size());
}

int PdfWriter::addPacked(std::string_view dictionary, const std::string& packed) {
  offsets_.push_back(file_.size());
  file_ += joined(offsets_.size(), " 0 obj\n<< /Length ", packed.size(), " /Filter /FlateDecode ", dictionary,
                  " >>\nstream\n");
  file_ += packed;
  file_ += "\nendstream\nendobj\n";
  return int(offsets_.size());
}

int PdfWriter::addStream(std::string_view dictionary, std::string_view bytes) {
  return addPacked(dictionary, packed(bytes));
}

void PdfWriter::put(std::string_view text) {
  content_ += text;
  constexpr size_t enough = 1 << 20;
  if (content_.size() < enough) return;
  packed_->add(content_);
  content_.clear();
}

void PdfWriter::number(double value) {
  constexpr double most = 1e9;
  char digits[24];
  const auto end =
      std::to_chars(digits, digits + sizeof digits, std::lround(std::clamp(value * unitsInPoint, -most, most)));
  content_.append(digits, size_t(end.ptr - digits)) += ' ';
}

void PdfWriter::setAlpha(uint32_t argb) {
  const int alpha = int(argb >> 24);
  if (std::exchange(states_.back().alpha, alpha) == alpha) return;
  usesAlpha_[alpha] = true;
  put(joined("/a", alpha, " gs "));
}

void PdfWriter::setColor(uint32_t argb, bool isFill) {
  setAlpha(argb);
  std::optional<uint32_t>& last = isFill ? states_.back().fill : states_.back().stroke;
  const uint32_t rgb = argb & 0xFFFFFF;
  if (last == rgb) return;
  last = rgb;
  put(joined(colorParts(rgb), isFill ? " rg\n" : " RG\n"));
}

void PdfWriter::path(Canvas::Loops loops) {
  for (const OdGePoint2dArray& loop : loops) {
    for (size_t i = 0; i < loop.size(); ++i) {
      number(loop[i].x);
      number(loop[i].y);
      content_ += i ? "l " : "m ";
    }
    if (!loop.empty()) put("h ");
  }
}

void PdfWriter::line(std::span<const Canvas::Line> pieces, double width, uint32_t argb) {
  setColor(argb, false);
  if (std::exchange(states_.back().width, width) != width) {
    number(width);
    content_ += "w ";
  }
  for (const Canvas::Line& points : pieces) {
    for (size_t i = 0; i < points.size(); ++i) {
      number(points[i].x);
      number(points[i].y);
      content_ += i ? "l " : "m ";
    }
    if (points.size() == 1) content_ += "h ";  // a dot
  }
  put("S\n");
}

void PdfWriter::fill(Canvas::Loops loops, bool nonZero, uint32_t argb) {
  setColor(argb, true);
  path(loops);
  put(nonZero ? "f\n" : "f*\n");
}

void PdfWriter::pushClip(Canvas::Loops loops, bool inverted) {
  put("q ");
  states_.push_back(State(states_.back()));
  path(loops);
  constexpr double far = 1e5;
  if (inverted) {
    number(-far);
    number(-far);
    number(2 * far);
    number(2 * far);
    content_ += "re ";
  }
  if (!inverted && loops.empty()) content_ += "0 0 0 0 re ";  // clips everything
  put("W* n\n");
}

void PdfWriter::popClip() {
  states_.pop_back();
  put("Q\n");
}

void PdfWriter::fillGradient(Canvas::Loops loops, OdGePoint2d from, OdGePoint2d to, double radius,
                             std::span<const Canvas::Stop> stops) {
  if (stops.empty()) return;
  std::vector<Canvas::Stop> sorted(stops.begin(), stops.end());
  std::ranges::stable_sort(sorted, {}, &Canvas::Stop::position);
  if (sorted.front().position > 0) sorted.insert(sorted.begin(), {0, sorted.front().argb});
  if (sorted.back().position < 1) sorted.push_back({1, sorted.back().argb});
  std::string parts, bounds, ranges;
  for (size_t i = 0; i + 1 < sorted.size(); ++i) {
    if (i) bounds += joined(sorted[i].position, " ");
    ranges += "0 1 ";
    parts += joined("<< /FunctionType 2 /Domain [0 1] /N 1 /C0 [", colorParts(sorted[i].argb), "] /C1 [",
                    colorParts(sorted[i + 1].argb), "] >> ");
  }
  const OdGeVector2d a = from.asVector() * unitsInPoint, b = to.asVector() * unitsInPoint;
  const std::string where = radius > 0
                                ? joined("3 /Coords [", a.x, " ", a.y, " 0 ", b.x, " ", b.y, " ", radius * unitsInPoint)
                                : joined("2 /Coords [", a.x, " ", a.y, " ", b.x, " ", b.y);
  const int shading = addObject(
      joined("<< /ShadingType ", where, "] /ColorSpace /DeviceRGB /Extend [true true] /Function << /FunctionType 3 ",
             "/Domain [0 1] /Functions [", parts, "] /Bounds [", bounds, "] /Encode [", ranges, "] >> >>"));
  shadings_ += joined("/s", ++shadingCount_, " ", shading, " 0 R ");
  pushClip(loops, false);
  setAlpha(stops.front().argb);
  put(joined("/s", shadingCount_, " sh\n"));
  popClip();
}

int PdfWriter::imageObject(const std::shared_ptr<const Pixels>& picture, bool isSmooth) {
  const std::string size =
      joined("/Type /XObject /Subtype /Image /Width ", picture->width, " /Height ", picture->height,
             isSmooth ? " /Interpolate true" : "", " /BitsPerComponent 8 /ColorSpace ");
  if (const JpegFile* const file = jpegOf(picture)) {
    return addObject(joined("<< ", size, file->isGray ? "/DeviceGray" : "/DeviceRGB", " /Filter /DCTDecode /Length ",
                            file->bytes.size(), " >>\nstream\n", file->bytes, "\nendstream"));
  }
  std::string colors, alphas;
  colors.reserve(picture->argb.size() * 3);
  alphas.reserve(picture->argb.size());
  bool isOpaque = true;
  for (uint32_t argb : picture->argb) {
    const uint32_t alpha = argb >> 24;
    isOpaque &= alpha == 255;
    alphas += char(alpha);
    for (int shift : {16, 8, 0}) {
      const uint32_t part = argb >> shift & 255;
      colors += char(alpha == 255 || alpha == 0 ? part : std::min(255u, (part * 255 + alpha / 2) / alpha));
    }
  }
  const std::string mask = isOpaque ? "" : joined(" /SMask ", addStream(size + "/DeviceGray", alphas), " 0 R");
  return addStream(size + "/DeviceRGB" + mask, colors);
}

void PdfWriter::image(const std::shared_ptr<const Pixels>& pixels, OdGePoint2d origin, OdGeVector2d u, OdGeVector2d v,
                      uint8_t alpha) {
  const bool isEnlarged = u.length() > pixels->width * 2;  // its pixels keep their edges
  int& number = written_[isEnlarged][pixels];
  if (!number) {
    number = ++imageCount_;
    images_ += joined("/i", number, " ", imageObject(pixels, !isEnlarged), " 0 R ");
  }
  setAlpha(uint32_t(alpha) << 24);
  put("q ");
  for (double value : {u.x, u.y, v.x, v.y, origin.x, origin.y}) this->number(value);
  put(joined("cm /i", number, " Do Q\n"));
}

// The character identifier (CID) of a glyph, which may differ from its index in Chinese, Japanese and Korean fonts.
static unsigned nameOf(FT_Face face, unsigned letter) {
  FT_UInt number = 0;
  FT_Bool hasOwn = false;
  if (FT_Get_CID_Is_Internally_CID_Keyed(face, &hasOwn) || !hasOwn) return letter;
  return FT_Get_CID_From_Glyph_Index(face, letter, &number) ? letter : number;
}

bool PdfWriter::canWrite(const std::shared_ptr<const OdFont>& font, OdGeVector2d right, OdGeVector2d up) {
  const auto face = font ? static_cast<FT_Face>(outlineFaceOf(*font).face) : nullptr;
  return (!face || FT_IS_SFNT(face)) && std::abs(right.crossProduct(up)) > 1e-9;  // the text isn't seen edge-on
}

void PdfWriter::letters(const std::shared_ptr<const OdFont>& font, std::span<const Canvas::Letter> letters,
                        OdGeVector2d right, OdGeVector2d up, uint32_t argb) {
  const auto face = font ? static_cast<FT_Face>(outlineFaceOf(*font).face) : nullptr;
  Font* const used = face ? &fonts_.try_emplace(font.get(), Font{font, int(fonts_.size()), {}}).first->second : nullptr;
  if (used) setColor(argb, true);
  put(used ? joined("BT /f", used->number, " 1 Tf ") : "BT ");
  unsigned part = UINT_MAX;  // index of the invisible font in use
  OdGePoint2d reached;       // where the next letter would start without adjustment
  bool isOpen = false;
  for (const Canvas::Letter& letter : letters) {
    std::string name;
    double width;
    if (used) {
      const unsigned index = FT_Get_Char_Index(face, letter.code);
      const auto [at, isNew] = used->letters.try_emplace(index);
      if (isNew && FT_Load_Glyph(face, index, FT_LOAD_NO_SCALE | FT_LOAD_NO_BITMAP) == 0)
        at->second = {letter.code, face->glyph->metrics.horiAdvance * 1000.0 / face->units_per_EM};
      name = hexadecimal(nameOf(face, index));
      width = at->second.width;
    } else {
      const long thousandths = std::lround(std::clamp(letter.width, 0.0, 10.0) * 1000);
      const unsigned index = unseen_.try_emplace({letter.code, thousandths}, unsigned(unseen_.size())).first->second;
      if (part != index / lettersInPart) {
        part = index / lettersInPart;
        content_ += joined(std::exchange(isOpen, false) ? "] TJ /u" : "/u", part, " 1 Tf ");
      }
      name = hexadecimal(index % lettersInPart).substr(2);
      width = double(thousandths);
    }
    // Most letters start where the previous one ends, or at least on the same line.
    const OdGeVector2d gap = letter.at - reached;
    const double along = gap.dotProduct(right) / right.lengthSqrd(),
                 beside = gap.crossProduct(right) / right.lengthSqrd();
    const bool goesOn = isOpen && std::abs(beside) < 1e-3 && std::abs(along) < 30;
    if (!goesOn) {
      if (isOpen) content_ += "] TJ ";
      for (double value : {right.x, right.y, up.x, up.y}) {
        append(content_, value * unitsInPoint);
        content_ += ' ';
      }
      number(letter.at.x);
      number(letter.at.y);
      content_ += "Tm [";
      reached = letter.at;
    } else if (const long steps = std::lround(along * 1000); steps) {
      append(content_, -steps);
      reached += right * (double(steps) / 1000);
    }
    isOpen = true;
    content_ += '<' + name + '>';
    reached += right * (width / 1000);
  }
  put("] TJ ET\n");
}

// A subset of the font with only the used glyphs, which keep their indexes.
static std::string partOf(FT_Face face, const std::vector<unsigned>& letters, bool& isTrueType) {
  hb_face_t* whole = hb_ft_face_create_referenced(face);
  hb_subset_input_t* wanted = hb_subset_input_create_or_fail();
  std::string bytes;
  if (wanted) {
    hb_subset_input_set_flags(wanted, HB_SUBSET_FLAGS_RETAIN_GIDS | HB_SUBSET_FLAGS_NOTDEF_OUTLINE);
    for (unsigned letter : letters) hb_set_add(hb_subset_input_glyph_set(wanted), letter);
    hb_set_t* dropped = hb_subset_input_set(wanted, HB_SUBSET_SETS_DROP_TABLE_TAG);
    for (const char* table : {"GSUB", "GPOS", "GDEF", "name", "OS/2", "post", "cmap", "VORG", "vhea", "vmtx", "kern"})
      hb_set_add(dropped, HB_TAG(table[0], table[1], table[2], table[3]));
    hb_face_t* part = hb_subset_or_fail(whole, wanted);
    hb_subset_input_destroy(wanted);
    if (part) {
      hb_blob_t* outlines = hb_face_reference_table(part, HB_TAG('C', 'F', 'F', ' '));
      isTrueType = hb_blob_get_length(outlines) == 0;
      if (isTrueType) {
        hb_blob_destroy(outlines);
        outlines = hb_face_reference_blob(part);
      }
      unsigned length = 0;
      const char* data = hb_blob_get_data(outlines, &length);
      bytes.assign(data, length);
      hb_blob_destroy(outlines);
      hb_face_destroy(part);
    }
  }
  hb_face_destroy(whole);
  return bytes;
}

static std::string utf16(char32_t code) {
  if (code < 0x10000) return hexadecimal(code);
  return hexadecimal(0xD800 + ((code - 0x10000) >> 10)) + hexadecimal(0xDC00 + ((code - 0x10000) & 0x3FF));
}

static std::string textOf(std::wstring_view text) {
  std::string codes = "<FEFF";
  for (wchar_t c : text) codes += utf16(char32_t(c));
  return codes + ">";
}

void PdfWriter::setDocumentProperty(std::string_view what, std::wstring_view text) {
  if (!text.empty()) about_ += joined("/", what, " ", textOf(text), " ");
}

// Writes a ToUnicode map, so that text can be searched and copied. `letters` are pairs of character code and Unicode
// letter.
int PdfWriter::addMeanings(std::span<const std::pair<std::string, char32_t>> letters, std::string_view allNames) {
  constexpr size_t mostTogether = 100;
  std::string codes;
  for (size_t i = 0; i < letters.size(); ++i) {
    if (i % mostTogether == 0)
      codes += joined(i ? "endbfchar\n" : "", std::min(letters.size() - i, mostTogether), " beginbfchar\n");
    codes += joined("<", letters[i].first, "> <", utf16(letters[i].second), ">\n");
  }
  return addStream(
      "", joined("/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n/CIDSystemInfo << /Registry (Adobe) ",
                 "/Ordering (UCS) /Supplement 0 >> def\n/CMapName /Adobe-Identity-UCS def\n/CMapType 2 def\n",
                 "1 begincodespacerange\n", allNames, "\nendcodespacerange\n", codes,
                 "endbfchar\nendcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n"));
}

void PdfWriter::addFont(const Font& font) {
  const auto face = static_cast<FT_Face>(outlineFaceOf(*font.font).face);
  std::vector<unsigned> used;
  std::string widths;
  std::vector<std::pair<std::string, char32_t>> codes;
  for (const auto& [index, letter] : font.letters) {
    used.push_back(index);
    const unsigned name = nameOf(face, index);
    widths += joined(name, " [", letter.width, "] ");
    codes.emplace_back(hexadecimal(name), letter.code);
  }
  bool isTrueType = true;
  const std::string outlines = partOf(face, used, isTrueType);
  const char* const own = FT_Get_Postscript_Name(face);
  const std::string tag = {'T', 'A', 'R', 'N', char('A' + font.number / 26 % 26), char('A' + font.number % 26), '+'};
  const std::string name = tag + (own ? own : "Font");
  const int file = addStream(isTrueType ? joined("/Length1 ", outlines.size()) : "/Subtype /CIDFontType0C", outlines);
  const auto size = [&](long value) { return joined(value * 1000 / face->units_per_EM, " "); };
  const int descriptor = addObject(
      joined("<< /Type /FontDescriptor /FontName /", name, " /Flags 4 /ItalicAngle 0 /StemV 80 /FontBBox [",
             size(face->bbox.xMin), size(face->bbox.yMin), size(face->bbox.xMax), size(face->bbox.yMax), "] /Ascent ",
             size(face->ascender), "/Descent ", size(face->descender), "/CapHeight ",
             1000 / outlineFaceOf(*font.font).em, isTrueType ? " /FontFile2 " : " /FontFile3 ", file, " 0 R >>"));
  const int letters = addObject(joined(
      "<< /Type /Font /Subtype ", isTrueType ? "/CIDFontType2 /CIDToGIDMap /Identity" : "/CIDFontType0", " /BaseFont /",
      name, " /CIDSystemInfo << /Registry (Adobe) /Ordering (Identity) /Supplement 0 >> /FontDescriptor ", descriptor,
      " 0 R /W [", widths, "] >>"));
  const int meanings = addMeanings(codes, "<0000> <FFFF>");
  addObject(joined("<< /Type /Font /Subtype /Type0 /Encoding /Identity-H /BaseFont /", name, " /DescendantFonts [",
                   letters, " 0 R] /ToUnicode ", meanings, " 0 R >>"));
}

// Writes the fonts for invisible text: their glyphs have a width and a Unicode value, but no outline.
std::string PdfWriter::unseenFonts() {
  std::vector<std::pair<char32_t, long>> letters(unseen_.size());
  for (const auto& [letter, index] : unseen_) letters[index] = letter;
  std::string names;
  for (size_t begin = 0; begin < letters.size(); begin += lettersInPart) {
    const size_t count = std::min<size_t>(letters.size() - begin, lettersInPart);
    std::string looks, widths, order;
    std::vector<std::pair<std::string, char32_t>> codes;
    for (size_t i = 0; i < count; ++i) {
      const auto& [code, width] = letters[begin + i];
      looks += joined("/g", i, " ", addStream("", joined(width, " 0 d0")), " 0 R ");
      widths += joined(width, " ");
      order += joined("/g", i, " ");
      codes.emplace_back(hexadecimal(unsigned(i)).substr(2), code);
    }
    const int meanings = addMeanings(codes, "<00> <FF>");
    const int font = addObject(joined(
        "<< /Type /Font /Subtype /Type3 /FontBBox [0 -300 1000 1000] /FontMatrix [0.001 0 0 0.001 0 0] /FirstChar 0 ",
        "/LastChar ", count - 1, " /Widths [", widths, "] /Encoding << /Type /Encoding /Differences [0 ", order,
        "] >> /CharProcs << ", looks, ">> /Resources << >> /ToUnicode ", meanings, " 0 R >>"));
    names += joined("/u", begin / lettersInPart, " ", font, " 0 R ");
  }
  return names;
}

bool PdfWriter::finish() {
  endPage();
  std::string fonts = unseenFonts(), alphas, kids, names;
  for (const auto& [_, font] : fonts_) {
    addFont(font);
    fonts += joined("/f", font.number, " ", offsets_.size(), " 0 R ");
  }
  for (int alpha = 0; alpha < 256; ++alpha)
    if (usesAlpha_[alpha]) alphas += joined("/a", alpha, " << /CA ", alpha / 255.0, " /ca ", alpha / 255.0, " >> ");
  const int resources = addObject(joined("<< /Font << ", fonts, ">> /ExtGState << ", alphas, ">> /Shading << ",
                                         shadings_, ">> /XObject << ", images_, ">> >>"));
  for (size_t i = 0; i < pages_.size(); ++i) {
    const Page& page = pages_[i];
    names += joined(i, " << /P ", textOf(page.name), " >> ");
    const int number =
        addObject(joined("<< /Type /Page /Parent ", int(kPages), " 0 R /MediaBox [0 0 ", page.width, " ", page.height,
                         "] /Contents ", page.contents, " 0 R /Group << /Type /Group /S /Transparency /I true /CS ",
                         "/DeviceRGB >> /Resources ", resources, " 0 R >>"));
    kids += joined(number, " 0 R ");
  }
  const auto write = [&](int number, const std::string& object) {
    offsets_[size_t(number) - 1] = file_.size();
    file_ += joined(number, " 0 obj\n", object, "\nendobj\n");
  };
  write(kCatalog, joined("<< /Type /Catalog /Pages ", int(kPages), " 0 R /PageLabels << /Nums [", names, "] >> >>"));
  write(kPages, joined("<< /Type /Pages /Kids [", kids, "] /Count ", pages_.size(), " >>"));
  const std::time_t now = std::time(nullptr);
  std::tm parts{};
  char date[32] = "";
  std::strftime(date, sizeof date, "D:%Y%m%d%H%M%SZ", gmtime_r(&now, &parts));
  const int about = addObject(joined("<< ", about_, "/CreationDate (", std::string(date), ") >>"));
  const size_t table = file_.size();
  file_ += joined("xref\n0 ", offsets_.size() + 1, "\n0000000000 65535 f \n");
  for (size_t offset : offsets_) {
    const std::string digits = std::to_string(offset);
    file_ += std::string(10 - std::min<size_t>(digits.size(), 10), '0') + digits + " 00000 n \n";
  }
  file_ += joined("trailer\n<< /Size ", offsets_.size() + 1, " /Root ", int(kCatalog), " 0 R /Info ", about,
                  " 0 R >>\nstartxref\n", table, "\n%%EOF\n");
  return writeFile(visiblePath(path_), file_);
}
