#include "graphics/edited_text.h"

#include "graphics/text_shape.h"

EditedText::EditedText(double height, const OdString& contents)
    : original_(contents), letters_(editedLetters(height, contents)) {
  joinSigns();
  if (!letters_.empty()) last_ = letters_.back().codes;
  select(count(), count());
}

// "%%c" is one sign.
void EditedText::joinSigns() {
  for (size_t i = 0; i + 2 < letters_.size(); ++i) {
    const wchar_t kind = foldCase(letters_[i + 2].letter);
    if (letters_[i].text != L"%" || letters_[i + 1].text != L"%") continue;
    if (kind != L'C' && kind != L'D' && kind != L'P') continue;
    letters_[i].letter = kind == L'C' ? L'\u2205' : kind == L'D' ? L'\u00B0' : L'\u00B1';
    letters_[i].text += L"%" + letters_[i + 2].text, letters_[i].drawn = 3;
    letters_.erase(letters_.begin() + long(i) + 1, letters_.begin() + long(i) + 3);
    for (int* at : {&anchor_, &caret_})
      if (*at > int(i) + 1) *at = std::max(*at - 2, int(i) + 1);
  }
}

static OdString joined(const EditedLetter::Codes& codes) {
  OdString text;
  for (const auto& [kind, code] : codes) text += code;
  return text;
}

// Letters that look alike share a group; a look that all have needs none.
OdString EditedText::written(std::vector<size_t>* begins) const {
  OdString text;
  const bool isUniform = std::ranges::all_of(letters_, [&](const auto& l) { return l.codes == letters_[0].codes; });
  if (isUniform && !letters_.empty()) text = joined(letters_[0].codes);
  for (size_t i = 0; i < letters_.size(); ++i) {
    const EditedLetter& letter = letters_[i];
    const bool isSame = i && letter.codes == letters_[i - 1].codes;
    if (!isUniform && !isSame) {
      if (i && !letters_[i - 1].codes.empty()) text += L'}';
      if (!letter.codes.empty()) text += L"{" + joined(letter.codes);
    }
    if (begins) begins->push_back(text.size());
    const wchar_t next = i + 1 < letters_.size() ? letters_[i + 1].letter : 0;
    text += letter.text == L"^" && (next == L'I' || next == L'J') ? OdString(L"\\U+005E") : letter.text;
  }
  if (!isUniform && !letters_.back().codes.empty()) text += L'}';
  return text;
}

// The codes of fields, "%<…>%", are meant as such.
OdString EditedText::contents() const {
  if (!isChanged_) return original_;
  OdString text = written(nullptr);
  for (size_t start = 0; (start = text.find(L"%<", start)) != text.npos;) {
    const size_t end = text.find(L">%", start);
    if (end == text.npos) break;
    OdString code = text.substr(start, end - start);
    for (const wchar_t* sign : {L"\\", L"{", L"}"}) code.replace(OdString(L"\\") + sign, sign);
    text = text.substr(0, start) + code + text.substr(end);
    start += code.size() + 2;
  }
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
  if (step > 0) {
    while (at < count() && isWord(at)) ++at;
    while (at < count() && !isWord(at)) ++at;
  } else {
    while (at > 0 && !isWord(at - 1)) --at;
    while (at > 0 && isWord(at - 1)) --at;
  }
  return at;
}

int EditedText::endOfParagraph(int at) const {
  while (at < count() && letters_[size_t(at)].letter != L'\n') ++at;
  return at;
}

OdString EditedText::selectedText() const {
  OdString text;
  for (int i = selectionStart(); i < selectionEnd(); ++i) {
    const EditedLetter& letter = letters_[size_t(i)];
    text += letter.letter ? OdString(1, letter.letter) : plainText(letter.text);
  }
  return text;
}

void EditedText::change() {
  isChanged_ = true;
  done_.push_back({letters_, anchor_, caret_});
  undone_.clear();
  constexpr size_t most = 200;
  if (done_.size() > most) done_.erase(done_.begin());
}

bool EditedText::restore(std::vector<Step>& from, std::vector<Step>& to) {
  if (from.empty()) return false;
  to.push_back({std::move(letters_), anchor_, caret_});
  letters_ = std::move(from.back().letters), anchor_ = from.back().anchor, caret_ = from.back().caret;
  from.pop_back();
  typing_.reset();
  return true;
}
bool EditedText::undo() { return restore(done_, undone_); }
bool EditedText::redo() { return restore(undone_, done_); }

// As the letter before it, at the beginning of the text as the first one.
EditedLetter::Codes EditedText::codesFor(int at) const {
  if (typing_) return *typing_;
  if (letters_.empty()) return last_;
  return letters_[size_t(std::max(at - 1, 0))].codes;
}
OdString EditedText::codesAtCaret() const {
  const bool selects = anchor_ != caret_;
  return joined(selects ? letters_[size_t(selectionStart())].codes : codesFor(caret_));
}

void EditedText::type(std::wstring_view text) {
  change();
  const EditedLetter::Codes codes = anchor_ == caret_ ? codesFor(caret_) : letters_[size_t(selectionStart())].codes;
  const int at = selectionStart();
  letters_.erase(letters_.begin() + at, letters_.begin() + selectionEnd());
  Letters typed;
  for (wchar_t c : text) {
    if (c == L'\r' || (c < L' ' && c != L'\n' && c != L'\t')) continue;
    const bool isCode = c == L'\\' || c == L'{' || c == L'}';
    typed.push_back({c == L'\n' ? OdString(L"\\P") : (isCode ? L"\\" : L"") + OdString(1, c), c, codes});
  }
  letters_.insert(letters_.begin() + at, typed.begin(), typed.end());
  anchor_ = caret_ = at + int(typed.size());
  last_ = codes;
  joinSigns();
}

void EditedText::erase(int step) {
  if (anchor_ == caret_) anchor_ = limited(caret_ + step);
  if (anchor_ == caret_) return;
  const int from = selectionStart(), to = selectionEnd();
  change();
  last_ = letters_[size_t(from)].codes;
  letters_.erase(letters_.begin() + from, letters_.begin() + to);
  select(from, from);
}

void EditedText::setCode(wchar_t kind, const OdString& code) {
  const auto set = [&](EditedLetter::Codes& codes) {
    std::erase_if(codes, [&](const auto& each) { return each.first == kind; });
    if (!code.empty()) codes.push_back({kind, code});
  };
  if (anchor_ == caret_) {
    typing_ = codesFor(caret_);
    return set(*typing_);
  }
  change();
  for (int i = selectionStart(); i < selectionEnd(); ++i) set(letters_[size_t(i)].codes);
}

std::vector<EditedText::Place> EditedText::placesIn(const TextLayout& layout) const {
  std::vector<size_t> begins;
  written(&begins);
  std::vector<Place> places;
  size_t piece = 0, line = 0;
  OdGePoint2d next;  // behind what came before on the line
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
    if (piece == layout.pieces.size() || layout.pieces[piece].begin != begins[i]) {
      add(next), ++i;  // the end of a line, or a blank there
      continue;
    }
    const TextLayout::Piece& found = layout.pieces[piece++];
    const OdGePoint2d base(found.position.x, layout.lines[line].start.y);
    for (size_t drawn = 0; i < letters_.size() && (drawn == 0 || drawn < found.text.size()); ++i) {
      const double before = drawn ? measureText(found.style, found.text.left(int(drawn))).end.x : 0;
      add(base + OdGeVector2d(before, 0));
      drawn += size_t(letters_[i].drawn);
      if (!letters_[i].letter || found.text.empty()) {  // a fraction or a tab
        ++i;
        break;
      }
    }
    next = base + OdGeVector2d(found.width, 0);
  }
  if (!letters_.empty() && letters_.back().letter == L'\n') begin(layout.lines.size() - 1);
  add(next);
  return places;
}
