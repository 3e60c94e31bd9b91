// What happens while work takes long (core/user_break.h), or a network disk doesn't answer (core/network_disk.h).
#pragma once
#include <string>

#include "core/text.h"

void tellAtOnce(const OdString& text);  // in a window, before work that shows nothing until it is done
void tellThatItTakesLong();
bool tellOfSilentDisk(const std::string& disk, double seconds, double silentSeconds);  // until Esc is pressed
bool waitBriefly(const std::string& disk, double seconds, double silentSeconds);       // nobody can be told yet

// What the user hasn't asked for doesn't hold him up.
class InBackground {
 public:
  InBackground();
  ~InBackground();
  InBackground(const InBackground&) = delete;

 private:
  bool (*const before_)(const std::string& disk, double seconds, double silentSeconds);
};
