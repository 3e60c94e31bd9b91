// Settings files of sections and lines "key = value". Order, remarks and the encoding stay as they are.
#pragma once
#include <list>
#include <map>

#include "core/text_file.h"

class IniFile {
 public:
  explicit IniFile(std::wstring_view path);  // a missing file is an empty one
  IniFile(const IniFile&) = delete;
  bool save() const;

  // Names ignore case; a section that comes twice is one. Blanks around a value and one pair of quotation marks don't
  // belong to it.
  bool has(std::wstring_view section) const;  // with any value
  OdString text(std::wstring_view section, std::wstring_view key, std::wstring_view fallback = {}) const;
  int integer(std::wstring_view section, std::wstring_view key, int fallback = 0) const;
  void set(std::wstring_view section, std::wstring_view key, std::wstring_view value);
  void setInApostrophes(std::wstring_view section, std::wstring_view key, std::wstring_view value);
  void remove(std::wstring_view section);
  void removeAll();

 private:
  struct Section {
    std::vector<OdString> lines;                  // the first one names it
    std::map<OdString, size_t, LessNoCase> keys;  // with their lines
  };
  Section& make(std::wstring_view name, const OdString& heading);  // unless it is there
  void put(std::wstring_view section, std::wstring_view key, const OdString& text);

  OdString path_;
  std::list<Section> sections_{1};  // lines may come before the first name
  std::map<OdString, std::list<Section>::iterator, LessNoCase> byName_;
  TextEncoding encoding_ = TextEncoding::kUtf8;
  bool isRead_ = true;  // what is there and can't be read isn't written anew
};
