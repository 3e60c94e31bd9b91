// Where input comes from, line by line: the keyboard, a script or a test. The command line takes it, or an open window.
#pragma once
#include <functional>
#include <string>

#include "editor/input_queue.h"

// Asked whenever something waits for input; false at the end of it. Lines that begin with ; are remarks, except where a
// text for the drawing is asked for.
void takeLinesFrom(std::function<bool(std::string& line)> next);

bool answersRanOut();  // a window waited for one that didn't come
