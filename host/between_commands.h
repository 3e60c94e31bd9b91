// Saves the drawing while a command waits for an answer. The file contains what would be left if the user closed the
// program now: everything drawn and typed so far, but no changes that the command would revert.
//
// For this, a forked process ends the command; the command in the running program isn't affected. If that fails or
// takes too long, the drawing is saved as it was at the last prompt.
#pragma once
#include <functional>

// Call it in a child process (core/child_process.h). Forks once more, runs `work` there after the command has ended,
// and exits with its result. Only returns in that fork, where the caller has to return to the prompt at once.
void runBetweenCommands(std::function<int()> work);
