// The gradient page of the hatch dialog.
#pragma once
#include "hatch/gradient_settings.h"
#include "hatch/hatch_swatch.h"
#include "windows/tab_dialog.h"

class CKvGradientDlg final : public CKvUiTabChildDialog {
 public:
  CKvGradientDlg();
  GradientSettings gradient;
  bool take();    // reads the controls; false after an error message
  void reload();  // updates the controls after `gradient` has changed

 private:
  BOOL OnInitDialog() override;
  BOOL PreTranslateMessage(MSG* message) override;
  void DoDataExchange(CDataExchange& exchange) override;
  void OnHScroll(int code, int position, CWnd* bar) override;
  void showGradient();
  void choose(int id);
  void chooseColorOf(int id);
  bool OnTabChanging() override { return take(); }

  bool isCentered_ = true;
  int colorCount_ = 0;  // number of colours minus one
  HatchSwatch swatches_[gradientCount], color1_, color2_;
};
