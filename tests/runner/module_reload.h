// Loads and unloads the command module many times, to check that it unregisters everything.
#pragma once

// Prints what is still registered and returns false on failure.
bool unloadsCompletely();
