// Command line options.
#pragma once
#include <string>
#include <vector>

#include "core/translation.h"

struct Options {
  std::string drawing;  // drawing to open; empty: a new one
  std::string script;   // file with commands and answers; empty: read the keyboard
  std::string save;     // save the drawing to this file at the end
  std::string picture;  // write an image of the drawing to this file at the end
  std::string dialog;   // render this dialog layout file, or a folder of them, instead of the drawing
  std::string profile;  // settings folder; empty: that of the user
  std::string language = "en";
  std::vector<std::string> projects;  // folders whose drawings may use each other's files (core/allowed_files.h)
  bool console = false;               // don't open a window
  bool stops = false;                 // end the script at the first refused answer
  bool dark = false;                  // dark colours for windows
  bool help = false;
};

// Throws std::runtime_error with a message of one line.
Options parseOptions(int count, char** arguments);
extern const char* const helpText;
extern const Text typingHelp;  // for the console
