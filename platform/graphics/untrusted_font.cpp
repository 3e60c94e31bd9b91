/*
 * Provides the glyphs of a font that another program reads. UntrustedFont sends requests through
 * ask(), decodes the replies and caches the results; replyToFontRequest() produces these replies
 * on the other side. Numbers, counts and sizes all travel as raw doubles without any field names,
 * so bytesOf() and glyphFrom() must agree in order and type, and so must the loops in join() and
 * replyToFontRequest().
 */
#include "graphics/untrusted_font.h"

#include "core/bytes.h"
#include "core/missing_files.h"
#include "core/path.h"
#include "core/reader_program.h"
#include "core/user_break.h"

namespace {

void add(std::string& told, double value) { told.append(reinterpret_cast<const char*>(&value), sizeof value); }

// The advance comes first, then for each contour the number of points and their coordinates. A
// triangle takes 8 + 8 + 3 * 16 = 64 bytes.
std::string bytesOf(const Glyph& glyph) {
  std::string bytes;
  add(bytes, glyph.advance.x);
  for (const OdGePoint2dArray& contour : glyph.contours) {
    add(bytes, double(contour.size()));
    for (OdGePoint2d p : contour) {
      add(bytes, p.x);
      add(bytes, p.y);
    }
  }
  return bytes;
}

// Reads the reader program's reply. The font may have taken control of that program, so the reply isn't trusted.
class ReplyReader {
 public:
  explicit ReplyReader(std::string_view bytes) : rest_(bytes) {}
  bool isAtEnd() const { return rest_.empty(); }
  double number() {
    const double value = valueAt<double>(rest_, 0);
    // A remainder shorter than a number is removed whole, so loops that wait for isAtEnd() finish.
    // NaN and infinity become 0 because whole() couldn't convert them.
    rest_.remove_prefix(std::min(sizeof value, rest_.size()));
    return std::isfinite(value) ? value : 0;
  }
  // Limits the number before the conversion, which is undefined for negative or huge values: with
  // a maximum of 100, -5 gives 0 and 1e300 gives 100.
  size_t whole(size_t most) { return size_t(std::clamp(number(), 0.0, double(most))); }
  std::string_view part() {
    // rest_.size() is taken before the size itself is removed, so `size` can be slightly too
    // large; substr() shortens it.
    const size_t size = whole(rest_.size());
    const std::string_view part = rest_.substr(0, size);
    rest_.remove_prefix(part.size());
    return part;
  }

 private:
  std::string_view rest_;
};

Glyph glyphFrom(std::string_view bytes) {
  ReplyReader told(bytes);
  Glyph glyph;
  glyph.advance = {told.number(), 0};
  while (!told.isAtEnd()) {
    OdGePoint2dArray& contour = glyph.contours.emplace_back();
    // The limit follows from the length of the reply, so a false count can't make the contour grow
    // without bound.
    for (size_t left = told.whole(bytes.size() / sizeof(OdGePoint2d)); left > 0; --left) {
      const double x = told.number();
      contour.push_back({x, told.number()});
      glyph.box.addPoint(contour.back());
    }
  }
  return glyph;
}

class UntrustedFont final : public OutlineFont {
 public:
  explicit UntrustedFont(const OdString& path) : path_(path) {}

  bool open() const {
    descent();
    // A request interrupted by Esc says nothing about the file, so the font is kept and can be
    // asked again later.
    return descent_ || isEscTyped();
  }
  double descent() const override {
    std::string answer;
    if (!descent_ && ask({"descent"}, answer)) descent_ = ReplyReader(answer).number();
    return descent_.value_or(0);
  }

  const Glyph* glyph(char32_t letter, bool) const override {
    auto at = glyphs_.find(letter);
    if (at == glyphs_.end()) {
      std::string answer;
      // A failed request isn't cached, so that a later call can repeat it. An empty reply means
      // that the font lacks the letter, and that is cached.
      if (!ask({"letter", std::to_string(uint32_t(letter))}, answer)) return nullptr;
      at = glyphs_.try_emplace(letter).first;
      if (!answer.empty()) at->second = glyphFrom(answer);
    }
    return at->second ? &*at->second : nullptr;
  }

  std::vector<ShapedGlyph> join(std::u32string_view letters, bool fromRight) const override {
    constexpr size_t longest = 10000;  // maximum length of a request
    const std::pair text(std::u32string(letters), fromRight);
    if (const auto known = joined_.find(text); known != joined_.end()) return known->second;
    std::string answer;
    const std::string typed = utf8(std::wstring(letters.begin(), letters.end()));
    if (letters.size() > longest || !ask({fromRight ? "from right" : "from left", typed}, answer)) return {};
    std::vector<ShapedGlyph>& joined = joined_[text];
    for (ReplyReader told(answer); !told.isAtEnd();) {
      // joinedGlyphs() takes the text from this index on, so it must not lie beyond the last
      // letter.
      ShapedGlyph& one = joined.emplace_back(ShapedGlyph{told.whole(letters.size() - 1)});
      one.shift.x = told.number();
      one.shift.y = told.number();
      one.advance.x = told.number();
      const std::string bytes(told.part());
      // The bytes serve as the key, so a glyph that occurs in many words is stored once. The map
      // doesn't move its elements, which keeps the pointers in joined_ valid.
      const auto [at, isNew] = looks_.try_emplace(bytes);
      if (isNew) at->second = glyphFrom(bytes);
      one.glyph = &at->second;
    }
    return joined;
  }

 private:
  // Sends a request to the reader program. After a failure doesn't try again before the next command.
  bool ask(std::vector<std::string> words, std::string& answer) const {
    constexpr int longest = 10;            // seconds
    static size_t room = size_t(1) << 30;  // limit for the cached glyphs of all such fonts
    words.insert(words.begin(), "font");
    if (failedIn_ != searchRound() && !isEscTyped()) {
      const int end = HelperRequest("picturereader", std::move(words), nativePath(path_), longest).read(answer);
      // A reply that exceeds the remaining room counts as a failure.
      if (end == kDone && answer.size() <= room) {
        room -= answer.size();
        return true;
      }
      failedIn_ = searchRound();
    }
    noteMissingFile(path_);
    return false;
  }

  const OdString path_;
  mutable std::optional<double> descent_;
  mutable int failedIn_ = 0;
  mutable std::unordered_map<char32_t, std::optional<Glyph>> glyphs_;
  mutable std::map<std::pair<std::u32string, bool>, std::vector<ShapedGlyph>> joined_;
  mutable std::unordered_map<std::string, Glyph> looks_;  // glyphs that only appear in joined text
};

}  // namespace

std::shared_ptr<const OdFont> readUntrustedFont(const OdString& path) {
  auto font = std::make_shared<UntrustedFont>(path);
  return font->open() ? font : nullptr;
}

std::string replyToFontRequest(const OdFont& font, const std::vector<std::string>& words) {
  std::string told;
  // Index 0 is expected to hold the word "font" that ask() puts in front.
  const std::string& what = words.at(1);
  if (what == "descent") {
    add(told, font.descent());
    return told;
  }
  if (what == "letter") {
    const Glyph* const glyph = font.glyph(char32_t(std::stoul(words.at(2))));
    // The empty reply stands for a missing letter. A space isn't empty, since its advance is sent.
    return glyph ? bytesOf(*glyph) : told;
  }
  const OdString text = fromUtf8(words.at(2));
  for (const ShapedGlyph& one : joinedGlyphs(font, std::u32string(text.begin(), text.end()), what == "from right")) {
    for (double value : {double(one.letter), one.shift.x, one.shift.y, one.advance.x}) add(told, value);
    const std::string glyph = bytesOf(*one.glyph);
    // A glyph has no end mark, so part() needs its size first.
    add(told, double(glyph.size()));
    told += glyph;
  }
  return told;
}
