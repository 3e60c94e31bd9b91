// Feeds input line by line from the keyboard, a script or a test to the command line or an open window.
#pragma once
#include <functional>
#include <string>

#include "editor/input_queue.h"

// `next` is called whenever input is needed and returns false at its end. Lines that begin with ";" are comments,
// except when the prompt asks for text of the drawing.
void takeLinesFrom(std::function<bool(std::string& line)> next);

bool answersRanOut();  // a window waited for input, but there was none left
