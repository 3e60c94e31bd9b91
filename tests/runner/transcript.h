// A test told as a session at the command line: what is typed, and what comes of it. tests/README.md tells the
// notation.
#pragma once
#include <string>

// False after printing what differs, with the line of the file.
bool runTranscript(const std::string& path);
