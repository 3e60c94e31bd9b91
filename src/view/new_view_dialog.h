#pragma once
#include "view/named_view.h"
#include "windows/host_dialog.h"

// The dialog for saving a new view with its settings.
class CDlgNewCreateView final : public CKvUiDialog {
 public:
  explicit CDlgNewCreateView(CWnd* parent);
  OdDbObjectId view;  // set after OK

 private:
  BOOL OnInitDialog() override;
  void pickWindow();
  void save();
  std::optional<DisplayWindow> window_;
};

extern OdString lastViewType;  // last selected type; initially empty
