// Contents of the .dwg or DXF file that a drawing was read from. The file on the disk may have changed since.
#pragma once
#include <set>
#include <string>

using DwgClassNames = std::set<std::string, std::less<>>;  // DXF names of classes

struct OriginalFile {
  std::string contents;
  std::string mark;       // identifies its format and version
  DwgClassNames classes;  // listed in the file
};
