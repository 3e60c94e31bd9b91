// Whoever writes over a file or removes it asks before (wouldReplace of core/path.h). Tests hear of those who don't.
#pragma once
#include <string>

extern void (*replacedUnasked)(const std::string& nativePath);
