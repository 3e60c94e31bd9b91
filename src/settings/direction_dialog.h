// Where angles begin. While the dialog is open, ANGBASE has to be 0: what shows and is typed here counts from the east.
#pragma once
#include "windows/host_dialog.h"

class DirectionContrlDlg final : public CKvUiDialog {
 public:
  // Radians from the X axis, counter-clockwise; the numbers show in this unit.
  DirectionContrlDlg(double angle, int angleUnit, int precision, CWnd* parent);
  double angle() const { return angle_; }

 private:
  BOOL OnInitDialog() override;
  BOOL PreTranslateMessage(MSG* message) override;
  void directionChosen(int id);
  void pickAngle();
  void textChanged();
  void showAngle();
  void enableOther(bool on) const;

  double angle_;
  const int unit_, precision_;
  bool isShowing_ = false;  // the text changes because the angle did
};
