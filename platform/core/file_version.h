// Tells whether a file is still the one that was read. Its date alone doesn't: archives give all their files the same
// one, and copies keep it. Nobody can set the time of the last change.
#pragma once
#include <sys/stat.h>

#include <cstdint>
#include <string>
#include <string_view>

#include "core/text.h"

// Another one after each change, sometimes also without: for who would only read the file again.
inline std::string fileVersion(const struct stat& file) {
  std::string version;
  for (const auto number :
       {int64_t(file.st_dev), int64_t(file.st_ino), int64_t(file.st_size), int64_t(file.st_mtim.tv_sec),
        int64_t(file.st_mtim.tv_nsec), int64_t(file.st_ctim.tv_sec), int64_t(file.st_ctim.tv_nsec)})
    version += std::to_string(number) + ' ';
  return version;
}
std::string fileVersion(std::wstring_view path);  // empty when there is none

// A file that is read now, to notice when others put a new version in its place.
struct OpenedFile {
  OpenedFile() = default;
  explicit OpenedFile(const OdString& path) : path(path), version(fileVersion(path)) {}
  bool isReplaced() const;  // not by nothing
  OdString path;
  std::string version;
};

std::string sha256(std::string_view bytes);  // a sum that nobody can make come out the same
std::string sumOf(std::string_view bytes);   // such a one, for large ones quicker

// A file as it is now, to tell the user later whether something else lies there.
class SeenFile {
 public:
  SeenFile() = default;
  explicit SeenFile(const OdString& path);
  bool isReplaced(const OdString& path) const;  // not by nothing, nor by the same once more

  // A checksum and, behind a space, the sum of above. What earlier builds noted has only the first, and they go on
  // reading that.
  std::string contents = "0";
};
