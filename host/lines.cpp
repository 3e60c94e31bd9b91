#include "lines.h"

#include "core/child_process.h"
#include "core/variables.h"
#include "editor/document.h"
#include "editor/session.h"
#include "services/palette_set.h"
#include "windows/dialog_script.h"

namespace {

// A prefix for an answer in scripts, such as {ctrl+shift} or {shift+click}.
struct Mark {
  int keys = kNoKeys;
  bool click = false, move = false, rest = false;  // a point follows, for a click, movement or pause of the mouse
  size_t length = 0;                               // including trailing blanks; 0: no prefix
};
Mark markAt(std::wstring_view text) {
  const size_t end = text.starts_with(L'{') ? text.find(L'}') : text.npos;
  if (end == text.npos) return {};
  Mark mark;
  std::wstring_view names = text.substr(1, end - 1);
  while (!names.empty()) {
    const std::wstring_view name = names.substr(0, names.find(L'+'));
    if (equalNoCase(name, L"shift")) {
      mark.keys |= kShiftKey;
    } else if (equalNoCase(name, L"ctrl")) {
      mark.keys |= kCtrlKey;
    } else if (equalNoCase(name, L"alt")) {
      mark.keys |= kAltKey;
    } else if (equalNoCase(name, L"click")) {
      mark.click = true;
    } else if (equalNoCase(name, L"move")) {
      mark.move = true;
    } else if (equalNoCase(name, L"rest")) {
      mark.rest = true;
    } else {
      return {};
    }
    names.remove_prefix(std::min(name.size() + 1, names.size()));
  }
  mark.length = std::min(text.find_first_not_of(L' ', end + 1), text.size());
  return mark;
}

// Parses "10,5", at the current elevation, or "10,5,2". Returns the length including the next blank, or 0 for anything
// else.
size_t coordinates(std::wstring_view text, OdGePoint3d& point) {
  const OdString word(text.substr(0, text.find(L' ')));
  double numbers[3] = {};
  int count = 0;
  const wchar_t* at = word.c_str();
  for (wchar_t* end; count < 3; at = end + 1) {
    numbers[count++] = std::wcstod(at, &end);
    if (end == at) return 0;
    if (*end == L',') continue;
    at = end;
    break;
  }
  if (*at || count < 2) return 0;
  point = {numbers[0], numbers[1], count == 2 ? realVariable(L"ELEVATION") : numbers[2]};
  return std::min(word.size() + 1, text.size());
}

bool asksForText(const InputQueue& queue) { return queue.wanted() == AnswerEnd::kLine && session().asksForDrawing; }

// File names may contain any characters, but a line that only consists of Esc (^C) isn't a name.
bool isName(AnswerEnd end, std::wstring_view line) {
  return end == AnswerEnd::kLine && !session().asksForDrawing && line.find_first_not_of(L"^C ") != line.npos;
}

size_t keysAt(std::wstring_view text, AnswerEnd end, std::vector<Answer>& keys) {
  if (!text.starts_with(L'^') && !text.starts_with(L'{')) return 0;  // called for each character of a long line
  const std::wstring_view line = text.substr(0, text.find(L'\n'));
  const auto add = [&](Answer::Kind kind) -> Answer& {
    keys.emplace_back().kind = kind;
    return keys.back();
  };
  if (isName(end, line)) return 0;
  size_t length = 0;
  if (line.starts_with(L"^C")) {
    add(Answer::kEscape);
    length = std::min(line.find_first_not_of(L' ', 2), line.size());  // blanks after it aren't Enter
  } else {
    const Mark mark = markAt(line);
    const bool isMouse = mark.click || mark.move || mark.rest;
    OdGePoint3d point;
    const size_t ofPoint = isMouse ? coordinates(line.substr(mark.length), point) : 0;
    if (isMouse && !ofPoint) return 0;
    if (mark.keys) add(Answer::kKeys).keys = mark.keys;
    if (mark.click) add(Answer::kClick).point = point;
    if (mark.move || mark.rest) add(Answer::kMove).point = point;
    if (mark.rest) add(Answer::kRest).point = point;
    length = mark.length + ofPoint;
    if (!isMouse) return length;
  }
  return length == line.size() ? length + 1 : length;  // includes the line end, as nothing is left for it to submit
}

// Esc (^C) at the end of a line works after a name or text, too, unless the whole line is that text.
void typeLine(InputQueue& queue, std::wstring_view line) {
  int escapes = 0;
  for (size_t end; !asksForText(queue); line = line.substr(0, end - 1), ++escapes) {
    end = line.find_last_not_of(L' ');
    if (end == line.npos || end < 1 || line.substr(end - 1, 2) != L"^C") break;
  }
  if (escapes && line.ends_with(L' ')) line.remove_suffix(1);
  if (!line.empty() || !escapes) queue.typeLine(OdString(line) + (escapes ? L"" : L"\n"), keysAt);
  for (; escapes; --escapes) queue.escape();
  for (size_t at = line.find(L'{'); at != line.npos; at = line.find(L'{', at + 1)) {
    if (markAt(line.substr(at)).keys) return queue.hold(kNoKeys);
  }
}

}  // namespace

// Handles lines such as "in PROPERTIES enter 12149 0.5", which operate a palette whatever the command line waits for.
// After "in TOOLPALETTES drag 1 Door to drawing 5,5", `point` is the drop position, which answers the command that the
// drop starts.
static bool goesToPalette(const OdString& line, OdString& point) {
  auto* palettes = CKvRxPaletteSetManager::instancePtr();
  if (!palettes || !line.starts_with(L"in ")) return false;
  const size_t end = line.find(L' ', 3);
  CKvRxPaletteSet* palette = end == line.npos ? nullptr : palettes->find(line.substr(3, end - 3));
  if (!palette) return false;
  constexpr std::wstring_view target = L" to drawing ";
  const bool isDrag = line.find(L" drag ", end) != line.npos;  // entered text may contain these words, too
  const size_t drop = isDrag ? line.rfind(target) : line.npos;
  const size_t length = drop == line.npos ? line.size() : drop + target.size() - 1;
  if (drop != line.npos) point = line.substr(length + 1);
  actOnPalette(palette->m_hWnd, line.substr(end + 1, length - end - 1));
  return true;
}

namespace {
// Each document has its own input queue; all of them read from here.
struct LineSource final : KvApDocManagerReactor {
  std::function<bool(std::string&)> take;
  std::string rest;  // rest of a line after Esc in a window, or the drop position

  bool next(std::string& line, bool mayBeText = false) {
    if (isChildProcess()) return false;  // the lines are for its parent
    if (!rest.empty()) {
      line = std::exchange(rest, {});
      return true;
    }
    while (take && take(line) && !isChildProcess()) {
      if (line.ends_with('\r')) line.pop_back();
      if (mayBeText || !line.starts_with(';')) return true;
    }
    return false;
  }
  bool feed(InputQueue& queue) {
    std::string line;
    while (next(line, asksForText(queue))) {
      OdString point;
      const size_t received = queue.received();
      const OdString typed = fromUtf8(line);
      if (isName(queue.wanted(), typed) || !goesToPalette(typed, point)) {
        typeLine(queue, typed);
        return true;
      }
      if (queue.received() == received) continue;
      rest = utf8(point);
      return true;  // the palette's own input comes before the next line
    }
    return false;
  }
  void documentCreated(KvApDocument* document) override {
    InputQueue& queue = document->input();
    queue.setSource([&] { return feed(queue); });
  }
};
}  // namespace

static bool ranOut = false;
bool answersRanOut() { return ranOut; }

void takeLinesFrom(std::function<bool(std::string&)> next) {
  static LineSource& source = *new LineSource;  // never freed, as documents may outlive static objects
  if (!source.take) {
    kvDocManagerPtr()->addReactor(&source);
    for (const auto& document : kvDocManagerPtr()->documents()) source.documentCreated(document.get());
  }
  source.take = std::move(next);
  setScriptLines([](OdString& line) {
    std::string typed;
    if (!source.next(typed)) {
      ranOut = true;
      return ScriptLine::kEnd;
    }
    if (typed.starts_with("^C")) {
      source.rest = typed.substr(2);
      typed.resize(2);
    }
    line = fromUtf8(typed);
    return ScriptLine::kLine;
  });
}
