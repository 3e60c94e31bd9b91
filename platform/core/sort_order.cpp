#include "core/sort_order.h"
#include "core/accents.h"
#include "core/code_page.h"

// Sort key: punctuation, digits, letters. Common Chinese characters are in order of pronunciation in this code page.
static uint64_t rank(wchar_t c) {
  const uint64_t folded = uint64_t(foldCase(c));
  if (c < 0x80) {
    const uint64_t kind = folded >= '0' && folded <= '9' ? 1 : folded >= 'A' && folded <= 'Z' ? 2 : 0;
    return kind << 32 | folded;
  }
  if (c < 0x4E00 || c > 0x9FFF) return uint64_t(c < 0x2E80 ? 2 : 3) << 32 | folded;
  static const CodePage page(L"ANSI_936");
  std::string bytes;
  if (!page.encode(c, bytes) || bytes.size() != 2) return uint64_t(5) << 32 | folded;
  return uint64_t(4) << 32 | uint64_t(uint8_t(bytes[0])) << 8 | uint8_t(bytes[1]);
}

static int compare(std::wstring_view a, std::wstring_view b, wchar_t (*plain)(wchar_t)) {
  for (size_t i = 0; i < a.size() && i < b.size(); ++i) {
    const uint64_t x = a[i] == b[i] ? 0 : rank(plain(a[i])), y = a[i] == b[i] ? 0 : rank(plain(b[i]));
    if (x != y) return x < y ? -1 : 1;
  }
  return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

// Accents only break ties.
int compareForSorting(std::wstring_view a, std::wstring_view b) {
  const int plain = compare(a, b, withoutAccent);
  return plain ? plain : compare(a, b, [](wchar_t c) { return c; });
}

int compareNaturally(std::wstring_view a, std::wstring_view b) {
  // The digits from `from` without leading zeros, and the index after them.
  const auto number = [](std::wstring_view text, size_t from) {
    size_t end = from;
    while (end < text.size() && text[end] >= L'0' && text[end] <= L'9') ++end;
    while (from + 1 < end && text[from] == L'0') ++from;
    return std::pair(text.substr(from, end - from), end);
  };
  size_t i = 0, j = 0;
  while (i < a.size() && j < b.size()) {
    const auto [x, afterX] = number(a, i);
    const auto [y, afterY] = number(b, j);
    if (x.empty() || y.empty()) {
      if (const int order = compare(a.substr(i++, 1), b.substr(j++, 1), withoutAccent)) return order;
      continue;
    }
    if (x.size() != y.size()) return x.size() < y.size() ? -1 : 1;
    if (const int order = x.compare(y)) return order;
    i = afterX;
    j = afterY;
  }
  if (i < a.size() || j < b.size()) return i < a.size() ? 1 : -1;
  return compareForSorting(a, b);  // equal but for accents and leading zeros
}
