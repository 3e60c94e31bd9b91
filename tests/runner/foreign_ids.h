// Finds object ids that refer to an object in another drawing: they would dangle after that drawing is closed.
#pragma once
#include <string>

// Searches all open drawings and describes the first such id. Returns an empty string if there is none.
std::string findForeignId();
