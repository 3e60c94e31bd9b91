// Names of objects that aren't in the drawing that holds them: they lead nowhere once the other drawing is closed.
#pragma once
#include <string>

// The first one in any open drawing; empty when there is none.
std::string strayName();
