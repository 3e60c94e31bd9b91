// Saves the drawing at the prompts of commands, as the automatic copies do, and reports unfinished and missing objects
// in these files. tools/trouble/saves-at-prompts enables this with the environment variable SAVES_AT_PROMPTS, which
// contains the folder for the reports.
#pragma once
#include <functional>
#include <string>

using TakeLine = std::function<bool(std::string& line)>;
// Wraps `next` to do this before each line, and splits lines with several answers. Returns `next` without the variable.
TakeLine savingAtPrompts(const std::string& test, TakeLine next);
