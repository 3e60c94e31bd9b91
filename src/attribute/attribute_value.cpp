#include "attribute/attribute_value.h"

#include "blocks/attribute.h"

std::unique_ptr<OdDbMText> linesOf(const OdDbText& text) {
  if (const auto* attribute = castTo<OdDbAttribute>(&text)) return attribute->getMTextAttribute();
  if (const auto* definition = castTo<OdDbAttributeDefinition>(&text)) return definition->getMTextAttributeDefinition();
  return nullptr;
}

void setLines(OdDbText& text, std::unique_ptr<OdDbMText> lines) {
  if (auto* attribute = castTo<OdDbAttribute>(&text)) {
    attribute->setMTextAttribute(std::move(lines));
    attribute->updateMTextAttribute();
  } else if (auto* definition = castTo<OdDbAttributeDefinition>(&text)) {
    definition->setMTextAttributeDefinition(std::move(lines));
    definition->updateMTextAttributeDefinition();
  }
}

OdString contentsOf(const OdDbText& text) {
  const auto lines = linesOf(text);
  return lines ? lines->contents() : text.textString();
}

void setContents(OdDbText& text, const OdString& contents) {
  auto lines = linesOf(text);
  if (!lines) {
    text.setTextString(contents);
  } else {
    lines->setContents(contents);
    setLines(text, std::move(lines));
  }
}

OdString inOneLine(const OdDbMText& lines) {
  OdString text = lines.text();
  text.replace(L"\r", L"");
  text.replace(L"\n", L" ");
  return text;
}

OdString valueInOneLine(const OdDbText& text) {
  const auto lines = linesOf(text);
  return lines ? inOneLine(*lines) : text.textString();
}

OdString tagOf(const OdDbText& text) {
  if (const auto* attribute = castTo<OdDbAttribute>(&text)) return attribute->tag();
  const auto* definition = castTo<OdDbAttributeDefinition>(&text);
  return definition ? definition->tag() : OdString();
}
