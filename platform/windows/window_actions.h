// Implements the actions of the script driver as sequences of mouse and key messages.
#pragma once
#include <functional>

#include "windows/window.h"

struct ActionError {  // thrown if an action can't be done; contains the error message
  OdString text;
};
void act(Window* top, std::wstring_view line);
void releaseKeys();  // releases the keys held during the last action
// Schedules a step that runs when all messages of the previous steps have been processed.
void scheduleStep(Window* top, std::function<void()> step);
// Called with the number that a caption was resolved to: id of a control, or index of an entry.
extern std::function<void(const OdString& caption, int number, bool isEntry)> onFound;
