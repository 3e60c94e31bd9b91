#include "windows/typed_name.h"

#include "windows/message_loop.h"

int TypedName::add(wchar_t letter, int selected, int count, const std::function<OdString(int)>& textOf) {
  constexpr DWORD pause = 1000;
  const DWORD now = GetTickCount();
  if (now - std::exchange(last_, now) > pause) letters_.clear();
  if (letter < L' ' || (letter == L' ' && letters_.empty())) return -1;
  letters_ += letter;
  // An entry with exactly this text comes before longer ones.
  const auto find = [&](std::wstring_view beginning, int from, bool prefersWhole) {
    int found = -1;
    for (int i = 0; i < count; ++i) {
      const int at = (std::max(from, 0) + i) % count;
      const OdString text = textOf(at);
      if (!equalNoCase(text.substr(0, beginning.size()), beginning)) continue;
      if (!prefersWhole || text.size() == beginning.size()) return at;
      if (found < 0) found = at;
    }
    return found;
  };
  const bool isFirst = letters_.size() == 1;
  const bool isThere = isFirst && selected >= 0 && equalNoCase(textOf(selected), letters_);
  const int found = find(letters_, isFirst ? selected + 1 : selected, !isThere);
  // Typing the same letter repeatedly cycles through all entries that begin with it.
  const bool isRepeated = letters_.find_first_not_of(letter) == letters_.npos;
  return found < 0 && !isFirst && isRepeated ? find({&letter, 1}, selected + 1, false) : found;
}

std::optional<int> entryByKey(int key, int from, int count, int page) {
  const int last = std::max(count - 1, 0);
  switch (key) {
    case VK_UP:
      return std::clamp(from - 1, 0, last);
    case VK_DOWN:
      return std::clamp(from + 1, 0, last);
    case VK_HOME:
      return 0;
    case VK_END:
      return last;
    case VK_PRIOR:
      return std::clamp(from - page, 0, last);
    case VK_NEXT:
      return std::clamp(from + page, 0, last);
  }
  return {};
}
