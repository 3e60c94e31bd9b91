// What the resource module holds: texts by number. Dialog layouts: windows/template.h.
#pragma once
#include "core/text.h"

// The text of a number in the chosen language, or the built-in one where the module has none. Numbers above 65535
// never exist. The pointer stays valid.
const wchar_t* LoadString(int number, const wchar_t* builtIn);

// A text that users see, told once: constexpr Text askFirst{25820, L"\nSpecify first point: "}.
// It goes wherever a text goes.
struct Text {
  int number;
  const wchar_t* builtIn;
  operator const wchar_t*() const { return LoadString(number, builtIn); }
  operator std::wstring_view() const { return LoadString(number, builtIn); }
  operator OdString() const { return LoadString(number, builtIn); }
};

// "en" reads resources/strings.en.tsv (the start value); "none" leaves the built-in texts.
// False when there is no such language; the old one stays.
bool setLanguage(const char* language);
