#include "core/ini_file.h"

#include "core/path.h"

namespace {

constexpr size_t none = size_t(-1);

// The name in "[name]", or nothing.
OdString headingOf(const OdString& line) {
  const OdString text = OdString(line).trim();
  const size_t end = text.find(L']');
  return text.starts_with(L"[") && end != text.npos ? OdString(text.substr(1, end - 1)).trim() : OdString();
}

// The key before "=", or nothing for remarks and other lines.
OdString keyOf(const OdString& line) {
  const OdString text = OdString(line).trim();
  const size_t equals = text.find(L'=');
  return text.empty() || text[0] == L';' || text[0] == L'[' || equals == text.npos
             ? OdString()
             : OdString(text.substr(0, equals)).trim();
}

}  // namespace

IniFile::IniFile(std::wstring_view path) : path_(path) {
  OdString text;
  if (fileExists(path) && readTextFile(path, text, &encoding_)) lines_ = linesOf(text);
}

bool IniFile::save() const {
  OdString text;
  for (const OdString& line : lines_) text += line + L"\n";
  return writeTextFile(path_, text, encoding_);
}

size_t IniFile::sectionStart(std::wstring_view section) const {
  for (size_t i = 0; i < lines_.size(); ++i)
    if (equalNoCase(headingOf(lines_[i]), section)) return i + 1;
  return none;
}

size_t IniFile::sectionEnd(size_t i) const {
  while (i < lines_.size() && headingOf(lines_[i]).empty()) ++i;
  return i;
}

size_t IniFile::find(std::wstring_view section, std::wstring_view key) const {
  const size_t start = sectionStart(section);
  const size_t end = start == none ? none : sectionEnd(start);
  for (size_t i = start; i != end; ++i)
    if (equalNoCase(keyOf(lines_[i]), key)) return i;
  return none;
}

std::vector<OdString> IniFile::sections() const {
  std::vector<OdString> names;
  for (const OdString& line : lines_)
    if (const OdString name = headingOf(line); !name.empty()) names.push_back(name);
  return names;
}

std::vector<OdString> IniFile::keys(std::wstring_view section) const {
  std::vector<OdString> names;
  const size_t start = sectionStart(section);
  const size_t end = start == none ? none : sectionEnd(start);
  for (size_t i = start; i != end; ++i)
    if (const OdString key = keyOf(lines_[i]); !key.empty()) names.push_back(key);
  return names;
}

OdString IniFile::text(std::wstring_view section, std::wstring_view key, std::wstring_view fallback) const {
  const size_t line = find(section, key);
  if (line == none) return fallback;
  OdString value = OdString(lines_[line].substr(lines_[line].find(L'=') + 1)).trim();
  const bool inQuotes = value.size() > 1 && value.front() == value.back() && (value[0] == L'"' || value[0] == L'\'');
  return inQuotes ? value.mid(1, value.getLength() - 2) : value;
}

int IniFile::integer(std::wstring_view section, std::wstring_view key, int fallback) const {
  const OdString value = text(section, key);
  wchar_t* end;
  const long number = std::wcstol(value.c_str(), &end, 10);
  return end == value.c_str() ? fallback : int(number);
}

void IniFile::set(std::wstring_view section, std::wstring_view key, std::wstring_view value) {
  // Blanks and quotation marks at the ends would get lost.
  const bool guarded = OdString(value).trim() != value ||
                       (value.size() > 1 && value.front() == value.back() && (value[0] == L'"' || value[0] == L'\''));
  put(section, key, guarded ? L"\"" + OdString(value) + L"\"" : OdString(value));
}

void IniFile::setInApostrophes(std::wstring_view section, std::wstring_view key, std::wstring_view value) {
  put(section, key, L"'" + OdString(value) + L"'");
}

void IniFile::put(std::wstring_view section, std::wstring_view key, const OdString& text) {
  const OdString line = OdString(key) + L"=" + text;
  if (const size_t old = find(section, key); old != none) {
    lines_[old] = line;
    return;
  }
  size_t start = sectionStart(section);
  if (start == none) {
    if (!lines_.empty() && !lines_.back().empty()) lines_.emplace_back();
    lines_.push_back(L"[" + OdString(section) + L"]");
    start = lines_.size();
  }
  size_t at = sectionEnd(start);
  while (at > start && OdString(lines_[at - 1]).trim().empty()) --at;  // before the blank lines at its end
  lines_.insert(lines_.begin() + long(at), line);
}

void IniFile::remove(std::wstring_view section) {
  const size_t start = sectionStart(section);
  if (start != none) lines_.erase(lines_.begin() + long(start) - 1, lines_.begin() + long(sectionEnd(start)));
}
