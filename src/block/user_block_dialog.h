// Lets the user choose a block of the drawing, to serve as an arrowhead or as the content of multileaders.
#pragma once
#include "windows/controls.h"
#include "windows/host_dialog.h"

class CKvUserDimArrowsDlg : public CKvUiDialog {
 public:
  CKvUserDimArrowsDlg();

  CString blockName;  // at first the one to begin with, then the chosen one; empty when there is none

 protected:
  void DoDataExchange(CDataExchange& dx) override;
  BOOL OnInitDialog() override;
  void OnOK() override;

 private:
  CComboBox blocks_;
};
