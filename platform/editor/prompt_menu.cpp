#include "editor/prompt_menu.h"

static PromptMenu* current = nullptr;

PromptMenu::PromptMenu(Open open) : open_(std::move(open)), outer_(std::exchange(current, this)) {}
PromptMenu::~PromptMenu() { current = outer_; }

bool PromptMenu::open(CPoint onScreen) {
  if (current) current->open_(onScreen);
  return current;
}
