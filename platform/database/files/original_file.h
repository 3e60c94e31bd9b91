// The .dwg or DXF file that a drawing was read from, as it was then. It may have been replaced on the disk meanwhile.
#pragma once
#include <set>
#include <string>

using DwgClassNames = std::set<std::string, std::less<>>;  // as in DXF

struct OriginalFile {
  std::string contents;
  std::string mark;       // tells its kind and version
  DwgClassNames classes;  // that it lists
};
