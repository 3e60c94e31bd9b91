// A .dwg file for all programs also holds the drawing in our own form, behind what they read: they pass over it, and
// what they save lacks it. So nothing gets lost here that their version can't hold, and it opens as fast. A DXF file
// has it where it can't hold in each object what many share. The checksum finds honest changes: who means to deceive
// can put two drawings into one file, until it is saved anew.
#pragma once
#include <iosfwd>
#include <string>

void appendOwnCopy(std::string& file, std::string_view own);
std::string_view ownCopyIn(std::string_view file);  // empty when there is none, or another program changed the rest
bool hasOwnCopy(std::istream& file);                // quick
size_t sizeWithoutOwnCopy(std::string_view file);
