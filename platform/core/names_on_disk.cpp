#include "core/names_on_disk.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "core/equivalent_names.h"
#include "core/memory_budget.h"
#include "core/network_disk.h"
#include "core/thread_lock.h"

namespace paths {

bool hasDrive(std::wstring_view path) {
  return path.size() > 1 && path[1] == L':' && std::iswalpha(wint_t(path[0])) && path[0] < 128;
}

static constexpr wchar_t byteLetters = 0x10FE00;
static bool isByteLetter(wchar_t c) {
  const wchar_t byte = c - byteLetters;
  return (byte > 0 && byte < L' ') || byte == L'\\' || byte == L':' || (byte >= 0x7F && byte <= 0xFF);
}

OdString textOfName(std::string_view bytes) {
  OdString name = fromUtf8(bytes);
  const bool isWhole = name.find(L'\xFFFD') == name.npos || utf8(name) == bytes;
  const bool isText = isWhole && std::ranges::none_of(name, isByteLetter);
  if (!isText) name.assign(bytes.begin(), bytes.end());
  const bool seemsDrive = hasDrive(name);
  for (wchar_t& c : name)
    if (c < L' ' || c == 0x7F || c == L'\\' || (!isText && uint8_t(c) >= 0x80)) c = byteLetters + uint8_t(c);
  if (seemsDrive) name[1] += byteLetters;
  return name;
}

std::string bytesOfName(OdString name) {
  std::ranges::replace(name, L'\0', byteLetters);  // the system would take a zero as the end of the path
  if (std::ranges::none_of(name, isByteLetter)) return utf8(name);
  std::string bytes;
  for (const wchar_t& c : name) bytes += isByteLetter(c) ? std::string(1, char(c)) : utf8({&c, 1});
  return bytes;
}

OdString textOfPath(std::string_view path, wchar_t separator) {
  OdString text;
  for (size_t at = 0, end = 0; end != path.npos; at = end + 1) {
    end = path.find('/', at);
    text += textOfName(path.substr(at, end - at));
    if (end != path.npos) text += separator;
  }
  return text;
}

std::vector<OdString> segments(std::wstring_view path, bool absolute) {
  std::vector<OdString> names;
  for (size_t i = 0; i <= path.size();) {
    size_t end = i;
    while (end < path.size() && !isSeparator(path[end])) ++end;
    std::wstring_view name = path.substr(i, end - i);
    i = end + 1;
    if (name.empty() || name == L".") continue;
    if (name != L"..") {
      names.emplace_back(name);
    } else if (!names.empty() && names.back() != L"..") {
      names.pop_back();
    } else if (!absolute) {
      names.emplace_back(name);
    }
  }
  return names;
}

bool look(const std::string& native, struct stat& status) {
  return diskAnswers(native) && stat(native.c_str(), &status) == 0;
}
bool exists(const std::string& path) {
  struct stat status;
  return look(path, status);
}

std::shared_ptr<const Spellings> spellingsIn(const std::string& folder) {
  struct Known {
    std::pair<int64_t, int64_t> changed;  // mtime and ctime: archives set the mtime to any value
    std::shared_ptr<const Spellings> names;
  };
  static ThreadLock guard;
  static std::map<std::pair<dev_t, ino_t>, Known> folders;
  const auto nanoseconds = [](timespec time) { return time.tv_sec * 1'000'000'000 + time.tv_nsec; };
  timespec now;
  clock_gettime(CLOCK_REALTIME_COARSE, &now);  // file systems take their timestamps from this clock
  struct stat status;
  const std::string native = folder.empty() ? "." : folder;
  if (!look(native, status)) return std::make_shared<Spellings>();
  const std::pair place(status.st_dev, status.st_ino);
  const std::pair changed(nanoseconds(status.st_mtim), nanoseconds(status.st_ctim));
  {
    const std::lock_guard lock(guard);
    const auto known = folders.find(place);
    if (known != folders.end() && known->second.changed == changed) return known->second.names;
  }
  const auto names = std::make_shared<Spellings>();
  DIR* dir = opendir(native.c_str());
  while (const dirent* entry = dir ? readdir(dir) : nullptr) {
    (*names)[composed(textOfName(entry->d_name))].insert(entry->d_name);
  }
  if (dir) closedir(dir);
  const std::lock_guard lock(guard);
  // Don't cache a folder that changed just now: it may change again within the resolution of its timestamp, which is
  // two seconds on USB sticks.
  if (changed.second + 2'000'000'000 < nanoseconds(now)) folders[place] = {changed, names};
  return names;
}

std::string spelled(const std::string& folder, const OdString& name, bool& isThere) {
  std::string exact = bytesOfName(name);
  if (exists(folder + exact)) return exact;
  const auto names = spellingsIn(folder);
  const auto found = names->find(composed(name));
  isThere = found != names->end();
  return isThere ? *found->second.begin() : exact;  // always the same one, whatever the order of the file system
}

bool isLocked(const std::string& native) {
  struct stat status;
  return look(native, status) && !(status.st_mode & 0222);
}

bool readNative(const std::string& path, std::string& bytes, const CancelToken& isCancelled, uint64_t from,
                size_t most) {
  // Files in /proc count as regular files, but reading some of them blocks; hence O_NONBLOCK.
  const int file = open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
  struct stat status;
  if (file < 0 || fstat(file, &status) != 0 || !S_ISREG(status.st_mode)) {
    if (file >= 0) close(file);
    return false;
  }
  const size_t size = std::min(size_t(status.st_size), most);  // 0 for files in /proc, which have contents all the same
  constexpr size_t large = 1 << 28;                            // smaller files are read however little memory is left
  if (size > large && double(size) > availableMemory()) {
    close(file);
    errno = ENOMEM;
    return false;
  }
  bytes.clear();
  if (from) lseek(file, off_t(from), SEEK_SET);
  bytes.reserve(size);
  // Read in chunks: to read all at once, the string would first have to fill its memory with zeros.
  std::vector<char> piece(std::clamp<size_t>(bytes.capacity(), 4 << 10, 256 << 10));
  ssize_t count = 0;
  const auto readOn = [&] { return count = read(file, piece.data(), std::min(piece.size(), most - bytes.size())); };
  while (!isCancelled && (readOn() > 0 || (count < 0 && errno == EINTR))) {
    if (count > 0) bytes.append(piece.data(), size_t(count));
  }
  const bool isWhole = !isCancelled && (count == 0 || errno == EAGAIN);
  const int reason = errno;
  close(file);
  errno = reason;
  return isWhole;
}

}  // namespace paths
