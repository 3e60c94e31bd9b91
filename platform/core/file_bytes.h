// The bytes of a drawing file while it is read. Those of a very large one aren't copied into memory where nobody can write
// to the file meanwhile: the system takes longer to find so much memory than to lend the file. For others it is the
// reverse, as each page that it lends costs time when it is first looked at.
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
