// What the resource module holds: texts by number. Dialog layouts: windows/dialog_template.h.
#pragma once
#include "core/text.h"

// The text of a number in the chosen language, or the built-in one where there is none. The pointer stays valid.
const wchar_t* LoadString(int number, const wchar_t* builtIn);

// A text that users see, told once: constexpr Text askFirst{25820, L"\nSpecify first point: "}.
// It goes wherever a text goes. One without a row in resources/strings.en.tsv has the number 0.
struct Text {
  int number;
  const wchar_t* builtIn;
  operator const wchar_t*() const { return LoadString(number, builtIn); }
  operator std::wstring_view() const { return LoadString(number, builtIn); }
  operator OdString() const { return LoadString(number, builtIn); }
};

// The same for keyword lists and local command names, which count their own numbers. Their library may be missing as a
// whole: the built-in lists are English.
const wchar_t* LoadKeywords(int number, const wchar_t* builtIn);

// constexpr Keywords nextOptions{25103, L"Angle Length Undo _Angle Length Undo"}: the words that users type, then after
// the underscore the ones that the command compares with.
struct Keywords {
  int number;
  const wchar_t* builtIn;
  operator const wchar_t*() const { return LoadKeywords(number, builtIn); }
  operator std::wstring_view() const { return LoadKeywords(number, builtIn); }
  operator OdString() const { return LoadKeywords(number, builtIn); }
};

// "en" reads resources/strings.en.tsv (the start value); "none" leaves the built-in texts.
// False when there is no such language; the old one stays.
bool setLanguage(const char* language);

// The name that stands in captions without one of their own.
const wchar_t* productName();
