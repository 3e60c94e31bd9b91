// Reads and writes CSV files. Semicolons and tabs are recognised as separators, too.
#pragma once
#include <vector>

#include "core/text_file.h"

OdString quotedValue(const OdString& value, wchar_t separator = L',');  // adds quotes only if necessary

// Marks a text that a spreadsheet program would evaluate as a formula. Used for everything that we export.
OdString markedValue(const OdString& value);
// For text that may also be used elsewhere: dashes at the start of list items aren't marked.
OdString markedText(const OdString& text);
OdString unmarkedValue(const OdString& value);
OdString exportedValue(const OdString& value, wchar_t separator = L',');  // marked and quoted

struct CommaText {
  std::vector<std::vector<OdString>> rows;
  wchar_t separator = L',';
  bool tellsSeparator = false;  // the first line is "sep=;", which spreadsheet programs don't show

  bool read(std::wstring_view path);
  void take(const OdString& text);
  bool write(std::wstring_view path) const;

 private:
  std::vector<std::vector<OdString>> asRead_, forms_;  // values as read, and their original spelling
  TextEncoding encoding_ = TextEncoding::kUtf8;
  bool isPlain_ = false;  // it was plain ASCII, so its encoding is unknown
  LineEnds ends_ = LineEnds::kCrLf;
};
