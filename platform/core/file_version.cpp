#include "core/file_version.h"

#include "core/network_disk.h"
#include "core/path.h"
#include "core/real_path.h"

#include <glib.h>  // include last, since it defines TRUE

std::string fileVersion(std::wstring_view path) {
  const std::string native = nativePath(path);
  struct stat file;
  return diskAnswers(native) && stat(native.c_str(), &file) == 0 ? fileVersion(file) : std::string();
}

bool OpenedFile::isReplaced() const {
  const std::string now = path.empty() ? std::string() : fileVersion(path);
  return !now.empty() && now != version;
}

std::string sha256(std::string_view bytes) {
  const std::unique_ptr<char, decltype(&g_free)> sum(
      g_compute_checksum_for_data(G_CHECKSUM_SHA256, reinterpret_cast<const guchar*>(bytes.data()), bytes.size()),
      g_free);
  return sum.get();
}

static std::string stateOf(const OdString& path) {
  const std::string native = nativePath(path);
  struct stat file;
  if (!diskAnswers(native) || stat(native.c_str(), &file)) return {};
  return std::to_string(file.st_size) + ' ' + std::to_string(file.st_mtim.tv_sec) + ' ' +
         std::to_string(file.st_mtim.tv_nsec);
}

FileStamp::FileStamp(const OdString& path) : state(stateOf(path)) {}

bool FileStamp::isReplaced(const OdString& path) const {
  const std::string now = stateOf(path);
  return !now.empty() && now != state;
}
