#pragma once
#include "view/named_view.h"
#include "windows/host_dialog.h"

// Saves a view with all that belongs to it.
class CDlgNewCreateView final : public CKvUiDialog {
 public:
  explicit CDlgNewCreateView(CWnd* parent);
  OdDbObjectId view;  // after OK

 private:
  BOOL OnInitDialog() override;
  void pickWindow();
  void save();
  std::optional<DisplayWindow> window_;
};

extern OdString lastViewType;  // chosen there; empty at first
