// Text in files that don't hold Unicode: one code page per drawing, named as files name it.
#pragma once
#include <string>

#include "core/text.h"

// The page with the same letters that all programs know: "ANSI_1251" for "DOS866".
OdString windowsPage(std::wstring_view name);
bool isCodePage(std::wstring_view name);  // one that drawings are written in; "ascii" tells nothing of other letters

// The one of the language that the session speaks, or else the user's system.
OdString codePageOfLanguage();
void setSessionLanguage(std::string_view language);  // "zh"; English and none leave it to the system

class CodePage {
 public:
  // "ANSI_1252", "ANSI_936", "DOS850", "ISO8859-2" …; an unknown name counts as ANSI_1252.
  explicit CodePage(std::wstring_view name);
  ~CodePage();
  CodePage(const CodePage&) = delete;
  CodePage& operator=(const CodePage&) = delete;

  // Broken sequences become U+FFFD. ANSI_1252 has none: texts of unknown pages are read in it, and come back whole.
  OdString decode(std::string_view text) const;
  bool encode(wchar_t character, std::string& out) const;  // false, and nothing is added, when the page lacks it

 private:
  void *toUnicode_, *fromUnicode_;  // converters of the C library
  bool isLastResort_;
  wchar_t backslash_ = L'\\';  // as the converter reads it: in JOHAB it is the won sign
};

// Files hold what their page lacks as \U+4F60.
void appendUnicodeEscape(wchar_t character, std::string& out);
// Steps over the escape at `at`, or leaves it as text: false.
bool takeUnicodeEscape(std::wstring_view text, size_t& at, OdString& out);
int hexNumber(std::wstring_view text, size_t digits);  // -1: it doesn't begin with so many
