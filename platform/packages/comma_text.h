// Tables as plain text: values with commas between them, in quotes where they hold commas, quotes or line ends. Some
// programs write semicolons or tabs instead.
#pragma once
#include <vector>

#include "core/text_file.h"

OdString quotedValue(const OdString& value, wchar_t separator = L',');  // in quotes only where it needs them

// What a spreadsheet program would take for a formula is marked as a text, in all that we write for others.
OdString markedValue(const OdString& value);
OdString markedText(const OdString& text);  // that may as well go elsewhere, where dashes begin lists
OdString unmarkedValue(const OdString& value);
OdString exportedValue(const OdString& value, wchar_t separator = L',');  // marked, and quoted

struct CommaText {
  std::vector<std::vector<OdString>> rows;
  wchar_t separator = L',';
  bool tellsSeparator = false;  // the first line, "sep=;": spreadsheet programs don't show it

  bool read(std::wstring_view path);
  void take(const OdString& text);
  bool write(std::wstring_view path) const;

 private:
  std::vector<std::vector<OdString>> asRead_, forms_;  // the values, and how they stood there
  TextEncoding encoding_ = TextEncoding::kUtf8;
  bool isPlain_ = false;  // it had no letters that tell an encoding
  LineEnds ends_ = LineEnds::kCrLf;
};
