// The drafting settings dialog, opened by DSETTINGS and OSNAP.
#pragma once
#include "settings/drafting_pages.h"

class CKvdlgDSetting final : public CKvUiTabMainDialog {
 public:
  enum Tab { kSnapAndGrid, kPolarTracking, kObjectSnap, kDynamicInput };
  explicit CKvdlgDSetting(int tab = kSnapAndGrid);

 private:
  void DoDataExchange(CDataExchange& exchange) override;
  BOOL OnInitDialog() override;
  BOOL PreTranslateMessage(MSG* message) override;
  void OnOK() override;
  void showOptions();

  const int tab_;
  CKvUiTab tabs_;
  std::vector<std::unique_ptr<DraftingPage>> pages_;
};
