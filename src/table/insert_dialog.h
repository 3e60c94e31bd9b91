// The dialog of TABLE: the style, the size, and whether a point or a window places it.
#pragma once
#include "table/new_table.h"
#include "windows/host_dialog.h"

class CKvTableCmdDlg final : public CKvUiDialog {
 public:
  CKvTableCmdDlg();
  // After OK.
  const NewTable& table() const { return table_; }
  bool byWindow() const { return byWindow_; }

 private:
  BOOL OnInitDialog() override;
  void OnOK() override;
  void showSizes();
  bool takeCount(int id, int& value);
  bool takeWidth();
  bool refuse(int id);

  NewTable table_;
  bool byWindow_ = false, columnsFollow_ = false, rowsFollow_ = true;  // the last two count in a window
};
