// Automates modal windows for scripts and for users at the console. Each line is one action:
//
//   press 1009            enter 1004 12.5       choose 1854 2         choose 1854 "Send to back"
//   press "OK"            enter "X:" 12.5       tick 1018 off         tick 375 2 on
//   click 375 2 1         double 375 2          right 375 2           hover 1009          enter 375 2 1 Walls
//   click 375 column Name   widen 375 Name 150   drag 375 2 to 376 0   click 300 at 20 35   drop plan.dxf to 45
//   drag 375 2 to drawing   drags out of the window
//   show  show 375        picture FILE.png      key Alt+F  wait 500   ok  cancel  close
//   Yes                   the caption of a button, or its beginning; Enter and ^C are these keys
//   {shift} click 375 4   {ctrl} press 12       with these keys held
//
// Controls are given by number, by caption, or by the label before them. Entries, rows and columns are counted from 0.
// All actions are sent through the message queue, like real keys and mouse events. "hover" prints the tooltip, "\n"
// starts a new line in a multi-line edit.
#pragma once
#include <functional>

#include "core/text.h"
#include "core/wintypes.h"

enum class ScriptLine { kLine, kNothingYet, kEnd };
// Supplies the lines while a modal window is open. When there are no more lines, the window is cancelled.
using ScriptLines = std::function<ScriptLine(OdString& line)>;
void setScriptLines(ScriptLines lines);
// Queues lines that are used before all others: tests call this before they open a window.
void queueWindowLines(std::initializer_list<std::wstring_view> lines);

// Performs one action on the window. Returns an empty string on success, else the error message.
OdString actOnWindow(HWND window, std::wstring_view line);
// Performs an action on a palette, which has no modal loop, and processes all resulting messages. Prints errors.
void actOnPalette(HWND palette, std::wstring_view line);
// Called by the modal loop when it is idle. Returns false if there is nothing to do but wait for the next event.
bool continueScript(HWND window);
// Number of actions that have failed so far.
int failedActions();
int unansweredWindows();  // windows cancelled because the script had no more lines
// Lists the controls with their numbers, captions and contents; printed by "show".
OdString describeWindow(HWND window);
