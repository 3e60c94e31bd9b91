// Reads and writes small XML files as a tree.
//
//   XmlElement root{L"Palettes"};
//   root.add(L"Palette").set(L"Name", L"Walls");
//   writeXml(path, root);
//   if (const auto read = readXml(path)) for (const XmlElement& palette : read->children) …
#pragma once
#include <optional>
#include <vector>

#include "core/text.h"

struct XmlElement {
  OdString name, text{};
  std::vector<std::pair<OdString, OdString>> attributes{};
  std::vector<XmlElement> children{};

  const OdString* find(std::wstring_view attribute) const;  // null if it is missing
  OdString get(std::wstring_view attribute, std::wstring_view fallback = {}) const;
  XmlElement& set(const OdString& attribute, const OdString& value);
  XmlElement& add(const OdString& child);
  const XmlElement* child(std::wstring_view name) const;  // the first one; case-insensitive
};

// Limit for elements and attributes in untrusted files, as the tree takes many times the memory of the text.
constexpr size_t mostMarks = 10'000'000;
size_t marksIn(std::string_view text);

// Returns the root element; nothing if the file is missing, invalid or too large.
std::optional<XmlElement> readXml(const OdString& path);
std::optional<XmlElement> xmlFromText(std::string_view bytes);
std::string xmlText(const XmlElement& root);
bool writeXml(const OdString& path, const XmlElement& root);  // atomic: an existing file is kept on failure
