#include "graphics/text_layout.h"

#include <cmath>

#include "graphics/text_shape.h"

namespace {

struct Format {
  OdGiTextStyle style;
  std::optional<OdCmEntityColor> color;
  int lineAlignment = 0;  // 0 bottom, 1 middle, 2 top
};

enum class Kind { word, blank, stack, lineEnd };

// What is never broken: a word, a blank, a fraction.
struct Piece {
  Kind kind = Kind::word;
  OdString text, below;  // of a fraction both parts
  wchar_t separator = 0;
  Format format;
  double width = 0;
  bool mayBreakAfter = false;
};

bool isChinese(wchar_t c) { return c >= 0x2E80 && c <= 0xFFDC && !(c >= 0xD800 && c <= 0xF8FF); }

class Reader {
 public:
  Reader(const OdGiTextStyle& style, std::wstring_view contents) : rest_(contents) { now_.style = style; }

  std::vector<Piece> read() {
    std::vector<Format> outer;
    while (!rest_.empty()) {
      wchar_t c = take();
      if (c == '{') {
        endWord(), outer.push_back(now_);
      } else if (c == '}') {
        endWord();
        if (!outer.empty()) now_ = outer.back(), outer.pop_back();
      } else if (c == '\n') {
        lineEnd();
      } else if (c == '\r') {
        if (rest_.empty() || rest_[0] != '\n') lineEnd();
      } else if (c == '\\' && !rest_.empty()) {
        code(take());
      } else if (c == '^' && !rest_.empty() && (rest_[0] == 'I' || rest_[0] == 'J')) {
        take() == 'J' ? lineEnd() : letter('\t');
      } else {
        letter(c);
      }
    }
    endWord();
    return std::move(pieces_);
  }

 private:
  wchar_t take() {
    wchar_t c = rest_[0];
    rest_.remove_prefix(1);
    return c;
  }
  OdString argument() {  // up to the semicolon
    size_t end = std::min(rest_.find(L';'), rest_.size());
    OdString text(rest_.substr(0, end));
    rest_.remove_prefix(std::min(end + 1, rest_.size()));
    return text;
  }
  double number(const OdString& text, double fallback) {
    wchar_t* end = nullptr;
    double value = std::wcstod(text.c_str(), &end);
    return end == text.c_str() || !std::isfinite(value) ? fallback : value;
  }

  int whole(const OdString& text, int fallback) { return int(std::clamp(number(text, fallback), -2e9, 2e9)); }

  void endWord() {
    if (!word_.empty()) add(Kind::word, std::exchange(word_, {}));
  }
  Piece& add(Kind kind, OdString text) {
    Piece piece{kind, std::move(text), {}, 0, now_, 0, kind == Kind::blank};
    const OdGePoint2d end = measureText(now_.style, piece.text).end;
    piece.width = end.x - end.y;  // one of them is 0: vertical text runs downwards
    pieces_.push_back(std::move(piece));
    return pieces_.back();
  }
  void lineEnd() { endWord(), add(Kind::lineEnd, {}); }
  void letter(wchar_t c) {
    if (c == ' ' || c == '\t') {
      endWord();
      add(Kind::blank, c == ' ' ? L" " : L"    ");
    } else if (isChinese(c)) {
      endWord();
      add(Kind::word, OdString(1, c)).mayBreakAfter = true;
    } else {
      word_ += c;
    }
  }

  void code(wchar_t c) {
    switch (c) {
      case '\\':
      case '{':
      case '}':
        letter(c);
        return;
      case '~':
        word_ += wchar_t(0xA0);
        return;
      case 'P':
      case 'N':
      case 'X':
        lineEnd();
        return;
      case 'U':  // \U+XXXX is a letter
        if (rest_.starts_with(L"+")) {
          word_ += L"\\U+", take();
          return;
        }
        return;
      default:
        break;
    }
    endWord();
    OdGiTextStyle& style = now_.style;
    switch (c) {
      case 'L':
        style.isUnderlined = true;
        break;
      case 'l':
        style.isUnderlined = false;
        break;
      case 'O':
        style.isOverlined = true;
        break;
      case 'o':
        style.isOverlined = false;
        break;
      case 'K':
        style.isStrikethrough = true;
        break;
      case 'k':
        style.isStrikethrough = false;
        break;
      case 'H': {
        OdString value = argument();
        double height = number(value, 0);
        if (value.lower().ends_with(L'x')) height *= style.textSize;
        if (height > 0) style.textSize = height;
        break;
      }
      case 'W':
        if (double factor = number(argument(), 0); factor > 0) style.xScale = factor;
        break;
      case 'Q':
        style.obliquingAngle = std::clamp(number(argument(), 0), -85.0, 85.0) * OdaPI / 180;
        break;
      case 'T':
        if (double factor = number(argument(), 0); factor > 0) style.trackingPercent = factor;
        break;
      case 'A':
        now_.lineAlignment = std::clamp(whole(argument(), 0), 0, 2);
        break;
      case 'C':
        now_.color = OdCmEntityColor::fromIndex(std::clamp(whole(argument(), 256), 0, 256));
        break;
      case 'c': {  // blue, green, red
        uint32_t bgr = uint32_t(whole(argument(), 0));
        now_.color = OdCmEntityColor(uint8_t(bgr), uint8_t(bgr >> 8), uint8_t(bgr >> 16));
        break;
      }
      case 'f':
      case 'F':
        font(argument(), c == 'f');
        break;
      case 'S':
        stack();
        break;
      case 'p':
        argument();
        break;  // indents and tabs
      default:
        break;
    }
  }

  void font(const OdString& description, bool isFace) {
    std::vector<OdString> parts{L""};
    for (wchar_t c : description) {
      if (c == '|') {
        parts.push_back({});
      } else {
        parts.back() += c;
      }
    }
    if (parts[0].empty()) return;
    if (!isFace || equalNoCase(parts[0].right(4), L".shx")) {
      now_.style.setFileName(parts[0]);
      return;
    }
    bool bold = false, italic = false;
    int charset = 0, pitch = 0;
    for (size_t i = 1; i < parts.size(); ++i) {
      int value = whole(parts[i].mid(1), 0);
      switch (parts[i].empty() ? 0 : parts[i][0]) {
        case 'b':
          bold = value != 0;
          break;
        case 'i':
          italic = value != 0;
          break;
        case 'c':
          charset = value;
          break;
        case 'p':
          pitch = value;
          break;
      }
    }
    now_.style.setFont(parts[0], bold, italic, charset, pitch);
  }

  void stack() {
    OdString above, below;
    wchar_t separator = 0;
    while (!rest_.empty()) {
      wchar_t c = take();
      if (c == ';') break;
      if (c == '\\' && !rest_.empty()) {
        (separator ? below : above) += take();
      } else if (!separator && (c == '/' || c == '#' || c == '^')) {
        separator = c;
      } else {
        (separator ? below : above) += c;
      }
    }
    if (!separator) {
      add(Kind::word, above);
      return;
    }
    Piece& piece = add(Kind::stack, above.trim(L" "));
    piece.below = below.trim(L" "), piece.separator = separator;
    double lower = measureText(now_.style, piece.below).end.x, size = now_.style.textSize;
    piece.width = separator == '#' ? piece.width + lower + size * 0.4 : std::max(piece.width, lower);
  }

  std::wstring_view rest_;
  Format now_;
  OdString word_;
  std::vector<Piece> pieces_;
};

bool sameFormat(const Format& a, const Format& b) {
  const OdGiTextStyle &s = a.style, &t = b.style;
  return a.color == b.color && a.lineAlignment == b.lineAlignment && s.textSize == t.textSize && s.xScale == t.xScale &&
         s.obliquingAngle == t.obliquingAngle && s.trackingPercent == t.trackingPercent && s.fileName == t.fileName &&
         s.typeface == t.typeface && s.bold == t.bold && s.italic == t.italic && s.isUnderlined == t.isUnderlined &&
         s.isOverlined == t.isOverlined && s.isStrikethrough == t.isStrikethrough;
}

constexpr double lineDistance = 5.0 / 3, stackGap = 0.35;  // in text heights

class Composer {
 public:
  explicit Composer(const TextFormat& format) : format_(format) {}

  TextLayout compose(const std::vector<Piece>& pieces) {
    size_t first = 0;
    while (first < pieces.size()) {
      size_t end = lineFrom(pieces, first);
      bool isParagraphEnd = end == pieces.size() || pieces[end].kind == Kind::lineEnd;
      place(pieces, first, end, isParagraphEnd);
      first = end;
      if (!isParagraphEnd) continue;
      if (first < pieces.size()) ++first;
      if (first == pieces.size() && end < pieces.size()) place(pieces, first, first, true);  // ends with an empty line
    }
    align();
    return std::move(out_);
  }

 private:
  struct Line {
    size_t firstRun, firstBar;
    double width;
  };

  // The end of the line that begins with this piece.
  size_t lineFrom(const std::vector<Piece>& pieces, size_t first) const {
    double width = 0;
    size_t lastBreak = first;
    for (size_t i = first; i < pieces.size(); ++i) {
      const Piece& piece = pieces[i];
      if (piece.kind == Kind::lineEnd) return i;
      width += piece.width;
      bool isTooWide = format_.width > 0 && width > format_.width * (1 + 1e-9) && piece.kind != Kind::blank;
      if (isTooWide && lastBreak > first) return lastBreak;
      bool chineseFollows = i + 1 < pieces.size() && pieces[i + 1].mayBreakAfter && pieces[i + 1].kind == Kind::word;
      if (piece.mayBreakAfter || chineseFollows) lastBreak = i + 1;
    }
    return pieces.size();
  }

  void place(const std::vector<Piece>& pieces, size_t first, size_t end, bool isParagraphEnd) {
    size_t visibleEnd = end;
    while (!isParagraphEnd && visibleEnd > first && pieces[visibleEnd - 1].kind == Kind::blank) --visibleEnd;

    // The letters set the height of the line, fractions reach beyond it.
    double height = 0, above = 0, below = 0;
    for (size_t i = first; i < end; ++i) height = std::max(height, pieces[i].format.style.textSize);
    if (height == 0) height = first < pieces.size() ? pieces[first].format.style.textSize : format_.style.textSize;
    for (size_t i = first; i < end; ++i) {
      if (pieces[i].kind != Kind::stack) continue;
      auto [low, high] = stackReach(pieces[i], height);
      above = std::max(above, high - height), below = std::max(below, -low);
    }
    double distance = (format_.isSpacingExact ? format_.style.textSize : height) * lineDistance * format_.spacingFactor;
    if (lines_.empty()) {
      baseline_ = -height - above;
    } else {
      baseline_ -= format_.isSpacingExact ? distance : std::max(distance, below_ + above + height * 1.2);
    }
    below_ = below;
    out_.height = -baseline_ + below;

    Line line{out_.runs.size(), out_.bars.size(), 0};
    const Format* last = nullptr;
    for (size_t i = first; i < visibleEnd; ++i) {
      const Piece& piece = pieces[i];
      const Format& format = piece.format;
      double size = format.style.textSize, shift = (height - size) * format.lineAlignment / 2;
      if (piece.kind == Kind::stack) {
        placeStack(piece, line.width, height);
        last = nullptr;
      } else if (last && sameFormat(*last, format)) {
        out_.runs.back().text += piece.text, out_.runs.back().width += piece.width;
      } else {
        out_.runs.push_back({piece.text, format.style, format.color, {line.width, baseline_ + shift}, piece.width});
        last = &format;
      }
      line.width += piece.width;
    }
    if (out_.runs.size() > line.firstRun) {
      out_.runs.back().endsLine = true, out_.runs.back().endsParagraph = isParagraphEnd;
    } else {  // an empty line still separates what is around it
      out_.runs.push_back({{}, format_.style, {}, {0, baseline_}, 0, true, true});
    }
    lines_.push_back(line);
  }

  // How far a fraction reaches from the baseline.
  static std::pair<double, double> stackReach(const Piece& piece, double lineHeight) {
    double size = piece.format.style.textSize, whole = size * (2 + (piece.separator == '#' ? -0.4 : stackGap));
    double low = (lineHeight - whole) * piece.format.lineAlignment / 2;
    return {low, low + whole};
  }

  void placeStack(const Piece& piece, double x, double lineHeight) {
    const OdGiTextStyle& style = piece.format.style;
    double size = style.textSize, low = baseline_ + stackReach(piece, lineHeight).first;
    double high = baseline_ + stackReach(piece, lineHeight).second - size;
    double upper = measureText(style, piece.text).end.x, lower = measureText(style, piece.below).end.x;
    double upperX = x, lowerX = x;
    if (piece.separator == '#') {
      lowerX = x + upper + size * 0.4;
      out_.bars.push_back({{x + upper - size * 0.1, low}, {lowerX + size * 0.1, high + size}, piece.format.color});
    } else if (piece.separator == '/') {
      upperX += (piece.width - upper) / 2, lowerX += (piece.width - lower) / 2;
      double middle = (low + size + high) / 2;
      out_.bars.push_back({{x, middle}, {x + piece.width, middle}, piece.format.color});
    }
    out_.runs.push_back({piece.text, style, piece.format.color, {upperX, high}, upper});
    out_.runs.push_back({piece.below, style, piece.format.color, {lowerX, low}, lower});
  }

  void align() {
    for (const Line& line : lines_) out_.width = std::max(out_.width, line.width);
    for (size_t i = 0; i < lines_.size(); ++i) {
      double shift = (out_.width - lines_[i].width) * format_.alignment / 2;
      size_t runsEnd = i + 1 < lines_.size() ? lines_[i + 1].firstRun : out_.runs.size();
      size_t barsEnd = i + 1 < lines_.size() ? lines_[i + 1].firstBar : out_.bars.size();
      for (size_t run = lines_[i].firstRun; run < runsEnd; ++run) out_.runs[run].position.x += shift;
      for (size_t b = lines_[i].firstBar; b < barsEnd; ++b) out_.bars[b].from.x += shift, out_.bars[b].to.x += shift;
    }
  }

  const TextFormat& format_;
  TextLayout out_;
  std::vector<Line> lines_;
  double baseline_ = 0, below_ = 0;
};

}  // namespace

TextLayout layOutText(const TextFormat& format, std::wstring_view contents) {
  TextLayout layout = Composer(format).compose(Reader(format.style, contents).read());
  if (measureText(format.style, L"H").end.y == 0) return layout;
  // Lines of vertical text stand side by side, from left to right.
  for (TextLayout::Run& run : layout.runs) {
    run.position = {-run.position.y - run.style.textSize / 2, -run.position.x};
  }
  std::swap(layout.width, layout.height);
  return layout;
}

OdString plainText(std::wstring_view contents) {
  OdString text;
  for (const Piece& piece : Reader({}, contents).read()) {
    text += piece.kind == Kind::lineEnd ? L"\r\n" : piece.text;
    if (piece.kind == Kind::stack) text += piece.separator, text += piece.below;
  }
  return text;
}

OdString escapeFormatCodes(std::wstring_view text) {
  OdString escaped;
  for (wchar_t c : text) {
    if (c == '\\' || c == '{' || c == '}') escaped += '\\';
    escaped += c;
  }
  return escaped;
}
