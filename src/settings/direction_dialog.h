// Dialog for the direction of angle 0. ANGBASE must be 0 while it is open, since its angles are relative to the X axis.
#pragma once
#include "windows/host_dialog.h"

class DirectionContrlDlg final : public CKvUiDialog {
 public:
  // `angle` is in radians from the X axis, counter-clockwise. angleUnit and precision define how it is displayed.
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
  bool isShowing_ = false;  // ignore EN_CHANGE: the program sets the text
};
