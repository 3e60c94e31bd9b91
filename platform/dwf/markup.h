// Reading XML of packages, in which element and attribute names may have any prefix.
#pragma once
#include <charconv>
#include <pugixml.hpp>
#include <vector>

#include "core/text.h"

inline std::string_view withoutPrefix(std::string_view name) {
  const size_t colon = name.find(':');
  return colon == name.npos ? name : name.substr(colon + 1);
}
inline bool isNamed(const pugi::xml_node& node, std::string_view name) { return withoutPrefix(node.name()) == name; }
inline std::string_view valueOf(const pugi::xml_node& node, std::string_view name) {
  for (const pugi::xml_attribute& attribute : node.attributes())
    if (withoutPrefix(attribute.name()) == name) return attribute.value();
  return {};
}
inline pugi::xml_node childOf(const pugi::xml_node& node, std::string_view name) {
  return node.find_child([&](const pugi::xml_node& child) { return isNamed(child, name); });
}
// All numbers in the text, which blanks, commas or signs separate.
inline std::vector<double> numbersIn(std::string_view text) {
  std::vector<double> numbers;
  for (const char *at = text.data(), *const end = at + text.size(); at != end;) {
    double number = 0;
    const auto [next, error] = std::from_chars(at, end, number);
    if (error == std::errc() && std::isfinite(number)) numbers.push_back(number);
    at = next == at ? at + 1 : next;
  }
  return numbers;
}
