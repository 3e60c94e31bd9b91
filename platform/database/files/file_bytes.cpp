#include "database/files/file_bytes.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <utility>

#include "core/network_disk.h"
#include "core/path.h"

FileBytes::FileBytes(const OdString& path) { isRead_ = readLarge(path) || readFile(path, small_); }

FileBytes::~FileBytes() {
  if (memory_) munmap(memory_, memorySize_);
}

bool FileBytes::takeMemory(size_t size) {
  constexpr size_t page = 2 << 20;
  memorySize_ = (size / page + 2) * page;
  void* const memory = mmap(nullptr, memorySize_, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (memory == MAP_FAILED) return false;
  memory_ = memory;
  bytes_ = static_cast<char*>(memory) + (page - reinterpret_cast<uintptr_t>(memory) % page) % page;
  madvise(bytes_, memorySize_ - page, MADV_HUGEPAGE);  // where there are none, small ones do
  return true;
}

bool FileBytes::readLarge(const OdString& path) {
  constexpr off_t worthwhile = 1 << 20;
  const std::string native = nativePath(path);
  if (isOnNetwork(native)) return false;
  const int file = open(native.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
  if (file < 0) return false;
  struct stat status;
  const bool isLarge = fstat(file, &status) == 0 && S_ISREG(status.st_mode) && status.st_size >= worthwhile;
  ssize_t count = isLarge && takeMemory(size_t(status.st_size)) ? 1 : -1;
  while (count > 0 && size_ < size_t(status.st_size)) {
    count = read(file, bytes_ + size_, size_t(status.st_size) - size_);
    if (count > 0) size_ += size_t(count);
    if (count < 0 && errno == EINTR) count = 1;
  }
  close(file);
  if (count < 0 && memory_) munmap(std::exchange(memory_, nullptr), memorySize_);
  return memory_;
}
