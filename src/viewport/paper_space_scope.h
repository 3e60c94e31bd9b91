// Commands that work in paper space, even if a viewport is active.
#pragma once
#include "core/translation.h"
#include "editor/clipped_viewports.h"

// RAII guard: switches from a viewport's model space to paper space, and back at the end, with a message for both. With
// isUnrecorded the switch isn't recorded for undo.
class PaperSpaceScope {
 public:
  PaperSpaceScope(const Text& toPaperSpace, const Text& toModelSpace, bool isUnrecorded = false);
  ~PaperSpaceScope();
  PaperSpaceScope(const PaperSpaceScope&) = delete;

 private:
  void go(int viewport) const;

  const Text back_;
  const bool isUnrecorded_;
  int viewport_ = 0;  // number of the viewport to return to; 0 if there is none
};
