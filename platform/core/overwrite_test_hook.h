// Test hook: called when a file is overwritten or removed without a preceding noteExistingFile() (core/path.h).
#pragma once
#include <string>

extern void (*onUnconfirmedOverwrite)(const std::string& nativePath);
