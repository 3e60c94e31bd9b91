#include "core/file_bytes.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include "core/memory_budget.h"
#include "core/network_disk.h"
#include "core/path.h"

FileBytes::FileBytes(const OdString& path) { isRead_ = map(path) || readFile(path, copy_); }

FileBytes::~FileBytes() {
  if (mapped_) munmap(const_cast<char*>(mapped_), size_);
  if (file_ >= 0) close(file_);
}

// End of the data before a trailing hole, which would read as gigabytes of zeros.
static off_t endOfData(int file, off_t size) {
  off_t hole = size;
  for (off_t data = 0; data >= 0; data = lseek(file, hole, SEEK_DATA)) {
    hole = lseek(file, data, SEEK_HOLE);
    if (hole < 0 || hole >= size) return size;  // not every file system supports SEEK_HOLE
  }
  return hole;
}

// If a mapped file were truncated, access to its pages would end the program (SIGBUS). A read lease makes writers wait
// until we are done. Where no lease is possible (some network drives, a file open for writing) the file is copied
// instead.
bool FileBytes::map(const OdString& path) {
  constexpr off_t worthwhile = 4 << 20;
  const std::string native = nativePath(path);
  if (isOnNetwork(native)) return false;
  file_ = open(native.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
  struct stat status;
  if (file_ < 0 || fstat(file_, &status) != 0 || !S_ISREG(status.st_mode) || status.st_size < worthwhile) return false;
  // The default signal for a broken lease would end the program; SIGURG is ignored.
  if (fcntl(file_, F_SETSIG, SIGURG) != 0 || fcntl(file_, F_SETLEASE, F_RDLCK) != 0) return false;
  if (fstat(file_, &status) != 0 || status.st_size < worthwhile) return false;
  const auto size = size_t(std::max<off_t>(endOfData(file_, status.st_size), 1));
  if (double(size) > availableMemory()) return false;  // sparse files can have any size, and all of it would be hashed
  void* const mapped = mmap(nullptr, size, PROT_READ, MAP_PRIVATE | MAP_POPULATE, file_, 0);
  if (mapped == MAP_FAILED) return false;
  mapped_ = static_cast<const char*>(mapped);
  size_ = size;
  return true;
}
