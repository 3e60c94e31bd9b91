// Fields in texts, attributes and their definitions. What a field comes to stands in the text as if it had been typed;
// the code stays with it until somebody writes another text.
#pragma once
#include "tables/field_text.h"

class OdDbEntity;

// Empty: the text is as it was typed. Codes that only other programs understand stay until it changes; here they are
// the text that they show.
FieldText textField(const OdDbEntity& text);
// The text, open for write, shows what the field comes to now. An empty field leaves the text as it is.
// In a block it tells of the current sheet.
void setTextField(OdDbEntity& text, const FieldText& field);
// Codes that somebody typed into a stored text, open for write, become a field. Those of the one before go on.
void takeTypedField(OdDbEntity& text, const FieldText& before = {});

// While it lives, somebody types another text: then its codes become a field, and the one before goes on in what is
// left.
class TypedText {
 public:
  explicit TypedText(OdDbEntity& text);
  ~TypedText();
  TypedText(const TypedText&) = delete;

 private:
  OdDbEntity& text_;
  const FieldText field_;
  const OdString before_;
};
// Also those in tables. Only the date of the last plot stays until the next one.
void updateTextFields(OdDbDatabase& drawing, FieldMoment moment);
void updateChangedFields(OdDbDatabase& drawing);  // of texts that the command has changed or brought from elsewhere
// Those on the sheet with this block, and those in blocks: they tell of the sheet on which they show.
void updateFieldsOfSheet(OdDbDatabase& drawing, OdDbObjectId sheet, FieldMoment moment);
