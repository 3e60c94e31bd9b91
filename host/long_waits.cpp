#include "long_waits.h"

#include <chrono>

#include "core/network_disk.h"
#include "core/text.h"
#include "core/translation.h"
#include "core/user_break.h"
#include "editor/prompt.h"
#include "windows/cwnd.h"
#include "windows/main_window.h"
#include "windows/screen.h"

// Repaints windows and responds to the desktop, which would otherwise consider the program dead. Typed input is kept
// for later.
static void keepWindowsShown() {
  constexpr int some = 50;
  for (int i = 0; screen() && i < some; ++i) screen()->wait(nullptr, 0, 0);
}

static const wchar_t* endKey() { return screen() ? L"Esc" : L"Ctrl+C"; }

static void print(const OdString& text) {
  kvutPrintf(L"%s", text);
  // With the prompt, for work such as redrawing during a prompt.
  showWaitingPrompt();
  screen() ? commandLineWindow()->UpdateWindow() : kvutPrintf(L"\n");  // terminals show complete lines only
}

void printImmediately(const OdString& text) {
  if (!screen()) return;
  print(text);
  keepWindowsShown();
}

// Prints the message once for a series of operations without a pause.
void printLongOperationHint() {
  using Clock = std::chrono::steady_clock;
  static Clock::time_point last;
  if (Clock::now() - std::exchange(last, Clock::now()) > std::chrono::seconds(1))
    print(formatText(Text{0, L"\nThis may take a while. Press %s to cancel."}, endKey()));
  keepWindowsShown();
}

bool waitForSilentDisk(const std::string& disk, double seconds, double) {
  static double last = 0;
  const bool isNew = seconds < last || last == 0;
  last = seconds;
  if (isNew)
    print(formatText(Text{0, L"\nWaiting for disk %s. Press %s to continue without it."}, fromUtf8(disk), endKey()));
  const bool goesOn = !isEscTyped();
  keepWindowsShown();
  if (!goesOn) last = 0;
  return goesOn;
}

bool waitBriefly(const std::string&, double, double silentSeconds) {
  constexpr double longest = 5;
  return silentSeconds < longest;
}

InBackground::InBackground() : before_(waitsForDisk) {
  if (before_) waitsForDisk = [](const std::string&, double, double) { return false; };
}
InBackground::~InBackground() { waitsForDisk = before_; }
