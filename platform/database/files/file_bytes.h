// The bytes of a drawing file while it is read. Those of a large one lie in large pages: to touch each small page for the
// first time, be it of the file or of usual memory, takes longer than to copy them.
#pragma once
#include <string>

#include "core/text.h"

class FileBytes {
 public:
  explicit FileBytes(const OdString& path);
  ~FileBytes();
  FileBytes(const FileBytes&) = delete;
  bool isRead() const { return isRead_; }
  std::string_view all() const { return memory_ ? std::string_view(bytes_, size_) : small_; }

 private:
  bool readLarge(const OdString& path);
  bool takeMemory(size_t size);

  void* memory_ = nullptr;
  size_t memorySize_ = 0;
  char* bytes_ = nullptr;  // within the memory
  size_t size_ = 0;
  std::string small_;
  bool isRead_ = false;
};
