#include "console.h"

#include <editline/readline.h>
#include <signal.h>
#include <unistd.h>

#include <cstdio>
#include <optional>

#include "editor/input.h"
#include "windows/message_loop.h"

namespace {
std::optional<std::string> typed;
bool ended = false;
volatile sig_atomic_t interrupted = 0;

void take(char* line) {
  if (line) {
    typed = line;
    if (*line) add_history(line);
    free(line);
  } else {
    ended = true;
  }
  rl_callback_handler_remove();
}
}  // namespace

Console::Console(const std::string& historyFile) : historyFile_(historyFile) {
  using_history();
  stifle_history(1000);
  if (!historyFile_.empty()) read_history(historyFile_.c_str());
  struct sigaction action = {};
  action.sa_handler = [](int) {
    interrupted = 1;
    userBreak = 1;  // long work stops, too
  };
  sigaction(SIGINT, &action, nullptr);
}

Console::~Console() {
  if (!prompt_.empty()) print("\n");
}

void Console::print(const std::string& text) {
  const size_t lineStart = text.rfind('\n');
  prompt_ = lineStart == text.npos ? prompt_ + text : text.substr(lineStart + 1);
  fputs(text.c_str(), stdout);
  fflush(stdout);
}

bool Console::readLine(std::string& line) {
  const bool wasEnded = std::exchange(ended, false);
  typed.reset();
  fputs("\r", stdout);  // libedit draws the prompt itself
  rl_callback_handler_install(prompt_.c_str(), take);
  watchInput(STDIN_FILENO, rl_callback_read_char);
  pumpMessages([] { return typed || ended || interrupted; });
  unwatchInput(STDIN_FILENO);
  if (interrupted) {  // perhaps before the question was there
    interrupted = 0;
    rl_callback_handler_remove();
    typed = "^C";
    fputs("\n", stdout);
  }
  prompt_.clear();
  if (ended) {
    fputs("\n", stdout);
    line = "^C^CQUIT";  // asks about unsaved changes; at the next end nobody is there any more
    return !wasEnded;
  }
  line = *typed;
  if (!line.empty() && !historyFile_.empty()) write_history(historyFile_.c_str());
  return true;
}
