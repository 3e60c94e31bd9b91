// How the pages of .dwg files since 2004 are packed: runs of bytes, and copies of what came before.
#pragma once
#include <string>

std::string packPage(std::string_view page);
