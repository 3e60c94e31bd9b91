#include "editor/text_editing.h"

#include "annotation/dimension.h"
#include "annotation/multileader.h"
#include "blocks/attribute.h"
#include "core/scoped_value.h"
#include "core/translation.h"
#include "editor/drawing_text.h"
#include "editor/input.h"
#include "editor/output.h"
#include "editor/session.h"
#include "entities/mtext.h"
#include "entities/text.h"
#include "tables/kept_fields.h"
#include "tables/text_fields.h"

bool (*editInPlace)(OdDbMText& text) = nullptr;
void (*setInputText)(const OdString& text) = nullptr;
OdString (*inputText)() = nullptr;
EditedCell* editedCell = nullptr;
bool* clickedBeside = nullptr;

namespace {

class Hidden {
 public:
  explicit Hidden(OdDbObjectId id) : id_(id) {
    if (id_) kvedRedraw(id_, kHideEntity);
  }
  ~Hidden() {
    if (id_) kvedRedraw(id_, kRedrawEntity);
  }

 private:
  const OdDbObjectId id_;
};

// While the user types a single-line text, the window shows it in the drawing in place of the old one.
class ShownText {
 public:
  explicit ShownText(const OdDbText* entity = nullptr)
      : hidden_(isPossible(entity) ? entity->objectId() : OdDbObjectId()),
        shown_(isPossible(entity) ? cloneOf(*entity) : nullptr),
        preview_(session().preview, shown_ ? [this] { return show(); } : session().preview) {}
  // A click outside the text, or Tab, ends the whole input, not only the current line.
  bool isLeft() const { return isLeft_ || (editedCell && editedCell->next); }
  // At the end of all input, the lines typed before are kept.
  bool ask(const OdString& prompt, OdString& line) {
    if (kvedGetOptionalText(prompt, line) == RTNORM) return true;
    line.clear();
    return isLeft_ = session().inputEnded;
  }

 private:
  static bool isPossible(const OdDbText* entity) { return entity && inputText; }
  const OdDbEntity* show() const {
    shown_->setTextString(inputText());
    return shown_.get();
  }

  const Hidden hidden_;
  const std::unique_ptr<OdDbText> shown_;
  const ScopedValue<std::function<const OdDbEntity*()>> preview_;
  bool isLeft_ = false;
  const ScopedValue<bool*> beside_{clickedBeside, &isLeft_};
};

OdString joined(const OdArray<OdString>& paragraphs) {
  OdString all;
  for (const OdString& paragraph : paragraphs) all += (&paragraph == &paragraphs.first() ? L"" : L"\\P") + paragraph;
  return all;
}

}  // namespace

// Edits the paragraphs one by one; empty ones are deleted.
static bool editParagraphs(OdString& contents, ShownText& shown) {
  OdArray<OdString> kept;
  OdString line;
  for (size_t start = 0; start <= contents.size();) {
    const size_t end = std::min(contents.find(L"\\P", start), contents.size());
    const OdString old = contents.mid(int(start), int(end - start));
    setInputText(old);
    if (!shown.ask(Text{0, L"\nText: "}, line)) return false;
    if (start == 0 && line == L".") {
      contents.clear();
      return true;
    }
    if (!line.empty() || old.empty()) kept.append(line);
    start = end + 2;
    if (shown.isLeft()) {  // keep the remaining paragraphs
      if (start < contents.size()) kept.append(contents.mid(int(start)));
      break;
    }
  }
  while (!shown.isLeft()) {
    if (!shown.ask(Text{0, L"\nNext line: "}, line)) return false;
    if (line.empty()) break;
    kept.append(line);
  }
  const OdString typed = joined(kept);
  if (!typed.empty()) contents = typed;
  return true;
}

bool editTextLines(OdString& contents) {
  ShownText shown;
  if (editedCell) editedCell->next = kNoNextText;
  const bool isNew = contents.empty();
  if (!isNew && setInputText) return editParagraphs(contents, shown);
  if (!isNew) kvutPrintf(Text{0, L"\nText: %s"}, contents);
  OdString line, typed;
  if (!shown.ask(isNew ? Text{0, L"\nText: "} : Text{0, L"\nNew text, or . for none <as it is>: "}, line)) return false;
  if (line == L".") {
    contents.clear();
    return true;
  }
  while (!line.empty()) {
    typed += typed.empty() ? line : L"\\P" + line;
    if (shown.isLeft()) break;
    if (!shown.ask(Text{0, L"\nNext line: "}, line)) return false;
  }
  if (!typed.empty()) contents = typed;
  return true;
}

static bool editOneLine(OdString& text, const OdDbText& entity) {
  ShownText shown(&entity);
  OdString typed;
  const bool isShown = text.empty() || setInputText;
  const OdString prompt =
      isShown ? OdString(Text{0, L"\nText: "}) : formatText(Text{0, L"\nNew text, or . for none <%s>: "}, text);
  if (setInputText) setInputText(text);
  if (!shown.ask(prompt, typed)) return false;
  if (!typed.empty()) text = typed == L"." ? OdString() : typed;
  return true;
}

// In the in-place editor, fields show their values and remain fields.
static OdString withFieldCodes(const OdDbEntity& text, const OdString& contents) {
  const FieldText field = editInPlace ? visibleField(textField(text), text.database()) : FieldText();
  return field.isEmpty() ? contents : field.withNumbers();
}

bool kvedEditMTextInteractive(OdDbMText& text, OdDbObjectId shownBy) {
  if (!editInPlace) {
    OdString contents = text.contents();
    if (!editTextLines(contents)) return false;
    const TypedText typing(text);
    return contents == text.contents() || text.setContents(contents) == eOk;
  }
  const OdString codes = withFieldCodes(text, text.contents());
  const Hidden hidden(shownBy ? shownBy : codes == text.contents() ? OdDbObjectId() : text.objectId());
  if (codes == text.contents()) return editInPlace(text);
  const auto written = cloneOf(text);
  written->setContents(codes);
  return editInPlace(*written) && (written->contents() == codes || text.setContents(written->contents()) == eOk);
}

static bool editLinesOf(OdDbAttribute& attribute) {
  auto lines = attribute.getMTextAttribute();
  const OdString before = withFieldCodes(attribute, lines->contents());
  lines->setContents(before);
  if (!kvedEditMTextInteractive(*lines, attribute.objectId())) return false;
  if (lines->contents() == before) return true;
  return attribute.setMTextAttribute(std::move(lines)) == eOk && attribute.updateMTextAttribute() == eOk;
}

static bool editLinesOf(OdDbAttributeDefinition& definition) {
  auto lines = definition.getMTextAttributeDefinition();
  const OdString before = withFieldCodes(definition, lines->contents());
  lines->setContents(before);
  if (!kvedEditMTextInteractive(*lines, definition.objectId())) return false;
  if (lines->contents() == before) return true;
  return definition.setMTextAttributeDefinition(std::move(lines)) == eOk &&
         definition.updateMTextAttributeDefinition() == eOk;
}

// Edits the text of a dimension or leader in the in-place editor, at the position where the entity draws it.
static bool editLinesDrawnBy(const OdDbEntity& entity, OdString& contents) {
  OdDbEntityArray pieces;
  if (editInPlace && entity.explode(pieces) == eOk) {
    for (const auto& piece : pieces) {
      auto* text = castTo<OdDbMText>(piece.get());
      if (!text || text->setContents(contents) != eOk) continue;
      text->setBackgroundFill(true);
      text->setUseBackgroundColor(true);  // covers the old text
      if (!editInPlace(*text)) return false;
      contents = text->contents();
      return true;
    }
  }
  return editTextLines(contents);
}

static bool editTextOf(OdDbEntity& entity) {
  if (auto mtext = castTo<OdDbMText>(&entity)) return kvedEditMTextInteractive(*mtext);
  if (auto dimension = castTo<OdDbDimension>(&entity)) {
    const OdString before = dimension->dimensionText();
    OdString text = before.empty() ? OdString(L"<>") : before;
    if (!editLinesDrawnBy(entity, text)) return false;
    if (text == L"<>") text.clear();
    return text == before || dimension->setDimensionText(text) == eOk;
  }
  if (auto multileader = castTo<OdDbMLeader>(&entity)) {
    OdString text = multileader->contents();
    if (!hasEditableText(entity) || !editLinesDrawnBy(entity, text)) return false;
    return text == multileader->contents() || multileader->setContents(text) == eOk;
  }
  auto attribute = castTo<OdDbAttribute>(&entity);
  if (attribute && attribute->isMTextAttribute()) return editLinesOf(*attribute);
  auto definition = castTo<OdDbAttributeDefinition>(&entity);
  if (definition && definition->isMTextAttributeDefinition()) return editLinesOf(*definition);
  auto text = castTo<OdDbText>(&entity);
  if (!text) return false;
  OdString line = text->textString();
  if (!editOneLine(line, *text)) return false;
  if (line == text->textString()) return true;
  const TypedText typing(*text);
  return text->setTextString(line) == eOk;
}

bool editTextInPlace(OdDbEntity& entity) {
  const FieldText before = textField(entity);
  if (!editTextOf(entity)) return false;
  takeTypedField(entity, before);
  return true;
}

bool hasEditableText(const OdDbEntity& entity) {
  if (auto multileader = castTo<OdDbMLeader>(&entity)) return multileader->look().content == MLeaderLook::kText;
  return castTo<OdDbText>(&entity) || castTo<OdDbMText>(&entity) || castTo<OdDbDimension>(&entity);
}
