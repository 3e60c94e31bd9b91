#include "windows/typed_name.h"

#include "windows/message_loop.h"

int TypedName::add(wchar_t letter, int selected, int count, const std::function<OdString(int)>& textOf) {
  constexpr DWORD pause = 1000;
  const DWORD now = GetTickCount();
  if (now - std::exchange(last_, now) > pause) letters_.clear();
  if (letter < L' ' || (letter == L' ' && letters_.empty())) return -1;
  letters_ += letter;
  const auto find = [&](std::wstring_view beginning, int from) {
    for (int i = 0; i < count; ++i) {
      const int at = (std::max(from, 0) + i) % count;
      if (equalNoCase(textOf(at).substr(0, beginning.size()), beginning)) return at;
    }
    return -1;
  };
  const bool isFirst = letters_.size() == 1;
  const int found = find(letters_, isFirst ? selected + 1 : selected);
  // The same letter again and again goes through all that begin with it.
  const bool isRepeated = letters_.find_first_not_of(letter) == letters_.npos;
  return found < 0 && !isFirst && isRepeated ? find({&letter, 1}, selected + 1) : found;
}
