// Dialog for an annotation scale: its name, and the ratio of paper units to drawing units.
#pragma once
#include "scales/scale_list.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"

class CScaleAddOrDeleteDlg final : public CKvUiDialog {
 public:
  // Checks names against the scale list.
  struct Names {
    std::function<bool(const OdString&)> exists, isReferenced;
  };
  CScaleAddOrDeleteDlg(Names names, ScaleList offered, CWnd* parent);                              // creates a scale
  CScaleAddOrDeleteDlg(Names names, const ScaleListEntry& scale, bool isProtected, CWnd* parent);  // edits a scale

  ScaleListEntry scale;          // result after OK
  bool replaceExisting = false;  // whether the user agreed to replace a scale of the same name

 private:
  enum { kOffered = 175, kPaperUnits = 181, kDrawingUnits = 185, kName = 560 };
  BOOL OnInitDialog() override;
  void OnOK() override;
  void offeredChosen();
  bool takeNewName(), takeChangedName();
  bool readUnits(int id, double& units) const;
  CWnd& nameControl() const { return isNew_ ? item<CComboBox>(kOffered) : item<CWnd>(kName); }
  bool focusInvalid(CWnd& control) const;

  const Names names_;
  const ScaleList offered_;
  const bool isNew_, isProtected_ = false;
};
