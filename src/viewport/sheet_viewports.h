// What commands do with the viewports of the sheet at work.
#pragma once
#include "editor/clipped_viewports.h"
#include "windows/resources.h"

// From the model inside a viewport to the sheet, and back at the end of the scope; both are told.
class OnTheSheet {
 public:
  OnTheSheet(const Text& toPaperSpace, const Text& toModelSpace);
  ~OnTheSheet();
  OnTheSheet(const OnTheSheet&) = delete;

 private:
  const Text back_;
  int viewport_ = 0;  // to go back to; 0: none
};
