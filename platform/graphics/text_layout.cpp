/*
 * Turns text with inline format codes into positioned runs and bars, in lines and columns. Reader
 * parses the codes on demand into unbreakable pieces; Composer asks it for as many pieces as fit
 * on a line, places them and drops them before it goes on. Only when all lines are placed are they
 * aligned, since this needs the widest line, and then moved into columns. The functions at the end
 * use Reader without Composer, to extract plain text or letters and to split a text into parts
 * that carry their format, or join them again.
 */
#include "graphics/text_layout.h"

#include <cmath>
#include <deque>
#include <span>

#include "graphics/text_shape.h"

namespace {

// Paragraph formatting. Indents and tab stops are in multiples of the text height.
struct Paragraph {
  double first = 0, left = 0, right = 0;       // the first line is indented by first + left
  int alignment = -1;                          // as TextFormat::alignment; -1: use that one
  bool isJustified = false, isSpread = false;  // justified; isSpread: including the last line
  struct Stop {
    double place;
    int alignment;
  };
  std::shared_ptr<const std::vector<Stop>> stops;  // sorted by position
};

struct Format {
  OdGiTextStyle style;
  std::optional<OdCmEntityColor> color;
  int lineAlignment = 0;  // 0 bottom, 1 centre, 2 top
  std::shared_ptr<const Paragraph> paragraph;
  // Paragraphs are compared by pointer here, so two equal ones from separate codes count as
  // different. This only costs a further Format object, because runs are merged by sameFormat().
  bool operator==(const Format&) const = default;
};

enum class Kind { word, blank, tab, stack, lineEnd };

// An unbreakable unit: a word, space, tab or fraction.
struct Piece {
  Kind kind = Kind::word;
  // For a fraction '/', '#' or '^'; for a line end 'N' if a new column follows, or 'X' if the text
  // below the dimension line follows; otherwise 0.
  wchar_t separator = 0;
  std::wstring_view text, below;  // numerator and denominator of a fraction
  std::shared_ptr<const Format> format;
  double width = 0;
  bool mayBreakAfter = false;
  size_t begin = 0;                    // position in the contents
  double indent = 0, belowIndent = 0;  // offsets of both parts, so that their decimal points are aligned
  OdGeExtents2d room{};                // box of the text, including spaces
  bool runsDown = false;
};

// The excluded range contains the surrogates: each half of a pair would otherwise become a piece
// of its own, and a line could be broken between them.
bool isChinese(wchar_t c) { return c >= 0x2E80 && c <= 0xFFDC && !(c >= 0xD800 && c <= 0xF8FF); }

// A line must not start with a closing punctuation mark or end with an opening one.
bool mayBreakBetween(const Piece& before, const Piece& behind) {
  constexpr std::wstring_view closing = L"，。、；：！？）》】”’〉」』〕…％.,;:!?)]}%",
                              opening = L"（《【“‘〈「『〔([{";
  const bool isClosing =
      behind.kind == Kind::word && !behind.text.empty() && closing.find(behind.text[0]) != closing.npos;
  const bool isOpening =
      before.kind == Kind::word && !before.text.empty() && opening.find(before.text.back()) != opening.npos;
  return !isClosing && !isOpening;
}

std::wstring_view withoutBlanksAround(std::wstring_view text) {
  const size_t first = std::min(text.find_first_not_of(L' '), text.size());
  // If the text is all blanks, `first` is its size and the subtraction wraps around to a huge
  // count, which substr() cuts down to an empty view.
  return text.substr(first, text.find_last_not_of(L' ') + 1 - first);
}

// Parses format codes on demand, so that a long text needs only memory for its longest line. Pieces refer to the
// reader's text.
class Reader {
 public:
  // `letters` receives every letter with its position, for searching; `edited` also its format codes, for editing.
  Reader(const OdGiTextStyle& style, std::wstring_view contents, std::vector<VisibleLetter>* letters = nullptr,
         std::vector<EditedLetter>* edited = nullptr)
      : whole_(contents),
        height_(style.textSize),
        size_(contents.size()),
        rest_(contents),
        letters_(letters),
        edited_(edited) {
    now_.style = style;
    // Each letter appended to text_ uses up at least one character of the contents, so this
    // capacity suffices and the buffer isn't moved.
    text_.reserve(contents.size());
  }
  Reader(const Reader&) = delete;

  // Reads further pieces if necessary.
  bool has(size_t piece) {
    while (pieces_.size() <= piece && !isAtEnd_) readOn();
    // One readOn() may add no piece, as for a format code, or two, as for a space that ends a
    // word. The loop can therefore read further than asked, or reach the end without finding the
    // piece.
    return piece < pieces_.size();
  }
  // Doesn't read on: has(piece) must have returned true before. Indices count from the first piece
  // that hasn't been dropped.
  const Piece& operator[](size_t piece) const { return pieces_[piece]; }
  void drop(size_t count) { pieces_.erase(pieces_.begin(), pieces_.begin() + ptrdiff_t(count)); }
  void readAll() { readTo(size_); }
  void readTo(size_t place) {  // position in the contents
    while (start() < place) {
      readOn();
      // The callers only want the codes in force or the noted letters, so the pieces are discarded
      // at once. A code that begins before `place` is still read to its end.
      pieces_.clear();
    }
  }

  // The format codes in force at the end, for a text that continues this one: first those outside of groups, then those
  // of each open group.
  std::vector<OdString> formatAtEnd() const {
    std::vector<OdString> format;
    for (const auto& group : codes_) {
      // The first entry has no brace. After "\L{\H5;a" the result is "\L" and "{\H5;", so the
      // number of open groups is the size less 1.
      OdString& text = format.emplace_back(format.empty() ? L"" : L"{");
      for (const auto& [kind, code] : group) text += code;
    }
    return format;
  }

 private:
  size_t start() const { return size_ - rest_.size(); }
  void readOn() {
    if (rest_.empty()) {
      endWord();
      return void(isAtEnd_ = true);
    }
    // Stays at the start of the code while take() and argument() advance rest_; note() and
    // keepCode() cut the source text of the letter or code from these two positions.
    start_ = start();
    wchar_t c = take();
    if (c == '{') {
      endWord();
      outer_.push_back(format());
      codes_.push_back({});
    } else if (c == '}') {
      endWord();
      if (!outer_.empty()) {
        // The restored format also becomes last_, so that pieces after the group share the Format
        // object of those before it. A closing brace without an opening one ends the word but is
        // otherwise ignored.
        now_ = *(last_ = outer_.back());
        outer_.pop_back();
        codes_.pop_back();
      }
    } else if (c == '\n') {
      lineEnd();
    } else if (c == '\r') {
      // In "\r\n" only the '\n' ends the line, or there would be an empty line between each two; a
      // lone '\r' ends it by itself.
      if (rest_.empty() || rest_[0] != '\n') lineEnd();
    } else if (c == '\\' && !rest_.empty()) {
      code(take());
    } else if (c == '^' && !rest_.empty() && (rest_[0] == 'I' || rest_[0] == 'J')) {
      if (take() == 'J')
        lineEnd();
      else
        letter('\t');
    } else {
      letter(c);
    }
  }

  wchar_t take() {
    wchar_t c = rest_[0];
    rest_.remove_prefix(1);
    return c;
  }
  OdString argument() {  // up to the semicolon
    // Without a semicolon, the whole rest of the contents becomes the argument.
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

  // Some programs omit the semicolon; the argument then ends with the number.
  OdString numericArgument() {
    size_t end = rest_.find_first_not_of(L"+-.0123456789");
    if (end == rest_.npos) end = rest_.size();
    // The 'x' belongs to the argument only directly after a number: "\H0.7x;abc" gives "0.7x" and
    // leaves "abc", and "\H2.5abc" gives "2.5" and leaves "abc" too.
    if (end > 0 && end < rest_.size() && (rest_[end] == 'x' || rest_[end] == 'X')) ++end;
    OdString text(rest_.substr(0, end));
    if (end < rest_.size() && rest_[end] == ';') ++end;
    rest_.remove_prefix(end);
    return text;
  }

  // Clamped first, because converting a double beyond the range of int is undefined behaviour.
  int whole(const OdString& text, int fallback) { return int(std::clamp(number(text, fallback), -2e9, 2e9)); }

  void endWord() {
    // start_ is already at the space or code that ended the word, so the position remembered at
    // its first letter is used instead.
    if (text_.size() > pieceStart_) add(Kind::word).begin = wordBegin_;
  }
  // The text since the last piece.
  std::wstring_view newText() { return std::wstring_view(text_).substr(std::exchange(pieceStart_, text_.size())); }
  // Uses up the gathered text: for a tab or line end, which come after endWord(), the view is
  // empty.
  Piece& add(Kind kind) { return add(kind, newText()); }
  Piece& add(Kind kind, std::wstring_view text) {
    const TextShape shape = measureText(now_.style, text);
    const double width = shape.end.x - shape.end.y;  // one of them is 0: vertical text runs downwards
    Piece& piece =
        pieces_.emplace_back(kind, 0, text, std::wstring_view(), format(), width, kind == Kind::blank, start_);
    piece.room = shape.room();
    piece.runsDown = shape.end.y != 0;
    return piece;
  }
  const std::shared_ptr<const Format>& format() {
    // A new object is made only when the format has changed, so successive pieces with the same
    // format share one.
    if (!last_ || *last_ != now_) last_ = std::make_shared<const Format>(now_);
    return last_;
  }
  void note(wchar_t c) {
    if (letters_) letters_->push_back({c, start_, size_ - rest_.size()});
    // The letters of a fraction aren't noted one by one for editing; stack() notes the fraction as
    // a whole, with 0 as its letter.
    if (edited_ && !isInStack_) noteEdited(c, start_);
  }
  void noteEdited(wchar_t c, size_t begin) {
    EditedLetter::Codes codes;
    for (const auto& group : codes_) {
      for (const auto& code : group) {
        // Flattens the nested groups from the outside in, each code removing those it replaces, so
        // that the letter's codes are complete without any braces.
        std::erase_if(codes, [&](const auto& outer) { return isReplaced(outer, code); });
        codes.push_back(code);
      }
    }
    // Store heights relative to the text height, so that they scale with it.
    const auto height = std::ranges::find(codes, foldCase(L'H'), &EditedLetter::Codes::value_type::first);
    // With a text height of 5, a letter of height 2.5 gets "\H0.5x;". A letter of the text height
    // itself needs no code, so an existing one is removed.
    if (const double part = now_.style.textSize / height_; height != codes.end() && std::abs(part - 1) > 1e-9)
      height->second = formatText(L"\\H%.10gx;", part);
    else if (height != codes.end())
      codes.erase(height);
    edited_->push_back({OdString(whole_.substr(begin, size_ - rest_.size() - begin)), c, std::move(codes)});
  }
  void lineEnd() {
    // Must come before add(), which would otherwise take the letters gathered so far into the
    // piece of the line end.
    endWord();
    note('\n');
    add(Kind::lineEnd);
  }
  void letter(wchar_t c) {
    note(c);
    if (c == ' ') {
      endWord();
      text_ += c;
      // Each space is a piece of its own, so that lines can be broken at it, it can be left out at
      // the end of a line, and justification can widen it.
      add(Kind::blank);
    } else if (c == '\t') {
      endWord();
      add(Kind::tab).mayBreakAfter = true;
    } else if (isChinese(c)) {
      endWord();
      text_ += c;
      add(Kind::word).mayBreakAfter = true;
    } else {
      if (text_.size() == pieceStart_) wordBegin_ = start_;
      text_ += c;
    }
  }

  // Which settings ("ilrqt") a paragraph code contains.
  static std::wstring settingsOf(std::wstring_view code) {
    std::wstring settings;
    for (size_t i = 2; i < code.size(); ++i) {
      if (!std::wcschr(L"ilrqt", code[i])) continue;
      settings += code[i];
      // The letter after 'q' is an alignment and must not be taken for the setting 'l' or 'r':
      // "\pi-2,ql;" gives "iq".
      if (code[i] == 'q') ++i;
      if (code[i] == 't') break;  // tab stops come last
    }
    return settings;
  }
  // Whether a later code makes an earlier one superfluous.
  static bool isReplaced(const std::pair<wchar_t, OdString>& before, const std::pair<wchar_t, OdString>& by) {
    if (before.first != by.first) return false;
    // A paragraph code changes only the settings it names, so an earlier one is superfluous only
    // if all of its settings are named again. "\pi2;" is replaced by "\pi0,l1;" but must be kept
    // before "\pl1;".
    return by.first != 'p' || settingsOf(before.second).find_first_not_of(settingsOf(by.second)) == OdString::npos;
  }

  // Keeps only the last code of each kind. Heights are stored as absolute values: repeating a relative code such as
  // "0.5x" would halve the height again.
  void keepCode(wchar_t c) {
    if (!std::wcschr(L"LlOoKkHWQTACcfFp", c)) return;
    // Folding the case puts opposites such as \L and \l, and also \C and \c, under one kind, so
    // that the later one replaces the earlier. 'p' is left as it is because isReplaced() looks for
    // it.
    const wchar_t kind = c == 'p' ? c : foldCase(c);
    OdString code(whole_.substr(start_, size_ - rest_.size() - start_));
    if (c == 'H') code = formatText(L"\\H%.10g;", now_.style.textSize);
    const std::pair now(kind, std::move(code));
    std::erase_if(codes_.back(), [&](const auto& before) { return isReplaced(before, now); });
    codes_.back().push_back(now);
  }

  void code(wchar_t c) {
    // These codes stand for letters or line ends and return before the endWord() below. An escaped
    // brace within a word thus doesn't split it into two pieces.
    switch (c) {
      case '\\':
      case '{':
      case '}':
        letter(c);
        return;
      case '~':
        // This no-break space differs from ' ', so letter() adds it to the word and no line is
        // broken there.
        letter(0xA0);
        return;
      case 'P':
        lineEnd();
        return;
      case 'N':
      case 'X':
        lineEnd();
        // lineEnd() has just added its piece at the back. Composer reads the mark from it when it
        // begins the next line.
        pieces_.back().separator = c;
        return;
      case 'U':  // \U+XXXX is a Unicode letter
        if (rest_.starts_with(L"+")) {
          // Takes up to four hexadecimal digits and stops at the first other character: "\U+41g"
          // gives the letter 0x41, and the 'g' remains. Without digits, or for the value 0, there
          // is no letter.
          const size_t end = rest_.substr(0, 5).find_first_not_of(L"0123456789abcdefABCDEF", 1);
          const OdString digits(rest_.substr(1, std::min<size_t>(end, 5) - 1));
          rest_.remove_prefix(digits.size() + 1);
          if (const long code = std::wcstol(digits.c_str(), nullptr, 16)) letter(wchar_t(code));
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
        OdString value = numericArgument();
        double height = number(value, 0);
        // A relative height refers to the height in force, not to that of the whole text: at
        // height 5, "\H0.5x;" gives 2.5, and a second such code 1.25. Zero, negative or missing
        // values change nothing.
        if (value.lower().ends_with(L'x')) height *= style.textSize;
        if (height > 0) style.textSize = height;
        break;
      }
      case 'W':
        if (double factor = number(numericArgument(), 0); factor > 0) style.xScale = factor;
        break;
      case 'Q':
        style.obliquingAngle = std::clamp(number(numericArgument(), 0), -85.0, 85.0) * OdaPI / 180;
        break;
      case 'T':
        if (double factor = number(numericArgument(), 0); factor > 0) style.trackingPercent = factor;
        break;
      case 'A':
        now_.lineAlignment = std::clamp(whole(numericArgument(), 0), 0, 2);
        break;
      case 'C':
        now_.color = OdCmEntityColor::fromIndex(std::clamp(whole(numericArgument(), 256), 0, 256));
        break;
      case 'c': {  // BGR order
        // The lowest byte comes first: 255 gives the components 255, 0, 0, and 16711680 gives 0,
        // 0, 255.
        uint32_t bgr = uint32_t(whole(numericArgument(), 0));
        now_.color = OdCmEntityColor(uint8_t(bgr), uint8_t(bgr >> 8), uint8_t(bgr >> 16));
        break;
      }
      case 'f':
      case 'F':
        // A rejected font leaves the style as it was, so its code must not be kept as one in force
        // either.
        if (!font(argument(), c == 'f')) return;
        break;
      case 'S':
        stack();
        break;
      case 'p':
        paragraph(argument());
        break;
      default:
        break;
    }
    keepCode(c);
  }

  // "i-2,l2,r1,qc,t4,c8,r12": first-line indent, left and right indent, alignment, tab stops. "*" means the default.
  void paragraph(const OdString& description) {
    // Works on a copy, because pieces already read share the old object. Settings that the code
    // doesn't name keep their values.
    auto changed = std::make_shared<Paragraph>(now_.paragraph ? *now_.paragraph : Paragraph());
    const wchar_t* at = description.c_str();
    const auto value = [&] {
      wchar_t* end = nullptr;
      const double parsed = std::wcstod(at, &end);
      // wcstod() doesn't move on at "*", so it is stepped over here; the value is then 0.
      if (end == at && *at == '*') ++end;
      at = end;
      return std::isfinite(parsed) ? std::clamp(parsed, -1e6, 1e6) : 0;
    };
    const auto alignment = [](wchar_t c) { return c == 'c' ? 1 : c == 'r' ? 2 : c == '*' ? -1 : 0; };
    while (*at) {
      switch (const wchar_t what = *at++) {
        case 'i':
          changed->first = value();
          break;
        case 'l':
          changed->left = value();
          break;
        case 'r':
          changed->right = value();
          break;
        case 'q':
          changed->alignment = alignment(*at);
          changed->isSpread = *at == 'd';
          changed->isJustified = *at == 'j' || *at == 'd';
          if (*at) ++at;
          break;
        case 't': {
          auto stops = std::make_shared<std::vector<Paragraph::Stop>>();
          // Everything after 't' is a tab stop: "t4,c8,r12" gives a left-aligned stop at 4, a
          // centred one at 8 and a right-aligned one at 12. "t*" gives an empty list, and tabs
          // then extend to the default stops.
          while (*at) {
            const wchar_t kind = *at;
            if (kind == 'c' || kind == 'r') ++at;
            // Only a place beyond the previous stop is accepted, which keeps the list sorted for
            // the binary search in widthAt(). If no number was read, one character is skipped, or
            // the loop would not end.
            const wchar_t* const before = at;
            if (const double place = value(); place > (stops->empty() ? 0 : stops->back().place))
              stops->push_back({place, kind == 'c' || kind == 'r' ? alignment(kind) : 0});
            if (at == before) ++at;
            if (*at == ',') ++at;
          }
          changed->stops = std::move(stops);
          break;
        }
        default:
          (void)what;
      }
    }
    now_.paragraph = std::move(changed);
  }

  bool font(const OdString& description, bool isFace) {
    std::vector<OdString> parts{L""};
    for (wchar_t c : description) {
      if (c == '|') {
        parts.push_back({});
      } else {
        parts.back() += c;
      }
    }
    // The name is the first part, as in "name|b1|i0|c0|p34". The other parts are told apart by
    // their first letter and may come in any order; for font files they are ignored.
    if (parts[0].empty() || parts[0].size() > longestFontName) return false;
    if (!isFace || equalNoCase(parts[0].right(4), L".shx")) {
      now_.style.setFileName(parts[0]);
      return true;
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
    return true;
  }

  void stack() {
    // code() has already ended the word before, so the text since pieceStart_ belongs to the
    // fraction alone. The separator isn't added to it: "\S1/2;" gathers "12" with middle = 1,
    // which is split into "1" and "2".
    size_t middle = 0;  // end of the upper part
    wchar_t separator = 0;
    const size_t begin = start_;
    isInStack_ = true;
    while (!rest_.empty()) {
      start_ = size_ - rest_.size();
      wchar_t c = take();
      if (c == ';') break;
      if (c == '\\' && !rest_.empty()) {
        // A backslash makes the next character an ordinary one, so a fraction can contain a
        // semicolon or a separator. After the first separator, further ones are ordinary too.
        text_ += take();
        note(text_.back());
      } else if (!separator && (c == '/' || c == '#' || c == '^')) {
        separator = c;
        middle = text_.size() - pieceStart_;
        note(c);
      } else {
        text_ += c;
        note(c);
      }
    }
    isInStack_ = false;
    if (edited_) noteEdited(0, begin);
    if (!separator) {
      // Without a separator the text is a single word, even if it contains spaces, and no line is
      // broken within it.
      add(Kind::word).begin = begin;
      return;
    }
    const std::wstring_view both = newText(), above = both.substr(0, middle), below = both.substr(middle);
    const bool alignsPoints = separator == '^' && above.ends_with(L"  ");
    // A leading space replaces a sign and is as wide as the sign. The first space of the lower part belongs to the
    // separator.
    const bool isAboveUnsigned = separator == '^' && above.starts_with(L" ");
    const bool isBelowUnsigned = separator == '^' && below.starts_with(L"  ");
    Piece& piece = add(Kind::stack, withoutBlanksAround(above));
    piece.begin = begin;
    piece.below = withoutBlanksAround(below);
    piece.separator = separator;
    double lower = measureText(now_.style, piece.below).end.x, size = now_.style.textSize;
    if (alignsPoints) {
      // If each digit is 1 wide, "10.5" above "2.25" has 2 before the point against 1, so the
      // lower part is indented by 1 and the points are in line.
      const double further = widthToPoint(piece.text) - widthToPoint(piece.below);
      piece.indent = std::max(-further, 0.0);
      piece.belowIndent = std::max(further, 0.0);
    } else {
      // In "\S 0^ -0.1;" the upper 0 is indented by the width of the minus sign, so that it is
      // above the lower 0.
      if (isAboveUnsigned) piece.indent = signWidth(piece.below);
      if (isBelowUnsigned) piece.belowIndent = signWidth(piece.text);
    }
    // Parts separated by '#' are side by side with a gap of 0.4 heights: two parts 6 wide at size
    // 10 take 16. Otherwise they are on top of each other, and the wider one counts with its
    // indent.
    piece.width = separator == '#' ? piece.width + lower + size * 0.4
                                   : std::max(piece.indent + piece.width, piece.belowIndent + lower);
  }

  double signWidth(std::wstring_view number) const {
    const bool isSigned = number.starts_with(L"+") || number.starts_with(L"-");
    return isSigned ? measureText(now_.style, number.substr(0, 1)).end.x : 0;
  }
  double widthToPoint(std::wstring_view number) const {
    // Without a point, find_last_of() gives npos and the whole number is measured, as if the point
    // followed its last digit.
    return measureText(now_.style, number.substr(0, number.find_last_of(L".,"))).end.x;
  }

  const std::wstring_view whole_;
  const double height_;
  const size_t size_;
  size_t start_ = 0;  // start of the code or letter being read
  size_t wordBegin_ = 0;
  // Starts with one empty group for the codes outside of braces. Groups are added and removed
  // together with outer_, so there is one more here than there, and keepCode() finds at least this
  // one.
  std::vector<std::vector<std::pair<wchar_t, OdString>>> codes_{1};  // codes in force, for each open group
  std::wstring_view rest_;
  std::vector<VisibleLetter>* const letters_;
  std::vector<EditedLetter>* const edited_;
  bool isInStack_ = false;
  Format now_;
  std::shared_ptr<const Format> last_;                // format of the last piece
  std::vector<std::shared_ptr<const Format>> outer_;  // format to restore after each open group
  OdString text_;          // Text without codes. Its capacity is reserved at the start, so that views of it stay valid.
  size_t pieceStart_ = 0;  // start of the next piece in text_
  // A deque, because adding at the back and dropping at the front leave references to the other
  // pieces valid; Composer holds some while it calls has().
  std::deque<Piece> pieces_;
  bool isAtEnd_ = false;
};

bool sameFormat(const Format& a, const Format& b) {
  const OdGiTextStyle &s = a.style, &t = b.style;
  // The paragraph isn't compared: it affects where pieces are placed, not how their letters look,
  // so it needn't split a run.
  return a.color == b.color && a.lineAlignment == b.lineAlignment && s.textSize == t.textSize && s.xScale == t.xScale &&
         s.obliquingAngle == t.obliquingAngle && s.trackingPercent == t.trackingPercent && s.fileName == t.fileName &&
         s.typeface == t.typeface && s.bold == t.bold && s.italic == t.italic && s.isUnderlined == t.isUnderlined &&
         s.isOverlined == t.isOverlined && s.isStrikethrough == t.isStrikethrough;
}

constexpr double lineDistance = 5.0 / 3, stackGap = 0.35, tabDistance = 4;  // in text heights

class Composer {
 public:
  Composer(const TextFormat& format, Reader& pieces) : format_(format), pieces_(pieces) {}

  TextLayout compose() {
    while (pieces_.has(0)) {
      begin();
      const size_t end = lineEnd();
      // If neither the contents nor a line end stopped lineEnd(), the line was wrapped, and the
      // next one belongs to the same paragraph: it gets no first-line indent.
      const bool isParagraphEnd = !pieces_.has(end) || pieces_[end].kind == Kind::lineEnd;
      place(end, isParagraphEnd);
      pieces_.drop(end);
      isParagraphStart_ = isParagraphEnd;
      if (!isParagraphEnd || !pieces_.has(0)) continue;
      beginsColumn_ = pieces_[0].separator == 'N';
      isBelowLine_ = pieces_[0].separator == 'X';
      pieces_.drop(1);
      if (!pieces_.has(0)) place(0, true);  // an empty last line
    }
    align();
    if (format_.columns.width > 0) flowIntoColumns();
    return std::move(out_);
  }

 private:
  struct Line {
    size_t firstRun, firstBar, firstPiece;
    // `width` counts from the edge of the box and so includes `left`; it is the x at which the
    // line's content ends.
    double left, width, right;  // start, width, and free space on the right
    int alignment;
    double top, bottom;
    bool beginsColumn;
    size_t begin;  // position in the contents
  };

  // Sets the indents for the next line.
  void begin() {
    // A format before the first letter applies to the whole paragraph.
    paragraph_ = pieces_.has(0) && pieces_[0].format->paragraph ? *pieces_[0].format->paragraph : Paragraph();
    const double unit = format_.style.textSize;
    // With a text height of 2.5, left 2 and first -2, the first line starts at 0 and the others at
    // 5.
    left_ = (paragraph_.left + (isParagraphStart_ ? paragraph_.first : 0)) * unit;
    right_ = paragraph_.right * unit;
    // Indents that leave no room for text are ignored.
    if (format_.width > 0 && left_ + right_ >= format_.width) left_ = right_ = 0;
  }

  // Width of a piece at position x. A tab extends to the next stop; text that is centred or right-aligned there starts
  // accordingly earlier.
  double widthAt(size_t i, double x) const {
    if (pieces_[i].kind != Kind::tab) return pieces_[i].width;
    const double unit = format_.style.textSize;
    if (unit <= 0) return 0;
    std::span<const Paragraph::Stop> stops;
    if (paragraph_.stops) stops = *paragraph_.stops;
    // The tolerance makes a tab that starts exactly at a stop go to the next one, in spite of
    // rounding errors.
    const auto next =
        std::ranges::partition_point(stops, [&](const auto& stop) { return stop.place * unit <= x + 1e-9 * unit; });
    if (next != stops.end()) {
      const Paragraph::Stop stop = *next;
      double following = 0;
      for (size_t j = i + 1; stop.alignment > 0 && pieces_.has(j); ++j) {
        if (pieces_[j].kind == Kind::tab || pieces_[j].kind == Kind::lineEnd) break;
        following += pieces_[j].width;
      }
      // For a right-aligned stop at 8, a tab at 3 and following text 2 wide, the tab is 3 wide and
      // the text ends at 8. A centred stop subtracts only half of the text. If the text is too
      // long for this, the tab has no width.
      return std::max(stop.place * unit - x - following * stop.alignment / 2, 0.0);
    }
    const double step = tabDistance * unit;
    // With a step of 10, a tab at 12 extends to 20 and is 8 wide.
    return (std::floor(x / step + 1e-9) + 1) * step - x;
  }

  // Index after the last piece of the current line.
  size_t lineEnd() const {
    double width = left_;
    size_t lastBreak = 0, i = 0;
    for (; pieces_.has(i); ++i) {
      const Piece& piece = pieces_[i];
      if (piece.kind == Kind::lineEnd) return i;
      width += widthAt(i, width);
      // A space may extend beyond the edge, because place() leaves it out at the end of a wrapped
      // line.
      bool isTooWide = format_.width > 0 && width > (format_.width - right_) * (1 + 1e-9) && piece.kind != Kind::blank;
      if (isTooWide && piece.kind == Kind::tab && i > 0) return i + 1;  // the tab fits, only the text after it doesn't
      // Only breaks after at least one piece count, so each line uses up a piece and compose()
      // comes to an end. A word that is wider than the box and has no break before it runs over
      // the edge.
      if (isTooWide && lastBreak > 0) return lastBreak;
      // A word of other letters has no break after it by itself, but one is possible if a Chinese
      // letter follows.
      bool chineseFollows = pieces_.has(i + 1) && pieces_[i + 1].mayBreakAfter && pieces_[i + 1].kind == Kind::word;
      if ((piece.mayBreakAfter || chineseFollows) && (!pieces_.has(i + 1) || mayBreakBetween(piece, pieces_[i + 1])))
        lastBreak = i + 1;
    }
    return i;
  }

  void place(size_t end, bool isParagraphEnd) {
    size_t visibleEnd = end;
    const auto isUnseen = [](const Piece& piece) { return piece.kind == Kind::blank || piece.kind == Kind::tab; };
    while (!isParagraphEnd && visibleEnd > 0 && isUnseen(pieces_[visibleEnd - 1])) --visibleEnd;

    // Letters determine the line height; fractions may extend beyond it.
    double height = 0, above = 0, below = 0;
    for (size_t i = 0; i < end; ++i) height = std::max(height, pieces_[i].format->style.textSize);
    // An empty line is as high as the format of its line end, or as the whole text if nothing
    // follows.
    if (height == 0) height = pieces_.has(0) ? pieces_[0].format->style.textSize : format_.style.textSize;
    for (size_t i = 0; i < end; ++i) {
      if (pieces_[i].kind != Kind::stack) continue;
      auto [low, high] = stackReach(pieces_[i], height);
      above = std::max(above, high - height);
      below = std::max(below, -low);
    }
    double distance = (format_.isSpacingExact ? format_.style.textSize : height) * lineDistance * format_.spacingFactor;
    if (lines_.empty()) {
      // Puts the top of the first line, including a fraction that extends above it, at y = 0. All
      // further baselines are negative.
      baseline_ = -height - above;
    } else {
      const double room = isBelowLine_ ? 1.6 : 1.2;
      // At height 3 and factor 1 the distance is 5. Factor 0.5 would give 2.5, but the lines stay
      // at least 3.6 apart, plus what fractions of either line take up. Exact spacing doesn't give
      // way to them.
      baseline_ -= format_.isSpacingExact ? distance : std::max(distance, below_ + above + height * room);
    }
    below_ = below;
    out_.height = -baseline_ + below;

    const int alignment = paragraph_.alignment < 0 ? format_.alignment : paragraph_.alignment;
    // The counts are taken before anything of this line is added; shift() finds the line's runs,
    // bars and pieces between them and those of the next line.
    Line line{out_.runs.size(),
              out_.bars.size(),
              out_.pieces.size(),
              left_,
              left_,
              right_,
              alignment,
              baseline_ + height + above,
              baseline_ - below,
              std::exchange(beginsColumn_, false),
              pieces_.has(0) ? pieces_[0].begin : std::wstring_view::npos};
    const Format* last = nullptr;
    // The last line of a paragraph keeps its normal spaces unless it is to be spread as well.
    const double widerBlank = isParagraphEnd && !paragraph_.isSpread ? 0 : roomBetweenWords(visibleEnd);
    for (size_t i = 0; i < visibleEnd; ++i) {
      const Piece& piece = pieces_[i];
      const Format& format = *piece.format;
      // Smaller letters are raised within the line: size 3 in a line of height 5 moves up by 1 if
      // centred and by 2 at the top.
      double size = format.style.textSize, shift = (height - size) * format.lineAlignment / 2;
      if (format_.tellsPlaces) {
        const double width = widthAt(i, line.width);
        out_.pieces.push_back(
            {piece.begin, OdString(piece.text), styleOf(piece), {line.width, baseline_}, width, lines_.size()});
      }
      if (piece.kind == Kind::tab) {
        line.width += widthAt(i, line.width);
        last = nullptr;
        continue;
      }
      if (piece.kind == Kind::stack) {
        placeStack(piece, line.width, height);
        last = nullptr;
      } else if (last && sameFormat(*last, format)) {
        // The boxes of both are relative to their own starts, so that of the piece is moved by the
        // run's width so far; hence the width must be increased after this.
        TextLayout::Run& run = out_.runs.back();
        const OdGeVector2d behind = piece.runsDown ? OdGeVector2d(0, -run.width) : OdGeVector2d(run.width, 0);
        run.room.addPoint(piece.room.minPoint + behind);
        run.room.addPoint(piece.room.maxPoint + behind);
        run.text += piece.text;
        run.width += piece.width;
      } else {
        out_.runs.push_back({OdString(piece.text),
                             styleOf(piece),
                             format.color,
                             {line.width, baseline_ + shift},
                             piece.width,
                             piece.room});
        last = &format;
      }
      line.width += piece.width;
      if (piece.kind == Kind::blank && widerBlank > 0) {
        line.width += widerBlank;
        // The added room isn't part of the run's text, so the next word needs a run with its own
        // position.
        last = nullptr;
      }
    }
    if (out_.runs.size() > line.firstRun) {
      out_.runs.back().endsLine = true;
      out_.runs.back().endsParagraph = isParagraphEnd;
    } else {  // an empty line still takes up space
      out_.runs.push_back({{}, style_, {}, {0, baseline_}, 0, {}, true, true});
    }
    if (format_.tellsPlaces) out_.lines.push_back({line.begin, {line.left, baseline_}, height});
    lines_.push_back(line);
  }

  // Additional width of each space in a justified line. Lines with tabs aren't justified.
  double roomBetweenWords(size_t end) const {
    if (!paragraph_.isJustified || format_.width <= 0) return 0;
    double width = left_;
    int blanks = 0;
    for (size_t i = 0; i < end; ++i) {
      if (pieces_[i].kind == Kind::tab) return 0;
      width += pieces_[i].width;
      blanks += pieces_[i].kind == Kind::blank;
    }
    // If the text leaves 12 free and has 4 spaces, each becomes 3 wider. Text that is already too
    // wide isn't compressed.
    return blanks ? std::max(format_.width - right_ - width, 0.0) / blanks : 0;
  }

  static std::shared_ptr<const OdGiTextStyle> styleOf(const Piece& piece) {
    // Points to the style within the Format but shares ownership of the whole Format, so nothing
    // is copied and the layout stays valid after the Reader is gone.
    return {piece.format, &piece.format->style};
  }

  // Vertical extent of a fraction relative to the baseline.
  static std::pair<double, double> stackReach(const Piece& piece, double lineHeight) {
    double size = piece.format->style.textSize, whole = size * (2 + (piece.separator == '#' ? -0.4 : stackGap));
    // At size 10 a fraction with '/' is 23.5 high. In a line of height 10 it reaches from 0 to
    // 23.5 at the bottom, and from -6.75 to 16.75 if centred.
    double low = (lineHeight - whole) * piece.format->lineAlignment / 2;
    return {low, low + whole};
  }

  void placeStack(const Piece& piece, double x, double lineHeight) {
    const OdGiTextStyle& style = piece.format->style;
    double size = style.textSize, low = baseline_ + stackReach(piece, lineHeight).first;
    // Baseline of the upper part: its top less its height. `low` is the baseline of the lower
    // part.
    double high = baseline_ + stackReach(piece, lineHeight).second - size;
    const TextShape above = measureText(style, piece.text), below = measureText(style, piece.below);
    const double upper = above.end.x, lower = below.end.x;
    double upperX = x + piece.indent, lowerX = x + piece.belowIndent;
    if (piece.separator == '#') {
      lowerX = x + upper + size * 0.4;
      out_.bars.push_back({{x + upper - size * 0.1, low}, {lowerX + size * 0.1, high + size}, piece.format->color});
    } else if (piece.separator == '/') {
      upperX += (piece.width - upper) / 2;
      lowerX += (piece.width - lower) / 2;
      double middle = (low + size + high) / 2;
      // The limit keeps the bar at least three quarters as wide as the fraction, however narrow
      // that is.
      const double gap = std::min(size * 0.1, piece.width / 8);  // to the adjacent letters
      out_.bars.push_back({{x + gap, middle}, {x + piece.width - gap, middle}, piece.format->color});
    }
    out_.runs.push_back(
        {OdString(piece.text), styleOf(piece), piece.format->color, {upperX, high}, upper, above.room()});
    out_.runs.push_back(
        {OdString(piece.below), styleOf(piece), piece.format->color, {lowerX, low}, lower, below.room()});
  }

  void shift(size_t line, const OdGeVector2d& by) {
    size_t runsEnd = line + 1 < lines_.size() ? lines_[line + 1].firstRun : out_.runs.size();
    size_t barsEnd = line + 1 < lines_.size() ? lines_[line + 1].firstBar : out_.bars.size();
    for (size_t run = lines_[line].firstRun; run < runsEnd; ++run) out_.runs[run].position += by;
    for (size_t b = lines_[line].firstBar; b < barsEnd; ++b) {
      out_.bars[b].from += by;
      out_.bars[b].to += by;
    }
    if (line < out_.lines.size()) out_.lines[line].start += by;
    size_t piecesEnd = line + 1 < lines_.size() ? lines_[line + 1].firstPiece : out_.pieces.size();
    for (size_t piece = lines_[line].firstPiece; piece < piecesEnd; ++piece) out_.pieces[piece].position += by;
  }

  // Aligns the lines within the text box. The whole text is as wide as its widest line, and is positioned according to
  // the common alignment.
  void align() {
    double widest = 0, lowest = 0, highest = 0;
    for (const Line& line : lines_) widest = std::max(widest, line.width + line.right);
    const double box = format_.width > 0 ? format_.width : widest, start = (widest - box) * format_.alignment / 2;
    std::vector<double> shifts;
    for (const Line& line : lines_) {
      // If lines of 60 and 40 are centred in a box of 100, `start` is -20 and the shifts are 0 and
      // 10: the widest line starts at 0, whatever the width of the box.
      shifts.push_back(start + (box - line.right - line.width) * line.alignment / 2);
      lowest = std::min(lowest, shifts.back() + line.left);
      highest = std::max(highest, shifts.back() + line.width);
    }
    // Lines with an alignment of their own may extend beyond the widest line. If the 40 wide line
    // above is left-aligned, it starts at -20; all lines then move by 20, and the centred text
    // becomes 100 wide, so that its middle stays the middle.
    const double more = format_.alignment == 0   ? 0
                        : format_.alignment == 2 ? -lowest
                                                 : std::max(-lowest, highest - widest);
    for (size_t i = 0; i < lines_.size(); ++i) shift(i, {shifts[i] + more, 0});
    out_.width = format_.alignment == 0 ? highest : format_.alignment == 2 ? widest + more : widest + 2 * more;
  }

  // Moves lines that don't fit to the next column, if there is one.
  void flowIntoColumns() {
    const TextFormat::Columns& columns = format_.columns;
    const double step = columns.width + columns.gutter;
    // The alignment has moved the left edge of the box; undo that.
    const double edge = (out_.width - columns.width) * format_.alignment / 2;
    int column = 0;
    double top = 0, height = 0;
    for (size_t i = 0; i < lines_.size(); ++i) {
      const size_t index = size_t(column);
      const double limit = index < columns.heights.size() ? columns.heights[index] : columns.height;
      // The last condition isn't met by the first line of a column, so a line higher than the
      // limit is still placed there instead of leaving the column empty.
      const bool isFull = limit > 0 && top - lines_[i].bottom > limit * (1 + 1e-9) && lines_[i].top < top;
      // A count of 0 allows any number of columns. Otherwise the last one takes all remaining
      // lines, even beyond its height.
      if ((isFull || lines_[i].beginsColumn) && (columns.count == 0 || column + 1 < columns.count)) {
        ++column;
        top = lines_[i].top;
        out_.columnBegins.push_back(lines_[i].begin);
      }
      height = std::max(height, top - lines_[i].bottom);
      shift(i, {column * step - edge, -top});
    }
    const int count = std::max(columns.count, column + 1);
    if (columns.reversed) {
      for (TextLayout::Run& run : out_.runs) run.position.x = reversedPlace(run.position.x, step, count);
      for (TextLayout::Bar& bar : out_.bars) {
        // Both ends move by the same amount, determined by the first, so that a bar reaching past
        // the edge of its column isn't torn apart.
        const double by = reversedPlace(bar.from.x, step, count) - bar.from.x;
        bar.from.x += by;
        bar.to.x += by;
      }
      for (TextLayout::Line& line : out_.lines) line.start.x = reversedPlace(line.start.x, step, count);
      for (TextLayout::Piece& piece : out_.pieces) piece.position.x = reversedPlace(piece.position.x, step, count);
    }
    out_.width = count * step - columns.gutter;
    out_.height = height;
  }
  static double reversedPlace(double x, double step, int count) {
    const double column = std::clamp(std::floor(x / step + 1e-9), 0.0, count - 1.0);
    // With 3 columns and a step of 10, x = 3 becomes 23, 12 stays, and 25 becomes 5. The place
    // within the column is unchanged.
    return x + (count - 1 - 2 * column) * step;
  }

  const TextFormat& format_;
  // Initialised from format_, which must therefore be declared before it.
  const std::shared_ptr<const OdGiTextStyle> style_ = std::make_shared<const OdGiTextStyle>(format_.style);
  Reader& pieces_;  // starts with the first piece of the current line
  TextLayout out_;
  std::vector<Line> lines_;
  double baseline_ = 0, below_ = 0, left_ = 0, right_ = 0;
  Paragraph paragraph_;
  bool isParagraphStart_ = true, beginsColumn_ = false;
  bool isBelowLine_ = false;  // for dimensions: this text is below the dimension line
};

}  // namespace

TextLayout layOutText(const TextFormat& format, std::wstring_view contents) {
  // With tellsPlaces the whole text is laid out, however long. shownPart() must return at most
  // mostLettersShown letters, or this call would repeat without end.
  if (contents.size() > mostLettersShown && !format.tellsPlaces) return layOutText(format, shownPart(contents));
  Reader pieces(format.style, contents);
  TextLayout layout = Composer(format, pieces).compose();
  if (measureText(format.style, L"H").end.y == 0) return layout;
  // Vertical text: lines are side by side, from left to right.
  for (TextLayout::Run& run : layout.runs) {
    // A quarter turn: a run at x = 3 on the baseline -5 with size 2 moves to x = 5 - 1 = 4 and y =
    // -3.
    run.position = {-run.position.y - run.style->textSize / 2, -run.position.x};
  }
  std::swap(layout.width, layout.height);
  return layout;
}

OdString plainText(std::wstring_view contents, bool separatesStacks) {
  OdString text;
  for (Reader pieces({}, contents); pieces.has(0); pieces.drop(1)) {
    const Piece& piece = pieces[0];
    // Keeps a whole number apart from the fraction after it: "2\S1/2;" becomes "2 1/2" and not
    // "21/2".
    if (piece.kind == Kind::stack && separatesStacks && !text.empty() && text.back() != L' ') text += L' ';
    text += piece.kind == Kind::lineEnd ? L"\r\n" : piece.kind == Kind::tab ? L"\t" : piece.text;
    if (piece.kind == Kind::stack) {
      text += separatesStacks ? L'/' : piece.separator;
      text += piece.below;
    }
  }
  return text;
}

std::vector<VisibleLetter> visibleLetters(std::wstring_view contents) {
  std::vector<VisibleLetter> letters;
  Reader({}, contents, &letters).readAll();
  return letters;
}

std::vector<EditedLetter> editedLetters(double textHeight, std::wstring_view contents) {
  std::vector<EditedLetter> letters;
  OdGiTextStyle style;
  style.textSize = textHeight;
  Reader(style, contents, nullptr, &letters).readAll();
  return letters;
}

std::vector<OdString> partsOfText(double textHeight, std::wstring_view contents, const std::vector<size_t>& begins) {
  std::vector<OdString> parts;
  OdGiTextStyle style;
  style.textSize = textHeight;
  Reader reader(style, contents);
  size_t from = 0;
  OdString before;
  for (size_t i = 0; i <= begins.size(); ++i) {
    // The positions must be in ascending order, since the reader only moves forward and each part
    // starts where the previous one ended.
    const size_t to = i < begins.size() ? std::min(begins[i], contents.size()) : contents.size();
    reader.readTo(to);
    const std::vector<OdString> format = reader.formatAtEnd();
    // Splitting "{\Lab}" before the 'b' gives "{\La}" and "{\Lb}": the open group is closed at the
    // joint and opened again with its codes.
    parts.push_back(before + OdString(contents.substr(from, to - from)) +
                    OdString(i < begins.size() ? format.size() - 1 : 0, L'}'));
    from = to;
    before.clear();
    for (const OdString& group : format) before += group;
  }
  return parts;
}

// Removes the format codes that partsOfText() added at the joints. Parts from other sources are just concatenated.
OdString wholeText(double textHeight, const std::vector<OdString>& parts) {
  OdGiTextStyle style;
  style.textSize = textHeight;
  OdString text;
  std::wstring_view before;
  for (const OdString& part : parts) {
    // The braces at the end may have been added at the joint. Without them, the reader finds the
    // groups that were open there.
    const size_t end = before.find_last_not_of(L'}') + 1, closed = before.size() - end;
    Reader reader(style, before.substr(0, end));
    reader.readAll();
    const std::vector<OdString> format = reader.formatAtEnd();
    std::wstring_view rest = part;
    size_t groups = 0;  // groups that continue
    // The next part must start with just the codes in force at the joint; otherwise nothing is
    // removed. For "{\La}" and "{\Lb}" one group continues, so its brace and the repeated "{\L" go
    // and "{\Lab}" results.
    if (format.size() <= closed + 1 && rest.starts_with(format[0])) {
      rest.remove_prefix(format[0].size());
      for (; closed + 1 == format.size() && groups < closed && rest.starts_with(format[groups + 1]); ++groups)
        rest.remove_prefix(format[groups + 1].size());
    }
    // The text still ends with the previous part, so its last characters are the closing braces of
    // these groups.
    text.resize(text.size() - groups);
    text += rest;
    // The part is kept as it was, with its repeated codes, because they determine the format at
    // the next joint.
    before = part;
  }
  return text;
}

OdString escapeFormatCodes(std::wstring_view text) {
  OdString escaped;
  for (size_t i = 0; i < text.size(); ++i) {
    const wchar_t c = text[i];
    if (c == '\\' || c == '{' || c == '}') escaped += '\\';
    escaped += c;
    // Separates the two characters, since readOn() would take "^I" for a tab and "^J" for a line
    // end.
    if (c == '^' && i + 1 < text.size() && (text[i + 1] == 'I' || text[i + 1] == 'J')) escaped += noControl;
  }
  return escaped;
}
