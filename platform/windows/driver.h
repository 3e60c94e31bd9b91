// Works on modal windows for a script or a person at the console, one line for each action:
//
//   press 1009            enter 1004 12.5       choose 1854 2         choose 1854 "Send to back"
//   press "OK"            enter "X:" 12.5       tick 1018 off         tick 375 2 on
//   click 375 2 1         double 375 2          right 375 2           hover 1009          enter 375 2 1 Walls
//   click 375 column Name   widen 375 Name 150   drag 375 2 to 376 0   click 300 at 20 35   drop plan.dxf to 45
//   drag 375 2 to drawing   off the window
//   show  show 375        picture FILE.png      key Alt+F  wait 500   ok  cancel  close
//   Yes                   the caption of a button, or its beginning; Enter and ^C are these keys
//   {shift} click 375 4   {ctrl} press 12       with these keys held
//
// A control goes by its number, its caption, or the label before it. Entries, rows and columns are counted from 0.
// Everything goes through the message queue, like keys and mouse. "hover" prints the tip of the place, "\n" begins a
// new line in an edit that has several.
#pragma once
#include <functional>

#include "core/text.h"
#include "core/wintypes.h"

enum class WindowLine { kLine, kNothingYet, kEnd };
// Where the lines come from while a modal window is shown. At the end of them the window is cancelled.
using WindowLines = std::function<WindowLine(OdString& line)>;
void setWindowLines(WindowLines lines);
// A person is told each time which window waits, and how to see what it holds.
void askInWindows(bool on);
bool isPersonAsked();
// Lines that go before all others: how a test answers the windows to come.
void answerWindows(std::initializer_list<std::wstring_view> lines);

// One action on the window. An empty result is success, else what stood in the way.
OdString actOnWindow(HWND window, std::wstring_view line);
// The same on a palette, which has no loop of its own: with all that follows from it. What stood in the way is printed.
void workOnPalette(HWND palette, std::wstring_view line);
// Called by the loop of a modal window when nothing else is to do; false: wait for the next event.
bool driveWindow(HWND window);
// How many actions have failed so far.
int failedActions();
int unansweredWindows();  // cancelled, since no line was left for them
// The controls with their numbers, captions and contents, as "show" prints them.
OdString describeWindow(HWND window);
