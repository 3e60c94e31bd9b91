#include "core/ini_file.h"

#include "core/path.h"

namespace {

// The name in "[name]", or an empty text.
OdString headingOf(const OdString& line) {
  const OdString text = OdString(line).trim();
  const size_t end = text.find(L']');
  return text.starts_with(L"[") && end != text.npos ? OdString(text.substr(1, end - 1)).trim() : OdString();
}

// The key before "=", or an empty text for comments and other lines.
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
  if (fileExists(path)) isRead_ = readListFile(path, text, &encoding_);
  Section* section = &sections_.front();
  for (const OdString& line : linesOf(text)) {
    if (const OdString name = headingOf(line); !name.empty()) {
      section = &make(name, line);
      continue;
    }
    if (const OdString key = keyOf(line); !key.empty()) section->keys.emplace(key, section->lines.size());
    section->lines.push_back(line);
  }
}

bool IniFile::save() const {
  OdString text;
  for (const Section& section : sections_)
    for (const OdString& line : section.lines) text += asLine(line) + L"\n";
  return isRead_ && writeTextFile(path_, text, encoding_);
}

bool IniFile::has(std::wstring_view section) const {
  const auto its = byName_.find(section);
  return its != byName_.end() && !its->second->keys.empty();
}

OdString IniFile::text(std::wstring_view section, std::wstring_view key, std::wstring_view fallback) const {
  const auto its = byName_.find(section);
  if (its == byName_.end()) return fallback;
  const auto at = its->second->keys.find(key);
  if (at == its->second->keys.end()) return fallback;
  const OdString& line = its->second->lines[at->second];
  OdString value = OdString(line.substr(line.find(L'=') + 1)).trim();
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
  // Quote values whose own blanks or quotation marks at the ends would be stripped by the next reader.
  const bool guarded = OdString(value).trim() != value ||
                       (value.size() > 1 && value.front() == value.back() && (value[0] == L'"' || value[0] == L'\''));
  put(section, key, guarded ? L"\"" + OdString(value) + L"\"" : OdString(value));
}

void IniFile::setInApostrophes(std::wstring_view section, std::wstring_view key, std::wstring_view value) {
  put(section, key, L"'" + OdString(value) + L"'");
}

IniFile::Section& IniFile::make(std::wstring_view name, const OdString& heading) {
  const auto [at, isNew] = byName_.try_emplace(name);
  if (isNew) at->second = sections_.insert(sections_.end(), {{heading}, {}});
  return *at->second;
}

void IniFile::put(std::wstring_view section, std::wstring_view key, const OdString& text) {
  std::vector<OdString>& last = sections_.back().lines;
  if (!byName_.contains(section) && !last.empty() && !last.back().empty()) last.emplace_back();
  auto& [lines, keys] = make(section, L"[" + OdString(section) + L"]");
  const auto [at, isNew] = keys.try_emplace(key, lines.size());
  if (isNew) {
    // insert before the blank lines at the end of the section
    while (OdString(lines[at->second - 1]).trim().empty()) --at->second;
    lines.emplace(lines.begin() + long(at->second));
  }
  lines[at->second] = OdString(key) + L"=" + text;
}

void IniFile::remove(std::wstring_view section) {
  const auto at = byName_.find(section);
  if (at == byName_.end()) return;
  sections_.erase(at->second);
  byName_.erase(at);
}

void IniFile::removeAll() {
  sections_.resize(1);
  byName_.clear();
}
