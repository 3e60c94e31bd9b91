// Saves the drawing at the prompts of commands, as the automatic copies do, and reports what these files contain too
// much, and what they lack. tools/trouble/saves-at-prompts starts it with the variable SAVES_AT_PROMPTS, the folder for
// the reports.
#pragma once
#include <functional>
#include <string>

using TakeLine = std::function<bool(std::string& line)>;
// Does this before each line that `next` returns, with one line for each answer. Without the variable returns `next`.
TakeLine savingAtPrompts(const std::string& test, TakeLine next);
