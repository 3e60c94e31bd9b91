// The base of the commands that dimension: what is preset when another command runs them.
#pragma once
#include "app/command.h"

class CKvDimRxCommand : public RxCommand {
 public:
  // -1: started by its own name, 0: from the dimensioning mode; others preset an option.
  int dimTypeCode() const { return dimTypeCode_; }
  void setDimTypeCode(int code) { dimTypeCode_ = code; }
  void setDimMode(bool on) { isDimMode_ = on; }  // with an option preset

 protected:
  bool isDimMode() const { return isDimMode_ || dimTypeCode_ == 0; }
  bool asksText() const;  // before the dimension is added, unless the user gave one
  int dimTypeCode_ = -1;

 private:
  bool isDimMode_ = false;
};
