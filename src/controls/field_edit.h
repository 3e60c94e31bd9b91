// A text field that may contain fields. Each field shows its value and behaves like a single character: it is deleted
// as a whole, the caret skips it, and text typed inside it is inserted after it. The context menu can insert, edit and
// update fields, or convert them to text.
#pragma once
#include "tables/field_text.h"
#include "windows/controls.h"

class OdDbEntity;

class CKvAttributeEdit : public CEdit {
 public:
  void setText(const OdString& text, const FieldText& field = {});
  void loadText(const OdDbEntity& text);  // of a single-line or multiline text, with its fields
  bool hasFields() const { return !pieces_.empty(); }
  FieldText fieldText() const;  // text with field codes; empty if there are no fields
  void insertField();
  BOOL PreTranslateMessage(MSG* message) override;

 protected:
  void PreSubclassWindow() override;
  void OnKeyDown(int key) override;
  void OnRButtonUp(UINT flags, CPoint at) override;
  void OnLButtonDblClk(UINT flags, CPoint at) override;

 private:
  struct Piece {
    int start, length;
    FieldText field;
    int end() const { return start + length; }
  };
  struct State {
    OdString text;
    std::vector<Piece> pieces;
  };
  enum Run { kNone, kTyping, kDeleting };

  void textChanged();
  void show(const State& state, int caret);
  void notifyDialog() const;
  void remember(Run run);
  void undo();
  Piece* fieldAtSelection();
  void replace(int start, int end, const OdString& text, const FieldText& field);
  void editField();
  void updateField();
  void convertFieldToText();

  OdString shown_;
  std::vector<Piece> pieces_;  // sorted by position
  std::vector<State> undo_;
  Run run_ = kNone;
  bool isShowing_ = false;
};
