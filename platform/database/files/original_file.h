// The .dwg file that a drawing was read from, as it was then. It may have been replaced on the disk meanwhile.
#pragma once
#include <set>
#include <string>
#include <vector>

using DwgClassNames = std::set<std::string, std::less<>>;  // as in DXF

class OriginalFile {
 public:
  OriginalFile(std::string_view file, DwgClassNames classes);
  std::string contents() const;
  std::string_view mark() const { return mark_; }            // tells its version
  const DwgClassNames& classes() const { return classes_; }  // that it lists

 private:
  std::vector<std::string> pages_;  // compressed, unless the file was already
  std::string mark_;
  DwgClassNames classes_;
  size_t size_ = 0;
  bool isPacked_ = false;
};
