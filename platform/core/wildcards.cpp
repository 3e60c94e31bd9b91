/*
 * Matches text against patterns and builds patterns that match given names literally.
 * kvutWcMatchEx splits a pattern at its commas and stops at the first alternative that matchOne
 * accepts; matchOne asks accepts about one character at a time. The backquotes that patternFor
 * adds are honoured both in accepts and in the splitting.
 */
#include "core/wildcards.h"

#include <algorithm>
#include <cwctype>

#include "core/equivalent_names.h"

namespace {

// Matches one element of a pattern against c. Returns the element's length in the pattern.
size_t accepts(std::wstring_view pattern, wchar_t c, bool ignoreCase, bool& yes) {
  auto same = [&](wchar_t p) { return ignoreCase ? foldCase(p) == foldCase(c) : p == c; };
  switch (pattern[0]) {
    case L'?':
      yes = true;
      return 1;
    case L'#':
      yes = c >= L'0' && c <= L'9';
      return 1;
    case L'@':
      yes = std::iswalpha(wint_t(c)) != 0 || (c > 127 && foldCase(c) != c);
      return 1;
    // A backquote at the very end has nothing to escape and stands for itself, as does a bracket
    // that isn't closed.
    case L'`':
      if (pattern.size() > 1) {
        yes = same(pattern[1]);
        return 2;
      }
      break;
    case L'[': {
      const size_t end = pattern.find(L']', 1);
      if (end == pattern.npos) break;
      std::wstring_view set = pattern.substr(1, end - 1);
      const bool none = set.starts_with(L'~');
      if (none) set.remove_prefix(1);
      bool found = false;
      for (size_t i = 0; i < set.size(); ++i) {
        const bool range = i + 2 < set.size() && set[i + 1] == L'-';
        if (range ? c >= set[i] && c <= set[i + 2] : same(set[i])) found = true;
        if (range) i += 2;
      }
      yes = found != none;
      return end + 1;
    }
    default:
      break;
  }
  yes = same(pattern[0]);
  return 1;
}

bool matchOne(std::wstring_view text, std::wstring_view pattern, bool ignoreCase) {
  // Each leading tilde inverts the result: "~A*" has one turn, so it holds when "A*" fails, and
  // two turns cancel out.
  if (const size_t turns = std::min(pattern.find_first_not_of(L'~'), pattern.size()))
    return matchOne(text, pattern.substr(turns), ignoreCase) == (turns % 2 == 0);
  // `star` is the place after the last star, `resume` where its rest was last tried. With "aab"
  // and "*ab", the pattern's b meets the second a, so p returns to 1 and t restarts at 1, where
  // "ab" fits.
  size_t t = 0, p = 0, star = pattern.npos, resume = 0;
  while (t < text.size()) {
    bool yes = false;
    size_t taken = 0;
    if (p < pattern.size() && pattern[p] == L'*') {
      star = ++p;
      resume = t;
      continue;
    }
    if (p < pattern.size()) taken = accepts(pattern.substr(p), text[t], ignoreCase, yes);
    if (yes) {
      p += taken;
      ++t;
    } else if (star != pattern.npos) {
      p = star;
      t = ++resume;
    } else {
      return false;
    }
  }
  while (p < pattern.size() && pattern[p] == L'*') ++p;
  return p == pattern.size();
}

}  // namespace

OdString patternFor(std::wstring_view text) {
  OdString pattern;
  for (wchar_t c : text) {
    if (std::wstring_view(L"*?#@[~,`").find(c) != OdString::npos) pattern += L'`';
    pattern += c;
  }
  return pattern;
}

// The whole text is tried first, since a name may itself contain commas. Otherwise each part is
// escaped if it exists and stays a pattern if not.
OdString patternForNames(const OdString& typed, const std::function<bool(const OdString&)>& isThere) {
  if (isThere(typed)) return patternFor(typed);
  OdString pattern;
  for (size_t at = 0, end = 0; end != typed.npos; at = end + 1) {
    end = typed.find(L',', at);
    const OdString name = typed.substr(at, end - at);
    pattern += (at ? L"," : L"") + (isThere(name) ? patternFor(name) : name);
  }
  return pattern;
}

bool kvutWcMatchEx(std::wstring_view text, std::wstring_view pattern, bool ignoreCase) {
  const auto isPlain = [](std::wstring_view one) {
    return std::ranges::all_of(one, [](wchar_t c) { return c < 0xA0; });
  };
  if (!isPlain(text) || !isPlain(pattern)) {
    const OdString seen = visibleForm(OdString(text)), wanted = visibleForm(OdString(pattern));
    // The recursion ends provided that visibleForm leaves its own results unchanged.
    if (seen != text || wanted != pattern) return kvutWcMatchEx(seen, wanted, ignoreCase);
  }
  for (size_t start = 0, i = 0;; ++i) {
    if (i < pattern.size() && pattern[i] == L'`') {
      // Skips the escaped character, so "A`,B,C" splits into "A`,B" and "C". After a final
      // backquote i passes the end by one, hence the >= below.
      ++i;
      continue;
    }
    if (i < pattern.size() && pattern[i] != L',') continue;
    if (matchOne(text, pattern.substr(start, i - start), ignoreCase)) return true;
    if (i >= pattern.size()) return false;
    start = i + 1;
  }
}
