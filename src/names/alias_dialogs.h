// Dialogs to edit an alias of a command or of an operating system command.
#pragma once
#include "names/alias_editor_data.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"

class CCAEditDlg final : public CKvUiDialog {
 public:
  // If `edited` is null, creates a new alias.
  CCAEditDlg(CAECmdObj& data, const CAECmdObj::CommandAliases* edited, CWnd* parent);

 private:
  enum { kNameLabel = 52158, kName = 52159, kCommandLabel = 52160, kCommand = 52161, kCommands = 52162 };
  BOOL OnInitDialog() override;
  void OnOK() override;
  void commandTyped();

  CAECmdObj& data_;
  const bool isNew_;
  OdString name_, command_;
};

class CSCEditDlg final : public CKvUiDialog {
 public:
  CSCEditDlg(CAECmdObj& data, const CAECmdObj::ShellCommand* edited, CWnd* parent);

 private:
  enum { kFlags = 424, kNameLabel = 52158, kName = 52159, kCommand = 52161, kPrompt = 52164 };
  BOOL OnInitDialog() override;
  void OnOK() override;

  CAECmdObj& data_;
  const bool isNew_;
  CAECmdObj::ShellCommand entry_;
};
