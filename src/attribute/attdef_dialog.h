// The Attribute Definition dialog.
#pragma once
#include "attribute/justification_list.h"
#include "controls/field_edit.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"

class CKvAttdefDlg final : public CKvUiDialog {
 public:
  explicit CKvAttdefDlg(bool hasPrevious);

  OdString tag, prompt, value;  // `value` contains format codes if the attribute is multiline
  FieldText valueField;         // `value` with its field code; empty if the value has no field
  int modes = 0;                // AttributeModes
  int annotative = 0, placeOnScreen = 1, placeBelowPrevious = 0;
  OdGePoint3d point;                           // UCS
  double height = 0, rotation = 0, width = 0;  // `rotation` is measured from the X axis of the UCS
  OdString styleName;
  const JustificationName* justification = nullptr;

 private:
  void DoDataExchange(CDataExchange& dx) override { DDX_Control(dx, 1032, value_); }
  BOOL OnInitDialog() override;
  void OnOK() override;
  BOOL PreTranslateMessage(MSG* message) override;
  void modeClicked();
  void styleChosen();
  void enableControls();
  void pickValue(int field, int button);
  void editValue();
  bool hasSeveralLines() const;
  bool fitsStyle() const;  // checks the justification; shows a message if the text style doesn't allow it

  const bool hasPrevious_;
  int modeBoxes_[6] = {};
  OdString shownValue_;
  CKvAttributeEdit value_;
};
