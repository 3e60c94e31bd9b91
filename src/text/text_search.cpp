#include "text/text_search.h"

#include <cwctype>

#include "core/accents.h"
#include "core/wildcards.h"
#include "graphics/text_shape.h"

static wchar_t halfWidth(wchar_t c) {
  if (c >= 0xFF01 && c <= 0xFF5E) return wchar_t(c - 0xFEE0);
  return c == 0x3000 ? L' ' : c;
}

static OdString foldedText(const OdString& text, const SearchOptions& options) {
  OdString folded = text;
  for (wchar_t& c : folded) {
    if (c == 0xA0 || c == '\n') c = L' ';
    if (c == 0x2300 || c == 0xD8 || c == 0xF8) c = 0x2205;  // all characters used as the diameter symbol
    if (!options.widthsDiffer) c = halfWidth(c);
    if (!options.accentsDiffer) c = withoutAccent(c);
    if (!options.matchCase) c = foldCase(c);
  }
  return folded;
}

// Replaces control codes by the letters they represent. Codes for underline and overline are removed.
static std::vector<VisibleLetter> withoutCodes(const std::vector<VisibleLetter>& letters) {
  std::wstring text;
  for (const VisibleLetter& letter : letters) text += letter.letter;
  std::vector<VisibleLetter> read;
  for (size_t i = 0; i < letters.size();) {
    const ControlCode code = controlCodeAt(std::wstring_view(text).substr(i));
    const size_t end = i + std::max<size_t>(code.length, 1);
    if (!code.length) read.push_back(letters[i]);
    if (code.letter) read.push_back({wchar_t(code.letter), letters[i].begin, letters[end - 1].end});
    i = end;
  }
  return read;
}

static std::vector<VisibleLetter> lettersOf(const OdString& contents, bool hasCodes) {
  if (hasCodes) return visibleLetters(contents);
  std::vector<VisibleLetter> letters;
  for (size_t i = 0; i < contents.size(); ++i) letters.push_back({contents[i], i, i + 1});
  return letters;
}

SearchedText::SearchedText(const OdString& contents, bool hasCodes)
    : contents_(contents), hasCodes_(hasCodes), letters_(withoutCodes(lettersOf(contents, hasCodes))) {}

bool SearchedText::isAllFound() const {
  size_t at = 0;
  const auto isBlank = [&](size_t end) {
    for (; at < end; ++at)
      if (!std::iswspace(wint_t(letters_[at].letter))) return false;
    return true;
  };
  for (const Match& match : matches_) {
    if (!isBlank(match.first)) return false;
    at = match.end;
  }
  return isBlank(letters_.size());
}

OdString SearchedText::shown() const {
  if (hasCodes_) return plainText(contents());
  return contents();
}

size_t SearchedText::matchAt(size_t first, const OdString& wanted, const SearchOptions& options) const {
  const std::wstring_view rest = std::wstring_view(folded_).substr(first);
  if (!options.wildcards) return rest.starts_with(wanted) ? first + wanted.size() : first;
  // The shortest match within a line. A final star extends it to the end of the word.
  size_t lineEnd = 0;
  while (lineEnd < rest.size() && letters_[first + lineEnd].letter != '\n') ++lineEnd;
  for (size_t length = 1; length <= lineEnd; ++length) {
    if (!kvutWcMatchEx(rest.substr(0, length), wanted, false)) continue;
    while (wanted.ends_with(L'*') && length < lineEnd && !std::iswspace(wint_t(rest[length]))) ++length;
    return first + length;
  }
  return first;
}

int SearchedText::find(const OdString& wanted, const SearchOptions& options) {
  matches_.clear();
  if (withoutControlCodes(wanted) != wanted) letters_ = lettersOf(contents_, hasCodes_);
  OdString letters;
  for (const VisibleLetter& letter : letters_) letters += letter.letter;
  folded_ = foldedText(letters, options);
  const OdString folded = foldedText(wanted, options);
  const auto isWordLetter = [&](size_t i) { return i < folded_.size() && std::iswalnum(wint_t(folded_[i])); };
  for (size_t i = 0; i < folded_.size() && !folded.empty();) {
    const size_t end = matchAt(i, folded, options);
    const bool isPart = options.wholeWords && ((i > 0 && isWordLetter(i - 1)) || isWordLetter(end));
    if (end > i && !isPart) matches_.push_back({i, end, {}});
    i = end > i && !isPart ? end : i + 1;
  }
  return count();
}

// The replacement text. Keeps the line breaks of the match: each one replaces the corresponding space, or is appended.
OdString SearchedText::newTextOf(const Match& match) const {
  const auto written = [this](const OdString& text) { return hasCodes_ ? escapeFormatCodes(text) : text; };
  OdString text, left = *match.replacement;
  size_t from = 0;
  for (size_t i = match.first; i < match.end; ++i) {
    if (!std::iswspace(wint_t(letters_[i].letter))) continue;
    const size_t blank = left.find(L' ', from);
    if (letters_[i].letter != L'\n') {
      from = blank == left.npos ? left.size() : blank + 1;
    } else if (blank != left.npos || match.end < letters_.size()) {
      text += written(left.substr(0, blank));
      text += contents_.substr(letters_[i].begin, letters_[i].end - letters_[i].begin);
      left.erase(0, std::min(blank, left.size() - 1) + 1);
      from = 0;
    }
  }
  return text + written(left);
}

OdString SearchedText::contents() const {
  OdString result;
  size_t copied = 0;
  for (const Match& match : matches_) {
    if (!match.replacement) continue;
    for (size_t i = match.first; i < match.end; ++i) {
      result += contents_.substr(copied, letters_[i].begin - copied);
      if (i == match.first) result += newTextOf(match);
      copied = letters_[i].end;
    }
  }
  return result + contents_.substr(copied);
}

std::optional<PartOfText> SearchedText::placeOfPart(size_t begin, size_t end) const {
  size_t places[] = {begin, end};
  for (size_t& place : places) {
    SearchedText before = *this;
    before.matches_.clear();
    for (const Match& match : matches_) {
      if (!match.replacement || letters_[match.first].begin >= place) continue;
      if (letters_[match.end - 1].end > place) return {};
      before.matches_.push_back(match);
    }
    // Unsigned overflow is intended if the text has become shorter.
    place += before.contents().size() - contents_.size();
  }
  return PartOfText{places[0], places[1]};
}

std::pair<size_t, size_t> SearchedText::placeOf(int match) const {
  SearchedText before = *this;
  before.matches_.resize(size_t(match));
  const Match& place = matches_[size_t(match)];
  // Unsigned overflow is intended if the text has become shorter.
  const size_t moved = before.contents().size() - contents_.size();
  return {letters_[place.first].begin + moved, letters_[place.end - 1].end + moved};
}
