#include "core/file_version.h"

#include <zlib.h>

#include "core/file_bytes.h"
#include "core/network_disk.h"
#include "core/path.h"

std::string fileVersion(std::wstring_view path) {
  const std::string native = nativePath(path);
  struct stat file;
  return diskAnswers(native) && stat(native.c_str(), &file) == 0 ? fileVersion(file) : std::string();
}

static int32_t checksumOf(const OdString& path) {
  const FileBytes file(path);
  return int32_t(crc32_z(0, reinterpret_cast<const Bytef*>(file.all().data()), file.all().size()));
}

SeenFile::SeenFile(const OdString& path) { isReplaced(path), checksum = lastChecksum_; }

bool SeenFile::isReplaced(const OdString& path) {
  const std::string now = fileVersion(path);
  if (std::exchange(lastVersion_, now) != now) lastChecksum_ = checksumOf(path);
  return !now.empty() && lastChecksum_ != checksum;
}
