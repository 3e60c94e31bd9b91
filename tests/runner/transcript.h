// Runs a test that is written as a command line session: the input, and the expected output and objects.
// tests/README.md describes the format.
#pragma once
#include <string>

// Prints the difference with its line number and returns false on failure.
bool runTranscript(const std::string& path);
