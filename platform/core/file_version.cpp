#include "core/file_version.h"

#include <zlib.h>

#include <future>

#include "core/file_bytes.h"
#include "core/network_disk.h"
#include "core/path.h"

#include <glib.h>  // last: it defines TRUE

std::string fileVersion(std::wstring_view path) {
  const std::string native = nativePath(path);
  struct stat file;
  return diskAnswers(native) && stat(native.c_str(), &file) == 0 ? fileVersion(file) : std::string();
}

// That of a large file is the sum of those of its halves, which several threads make.
static std::string sumOf(std::string_view bytes) {
  constexpr size_t large = 8 << 20;
  if (bytes.size() > large) {
    const size_t half = bytes.size() / 2;
    std::future<std::string> second = std::async(sumOf, bytes.substr(half));
    const std::string first = sumOf(bytes.substr(0, half));
    return sumOf(first + second.get());
  }
  const std::unique_ptr<char, decltype(&g_free)> sum(
      g_compute_checksum_for_data(G_CHECKSUM_SHA256, reinterpret_cast<const guchar*>(bytes.data()), bytes.size()),
      g_free);
  return sum.get();
}

static std::string contentsOf(const OdString& path) {
  const FileBytes file(path);
  const std::string_view bytes = file.all();
  const auto checksum = int32_t(crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size()));
  return std::to_string(checksum) + ' ' + sumOf(bytes);
}

SeenFile::SeenFile(const OdString& path) { isReplaced(path), contents = lastContents_; }

bool SeenFile::isReplaced(const OdString& path) {
  const std::string now = fileVersion(path);
  if (std::exchange(lastVersion_, now) != now) lastContents_ = contentsOf(path);
  return !now.empty() && !lastContents_.starts_with(contents);
}
