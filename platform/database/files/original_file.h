// The .dwg or DXF file that a drawing was read from, as it was then. It may have been replaced on the disk meanwhile.
#pragma once
#include <set>
#include <string>
#include <vector>

using DwgClassNames = std::set<std::string, std::less<>>;  // as in DXF

class OriginalFile {
 public:
  OriginalFile(std::string_view file, std::string_view mark, DwgClassNames classes);
  std::string contents() const;
  std::string_view plain() const { return pages_.front(); }  // the same for DXF files, which aren't compressed
  std::string_view mark() const { return mark_; }            // tells its kind and version
  const DwgClassNames& classes() const { return classes_; }  // that it lists

 private:
  std::vector<std::string> pages_;  // compressed if it is a .dwg file that wasn't yet
  std::string mark_;
  DwgClassNames classes_;
  size_t size_ = 0;
  bool isPacked_ = false;
};
