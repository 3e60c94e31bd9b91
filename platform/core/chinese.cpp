#include "core/chinese.h"

#include "core/path.h"

namespace {
struct Script {
  std::unordered_map<wchar_t, wchar_t> pairs;
  std::vector<std::pair<std::wstring_view, std::wstring_view>> words;  // replaced before single characters are
};
}  // namespace

// Reads resources/chinese.txt: below the name of each script the pairs of characters that lead to it, then whole words.
static std::map<OdString, Script> readScripts() {
  std::map<OdString, Script> scripts;
  std::string bytes;
  if (!readFile(visiblePath(resourceFolder() + "/chinese.txt"), bytes)) return scripts;
  static const OdString text = fromUtf8(bytes);  // static: the words are views into it
  constexpr std::wstring_view ofWords = L" words";
  Script* script = nullptr;
  bool areWords = false;
  for (size_t i = 0; i < text.size();) {
    const size_t end = std::min(text.find(L'\n', i), text.size());
    const std::wstring_view line = std::wstring_view(text).substr(i, end - i);
    i = end + 1;
    if (line.empty() || line[0] == L';') continue;
    if (line[0] < 0x80) {
      areWords = line.ends_with(ofWords);
      script = &scripts[OdString(areWords ? line.substr(0, line.size() - ofWords.size()) : line)];
    } else if (const size_t blank = line.find(L' '); script && areWords && blank != line.npos) {
      script->words.push_back({line.substr(0, blank), line.substr(blank + 1)});
    } else {
      for (size_t c = 0; script && c + 1 < line.size(); c += 2) script->pairs[line[c]] = line[c + 1];
    }
  }
  return scripts;
}

static OdString inScript(std::wstring_view text, const wchar_t* name) {
  static const std::map<OdString, Script> scripts = readScripts();
  const auto script = scripts.find(name);
  if (script == scripts.end()) return text;
  const auto& [pairs, words] = script->second;
  OdString out;
  while (!text.empty()) {
    const auto word = std::ranges::find_if(words, [&](const auto& each) { return text.starts_with(each.first); });
    const auto pair = pairs.find(text[0]);
    if (word != words.end()) {
      out += word->second;
    } else {
      out += pair != pairs.end() ? pair->second : text[0];
    }
    text.remove_prefix(word != words.end() ? word->first.size() : 1);
  }
  return out;
}

OdString toSimplified(std::wstring_view text) { return inScript(text, L"simplified"); }
OdString toTraditional(std::wstring_view text) { return inScript(text, L"traditional"); }
