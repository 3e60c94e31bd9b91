// Lets the user choose a block of the drawing as an arrowhead or as the content of multileaders.
#pragma once
#include "windows/controls.h"
#include "windows/host_dialog.h"

class CKvUserDimArrowsDlg : public CKvUiDialog {
 public:
  CKvUserDimArrowsDlg();

  CString blockName;  // initial selection, then the chosen block; may be empty

 protected:
  void DoDataExchange(CDataExchange& dx) override;
  BOOL OnInitDialog() override;
  void OnOK() override;

 private:
  CComboBox blocks_;
};
