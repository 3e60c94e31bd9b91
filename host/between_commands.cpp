/*
 * Forks the calling process to cancel the pending command there, lets only that fork return to the
 * prompt, and runs the work in it when its input ends; any exit status but 0 makes the waiting
 * process run the work itself.
 */
#include "between_commands.h"

#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "core/child_process.h"
#include "core/path.h"
#include "database/undoable_state.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/session.h"
#include "signals.h"

static std::function<int()> atEnd;

// Ends the command as if the user had closed the program.
static void endCommands(std::function<int()> work) {
  constexpr unsigned mostSeconds = 20;
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  alarm(mostSeconds);
  const int nowhere = open("/dev/null", O_WRONLY);
  for (int output : {STDOUT_FILENO, STDERR_FILENO}) dup2(nowhere, output);
  atEnd = std::move(work);
  onInputEnd = [] {
    keepsFiles = false;
    for (const auto& document : kvDocManagerPtr()->documents()) markConsistent(*document->database());
    // The time limit covers only the ending of the command, so a slow save isn't killed by the
    // alarm.
    alarm(0);
    _exit(atEnd());
  };
  keepsFiles = true;
  session().input.clear();
  session().isClosing = true;
  signals().hungUp = 1;
}

void runBetweenCommands(std::function<int()> work) {
  if (isMainThread() && session().isBusy()) {
    const pid_t copy = fork();
    if (copy == 0) return endCommands(std::move(work));
    int status = 1;
    // A signal can interrupt the wait. If the fork failed, status is still 1 and the work runs
    // below.
    while (copy > 0 && waitpid(copy, &status, 0) < 0 && errno == EINTR) {
    }
    if (status == 0) _exit(0);
  }
  _exit(work());
}
