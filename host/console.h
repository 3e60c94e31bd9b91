// Command line in a terminal: prints output and reads lines, with editing and history.
#pragma once
#include <deque>
#include <string>

class Console {
 public:
  explicit Console(const std::string& historyFile);  // if empty, the history isn't saved
  ~Console();

  void print(const std::string& text);
  // Waits for a line while palettes, timers and other threads continue. Ctrl+C returns "^C", Ctrl+D quits. Returns
  // false when the terminal is gone.
  bool readLine(std::string& line);

 private:
  bool askToRun(std::string& line);  // for several pasted lines
  std::string historyFile_;
  std::deque<std::string> lines_;  // pasted lines that haven't run yet
  std::string prompt_;             // current last line of the output, which Readline redraws while editing
};
