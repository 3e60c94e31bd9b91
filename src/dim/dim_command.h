// The base of the commands that dimension: what is preset when another command runs them, and the length factor.
#pragma once
#include "app/command.h"

class CKvDimRxCommand : public RxCommand {
 public:
  CKvDimRxCommand();  // reads DIMLFAC
  // -1: started by its own name, 0: from the dimensioning mode; others preset an option.
  int dimTypeCode() const { return dimTypeCode_; }
  void setDimTypeCode(int code) { dimTypeCode_ = code; }

 protected:
  int dimTypeCode_ = -1;
  double dimLfac_ = 1;
  bool isLfacCalculated_ = false;  // from the scale of a viewport that was picked through
};
