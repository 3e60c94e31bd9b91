// Converts text in files that don't use Unicode. Each drawing has one code page, named as in drawing files.
#pragma once
#include <string>

#include "core/text.h"

// Equivalent Windows code page, which all programs know: "ANSI_1251" for "DOS866".
OdString windowsPage(std::wstring_view name);
// Whether drawings may use this code page. "ascii" doesn't count, as it doesn't define any other letters.
bool isCodePage(std::wstring_view name);

// Code page for the language of the session, or else for the system locale.
OdString codePageOfLanguage();
void setSessionLanguage(std::string_view language);  // "zh"; for English or an empty text the system locale decides

class CodePage {
 public:
  // "ANSI_1252", "ANSI_936", "DOS850", "ISO8859-2" …; an unknown name counts as ANSI_1252.
  explicit CodePage(std::wstring_view name);
  ~CodePage();
  CodePage(const CodePage&) = delete;
  CodePage& operator=(const CodePage&) = delete;

  // Invalid sequences become U+FFFD. ANSI_1252 has none, so text in an unknown code page survives a round trip.
  OdString decode(std::string_view text) const;
  // Returns false and appends nothing if the code page lacks the character.
  bool encode(wchar_t character, std::string& out) const;

 private:
  void *toUnicode_, *fromUnicode_;  // iconv handles
  bool isLastResort_;
  wchar_t backslash_ = L'\\';  // how the converter decodes the byte of "\": as a won sign in JOHAB
};

// Characters that the code page of a file lacks are written as \U+4F60.
void appendUnicodeEscape(wchar_t character, std::string& out);
// Decodes the escape at `at` and moves past it. Returns false when there is none.
bool takeUnicodeEscape(std::wstring_view text, size_t& at, OdString& out);
int hexNumber(std::wstring_view text, size_t digits);  // -1 when the text doesn't begin with that many hex digits
