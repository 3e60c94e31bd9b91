// The contents of a drawing file while it is read. Very large files are memory-mapped if nobody can write to them
// meanwhile, which is faster than allocating that much memory. Smaller files are copied, as the page faults of a
// mapping cost more.
#pragma once
#include <string>

#include "core/text.h"

class FileBytes {
 public:
  explicit FileBytes(const OdString& path);
  ~FileBytes();
  FileBytes(const FileBytes&) = delete;
  bool isRead() const { return isRead_; }
  std::string_view all() const { return mapped_ ? std::string_view(mapped_, size_) : copy_; }

 private:
  bool map(const OdString& path);

  int file_ = -1;
  const char* mapped_ = nullptr;
  size_t size_ = 0;
  std::string copy_;
  bool isRead_ = false;
};
