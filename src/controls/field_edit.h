// An edit whose text may hold fields. A field shows what it comes to and is one piece: it goes as a whole, the caret
// passes over it, and what is typed into it lands behind it. A right click offers to insert, change and update fields,
// or to keep what they show as text.
#pragma once
#include "tables/field_text.h"
#include "windows/controls.h"

class OdDbEntity;

class CKvAttributeEdit : public CEdit {
 public:
  void setText(const OdString& text, const FieldText& field = {});
  bool hasFields() const { return !pieces_.empty(); }
  FieldText fieldText() const;  // text and codes; empty without fields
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
  void tellDialog() const;
  void remember(Run run);
  void undo();
  Piece* fieldAtSelection();
  void replace(int start, int end, const OdString& text, const FieldText& field);
  void editField();
  void updateField();
  void convertFieldToText();

  OdString shown_;
  std::vector<Piece> pieces_;  // in their order
  std::vector<State> undo_;
  Run run_ = kNone;
  bool isShowing_ = false;
};
