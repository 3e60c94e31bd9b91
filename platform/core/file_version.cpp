#include "core/file_version.h"

#include <zlib.h>

#include <future>

#include "core/file_bytes.h"
#include "core/network_disk.h"
#include "core/path.h"
#include "core/real_path.h"
#include "core/thread_lock.h"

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

// Large data is halved recursively, the halves are hashed in parallel, and the hash is that of both hashes.
std::string sumOf(std::string_view bytes) {
  constexpr size_t large = 8 << 20;
  if (bytes.size() <= large) return sha256(bytes);
  const size_t half = bytes.size() / 2;
  std::future<std::string> second = std::async(sumOf, bytes.substr(half));
  const std::string first = sumOf(bytes.substr(0, half));
  return sumOf(first + second.get());
}

// Checksum and hash of the contents, empty for a missing file. Cached until the file changes.
static std::string contentsOf(const OdString& path) {
  static ThreadLock guard;
  static std::map<OdString, std::pair<std::string, std::string>> known;  // path → file version, checksums
  const std::string version = fileVersion(path);
  if (version.empty()) return {};
  std::unique_lock lock(guard);
  if (const auto& [before, contents] = known[path]; before == version) return contents;
  lock.unlock();
  const FileBytes file(path);
  const std::string_view bytes = file.all();
  const auto checksum = int32_t(crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size()));
  const std::string contents = std::to_string(checksum) + ' ' + sumOf(bytes);
  lock.lock();
  known[path] = {version, contents};
  return contents;
}

SeenFile::SeenFile(const OdString& path) {
  if (const std::string now = contentsOf(path); !now.empty()) contents = now;
}

bool SeenFile::isReplaced(const OdString& path) const {
  const std::string now = contentsOf(path);
  return !now.empty() && !now.starts_with(contents);
}
