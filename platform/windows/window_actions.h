// The actions of the driver, each a few mouse and key messages.
#pragma once
#include <functional>

#include "windows/window.h"

struct Obstacle {  // thrown when an action can't be done
  OdString text;
};
void act(Window* top, std::wstring_view line);
void letGo();  // of the keys that the last action held
// Runs when all that the messages before it have caused is done.
void later(Window* top, std::function<void()> step);
// Hears which number a caption stood for: that of a control, or the place of an entry.
extern std::function<void(const OdString& caption, int number, bool isEntry)> onFound;
