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

std::string sha256(std::string_view bytes) {
  const std::unique_ptr<char, decltype(&g_free)> sum(
      g_compute_checksum_for_data(G_CHECKSUM_SHA256, reinterpret_cast<const guchar*>(bytes.data()), bytes.size()),
      g_free);
  return sum.get();
}

static std::string sizeAndDateOf(const OdString& path) {
  const std::string native = nativePath(path);
  struct stat file;
  if (!diskAnswers(native) || stat(native.c_str(), &file)) return {};
  return std::to_string(file.st_size) + ' ' + std::to_string(file.st_mtim.tv_sec) + ' ' +
         std::to_string(file.st_mtim.tv_nsec);
}

FileStamp::FileStamp(const OdString& path) : path(path), sizeAndDate(sizeAndDateOf(path)) {}

bool FileStamp::isReplaced(const OdString& movedTo) const {
  const std::string now = sizeAndDateOf(movedTo);
  return !now.empty() && now != sizeAndDate;
}
