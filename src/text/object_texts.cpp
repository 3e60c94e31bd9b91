#include "text/object_texts.h"

#include <map>

#include "annotation/arc_aligned_text.h"
#include "annotation/dimension.h"
#include "annotation/feature_control_frame.h"
#include "annotation/remote_text.h"
#include "blocks/attribute.h"
#include "graphics/text_layout.h"

namespace {

// For classes with a single text, which has a getter and a setter.
template <class T, class Read, class Write>
TextHolder oneText(TextHolder::Kind kind, bool hasCodes, Read read, Write write) {
  return {kind, hasCodes,
          [read](const OdDbEntity& entity) { return std::vector<OdString>{(static_cast<const T&>(entity).*read)()}; },
          [write](OdDbEntity& entity, size_t, const OdString& text) {
            return (static_cast<T&>(entity).*write)(text) == eOk;
          }};
}

// For attributes, which may contain multiline text.
template <class T, class Lines, class SetLines>
TextHolder attributeText(Lines linesOf, SetLines setLines) {
  return {TextHolder::kText, true,
          [linesOf](const OdDbEntity& entity) -> std::vector<OdString> {
            const auto& attribute = static_cast<const T&>(entity);
            const auto lines = (attribute.*linesOf)();
            return {lines ? lines->contents() : escapeFormatCodes(attribute.textString())};
          },
          [linesOf, setLines](OdDbEntity& entity, size_t, const OdString& text) {
            auto& attribute = static_cast<T&>(entity);
            auto lines = (attribute.*linesOf)();
            if (!lines) return attribute.setTextString(plainText(text)) == eOk;
            lines->setContents(text);
            return (attribute.*setLines)(std::move(lines)) == eOk;
          }};
}

using Holders = std::map<const OdRxClass*, TextHolder>;
Holders& holders() {
  static Holders all{
      {OdDbText::desc(), oneText<OdDbText>(TextHolder::kText, false, &OdDbText::textString, &OdDbText::setTextString)},
      {OdDbAttribute::desc(),
       attributeText<OdDbAttribute>(&OdDbAttribute::getMTextAttribute, &OdDbAttribute::setMTextAttribute)},
      {OdDbAttributeDefinition::desc(),
       attributeText<OdDbAttributeDefinition>(&OdDbAttributeDefinition::getMTextAttributeDefinition,
                                              &OdDbAttributeDefinition::setMTextAttributeDefinition)},
      {OdDbMText::desc(), oneText<OdDbMText>(TextHolder::kText, true, &OdDbMText::contents, &OdDbMText::setContents)},
      {OdDbDimension::desc(), oneText<OdDbDimension>(TextHolder::kDimension, true, &OdDbDimension::dimensionText,
                                                     &OdDbDimension::setDimensionText)},
      {OdDbFcf::desc(), oneText<OdDbFcf>(TextHolder::kNotation, true, &OdDbFcf::text, &OdDbFcf::setText)},
      {OdDbArcAlignedText::desc(),
       oneText<OdDbArcAlignedText>(TextHolder::kText, false, &OdDbArcAlignedText::textString,
                                   &OdDbArcAlignedText::setTextString)},
      {RText::desc(),
       oneText<RText>(TextHolder::kNotation, false, &RText::getStringContents, &RText::setStringContents)},
  };
  return all;
}

}  // namespace

bool addTextHolder(const OdRxClass* type, TextHolder holder) {
  return holders().insert_or_assign(type, std::move(holder)).second;
}

const TextHolder* textHolderOf(const OdDbEntity& entity) {
  for (const OdRxClass* type = entity.isA(); type; type = type->parent()) {
    if (auto at = holders().find(type); at != holders().end()) return &at->second;
  }
  return nullptr;
}
