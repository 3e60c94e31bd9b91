// Dialog for the name and description of a new layer state. Asks before it replaces an existing one.
#pragma once
#include "windows/host_dialog.h"

class NewStateDialog final : public CKvUiDialog {
 public:
  // The control ids differ between the two dialog templates.
  enum Kind { kSaveAll = 271, kSaveListed = 302 };
  explicit NewStateDialog(Kind kind = kSaveAll, CWnd* parent = nullptr);
  CString name, description;  // result after OK

 private:
  BOOL OnInitDialog() override;
  void OnOK() override;
  void nameTyped();
  void nameChosen();

  struct Controls {
    int name, description, save;
  } const id_;
};
