// Asks the user before text files and tables are read or written that a drawing or a list names outside its folder:
// core/allowed_files.h. Scripts aren't asked: a line names the files, and the script fails.
#pragma once
#include "core/allowed_files.h"

// One question about these and all others that the current drawing names.
bool askToRead(const std::vector<NamedFile>& files);
bool askToWrite(const std::vector<NamedFile>& files);
