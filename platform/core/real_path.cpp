#include "core/real_path.h"

#include <fcntl.h>
#include <unistd.h>

#include "core/network_disk.h"
#include "core/path.h"

namespace fs = std::filesystem;

fs::path realPath(const fs::path& native) {
  std::error_code error;
  const fs::path real = diskAnswers(native) ? fs::weakly_canonical(native, error) : native;
  return error ? native : real;
}

FoundInPlace::FoundInPlace(const OdString& path) {
  if (fileExists(path)) file_ = open(nativePath(path).c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
}
FoundInPlace::~FoundInPlace() {
  if (file_ >= 0) close(file_);
}
OdString FoundInPlace::path() const { return visiblePath("/proc/self/fd/" + std::to_string(file_)); }
OdString FoundInPlace::place() const {
  std::error_code none;
  return file_ < 0 ? OdString() : visiblePath(fs::read_symlink(nativePath(path()), none).native());
}

OdString realPath(const OdString& path) { return visiblePath(realPath(fs::path(nativePath(path))).native()); }
