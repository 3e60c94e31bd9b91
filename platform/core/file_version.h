// Tells whether a file has changed since it was read.
#pragma once
#include <sys/stat.h>

#include <cstdint>
#include <string>
#include <string_view>

#include "core/text.h"

// Differs after each change of contents, and also after renaming or new permissions: for callers that then merely read
// the file again.
inline std::string fileVersion(const struct stat& file) {
  std::string version;
  for (const auto number :
       {int64_t(file.st_dev), int64_t(file.st_ino), int64_t(file.st_size), int64_t(file.st_mtim.tv_sec),
        int64_t(file.st_mtim.tv_nsec), int64_t(file.st_ctim.tv_sec), int64_t(file.st_ctim.tv_nsec)})
    version += std::to_string(number) + ' ';
  return version;
}
std::string fileVersion(std::wstring_view path);  // empty for a missing file

std::string sha256(std::string_view bytes);

// Remembers size and date of a file, to notice later that another program has saved it.
struct FileStamp {
  FileStamp() = default;
  explicit FileStamp(const OdString& path);
  bool isReplaced() const { return isReplaced(path); }  // false if the file is gone
  bool isReplaced(const OdString& movedTo) const;       // the same if its folder was renamed

  OdString path;
  std::string sizeAndDate;  // empty for a missing file
};
