// Dialogs that ask for the name of a block where the one at hand can't serve.
#pragma once
#include "windows/host_dialog.h"

// Beside a text that tells what the name is for. There is always a name afterwards, also after Cancel.
class CKvReplaceBlockNameExDlg final : public CKvUiDialog {
 public:
  explicit CKvReplaceBlockNameExDlg(OdString message) : CKvUiDialog(629), messageText(std::move(message)) {}

  OdString messageText, suggestedName;                                    // none: a name that no block has
  std::function<bool(const OdString& name, CWnd& dialog)> nameValidator;  // instead of the usual checks
  const OdString& getNewName() const { return name_; }

 private:
  BOOL OnInitDialog() override;
  void OnOK() override;
  void OnCancel() override;
  OdString offeredName() const;
  OdString typedName() const;

  OdString name_;
};

// For a drawing file that is to become a block. One that exists is made anew, after a question. False: the user gave
// up.
bool askNameForFile(OdString& name);
