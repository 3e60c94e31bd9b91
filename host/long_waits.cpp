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

// Windows that were covered show up again, and the desktop doesn't take the program for dead. What is typed meanwhile
// comes afterwards.
static void keepWindowsShown() {
  constexpr int some = 50;
  for (int i = 0; screen() && i < some; ++i) screen()->wait(nullptr, 0, 0);
}

static const wchar_t* endKey() { return screen() ? L"Esc" : L"Ctrl+C"; }

static void tell(const OdString& text) {
  kvutPrintf(L"%s", text);
  showWaitingPrompt();                                                 // work that only shows the drawing, for one
  screen() ? commandLineWindow()->UpdateWindow() : kvutPrintf(L"\n");  // a terminal shows whole lines
}

void tellAtOnce(const OdString& text) {
  if (!screen()) return;
  tell(text);
  keepWindowsShown();
}

// Once for all that follows without a pause, however it is divided.
void tellThatItTakesLong() {
  using Clock = std::chrono::steady_clock;
  static Clock::time_point last;
  if (Clock::now() - std::exchange(last, Clock::now()) > std::chrono::seconds(1))
    tell(formatText(Text{0, L"\nThis takes a while. %s ends it."}, endKey()));
  keepWindowsShown();
}

bool tellOfSilentDisk(const std::string& disk, double seconds, double) {
  static double last = 0;
  const bool isNew = seconds < last || last == 0;
  last = seconds;
  if (isNew)
    tell(formatText(Text{7113037, L"\nWaiting for the disk %s. %s goes on without it."}, fromUtf8(disk), endKey()));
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
