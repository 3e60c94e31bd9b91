// The .dwg file that a drawing was read from, as it was then. It may have been replaced on the disk meanwhile.
#pragma once
#include <string>
#include <vector>

class OriginalFile {
 public:
  explicit OriginalFile(std::string_view file);
  std::string contents() const;
  std::string_view mark() const { return mark_; }  // tells its version

 private:
  std::vector<std::string> pages_;  // compressed, unless the file was already
  std::string mark_;
  size_t size_ = 0;
  bool isPacked_ = false;
};
