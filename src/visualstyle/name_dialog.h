// Dialog for the name and description of a new or existing visual style.
#pragma once
#include "visualstyle/styles.h"
#include "windows/host_dialog.h"

class CKvAddNewVisualstylesDlg final : public CKvUiDialog {
 public:
  // If `edited` is null, the style is new.
  explicit CKvAddNewVisualstylesDlg(const VisualStyleEntry* edited = nullptr);
  OdString name, description;

 private:
  BOOL OnInitDialog() override;
  void OnOK() override;
  bool canReplace(const VisualStyleEntry& existing);
  const VisualStyleEntry* find(const OdString& shownName) const;

  const VisualStyleEntry* edited_;
  const std::vector<VisualStyleEntry> styles_ = visualStyles();
};
