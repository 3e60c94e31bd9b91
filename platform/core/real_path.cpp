#include "core/real_path.h"

#include "core/network_disk.h"
#include "core/path.h"

namespace fs = std::filesystem;

fs::path realPath(const fs::path& native) {
  std::error_code error;
  const fs::path real = diskAnswers(native) ? fs::weakly_canonical(native, error) : native;
  return error ? native : real;
}

OdString realPath(const OdString& path) { return visiblePath(realPath(fs::path(nativePath(path))).native()); }
