// Reads and changes INI files. Order, comments and the encoding are preserved.
#pragma once
#include <list>
#include <map>

#include "core/text_file.h"

class IniFile {
 public:
  explicit IniFile(std::wstring_view path);  // a missing file counts as empty
  IniFile(const IniFile&) = delete;
  bool save() const;

  // Names are case-insensitive; sections with the same name are merged. Blanks around a value and one pair of quotation
  // marks are stripped.
  bool has(std::wstring_view section) const;  // whether the section has any value
  OdString text(std::wstring_view section, std::wstring_view key, std::wstring_view fallback = {}) const;
  int integer(std::wstring_view section, std::wstring_view key, int fallback = 0) const;
  void set(std::wstring_view section, std::wstring_view key, std::wstring_view value);
  void setInApostrophes(std::wstring_view section, std::wstring_view key, std::wstring_view value);
  void remove(std::wstring_view section);
  void removeAll();

 private:
  struct Section {
    std::vector<OdString> lines;                  // lines[0] is the heading
    std::map<OdString, size_t, LessNoCase> keys;  // key → index in `lines`
  };
  Section& make(std::wstring_view name, const OdString& heading);  // finds or creates the section
  void put(std::wstring_view section, std::wstring_view key, const OdString& text);

  OdString path_;
  std::list<Section> sections_{1};  // the first section takes the lines before any heading
  std::map<OdString, std::list<Section>::iterator, LessNoCase> byName_;
  TextEncoding encoding_ = TextEncoding::kUtf8;
  bool isRead_ = true;  // a file that exists but can't be read is never overwritten
};
