// Settings files of sections and lines "key = value". Order, remarks and the encoding stay as they are.
#pragma once
#include "core/text_file.h"

class IniFile {
 public:
  explicit IniFile(std::wstring_view path);  // a missing file is an empty one
  bool save() const;

  // Names ignore case. Blanks around a value and one pair of quotation marks don't belong to it.
  std::vector<OdString> sections() const;
  std::vector<OdString> keys(std::wstring_view section) const;
  bool has(std::wstring_view section) const { return !keys(section).empty(); }
  OdString text(std::wstring_view section, std::wstring_view key, std::wstring_view fallback = {}) const;
  int integer(std::wstring_view section, std::wstring_view key, int fallback = 0) const;
  void set(std::wstring_view section, std::wstring_view key, std::wstring_view value);
  void setInApostrophes(std::wstring_view section, std::wstring_view key, std::wstring_view value);
  void remove(std::wstring_view section);

 private:
  void put(std::wstring_view section, std::wstring_view key, const OdString& text);
  size_t sectionStart(std::wstring_view section) const;  // the line after its name, or npos
  size_t sectionEnd(size_t start) const;
  size_t find(std::wstring_view section, std::wstring_view key) const;

  OdString path_;
  std::vector<OdString> lines_;
  TextEncoding encoding_ = TextEncoding::kUtf8;
};
