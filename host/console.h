// The person at the keyboard: text goes out, lines come in, with editing and the history of earlier ones.
#pragma once
#include <deque>
#include <string>

class Console {
 public:
  explicit Console(const std::string& historyFile);  // none: the history ends with the program
  ~Console();

  void print(const std::string& text);
  // Waits while palettes, timers and other threads go on. Ctrl+C gives "^C", Ctrl+D quits. False when the
  // keyboard is gone.
  bool readLine(std::string& line);

 private:
  bool askToRun(std::string& line);  // several that were pasted
  std::string historyFile_;
  std::deque<std::string> lines_;  // that were pasted and are still to be typed
  std::string prompt_;             // what stands on the last line, so that editing can draw it again
};
