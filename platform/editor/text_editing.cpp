#include "editor/text_editing.h"

#include "annotation/dimension.h"
#include "annotation/multileader.h"
#include "blocks/attribute.h"
#include "editor/drawing_text.h"
#include "editor/input.h"
#include "editor/output.h"
#include "entities/mtext.h"
#include "entities/text.h"
#include "tables/text_fields.h"

void (*startWithText)(const OdString& text) = nullptr;

// Paragraph by paragraph: what is emptied goes.
static bool editParagraphs(OdString& contents) {
  OdArray<OdString> kept;
  OdString line;
  for (size_t start = 0; start <= contents.size();) {
    const size_t end = std::min(contents.find(L"\\P", start), contents.size());
    const OdString old = contents.mid(int(start), int(end - start));
    startWithText(old);
    if (kvedGetDrawingText(L"\nText: ", line) != RTNORM) return startWithText({}), false;
    if (start == 0 && line == L".") return contents.clear(), true;
    if (!line.empty() || old.empty()) kept.append(line);
    start = end + 2;
  }
  for (;;) {
    if (kvedGetDrawingText(L"\nNext line: ", line) != RTNORM) return false;
    if (line.empty()) break;
    kept.append(line);
  }
  OdString typed;
  for (const OdString& paragraph : kept) typed += (&paragraph == &kept.first() ? L"" : L"\\P") + paragraph;
  if (!typed.empty()) contents = typed;
  return true;
}

bool editTextLines(OdString& contents) {
  const bool isNew = contents.empty();
  if (!isNew && startWithText) return editParagraphs(contents);
  if (!isNew) kvutPrintf(L"\nText: %s", contents);
  OdString line, typed;
  if (kvedGetDrawingText(isNew ? L"\nText: " : L"\nNew text, or . for none <as it is>: ", line) != RTNORM) return false;
  if (line == L".") return contents.clear(), true;
  while (!line.empty()) {
    typed += typed.empty() ? line : L"\\P" + line;
    if (kvedGetDrawingText(L"\nNext line: ", line) != RTNORM) return false;
  }
  if (!typed.empty()) contents = typed;
  return true;
}

static bool editOneLine(OdString& text) {
  OdString typed;
  const bool isShown = text.empty() || startWithText;
  const OdString prompt = isShown ? OdString(L"\nText: ") : formatText(L"\nNew text, or . for none <%s>: ", text);
  if (startWithText) startWithText(text);
  if (kvedGetDrawingText(prompt, typed) != RTNORM) return false;
  if (!typed.empty()) text = typed == L"." ? OdString() : typed;
  return true;
}

bool kvedEditMTextInteractive(OdDbMText& text) {
  OdString contents = text.contents();
  return editTextLines(contents) && (contents == text.contents() || text.setContents(contents) == eOk);
}

static bool editLinesOf(OdDbAttribute& attribute) {
  auto lines = attribute.getMTextAttribute();
  if (!kvedEditMTextInteractive(*lines)) return false;
  return attribute.setMTextAttribute(std::move(lines)) == eOk && attribute.updateMTextAttribute() == eOk;
}

static bool editLinesOf(OdDbAttributeDefinition& definition) {
  auto lines = definition.getMTextAttributeDefinition();
  if (!kvedEditMTextInteractive(*lines)) return false;
  return definition.setMTextAttributeDefinition(std::move(lines)) == eOk &&
         definition.updateMTextAttributeDefinition() == eOk;
}

static bool editTextOf(OdDbEntity& entity) {
  if (auto mtext = castTo<OdDbMText>(&entity)) return kvedEditMTextInteractive(*mtext);
  if (auto dimension = castTo<OdDbDimension>(&entity)) {
    OdString text = dimension->dimensionText().empty() ? OdString(L"<>") : dimension->dimensionText();
    return editTextLines(text) && dimension->setDimensionText(text == L"<>" ? OdString() : text) == eOk;
  }
  if (auto multileader = castTo<OdDbMLeader>(&entity)) {
    OdString text = multileader->contents();
    return hasEditableText(entity) && editTextLines(text) && multileader->setContents(text) == eOk;
  }
  auto attribute = castTo<OdDbAttribute>(&entity);
  if (attribute && attribute->isMTextAttribute()) return editLinesOf(*attribute);
  auto definition = castTo<OdDbAttributeDefinition>(&entity);
  if (definition && definition->isMTextAttributeDefinition()) return editLinesOf(*definition);
  auto text = castTo<OdDbText>(&entity);
  if (!text) return false;
  OdString line = text->textString();
  return editOneLine(line) && text->setTextString(line) == eOk;
}

bool editTextInPlace(OdDbEntity& entity) {
  if (!editTextOf(entity)) return false;
  takeTypedField(entity);
  return true;
}

bool hasEditableText(const OdDbEntity& entity) {
  if (auto multileader = castTo<OdDbMLeader>(&entity)) return multileader->look().content == MLeaderLook::kText;
  return castTo<OdDbText>(&entity) || castTo<OdDbMText>(&entity) || castTo<OdDbDimension>(&entity);
}
