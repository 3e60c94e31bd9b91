#include "tables/text_fields.h"

#include <map>
#include <set>

#include "annotation/remote_text.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "core/translation.h"
#include "core/user_break.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/external_references.h"
#include "database/follow_up.h"
#include "database/objects_of_class.h"
#include "database/unrecorded.h"
#include "database/variables_of.h"
#include "graphics/text_layout.h"
#include "tables/field_evaluation.h"
#include "tables/field_marks.h"
#include "tables/field_objects.h"
#include "tables/kept_fields.h"
#include "tables/table.h"

static constexpr wchar_t textKey[] = L"TEXT";

// With the format codes of multiline text.
static OdString contentsOf(const OdDbEntity& text) {
  if (const auto* lines = castTo<OdDbMText>(&text)) return lines->contents();
  const auto* attribute = castTo<OdDbAttribute>(&text);
  if (attribute && attribute->isMTextAttribute()) return attribute->getMTextAttribute()->contents();
  const auto* definition = castTo<OdDbAttributeDefinition>(&text);
  if (definition && definition->isMTextAttributeDefinition()) {
    return definition->getMTextAttributeDefinition()->contents();
  }
  const auto* line = castTo<OdDbText>(&text);
  return line ? line->textString() : OdString();
}

static void setContents(OdDbEntity& text, const OdString& contents) {
  if (auto* mtext = castTo<OdDbMText>(&text)) {
    mtext->setContents(contents);
  } else if (auto* attribute = castTo<OdDbAttribute>(&text); attribute && attribute->isMTextAttribute()) {
    auto lines = attribute->getMTextAttribute();
    lines->setContents(contents);
    attribute->setMTextAttribute(std::move(lines));
    attribute->updateMTextAttribute();
  } else if (auto* definition = castTo<OdDbAttributeDefinition>(&text);
             definition && definition->isMTextAttributeDefinition()) {
    auto lines = definition->getMTextAttributeDefinition();
    lines->setContents(contents);
    definition->setMTextAttributeDefinition(std::move(lines));
    definition->updateMTextAttributeDefinition();
  } else if (auto* line = castTo<OdDbText>(&text)) {
    line->setTextString(contents);
  }
}

// Empty if another program has changed the text since the field was stored.
static FieldText keptField(const OdDbEntity& text) {
  const OdDbObjectId id = text.getField(textKey);
  if (!id) return {};
  const double known = shownChecksum(id);
  const OdString shown = contentsOf(text);
  return known && known != checksum(shown) ? FieldText() : storedField(id, shown);
}

FieldText textField(const OdDbEntity& text) {
  FieldText field = keptField(text);
  const FieldResult result = evaluateField(field, nullptr, text.database());
  const auto goesOn = [](const FieldPart& part) { return part.isKnown && !part.code.empty(); };
  if (!result.isSure || std::ranges::none_of(result.parts, goesOn)) return {};
  field.code.clear();
  for (const FieldPart& part : result.parts) field.code += goesOn(part) ? part.code : part.text;
  return field;
}

// The layout that a field refers to: the one that contains its text, or `sheet` for a text in a block.
static OdDbObjectId placeOf(const OdDbEntity& text, OdDbObjectId sheet) {
  const auto reference = open<OdDbBlockReference>(text.ownerId());  // for an attribute
  const auto block = open<OdDbBlockTableRecord>(reference ? reference->ownerId() : text.ownerId());
  return block && block->isLayout() ? block->objectId() : sheet;
}

static void setResult(OdDbEntity& text, const FieldText& field, const FieldResult& result) {
  text.removeField(textKey);
  setContents(text, result.text);
  const bool hasCodes = std::ranges::any_of(result.parts, [](const FieldPart& part) { return !part.code.empty(); });
  if (hasCodes) storeField(text, textKey, result.parts, field.objects, field.moments);
}

void setTextField(OdDbEntity& text, const FieldText& field) {
  if (field.isEmpty()) {
    text.removeField(textKey);
    return void();
  }
  setResult(text, field, evaluateField(field, nullptr, text.database(), placeOf(text, {})));
}

static void reportCircularField(FieldResult& result) {
  result.text.clear();
  for (FieldPart& part : result.parts) {
    if (!part.code.empty()) part = {part.code, unknownField, OdValue(OdString(unknownField))};
    result.text += part.text;
  }
  result.isSure = true;
}

void takeTypedField(OdDbEntity& text, const FieldText& before) {
  const OdString typed = contentsOf(text);
  if (typed.find(L"%<\\") == typed.npos || !text.database()) return;
  FieldText field = FieldText::fromNumbers(typed, text.database());
  field.takeResultsFrom(before);
  if (evaluateField(field, nullptr, text.database()).isKnown) setTextField(text, field);
}

TypedText::TypedText(OdDbEntity& text) : text_(text), field_(textField(text)), before_(contentsOf(text)) {}

TypedText::~TypedText() {
  const OdString now = contentsOf(text_);
  if (field_.isEmpty() || now == before_ || now.find(L"%<\\") != now.npos)
    takeTypedField(text_, field_);
  else
    setTextField(text_, fieldAfterTyping(field_, text_.database(), before_, now));
}

static void update(OdDbObjectId id, OdDbObjectId sheet, FieldMoment moment, bool repeatsItself = false) {
  const OdRxClass* type = id.objectClass();
  if (type == OdDbTable::desc()) {
    const auto table = open<OdDbTable>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    const bool hasStyle = table && !isStoredElsewhere(*table);  // fields of external references aren't updated
    if (hasStyle) table->updateFields(moment, placeOf(*table, sheet));
    return;
  }
  if (!type->isDerivedFrom(OdDbText::desc()) && !type->isDerivedFrom(OdDbMText::desc())) return;
  const auto text = open<OdDbEntity>(id);
  if (!text || !text->hasFields()) return;
  const FieldText field = keptField(*text);
  // Measurements in an external reference keep the text from its file, as this drawing may have other units and
  // precision.
  if (field.isEmpty() || (!field.objects.empty() && isStoredElsewhere(*text))) return;
  FieldCodes which = moment == kWhenPlotted ? FieldCodes::kWithPlotDate : FieldCodes::kAll;
  if (!changesAt(moment, field.moments)) {
    // Text that was removed from one object must not survive in fields of another when the drawing is saved: fields
    // that refer to objects are always updated then.
    if (!(moment & kWhenSaved) || !changesAt(FieldMoment(kAnyMoment), field.moments)) return;
    which = FieldCodes::kOfObjects;
  }
  FieldResult result = evaluateField(field, nullptr, id.database(), placeOf(*text, sheet), which);
  if (repeatsItself) reportCircularField(result);
  if (!result.isSure || result.text == contentsOf(*text)) return;
  const auto changed = open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer);
  if (changed) setResult(*changed, field, result);
}

// The objects whose text the field repeats.
static std::set<OdDbObjectId> repeatedIn(const FieldText& field) {
  constexpr std::wstring_view property = L"TextString";
  std::set<OdDbObjectId> repeated;
  for (size_t at = 0, dot = 0; (at = field.code.find(placeMark, at)) != field.code.npos;) {
    at += placeMark.size();
    const auto index = size_t(std::wcstoul(field.code.c_str() + at, nullptr, 10));
    if (dot < at) dot = field.code.find(L").", at);
    const size_t name = dot == field.code.npos ? dot : field.code.find_first_not_of(L' ', dot + 2);
    if (index < field.objects.size() && name != field.code.npos &&
        equalNoCase(field.code.substr(name, property.size()), property))
      repeated.insert(field.objects[index]);
  }
  return repeated;
}

struct TextWithField {
  OdDbObjectId id;
  bool repeatsItself;  // part of a circular reference, or depends on one
};
// Sorted so that a text comes after the texts that it repeats. Only those on one layout and in blocks, or all.
static std::vector<TextWithField> textsInOrder(const OdDbDatabase& drawing, OdDbObjectId sheet) {
  std::map<OdDbObjectId, std::set<OdDbObjectId>> awaited;
  std::map<OdDbObjectId, std::vector<OdDbObjectId>> repeatedBy;
  std::vector<TextWithField> order;
  for (OdDbObjectId id : objectsWithDictionary(drawing)) {
    const auto text = open<OdDbEntity>(id);
    const OdDbObjectId field = text ? text->getField(textKey) : OdDbObjectId();
    if (!field || (sheet && placeOf(*text, sheet) != sheet)) continue;
    awaited[id] = repeatedIn(keptField(*text));
  }
  for (auto& [id, others] : awaited) {
    std::erase_if(others, [&](OdDbObjectId other) { return !awaited.contains(other); });
    for (OdDbObjectId other : others) repeatedBy[other].push_back(id);
    if (others.empty()) order.push_back({id, false});
  }
  for (size_t i = 0; i < order.size(); ++i) {
    const OdDbObjectId known = order[i].id;
    for (OdDbObjectId id : repeatedBy[known]) {
      awaited[id].erase(known);
      if (awaited[id].empty()) order.push_back({id, false});
    }
  }
  for (const auto& [id, others] : awaited)
    if (!others.empty()) order.push_back({id, true});
  return order;
}

void updateFieldsOfLayout(OdDbDatabase& drawing, OdDbObjectId sheet, FieldMoment moment) {
  const FieldBudget budget;
  const AutomaticChange following(drawing);
  const VariablesOf variables(drawing);
  for (const auto& [id, repeatsItself] : textsInOrder(drawing, sheet)) {
    if (isEscTyped()) return kvutPrintf(Text{0, L"\nCancelled. The remaining fields were not updated."});
    update(id, sheet, moment, repeatsItself);
  }
  for (OdDbObjectId id : objectsOfClass(drawing, OdDbTable::desc()))
    if (!sheet || placeOf(*open<OdDbTable>(id), sheet) == sheet) update(id, sheet, moment);
  // Remote texts show the same kinds of values.
  for (OdDbObjectId id : objectsOfClass(drawing, RText::desc())) open<RText>(id)->regenerate();
}

void updateChangedFields(OdDbDatabase& drawing) {
  for (OdDbObjectId id : changedInCommand(drawing)) update(id, {}, kWhenRegenerated);
}

void updateTextFields(OdDbDatabase& drawing, FieldMoment moment) { updateFieldsOfLayout(drawing, {}, moment); }
