// What the program is called with.
#pragma once
#include <string>
#include <vector>

#include "core/translation.h"

struct Options {
  std::string drawing;  // to open; empty: a new one
  std::string script;   // answers come from this file; empty: from the keyboard
  std::string save;     // the drawing is written here afterwards
  std::string picture;  // and drawn here
  std::string dialog;   // a layout file or a folder of them: drawn instead
  std::string profile;  // folder of the settings; empty: that of the user
  std::string language = "en";
  std::vector<std::string> projects;  // folders: core/allowed_files.h
  bool console = false;               // no window, even with a desktop
  bool stops = false;                 // a script ends at the first refused answer
  bool dark = false;                  // windows have dark colours
  bool help = false;
};

// Throws std::runtime_error with one line that says what is wrong.
Options parseOptions(int count, char** arguments);
extern const char* const helpText;  // of the command line
extern const Text typingHelp;       // of the console
