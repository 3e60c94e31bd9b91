// Functions for the viewports of the current sheet.
#pragma once
#include "core/translation.h"
#include "editor/clipped_viewports.h"

// RAII guard: switches from a viewport's model space to the sheet, and back at the end, with a message for both. With
// onlyLooks the switch isn't recorded for undo.
class OnTheSheet {
 public:
  OnTheSheet(const Text& toPaperSpace, const Text& toModelSpace, bool onlyLooks = false);
  ~OnTheSheet();
  OnTheSheet(const OnTheSheet&) = delete;

 private:
  void go(int viewport) const;

  const Text back_;
  const bool onlyLooks_;
  int viewport_ = 0;  // number of the viewport to return to; 0 if there is none
};
