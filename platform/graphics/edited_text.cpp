/*
 * Holds text as a list of letters, each with its own format codes, and writes it back as coded
 * text. Edits go through replace(), which applies a step by exchange() and keeps the inverse;
 * undo() and redo() pass such inverses between two stacks. Typed characters are inserted singly,
 * then joinFraction() and joinSigns() combine them within the same undo group. placesIn() matches
 * the offsets reported by written() with the pieces of a layout, which must be made from the
 * present text.
 */
#include "graphics/edited_text.h"

#include "graphics/text_shape.h"

std::vector<std::pair<size_t, size_t>> fieldsIn(std::wstring_view text) {
  std::vector<std::pair<size_t, size_t>> fields;
  std::vector<size_t> open;
  for (size_t i = 0; i + 1 < text.size(); ++i) {
    if (text.substr(i, 3) == L"%<\\") {
      open.push_back(i);
      i += 2;
    } else if (text.substr(i, 2) == L">%" && !open.empty()) {
      // An end mark belongs to the latest open start. In "%<\a%<\b>%c>%" the inner field gives {4,
      // 10}; the outer end then finds begin 0, removes that pair and adds {0, 13}. The result is
      // therefore in text order and without overlaps, which the callers rely on.
      const size_t begin = open.back();
      open.pop_back();
      ++i;
      while (!fields.empty() && fields.back().first > begin) fields.pop_back();
      fields.push_back({begin, i + 1});
    }
  }
  return fields;
}

// Before parsing the format codes, replaces each field by a private-use character.
EditedText::EditedText(double height, const OdString& contents, ValueOfField valueOfField)
    : original_(contents), valueOfField_(std::move(valueOfField)) {
  constexpr wchar_t firstSign = 0xF0000;
  std::vector<OdString> fields;
  OdString text;
  size_t done = 0;
  for (const auto& [begin, end] : fieldsIn(contents)) {
    // The third field becomes firstSign + 2, a single character that comes back from the parser as
    // a letter. Its codes are then the format around the field.
    text.append(contents, done, begin - done) += wchar_t(firstSign + int(fields.size()));
    fields.emplace_back(contents.substr(begin, end - begin));
    done = end;
  }
  text.append(contents, done);
  letters_ = editedLetters(height, text);
  for (EditedLetter& letter : letters_) {
    const size_t field = size_t(letter.letter) - firstSign;
    if (letter.letter >= firstSign && field < fields.size()) letter = fieldOf(fields[field], letter.codes);
  }
  joinSigns();
  // joinSigns() may have recorded a step. Dropping it keeps isChanged() false, so that contents()
  // returns the original string until the first edit.
  done_.clear();
  if (!letters_.empty()) last_ = letters_.back().codes;
  select(count(), count());
}

EditedLetter EditedText::fieldOf(const OdString& code, const EditedLetter::Codes& codes) const {
  OdString shown = valueOfField_ ? valueOfField_(code) : escapeFormatCodes(code);
  // A field must show something, because stack(), written() and placesIn() recognize it by `shown`
  // not being empty.
  if (shown.empty()) shown = L"----";
  return {code, 0, codes, 1, shown};
}

void EditedText::join(const std::vector<Joined>& all) {
  if (all.empty()) return;
  Letters now;
  int done = all.front().from, anchor = anchor_, caret = caret_;
  for (const Joined& one : all) {
    now.insert(now.end(), letters_.begin() + done, letters_.begin() + one.from);
    now.push_back(one.whole);
    done = one.to;
    // A range shrinks to one letter, so positions behind it move back by its length less one: with
    // 3..6, 8 becomes 6. A position inside, such as 5, becomes 4, right behind the new letter.
    for (const auto& [at, before] : {std::pair(&anchor, anchor_), {&caret, caret_}})
      if (before > one.from) *at -= std::min(before, one.to) - one.from - 1;
  }
  // Joining belongs to the undo group of the edit that caused it. The positions are set afterwards
  // because replace() puts the caret behind the last range.
  replace(all.front().from, done, std::move(now), true);
  anchor_ = anchor;
  caret_ = caret;
}

// Combines fields and control codes such as "%%c" into single letters. A field can't span several lines.
void EditedText::joinSigns() {
  OdString text;
  // One character per letter, so that an offset in this string is also an index in letters_.
  // Fields and fractions have no character and become blanks.
  for (const EditedLetter& letter : letters_) text += letter.letter ? letter.letter : L' ';
  std::vector<Joined> signs;
  for (size_t line = 0, end; line < text.size(); line = end + 1) {
    end = std::min(text.find(L'\n', line), text.size());
    const auto fields = fieldsIn(std::wstring_view(text).substr(line, end - line));
    auto field = fields.begin();
    for (size_t i = line; i + 2 < end; ++i) {
      const EditedLetter::Codes& codes = letters_[i].codes;
      if (field != fields.end() && i == line + field->first) {
        const size_t behind = line + field++->second;
        OdString code;
        // Takes the bare characters, since `text` has backslashes and braces escaped. A letter
        // joined earlier, such as a nested field, gives its whole code.
        for (size_t k = i; k < behind; ++k)
          code += letters_[k].letter ? OdString(1, letters_[k].letter) : letters_[k].text;
        signs.push_back({int(i), int(behind), fieldOf(code, codes)});
        i = behind - 1;
      } else if (text[i] == L'%' && text[i + 1] == L'%') {
        const wchar_t kind = foldCase(text[i + 2]);
        if (kind != L'C' && kind != L'D' && kind != L'P') continue;
        const wchar_t sign = kind == L'C' ? L'\u2205' : kind == L'D' ? L'\u00B0' : L'\u00B1';
        // The code is kept as typed for writing. The 3 is its length, by which placesIn() steps
        // through the text of a piece.
        signs.push_back({int(i), int(i) + 3, {L"%%" + OdString(1, text[i + 2]), sign, codes, 3}});
        i += 2;
      }
    }
  }
  join(signs);
}

// A number that is only superscript or subscript.
static const EditedLetter::Codes::value_type smaller(L'H', L"\\H0.7x;");

// Centres the fraction on the line: at the baseline, 10 3/4 would read as 104. Text typed after it doesn't inherit
// this.
static EditedLetter::Codes codesOfFraction(EditedLetter::Codes codes) {
  constexpr wchar_t alignment = L'A';
  if (std::ranges::none_of(codes, [](const auto& each) { return each.first == alignment; }))
    codes.push_back({alignment, L"\\A1;"});
  return codes;
}
static EditedLetter::Codes codesBeside(const EditedLetter& letter) {
  EditedLetter::Codes codes = letter.codes;
  if (!letter.text.starts_with(L"\\S")) return codes;
  std::erase(codes, EditedLetter::Codes::value_type(L'A', L"\\A1;"));
  std::erase(codes, smaller);
  return codes;
}

static bool isStackMark(wchar_t c) { return c == L'/' || c == L'#' || c == L'^'; }

// Turns a typed "\S3/4;" into a fraction when its semicolon is entered.
void EditedText::joinFraction(int end) {
  constexpr int longest = 40;
  OdString text;
  bool isStacked = false;
  // Walks back from the semicolon to the nearest "\S", within 40 letters. For "\S3/4;" `end` is 6:
  // the text grows from ";" to "3/4;" until the S is met at 1, and letters 0 to 5 become one. A
  // line break, tab, field or fraction on the way ends the search.
  for (int i = end - 1; i > std::max(end - longest, 0); --i) {
    const EditedLetter& letter = letters_[size_t(i)];
    if (letter.letter < L' ') return;
    if (letter.letter == L'S' && letters_[size_t(i) - 1].letter == L'\\') {
      if (isStacked) join({{i - 1, end, {L"\\S" + text, 0, codesOfFraction(letter.codes)}}});
      return;
    }
    isStacked |= isStackMark(letter.letter);
    text = letter.text + text;
  }
}

static OdString joined(const EditedLetter::Codes& codes) {
  OdString text;
  for (const auto& [kind, code] : codes) text += code;
  return text;
}

// Writes the text with format codes. Consecutive letters with equal formatting share a group; formatting common to all
// letters needs none. In a layout a field is replaced by its value, in a group of its own to prevent wrapping together
// with adjacent words.
OdString EditedText::written(std::vector<size_t>* begins, bool isLayout) const {
  OdString text;
  const bool isUniform = std::ranges::all_of(letters_, [&](const auto& l) { return l.codes == letters_[0].codes; });
  if (isUniform && !letters_.empty()) text = joined(letters_[0].codes);
  for (size_t i = 0; i < letters_.size(); ++i) {
    const EditedLetter& letter = letters_[i];
    const bool isSame = i && letter.codes == letters_[i - 1].codes;
    // A group ends the effect of its codes: "a" followed by "b" with \H5; gives "a{\H5;b}".
    // Letters without codes stand outside the groups.
    if (!isUniform && !isSame) {
      if (i && !letters_[i - 1].codes.empty()) text += L'}';
      if (!letter.codes.empty()) text += L"{" + joined(letter.codes);
    }
    const bool showsValue = isLayout && !letter.shown.empty();
    if (showsValue) text += L'{';
    // Taken after the opening brace and codes, because placesIn() compares it with the beginning
    // of a piece, which is at the letter itself.
    if (begins) begins->push_back(text.size());
    const wchar_t next = i + 1 < letters_.size() ? letters_[i + 1].letter : 0;
    if (showsValue)
      text += letter.shown + L"}";
    else
      text += letter.text;
    // In format codes "^I" and "^J" stand for a tab and a line break, so the two characters must
    // not meet.
    if (letter.text == L"^" && (next == L'I' || next == L'J')) text += noControl;
  }
  if (!isUniform && !letters_.back().codes.empty()) text += L'}';
  return text;
}

static bool isOfWord(wchar_t c) { return std::iswalnum(wint_t(c)) || c == L'_'; }

void EditedText::selectWord(int at) {
  int from = limited(at), to = from;
  while (from > 0 && isOfWord(letters_[size_t(from) - 1].letter)) --from;
  while (to < count() && isOfWord(letters_[size_t(to)].letter)) ++to;
  select(from, to);
}

int EditedText::wordFrom(int at, int step) const {
  const auto isWord = [&](int i) { return isOfWord(letters_[size_t(i)].letter); };
  // Forwards it passes the rest of the word and then the gap, backwards the gap and then the word.
  // In "ab cd", 1 leads on to 3, while 3 leads back to 0 and 4 back to 3.
  if (step > 0) {
    while (at < count() && isWord(at)) ++at;
    while (at < count() && !isWord(at)) ++at;
  } else {
    while (at > 0 && !isWord(at - 1)) --at;
    while (at > 0 && isWord(at - 1)) --at;
  }
  return at;
}

// Includes the line break, so that the paragraph can be moved as a whole.
void EditedText::selectParagraph(int at) {
  int from = limited(at), to = from;
  while (from > 0 && letters_[size_t(from) - 1].letter != L'\n') --from;
  while (to < count() && letters_[size_t(to)].letter != L'\n') ++to;
  select(from, to + 1);
}

OdString EditedText::selectedText() const {
  OdString text;
  for (const EditedLetter& letter : selected())
    text += letter.letter ? OdString(1, letter.letter) : plainText(letter.shown.empty() ? letter.text : letter.shown);
  return text;
}

EditedText::Step EditedText::exchange(Step step) {
  const auto begin = letters_.begin() + step.at, end = begin + step.count;
  // The inverse has to be built first, while the old letters, anchor and caret are still there.
  // Replacing 2 letters at 5 by 3 others gives a step at 5 that replaces 3 letters by the old 2.
  Step back{step.at,
            {std::make_move_iterator(begin), std::make_move_iterator(end)},
            int(step.letters.size()),
            anchor_,
            caret_,
            step.isFirst};
  letters_.insert(letters_.erase(begin, end), std::make_move_iterator(step.letters.begin()),
                  std::make_move_iterator(step.letters.end()));
  anchor_ = step.anchor;
  caret_ = step.caret;
  return back;
}

void EditedText::replace(int from, int to, Letters by, bool goesOn) {
  const int behind = from + int(by.size());
  done_.push_back(exchange({from, std::move(by), to - from, behind, behind, !goesOn}));
  // Undone steps refer to positions in a text that no longer exists after a new edit.
  undone_.clear();
}

bool EditedText::undo() {
  if (done_.empty()) return false;
  // Goes back up to and including the first step of the group. Typing "abc" makes three steps, of
  // which only that of "a" has isFirst, and one call reverses all three. They land on undone_ in
  // reverse, so redo() finds the first one on top.
  for (bool isFirst = false; !isFirst && !done_.empty(); done_.pop_back()) {
    isFirst = done_.back().isFirst;
    undone_.push_back(exchange(std::move(done_.back())));
  }
  // Otherwise the next typed letter could join a group that has just been undone.
  typing_.reset();
  doing_ = kNothing;
  return true;
}

bool EditedText::redo() {
  if (undone_.empty()) return false;
  do {
    done_.push_back(exchange(std::move(undone_.back())));
    undone_.pop_back();
  } while (!undone_.empty() && !undone_.back().isFirst);
  typing_.reset();
  doing_ = kNothing;
  return true;
}

// The format of the letter before the position; at the start of the text that of the first letter.
EditedLetter::Codes EditedText::codesFor(int at) const {
  if (typing_) return *typing_;
  if (letters_.empty()) return last_;
  return codesBeside(letters_[size_t(std::max(at - 1, 0))]);
}
OdString EditedText::codesAtCaret() const {
  const bool selects = anchor_ != caret_;
  return joined(selects ? letters_[size_t(selectionStart())].codes : codesFor(caret_));
}

void EditedText::type(std::wstring_view text) {
  const EditedLetter::Codes codes =
      anchor_ == caret_ ? codesFor(caret_) : codesBeside(letters_[size_t(selectionStart())]);
  Letters typed;
  for (wchar_t c : text) {
    if (c < L' ' && c != L'\n' && c != L'\t') continue;
    const bool isCode = c == L'\\' || c == L'{' || c == L'}';
    typed.push_back({c == L'\n' ? OdString(L"\\P") : (isCode ? L"\\" : L"") + OdString(1, c), c, codes});
  }
  const int at = selectionStart();
  const bool isLetter = text.size() == 1 && anchor_ == caret_ && text[0] != L'\n';
  // A letter after a blank begins a new undo group, while the blank itself still belongs to the
  // word before: "ab cd" is undone as "cd", then as "ab ".
  const bool beginsWord = at > 0 && std::iswspace(wint_t(letters_[size_t(at) - 1].letter)) && text != L" ";
  replace(at, selectionEnd(), std::move(typed), isLetter && doing_ == kTypes && !beginsWord);
  last_ = codes;
  for (int i = caret_; i > at; --i)
    if (letters_[size_t(i) - 1].letter == L';') joinFraction(i);
  // Looks at the whole text, since a typed character can complete a sign together with letters
  // that were there before.
  joinSigns();
  typing_.reset();
  doing_ = isLetter ? kTypes : kNothing;
}

void EditedText::insert(Letters letters) {
  replace(selectionStart(), selectionEnd(), std::move(letters));
  typing_.reset();
  doing_ = kNothing;
}

void EditedText::erase(int step) {
  const bool isLetter = anchor_ == caret_ && std::abs(step) == 1;
  const int to = anchor_ == caret_ ? limited(caret_ + step) : anchor_, from = std::min(to, caret_),
            end = std::max(to, caret_);
  if (from == end) return;
  last_ = codesBeside(letters_[size_t(from)]);
  // Deleting a blank begins a new undo group, so that a long run of deletions is undone in parts.
  const bool isBlank = std::iswspace(wint_t(letters_[size_t(from)].letter));
  replace(from, end, {}, isLetter && doing_ == kErases && !isBlank);
  typing_.reset();
  doing_ = isLetter ? kErases : kNothing;
}

void EditedText::stack() {
  int from = selectionStart(), end = selectionEnd();
  const auto letter = [&](int at) -> const EditedLetter& { return letters_[size_t(at)]; };
  const auto isFraction = [&](int at) { return !letter(at).letter && letter(at).shown.empty(); };
  if (from == end && from > 0 && isFraction(from - 1)) --from;
  // Without a selection or a fraction before the caret, takes digits, a mark and digits: behind
  // "10 3/4" it stops at the blank, so only "3/4" is used.
  if (from == end) {
    const auto passDigits = [&] {
      while (from > 0 && std::iswdigit(wint_t(letter(from - 1).letter))) --from;
    };
    passDigits();
    if (from > 0 && isStackMark(letter(from - 1).letter)) {
      --from;
      passDigits();
    }
  }
  if (from == end) return;
  EditedLetter::Codes codes = codesBeside(letter(from));
  Letters now;
  if (end == from + 1 && isFraction(from)) {
    for (wchar_t c : plainText(letter(from).text)) now.push_back({escapeFormatCodes({&c, 1}), c, codes});
  } else {
    // Superscript such as 2^ or subscript such as ^2.
    const bool isHalf = end - from > 1 && (letter(from).letter == L'^' || letter(end - 1).letter == L'^');
    OdString text;
    bool isStacked = isHalf;
    for (int i = from; i < end; ++i) {
      if (letter(i).letter < L' ') return;
      // A mark counts only with something on both sides, so "3/" stays as it is. Only ^ may stand
      // at either end, for superscript or subscript.
      isStacked |= i > from && i + 1 < end && isStackMark(letter(i).letter);
      // A bare semicolon would end the \S code too early.
      text += letter(i).letter == L';' ? OdString(L"\\;") : letter(i).text;
      // Other programs read the next character as part of the mark.
      if (isHalf && letter(i).letter == L'^') text += L' ';
    }
    if (!isStacked) return;
    if (isHalf) codes.push_back(smaller);
    now.push_back({L"\\S" + text + L";", 0, codesOfFraction(codes)});
  }
  replace(from, end, std::move(now));
  typing_.reset();
  doing_ = kNothing;
}

void EditedText::changeCode(wchar_t kind, const CodeFor& codeFor) {
  const auto set = [&](EditedLetter::Codes& codes) {
    // Called before the old code is removed, so that the new one can depend on it. An empty result
    // just removes the old one.
    const OdString code = codeFor(joined(codes));
    std::erase_if(codes, [&](const auto& each) { return each.first == kind; });
    if (!code.empty()) codes.push_back({kind, code});
  };
  if (anchor_ == caret_) {
    // Changes no letter and makes no undo step. Several calls add up, because codesFor() returns
    // typing_ if it is set.
    typing_ = codesFor(caret_);
    return set(*typing_);
  }
  Letters changed = selected();
  EditedLetter::Codes before, now;
  for (EditedLetter& letter : changed) {  // cache: most letters have the same format as the one before
    if (&letter == &changed.front() || letter.codes != before) {
      before = now = letter.codes;
      set(now);
    }
    letter.codes = now;
  }
  const int anchor = anchor_, caret = caret_;
  replace(selectionStart(), selectionEnd(), std::move(changed));
  anchor_ = anchor;
  caret_ = caret;
  doing_ = kNothing;
}

std::vector<EditedText::Place> EditedText::placesIn(const TextLayout& layout) const {
  std::vector<size_t> begins;
  // begins[i] is the offset of letter i in layoutContents(). Letters, lines and pieces are passed
  // in the same order, and each letter adds exactly one place.
  const size_t size = written(&begins, true).size();
  std::vector<Place> places;
  size_t piece = 0, line = 0;
  OdGePoint2d next;  // right end of the previous letter on the line
  const auto begin = [&](size_t at) {
    line = at;
    if (line < layout.lines.size()) next = layout.lines[line].start;
  };
  const auto add = [&](const OdGePoint2d& base) {
    const double height = line < layout.lines.size() ? layout.lines[line].height : 0;
    places.push_back({base, height, line});
  };
  begin(0);
  for (size_t i = 0; i < letters_.size();) {
    while (line + 1 < layout.lines.size() && layout.lines[line + 1].begin <= begins[i]) begin(line + 1);
    while (piece < layout.pieces.size() && layout.pieces[piece].begin < begins[i]) ++piece;
    if (!letters_[i].shown.empty()) {  // a field: may have several words on several lines
      const size_t end = i + 1 < letters_.size() ? begins[i + 1] : size;
      for (bool isFirst = true; piece < layout.pieces.size() && layout.pieces[piece].begin < end; ++piece) {
        const TextLayout::Piece& word = layout.pieces[piece];
        if (word.line != line) begin(word.line);
        const OdGePoint2d base(word.position.x, layout.lines[line].start.y);
        if (std::exchange(isFirst, false)) add(base);
        next = base + OdGeVector2d(word.width, 0);
      }
      // No piece belongs to the field, but it still needs a place to keep places and letters in
      // step.
      if (places.size() == i) add(next);
      ++i;
      continue;
    }
    if (piece == layout.pieces.size() || layout.pieces[piece].begin != begins[i]) {
      add(next);
      ++i;  // a line break, or a space next to it
      continue;
    }
    const TextLayout::Piece& found = layout.pieces[piece++];
    const OdGePoint2d base(found.position.x, layout.lines[line].start.y);
    constexpr size_t longest = 256;  // number of letters measured together
    size_t from = 0;
    double start = 0;
    for (size_t drawn = 0; i < letters_.size() && (drawn == 0 || drawn < found.text.size()); ++i) {
      const double before =
          start + (drawn > from ? measureText(*found.style, found.text.substr(from, drawn - from)).end.x : 0);
      // Measuring from the start of the piece would cost more with each letter. After 256
      // characters the width so far is kept in `start`, so at 300 only 44 are measured.
      if (drawn - from >= longest) {
        from = drawn;
        start = before;
      }
      add(base + OdGeVector2d(before, 0));
      drawn += size_t(letters_[i].drawn);
      if (!letters_[i].letter || found.text.empty()) {  // a fraction or tab
        ++i;
        break;
      }
    }
    next = base + OdGeVector2d(found.width, 0);
  }
  // Behind a final line break, the end of the text is at the start of the last line.
  if (!letters_.empty() && letters_.back().letter == L'\n') begin(layout.lines.size() - 1);
  add(next);
  return places;
}
