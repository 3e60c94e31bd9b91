#include "packages/xml.h"

#include <pugixml.hpp>
#include <sstream>

#include "core/path.h"
#include "core/write_file.h"

const OdString* XmlElement::find(std::wstring_view attribute) const {
  for (const auto& [name, value] : attributes)
    if (name == attribute) return &value;
  return nullptr;
}

OdString XmlElement::get(std::wstring_view attribute, std::wstring_view fallback) const {
  const OdString* value = find(attribute);
  return value ? *value : OdString(fallback);
}

XmlElement& XmlElement::set(const OdString& attribute, const OdString& value) {
  for (auto& [name, held] : attributes)
    if (name == attribute) {
      held = value;
      return *this;
    }
  attributes.emplace_back(attribute, value);
  return *this;
}

XmlElement& XmlElement::add(const OdString& child) { return children.emplace_back(XmlElement{child}); }

const XmlElement* XmlElement::child(std::wstring_view wanted) const {
  for (const XmlElement& one : children)
    if (equalNoCase(one.name, wanted)) return &one;
  return nullptr;
}

static XmlElement elementOf(const pugi::xml_node& node) {
  XmlElement element{fromUtf8(node.name()), fromUtf8(node.text().get())};
  for (const auto& attribute : node.attributes())
    element.attributes.emplace_back(fromUtf8(attribute.name()), fromUtf8(attribute.value()));
  for (const auto& child : node.children())
    if (child.type() == pugi::node_element) element.children.push_back(elementOf(child));
  return element;
}

static void append(pugi::xml_node parent, const XmlElement& element) {
  pugi::xml_node node = parent.append_child(utf8(element.name).c_str());
  for (const auto& [name, value] : element.attributes) node.append_attribute(utf8(name).c_str()) = utf8(value).c_str();
  if (!element.text.empty()) node.text() = utf8(element.text).c_str();
  for (const XmlElement& child : element.children) append(node, child);
}

// Deeply nested elements would overflow the stack.
static bool isNestedTooDeeply(pugi::xml_document& document) {
  struct Walker final : pugi::xml_tree_walker {
    bool for_each(pugi::xml_node&) override { return depth() < 500; }
  } walker;
  return !document.traverse(walker);
}

size_t marksIn(std::string_view text) {
  size_t count = 0;
  char within = 0;  // '<' within a tag, or the quotation mark of an attribute value
  for (size_t i = 0; i + 1 < text.size(); ++i) {
    const char c = text[i];
    if (!within) {
      const char next = text[i + 1];
      if (c != '<') continue;
      count += next != '/';
      within = next == '!' || next == '?' ? 0 : c;  // comments aren't stored
    } else if (within != '<') {
      if (c == within) within = '<';
    } else if (c == '>') {
      within = 0;
    } else if (c == '"' || c == '\'') {
      ++count;
      within = c;
    }
  }
  return count;
}

std::optional<XmlElement> xmlFromText(std::string_view bytes) {
  pugi::xml_document document;
  if (marksIn(bytes) > mostMarks) return std::nullopt;
  if (!document.load_buffer(bytes.data(), bytes.size()) || isNestedTooDeeply(document)) return std::nullopt;
  const pugi::xml_node root = document.document_element();
  return root ? std::optional(elementOf(root)) : std::nullopt;
}

std::optional<XmlElement> readXml(const OdString& path) {
  std::string bytes;
  return readFile(path, bytes) ? xmlFromText(bytes) : std::nullopt;
}

std::string xmlText(const XmlElement& root) {
  pugi::xml_document document;
  append(document, root);
  std::ostringstream out;
  document.save(out, "  ");
  return out.str();
}

bool writeXml(const OdString& path, const XmlElement& root) { return writeFile(path, xmlText(root)); }
