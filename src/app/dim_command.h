// Base class of dimension commands, with options that are preset when another command runs them.
#pragma once
#include "app/command.h"

class CKvDimRxCommand : public RxCommand {
 public:
  // -1: started directly, 0: from the dimensioning mode DIM; other values select an option.
  int dimTypeCode() const { return dimTypeCode_; }
  void setDimTypeCode(int code) { dimTypeCode_ = code; }
  void setDimMode(bool on) { isDimMode_ = on; }  // dimensioning mode, in addition to an option

 protected:
  bool isDimMode() const { return isDimMode_ || dimTypeCode_ == 0; }
  bool asksText() const;  // whether to prompt for the text before the dimension is created
  int dimTypeCode_ = -1;

 private:
  bool isDimMode_ = false;
};
