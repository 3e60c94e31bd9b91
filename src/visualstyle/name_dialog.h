// Name and description of a visual style, new or there already.
#pragma once
#include "visualstyle/styles.h"
#include "windows/host_dialog.h"

class CKvAddNewVisualstylesDlg final : public CKvUiDialog {
 public:
  // Without an edited one the style is new.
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
