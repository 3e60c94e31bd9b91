// Dialogs for another block name if the given one can't be used.
#pragma once
#include "windows/host_dialog.h"

// Shows a message about the purpose of the name. Always returns a name, even after Cancel.
class CKvReplaceBlockNameExDlg final : public CKvUiDialog {
 public:
  explicit CKvReplaceBlockNameExDlg(OdString message) : CKvUiDialog(629), messageText(std::move(message)) {}

  OdString messageText, suggestedName;                                    // empty: a free name
  std::function<bool(const OdString& name, CWnd& dialog)> nameValidator;  // replaces the default checks
  const OdString& getNewName() const { return name_; }

 private:
  BOOL OnInitDialog() override;
  void OnOK() override;
  void OnCancel() override;
  OdString offeredName() const;
  OdString typedName() const;

  OdString name_;
};

// For a drawing file that is inserted as a block. Asks before an existing block is redefined. False if the user
// cancelled.
bool askNameForFile(OdString& name);
