// Fields in texts, attributes and attribute definitions. The result is stored in the text as if it had been typed. The
// code is kept with it until the text is changed.
#pragma once
#include "tables/field_text.h"

class OdDbEntity;

// Empty if the text has no field. Codes that only other programs can evaluate are preserved in the file, but returned
// as the text that they show.
FieldText textField(const OdDbEntity& text);
// Sets the field and shows its current result; `text` must be open for write. An empty field keeps the text. In a
// block, layout properties are those of the current layout.
void setTextField(OdDbEntity& text, const FieldText& field);
// Converts field codes that the user typed into a field; `text` must be open for write and in the drawing. Codes that
// were in `before` keep their results.
void takeTypedField(OdDbEntity& text, const FieldText& before = {});

// RAII guard around editing a text: at the end of the scope, typed codes become fields, and previous fields are kept in
// the unchanged parts.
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
// Also updates tables. Only the date of the last plot is kept until the next one.
void updateTextFields(OdDbDatabase& drawing, FieldMoment moment);
void updateChangedFields(OdDbDatabase& drawing);  // in texts that the command has changed or inserted
// Updates fields on the layout with this block, and those in blocks, which refer to the layout that shows them.
void updateFieldsOfLayout(OdDbDatabase& drawing, OdDbObjectId sheet, FieldMoment moment);
