// Saves the drawing while a command waits for an answer: as it would be if the user closed the program now, with what is
// finished, drawn and typed, and without what the command has only begun.
//
// A copy of the process ends the command, so that the command itself isn't disturbed. If that fails or takes too long,
// the drawing is saved as it was at the last prompt.
#pragma once
#include <functional>

// Call it in a child process (core/child_process.h). Runs `work` between commands and exits with its result. Returns
// only in the copy, where the caller has to return to the prompt at once.
void runBetweenCommands(std::function<int()> work);
