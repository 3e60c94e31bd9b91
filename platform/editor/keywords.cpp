#include "editor/keywords.h"

#include <algorithm>

namespace {

bool isShortLetter(wchar_t c) {
  return (c >= L'0' && c <= L'9') || (foldCase(c) == c && OdString(1, c).lower()[0] != c);
}

// Capital letters and digits of a word. A word without capitals can't be abbreviated.
OdString shortForm(const OdString& word) {
  OdString capitals;
  bool anyCapital = false;
  for (wchar_t c : word) {
    if (!isShortLetter(c)) continue;
    capitals += c;
    anyCapital = anyCapital || c > L'9';
  }
  return anyCapital ? capitals : word;
}

// Minimum number of characters that must be typed: up to the end of the first run of capitals.
size_t shortestBeginning(const OdString& word) {
  auto first = std::find_if(word.begin(), word.end(), isShortLetter);
  return size_t(std::find_if_not(first, word.end(), isShortLetter) - word.begin());
}

struct Spelling {
  OdString word, brief;
};
std::vector<Spelling> split(std::wstring_view list) {
  std::vector<Spelling> words;
  for (size_t i = 0; i < list.size();) {
    if (list[i] == L' ' || list[i] == L'_') {
      ++i;
      continue;
    }
    size_t end = list.find_first_of(L" _", i);
    if (end == list.npos) end = list.size();
    OdString word(list.substr(i, end - i));
    const size_t comma = word.find(L',');
    const OdString brief = comma == word.npos ? shortForm(word) : OdString(word.substr(comma + 1));
    words.push_back({comma == word.npos ? word : OdString(word.substr(0, comma)), brief});
    i = end;
  }
  return words;
}

bool isPlaceholder(const OdString& word) { return word == L"dummy"; }

bool isBeginning(const OdString& word, std::wstring_view answer) {
  return answer.size() >= shortestBeginning(word) && answer.size() <= word.size() &&
         equalNoCase(std::wstring_view(word).substr(0, answer.size()), answer);
}

// Position of the letters of a translated option: "(C)" in "闭合(C)", but not "(tan tan radius)" in "Ttr (tan tan
// radius)".
size_t lettersAt(std::wstring_view option) {
  const size_t open = option.ends_with(L')') ? option.rfind(L'(') : option.npos;
  return open && open != option.npos && option[open - 1] != L' ' ? open : option.npos;
}

// What a user would type for an option: "C" for "闭合(C)", "Boundaries" for "remove Boundaries", "Ttr" for "Ttr (tan
// tan radius)".
std::wstring_view typedFor(std::wstring_view option) {
  const size_t letters = lettersAt(option);
  if (letters != option.npos) return option.substr(letters + 1, option.size() - letters - 2);
  const auto capital = std::ranges::find_if(option, isShortLetter);
  const size_t blank = capital == option.end() ? option.npos : option.rfind(L' ', size_t(capital - option.begin()));
  const std::wstring_view word = option.substr(blank + 1);
  return word.substr(0, word.find(L' '));
}

// Finds the option of a prompt that the answer refers to: "Center" in "[All/Center/Window]" for "center", "闭合(C)" for
// "闭合", "turn Height" for "height". Empty if there is none.
std::wstring_view namedOption(std::wstring_view prompt, std::wstring_view answer) {
  for (std::wstring_view option : shownOptions(prompt))
    if (equalNoCase(option, answer) || equalNoCase(option.substr(0, lettersAt(option)), answer)) return option;
  if (answer.size() < 2 || iswdigit(wint_t(answer[0]))) return {};
  for (std::wstring_view option : shownOptions(prompt))
    if (equalNoCase(typedFor(option), answer)) return option;
  return {};
}

}  // namespace

std::vector<std::wstring_view> shownOptions(std::wstring_view prompt) {
  prompt = prompt.substr(0, prompt.find_last_not_of(L": ") + 1);
  if (prompt.ends_with(L'>')) prompt = prompt.substr(0, prompt.rfind(L'<'));
  const size_t close = prompt.rfind(L']'), open = prompt.rfind(L'[', close);
  std::vector<std::wstring_view> options;
  if (close == prompt.npos || open == prompt.npos) return options;
  for (size_t start = open + 1; start <= close;) {
    const size_t end = std::min(prompt.find(L'/', start), close);
    options.push_back(prompt.substr(start, end - start));
    start = end + 1;
  }
  return options;
}

OdString withLettersOfOption(const OdString& answer, std::wstring_view prompt, const KeywordList& words) {
  for (std::wstring_view option : shownOptions(prompt)) {
    const size_t letters = lettersAt(option);
    const bool isMeant = letters != option.npos && equalNoCase(option.substr(0, letters), answer);
    if (isMeant && words.match(typedFor(option)) >= 0) return OdString(typedFor(option));
  }
  return answer;
}

KeywordList::KeywordList(std::wstring_view list) {
  const size_t underscore = list.find(L'_');
  const std::vector<Spelling> local = split(list.substr(0, underscore));
  const std::vector<Spelling> global = underscore == list.npos ? local : split(list.substr(underscore));
  for (size_t i = 0; i < local.size(); ++i) {
    const Spelling& other = i < global.size() ? global[i] : local[i];
    words_.push_back({local[i].word, local[i].brief, other.word, other.brief});
  }
}

int KeywordList::match(std::wstring_view answer, std::wstring_view prompt) const {
  const bool onlyGlobal = answer.starts_with(L'_');
  answer.remove_prefix(std::min(answer.find_first_not_of(L'_'), answer.size()));
  if (answer.empty()) return -1;
  auto find = [&](OdString Word::*word, OdString Word::*brief) {
    int beginning = -1;
    for (int i = 0; i < count(); ++i) {
      const Word& w = words_[size_t(i)];
      if (isPlaceholder(w.*word)) continue;
      if (equalNoCase(w.*brief, answer) || equalNoCase(w.*word, answer)) return i;
      if (beginning < 0 && isBeginning(w.*word, answer)) beginning = i;
    }
    return beginning;
  };
  for (int i = 0; i < count(); ++i) {  // exact match first: "DRaw", even if "draW" is listed before it
    if (answer == words_[size_t(i)].global && !isPlaceholder(globalWord(i))) return i;
  }
  const int local = onlyGlobal ? -1 : find(&Word::local, &Word::localShort);
  const int known = local >= 0 ? local : find(&Word::global, &Word::globalShort);
  const std::wstring_view option = known >= 0 ? std::wstring_view() : namedOption(prompt, answer);
  if (option.empty()) return known;
  if (lettersAt(option) != option.npos) return match(typedFor(option));
  // Compare the capitals, so that "reference to Previous" doesn't match "Reference".
  const int byCapitals = match(shortForm(OdString(option)));
  if (byCapitals >= 0) return byCapitals;
  auto begins = [&](const Word& w) { return equalNoCase(answer.substr(0, w.local.size()), w.local); };
  const auto word = std::find_if(words_.begin(), words_.end(), begins);
  return word == words_.end() ? match(typedFor(option)) : int(word - words_.begin());
}

OdString KeywordList::clicked(std::wstring_view option, std::wstring_view prompt) const {
  const int known = match(option, prompt);
  return known < 0 ? OdString(typedFor(option)) : L"_" + globalWord(known);
}

OdString KeywordList::withShownDefault(const OdString& prompt) const {
  const size_t open = prompt.rfind(L'<'), close = prompt.rfind(L'>');
  if (open == prompt.npos || close == prompt.npos || close < open) return prompt;
  const std::wstring_view usual = std::wstring_view(prompt).substr(open + 1, close - open - 1);
  const auto word = std::ranges::find_if(words_, [&](const Word& one) { return equalNoCase(one.global, usual); });
  if (word == words_.end()) return prompt;
  for (std::wstring_view option : shownOptions(prompt)) {
    const size_t letters = lettersAt(option);
    if (letters == option.npos) continue;
    const std::wstring_view typed = typedFor(option);
    if (equalNoCase(typed, word->globalShort) || equalNoCase(typed, word->global))
      return prompt.substr(0, open + 1) + OdString(option.substr(0, letters)) + prompt.substr(close);
  }
  return prompt;
}

bool KeywordList::isSettledBy(std::wstring_view typed) const {
  int count = 0;
  bool isWhole = false;
  for (const Word& word : words_) {
    if (typed.empty() || isPlaceholder(word.local) || !equalNoCase(word.localShort.substr(0, typed.size()), typed))
      continue;
    ++count;
    isWhole = word.localShort.size() == typed.size();
  }
  return count == 1 && isWhole;
}
