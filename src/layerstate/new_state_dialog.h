// The name and the description of a layer state to be saved. One that exists is replaced after a question.
#pragma once
#include "windows/host_dialog.h"

class NewStateDialog final : public CKvUiDialog {
 public:
  // The numbers of its controls differ with the command that opens it.
  enum Kind { kSaveAll = 271, kSaveListed = 302 };
  explicit NewStateDialog(Kind kind = kSaveAll, CWnd* parent = nullptr);
  CString name, description;  // after OK

 private:
  BOOL OnInitDialog() override;
  void OnOK() override;
  void nameTyped();
  void nameChosen();

  struct Controls {
    int name, description, save;
  } const id_;
};
