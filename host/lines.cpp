#include "lines.h"

#include "editor/document.h"
#include "services/palette_set.h"
#include "windows/driver.h"

// Length of a mark like {ctrl+shift}, with the blanks behind it, and its keys; 0 when there is none.
static size_t keyMark(std::wstring_view text, int& keys) {
  const size_t end = text.find(L'}');
  if (!text.starts_with(L"{") || end == text.npos) return 0;
  keys = kNoKeys;
  std::wstring_view names = text.substr(1, end - 1);
  while (!names.empty()) {
    const std::wstring_view name = names.substr(0, names.find(L'+'));
    if (equalNoCase(name, L"shift")) {
      keys |= kShiftKey;
    } else if (equalNoCase(name, L"ctrl")) {
      keys |= kCtrlKey;
    } else if (equalNoCase(name, L"alt")) {
      keys |= kAltKey;
    } else {
      return 0;
    }
    names.remove_prefix(std::min(name.size() + 1, names.size()));
  }
  return std::min(text.find_first_not_of(L' ', end + 1), text.size());
}

void typeLine(InputQueue& queue, std::wstring_view line) {
  bool held = false, escaped = false;
  OdString plain;
  for (size_t i = 0; i < line.size();) {
    int keys = kNoKeys;
    const size_t mark = keyMark(line.substr(i), keys);
    escaped = line.substr(i, 2) == L"^C";
    if (!mark && !escaped) {
      plain += line[i++];
      continue;
    }
    if (!plain.empty()) queue.type(std::exchange(plain, {}));
    if (escaped) {
      queue.escape();
      i += 2;
    } else {
      queue.hold(keys);
      held = true;
      i += mark;
    }
  }
  if (!escaped || !plain.empty()) queue.type(plain + L"\n");
  if (held) queue.hold(kNoKeys);
}

// "in PROPERTIES enter 12149 0.5" works on that palette, whatever the command line waits for.
static bool goesToPalette(const OdString& line) {
  auto* palettes = CKvRxPaletteSetManager::instancePtr();
  if (!palettes || !line.starts_with(L"in ")) return false;
  const size_t end = line.find(L' ', 3);
  CKvRxPaletteSet* palette = end == line.npos ? nullptr : palettes->find(line.substr(3, end - 3));
  if (!palette) return false;
  workOnPalette(palette->m_hWnd, line.substr(end + 1));
  return true;
}

namespace {
// Every document has a queue of its own; all of them ask here.
struct LineSource final : KvApDocManagerReactor {
  std::function<bool(std::string&)> take;

  bool next(std::string& line) const {
    while (take && take(line)) {
      if (line.ends_with('\r')) line.pop_back();
      if (!line.starts_with(';')) return true;  // a remark
    }
    return false;
  }
  bool feed(InputQueue& queue) const {
    std::string line;
    do {
      if (!next(line)) return false;
    } while (goesToPalette(fromUtf8(line)));
    typeLine(queue, fromUtf8(line));
    return true;
  }
  void documentCreated(KvApDocument* document) override {
    InputQueue& queue = document->input();
    queue.setSource([&] { return feed(queue); });
  }
};
}  // namespace

void takeLinesFrom(std::function<bool(std::string&)> next) {
  static LineSource& source = *new LineSource;  // documents may outlive everything else
  if (!source.take) {
    kvDocManagerPtr()->addReactor(&source);
    for (const auto& document : kvDocManagerPtr()->documents()) source.documentCreated(document.get());
  }
  source.take = std::move(next);
  setWindowLines([](OdString& line) {
    std::string typed;
    if (!source.next(typed)) return WindowLine::kEnd;
    line = fromUtf8(typed);
    return WindowLine::kLine;
  });
}
