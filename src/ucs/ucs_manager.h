// The dialog of UCSMAN. Its pages change a working copy, which OK writes to the drawing.
#pragma once
#include <memory>

#include "ucs/ucs_list.h"
#include "windows/tab_dialog.h"

class CKvUcsManDlg final : public CKvUiCmdTabMainDialog {
 public:
  enum Tab { kLastTab = -1, kNamed, kOrthographic, kSettings };
  explicit CKvUcsManDlg(int tab = kLastTab);

 private:
  void DoDataExchange(CDataExchange& exchange) override;
  BOOL OnInitDialog() override;
  void OnOK() override;

  int tab_;
  CKvUiTab tabs_;
  UcsList list_;
  std::unique_ptr<CKvUiTabChildDialog> pages_[3];
};
