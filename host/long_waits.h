// User interface for long operations (core/user_break.h) and network disks that don't respond (core/network_disk.h).
#pragma once
#include <string>

#include "core/text.h"

// In a window: prints and shows the text before an operation that blocks the program.
void printImmediately(const OdString& text);
void printLongOperationHint();
// Waits until the user presses Esc.
bool waitForSilentDisk(const std::string& disk, double seconds, double silentSeconds);
// For the start of the program, when there is no window yet.
bool waitBriefly(const std::string& disk, double seconds, double silentSeconds);

// RAII guard for work that the user hasn't asked for: it doesn't wait for slow disks.
class InBackground {
 public:
  InBackground();
  ~InBackground();
  InBackground(const InBackground&) = delete;

 private:
  bool (*const before_)(const std::string& disk, double seconds, double silentSeconds);
};
