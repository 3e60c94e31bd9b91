// One annotation scale: its name, and how many paper units are how many in the drawing.
#pragma once
#include "scales/scale_list.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"

class CScaleAddOrDeleteDlg final : public CKvUiDialog {
 public:
  // What the list that it belongs to knows of names.
  struct Names {
    std::function<bool(const OdString&)> exists, isReferenced;
  };
  CScaleAddOrDeleteDlg(Names names, ScaleList offered, CWnd* parent);                              // a new one
  CScaleAddOrDeleteDlg(Names names, const ScaleListEntry& scale, bool isProtected, CWnd* parent);  // one that is there

  ScaleListEntry scale;          // after OK
  bool replaceExisting = false;  // of the same name, which the user agreed to

 private:
  enum { kOffered = 175, kPaperUnits = 181, kDrawingUnits = 185, kName = 560 };
  BOOL OnInitDialog() override;
  void OnOK() override;
  void offeredChosen();
  bool takeNewName(), takeChangedName();
  bool readUnits(int id, double& units) const;
  CWnd& nameControl() const { return isNew_ ? item<CComboBox>(kOffered) : item<CWnd>(kName); }
  bool stay(CWnd& control) const;

  const Names names_;
  const ScaleList offered_;
  const bool isNew_, isProtected_ = false;
};
