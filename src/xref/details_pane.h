// Lower pane of the palette: the properties or an image of the selected reference. Name, type and saved path can be
// edited.
#pragma once
#include "windows/host_dialog.h"
#include "windows/property_tree.h"
#include "xref/reference_tree.h"

class CKvXRefControlPanel;

class CXrefInfoPanelDlg final : public CKvUiDialog {
 public:
  explicit CXrefInfoPanelDlg(CKvXRefControlPanel& palette);
  void show();  // updates the pane after the selection has changed
  void showSavedPath();
  void showFolded(bool folded) const;

 private:
  BOOL OnInitDialog() override;
  void OnOK() override {}
  void OnCancel() override {}
  BOOL PreTranslateMessage(MSG* message) override;
  LRESULT WindowProc(UINT message, WPARAM w, LPARAM l) override;
  void OnRButtonDown(UINT flags, CPoint at) override;
  BOOL OnCommand(WPARAM w, LPARAM l) override;

  void showRows();
  void fillRows();
  void showPicture();
  void setMode(bool asPicture);
  std::function<bool(const OdString&)> by(void (CXrefInfoPanelDlg::*change)(const OdString&));
  void changeName(const OdString& name);
  void changeType(const OdString& chosen);
  void changePath(const OdString& typed);
  bool changePath(const OdString& path, bool isRelative);  // false: another file is needed
  void browse();
  void offerFolderForOthers(const OdString& folder);

  CKvXRefControlPanel& palette_;
  CPropTree rows_;
  int nameRow_ = 0, pathRow_ = 0;  // 0 if the name can't be edited
  bool asPicture_ = false, isFolded_ = false;
};
