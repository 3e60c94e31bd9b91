#include "core/real_path.h"

#include <filesystem>

#include "core/network_disk.h"
#include "core/path.h"

OdString realPath(const OdString& path) {
  const std::string native = nativePath(path);
  std::error_code error;
  const std::string real = diskAnswers(native) ? std::filesystem::weakly_canonical(native, error).string() : native;
  return error ? path : visiblePath(real);
}
