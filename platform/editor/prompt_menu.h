// Context menu for a prompt: shown on right click while a command waits for input in the drawing. Without one, a right
// click is Enter.
//
//   const PromptMenu menu([&](CPoint onScreen) { … menu.TrackPopupMenu(onScreen, nullptr) … });  // for this scope
#pragma once
#include <functional>

#include "core/wintypes.h"

class PromptMenu {
 public:
  using Open = std::function<void(CPoint onScreen)>;
  explicit PromptMenu(Open open);
  ~PromptMenu();
  PromptMenu(const PromptMenu&) = delete;
  static bool open(CPoint onScreen);  // false if there is none

 private:
  const Open open_;
  PromptMenu* const outer_;
};
