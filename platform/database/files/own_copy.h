// Standard .dwg files also contain the drawing in our own format, after the data that other programs read. It preserves
// what the version can't store, and loads faster. Other programs ignore it and drop it when they save. DXF files
// contain it only if repeating shared data in each object would take too much space. The checksum detects changes by
// other programs, not deliberate manipulation.
#pragma once
#include <iosfwd>
#include <string>

void appendOwnCopy(std::string& file, std::string_view own);
// Empty if there is none, or if another program has changed the file.
std::string_view ownCopyIn(std::string_view file);
bool hasOwnCopy(std::istream& file);  // without reading the whole file
size_t sizeWithoutOwnCopy(std::string_view file);
