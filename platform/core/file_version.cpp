#include "core/file_version.h"

#include "core/network_disk.h"
#include "core/path.h"

std::string fileVersion(std::wstring_view path) {
  const std::string native = nativePath(path);
  struct stat file;
  return diskAnswers(native) && stat(native.c_str(), &file) == 0 ? fileVersion(file) : std::string();
}
