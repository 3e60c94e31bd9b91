#include "core/chinese.h"

#include "core/path.h"

using Pairs = std::unordered_map<wchar_t, wchar_t>;

// resources/chinese.txt: below the name of a script the pairs that lead to it.
static std::map<OdString, Pairs> readPairs() {
  std::map<OdString, Pairs> scripts;
  std::string bytes;
  if (!readFile(visiblePath(resourceFolder() + "/chinese.txt"), bytes)) return scripts;
  const OdString text = fromUtf8(bytes);
  Pairs* pairs = nullptr;
  for (size_t i = 0; i < text.size();) {
    const size_t end = std::min(text.find(L'\n', i), text.size());
    const std::wstring_view line = std::wstring_view(text).substr(i, end - i);
    i = end + 1;
    if (line.empty() || line[0] == L';') continue;
    if (line[0] < 0x80) pairs = &scripts[OdString(line)];
    for (size_t c = 0; line[0] >= 0x80 && pairs && c + 1 < line.size(); c += 2) (*pairs)[line[c]] = line[c + 1];
  }
  return scripts;
}

static OdString inScript(std::wstring_view text, const wchar_t* script) {
  static const std::map<OdString, Pairs> scripts = readPairs();
  OdString out = text;
  const auto pairs = scripts.find(script);
  for (wchar_t& c : out) {
    if (pairs == scripts.end()) break;
    if (auto at = pairs->second.find(c); at != pairs->second.end()) c = at->second;
  }
  return out;
}

OdString toSimplified(std::wstring_view text) { return inScript(text, L"simplified"); }
OdString toTraditional(std::wstring_view text) { return inScript(text, L"traditional"); }
