// The wide-string class used everywhere, printf-style formatting, and case-insensitive comparison.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

class OdString;

// One argument for formatText(). It stores its type, so a wrong conversion prints the value and not garbage.
class FormatArgument {
 public:
  enum Kind { kSigned, kUnsigned, kReal, kWide, kNarrow, kPointer };
  template <class T>
  FormatArgument(const T& value) {
    if constexpr (std::is_enum_v<T>) {
      kind = kSigned;
      integer = static_cast<int64_t>(value);
      bytes = sizeof(T);
    } else if constexpr (std::is_floating_point_v<T>) {
      kind = kReal;
      real = static_cast<double>(value);
    } else if constexpr (std::is_integral_v<T>) {
      kind = std::is_signed_v<T> ? kSigned : kUnsigned;
      integer = static_cast<int64_t>(value);
      bytes = sizeof(T);
    } else if constexpr (std::is_convertible_v<const T&, std::wstring_view>) {
      if constexpr (std::is_pointer_v<T>) {
        text = value ? std::wstring_view(value) : std::wstring_view();
      } else {
        text = std::wstring_view(value);
      }
      kind = kWide;
    } else if constexpr (std::is_convertible_v<const T&, std::string_view>) {
      kind = kNarrow;
      narrow = std::string_view(value);
    } else {
      kind = kPointer;
      pointer = value;
    }
  }
  // A text in a fixed buffer ends at its terminating zero.
  template <size_t N>
  FormatArgument(const wchar_t (&value)[N]) : kind(kWide), text(static_cast<const wchar_t*>(value)) {}

  Kind kind = kSigned;
  int bytes = 8;
  int64_t integer = 0;
  double real = 0;
  std::wstring_view text;
  std::string_view narrow;
  const void* pointer = nullptr;
};

// Follows the rules of printf, but %s and %c are wide. A conversion without an argument is printed literally.
OdString formatArguments(std::wstring_view pattern, const FormatArgument* arguments, size_t count);

template <class... A>
OdString formatText(std::wstring_view pattern, const A&... arguments);

class OdString : public std::wstring {
 public:
  using std::wstring::wstring;
  OdString() = default;
  OdString(const std::wstring& text) : std::wstring(text) {}
  OdString(std::wstring&& text) : std::wstring(std::move(text)) {}
  OdString(std::wstring_view text) : std::wstring(text) {}
  OdString(const wchar_t* text) : std::wstring(text ? text : L"") {}

  bool isEmpty() const { return empty(); }
  int getLength() const { return int(size()); }

  template <class... A>
  OdString& format(std::wstring_view pattern, const A&... arguments) {
    return *this = formatText(pattern, arguments...);
  }
  OdString& makeUpper();
  OdString& makeLower();
  OdString& trim(std::wstring_view characters = L" \t\r\n") { return trimLeft(characters).trimRight(characters); }
  OdString& trimLeft(std::wstring_view characters = L" \t\r\n");
  OdString& trimRight(std::wstring_view characters = L" \t\r\n");
  int replace(std::wstring_view from, std::wstring_view to);  // returns the number of replacements
  using std::wstring::replace;

  OdString upper() const { return OdString(*this).makeUpper(); }
  OdString lower() const { return OdString(*this).makeLower(); }
  OdString left(int count) const { return substr(0, count < 0 ? 0 : count); }
  OdString right(int count) const {
    return count >= getLength() ? *this : OdString(substr(size() - (count < 0 ? 0 : count)));
  }
  OdString mid(int first, int count = -1) const {
    return first >= getLength() ? OdString() : OdString(substr(first, count < 0 ? npos : size_t(count)));
  }
  int indexOf(std::wstring_view text, int from = 0) const { return int(find(text, from)); }  // -1 if not found
};

using CString = OdString;

template <class... A>
OdString formatText(std::wstring_view pattern, const A&... arguments) {
  const FormatArgument list[] = {FormatArgument(arguments)..., FormatArgument(0)};
  return formatArguments(pattern, list, sizeof...(A));
}

// Folds case for table, dictionary and keyword lookups; independent of the locale.
wchar_t foldCase(wchar_t c);
int compareNoCase(std::wstring_view a, std::wstring_view b);  // < 0, 0, > 0
inline bool equalNoCase(std::wstring_view a, std::wstring_view b) { return compareNoCase(a, b) == 0; }
struct LessNoCase {
  using is_transparent = void;
  bool operator()(std::wstring_view a, std::wstring_view b) const { return compareNoCase(a, b) < 0; }
};

// Order for lists that users see: punctuation, digits, letters regardless of case, then common Chinese characters by
// pronunciation. Returns 0 exactly if compareNoCase() does.
int compareForSorting(std::wstring_view a, std::wstring_view b);  // < 0, 0, > 0
struct SortsBefore {
  bool operator()(std::wstring_view a, std::wstring_view b) const { return compareForSorting(a, b) < 0; }
};

std::string utf8(std::wstring_view text);
OdString fromUtf8(std::string_view text);  // invalid sequences become U+FFFD

// Output on the command line. The editor sets `printText`.
extern void (*printText)(const wchar_t* text);
template <class... A>
void kvutPrintf(std::wstring_view pattern, const A&... arguments) {
  printText(formatText(pattern, arguments...).c_str());
}
