// Small dialogs that the group dialogs open.
#pragma once
#include "database/id.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"

// Lists the groups that contain a picked object.
class CGroupMemberDlg final : public CKvUiDialog {
 public:
  explicit CGroupMemberDlg(OdArray<OdString> names) : CKvUiDialog(260), names_(std::move(names)) {}

 private:
  BOOL OnInitDialog() override;
  void OnOK() override;
  OdArray<OdString> names_;
};

// Shown while the members of a group are highlighted.
class CGroupMessageDlg final : public CKvUiDialog {
 public:
  CGroupMessageDlg() : CKvUiDialog(261) {}
};

// Highlights one member at a time.
class CGroupHighLightDlg final : public CKvUiDialog {
 public:
  explicit CGroupHighLightDlg(OdDbObjectIdArray members);
  ~CGroupHighLightDlg() override { highlight(false); }

 private:
  BOOL OnInitDialog() override;
  void step(int by);
  void highlight(bool on);

  OdDbObjectIdArray members_;
  int position_ = 0;
};
