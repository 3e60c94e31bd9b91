// What commands do with the viewports of the sheet at work.
#pragma once
#include "core/translation.h"
#include "editor/clipped_viewports.h"

// From the model inside a viewport to the sheet, and back at the end of the scope; both are told. For those who only
// look, the way is nothing to be undone.
class OnTheSheet {
 public:
  OnTheSheet(const Text& toPaperSpace, const Text& toModelSpace, bool onlyLooks = false);
  ~OnTheSheet();
  OnTheSheet(const OnTheSheet&) = delete;

 private:
  void go(int viewport) const;

  const Text back_;
  const bool onlyLooks_;
  int viewport_ = 0;  // to go back to; 0: none
};
