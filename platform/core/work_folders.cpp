#include "core/work_folders.h"

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <sstream>

#include "core/guid.h"
#include "core/moved_file.h"
#include "core/network_disk.h"
#include "core/path.h"
#include "core/profile.h"
#include "core/real_path.h"

namespace fs = std::filesystem;

fs::path placeOf(const OdString& file) { return realPath(fs::path(nativePath(absolutePath(file)))); }

bool liesIn(const fs::path& folder, const fs::path& file) {
  const auto [end, rest] = std::mismatch(folder.begin(), folder.end(), file.begin(), file.end());
  return end == folder.end() &&
         std::none_of(rest, file.end(), [](const fs::path& name) { return name.native().starts_with('.'); });
}

static fs::path temporaryFiles() {
  std::error_code none;
  return realPath(fs::temp_directory_path(none));
}

bool holdsAllKinds(const fs::path& folder) {
  const char *given = std::getenv("HOME"), *settings = std::getenv("XDG_CONFIG_HOME");
  const std::string home = given ? given : "";
  if (folder.empty() || liesIn(folder, realPath(home)) || folder == temporaryFiles() ||
      folder == placeOf(folderOfUnsavedWork()))
    return true;
  std::ifstream chosen((settings ? fs::path(settings) : fs::path(home) / ".config") / "user-dirs.dirs");
  std::istringstream usual(R"("$HOME/Desktop"
"$HOME/Documents"
"$HOME/Downloads"
"$HOME/Music"
"$HOME/Pictures"
"$HOME/Public"
"$HOME/Templates"
"$HOME/Videos")");
  std::istream& list = chosen ? static_cast<std::istream&>(chosen) : usual;
  for (std::string line; std::getline(list, line);) {  // XDG_DOWNLOAD_DIR="$HOME/Downloads"
    const size_t start = line.find('"') + 1;
    std::string path = line.substr(start, line.rfind('"') - start);
    if (path.starts_with("$HOME")) path.replace(0, 5, home);
    if (start && folder == realPath(path)) return true;
  }
  return false;
}

// Of a stick, a share or another disk. The shares that the desktop opens lie beside one another on one.
static bool isTop(const fs::path& folder) {
  if (folder.parent_path().filename() == "gvfs") return true;
  struct stat own, above;
  return stat(folder.c_str(), &own) == 0 && stat(folder.parent_path().c_str(), &above) == 0 &&
         own.st_dev != above.st_dev;
}

static bool isBelowFolder(const fs::path& file, const fs::path& folder) {
  return !folder.empty() && isBelow(visiblePath(file.native()), visiblePath(folder.native()));
}

// ~/.cache, ~/.var/app/NAME/cache, ~/.NAME/mimetmp, ~/Downloads/NAME.tmp
static bool isInCache(const fs::path& file) {
  bool isHidden = false;
  for (const fs::path& folder : file.parent_path()) {
    const std::string& name = folder.native();
    isHidden = isHidden || name.starts_with('.');
    if (name.ends_with(".tmp") || (isHidden && (name.ends_with("cache") || name.ends_with("tmp")))) return true;
  }
  const char* kept = std::getenv("XDG_CACHE_HOME");
  return kept && *kept && isBelowFolder(file, realPath(kept));
}

bool passesAway(const fs::path& file) {
  struct statfs disk;
  if (statfs(file.parent_path().c_str(), &disk) == 0 && disk.f_type == TMPFS_MAGIC) return true;  // it lies in memory
  return isInCache(file) || isBelowFolder(file, temporaryFiles());
}

// Programs put what they open for a moment into one folder among the temporary files, and people all they have on a
// stick.
static bool isForAll(const fs::path& folder) {
  return holdsAllKinds(folder) || folder.parent_path() == temporaryFiles() || isTop(folder);
}

// Mail programs keep the attachments of all senders in one folder.
bool belongsTogether(const fs::path& folder) { return !isForAll(folder) && !isInCache(folder / "*"); }

bool isBehindLink(const OdString& file, const OdString& folder) {
  std::error_code none;
  const fs::path whole = nativePath(absolutePath(file)), known = nativePath(folder);
  if (isBelow(visiblePath(whole.native()), profileFolder())) return false;  // settings lie anywhere
  for (fs::path at = whole; at.has_relative_path() && !liesIn(at, known); at = at.parent_path())
    if (fs::is_symlink(at, none) && (at == whole || !isForAll(realPath(at.parent_path())))) return true;
  return false;
}

std::vector<fs::path> possibleProjects(const fs::path& work) {
  std::vector<fs::path> folders;
  for (fs::path folder = work.parent_path();
       folder.has_relative_path() && liesIn("/", folder) && !holdsAllKinds(folder); folder = folder.parent_path()) {
    folders.push_back(folder);
    if (isTop(folder)) break;
  }
  return folders;
}

// Each disk that is plugged in, and each medium in a drive, gets another one.
static std::string numberOfDisk(const struct statx& folder) {
  const std::string device = std::to_string(folder.stx_dev_major) + ':' + std::to_string(folder.stx_dev_minor);
  std::string number;
  for (const char* of : {"/diskseq", "/../diskseq"})  // a partition's is that of its disk
    std::ifstream("/sys/dev/block/" + device + of) >> number;
  return number;
}

// The system names disks by what they were given when they were formatted. Empty where it doesn't.
static std::string nameOfDisk(const struct statx& folder) {
  std::error_code none;
  for (const auto& disk : fs::directory_iterator("/dev/disk/by-uuid", none)) {
    struct stat device;
    if (stat(disk.path().c_str(), &device) == 0 &&
        device.st_rdev == makedev(folder.stx_dev_major, folder.stx_dev_minor))
      return disk.path().filename();
  }
  return {};
}

// Usual sticks have none: the system makes some up each time that it reads a folder.
static bool numbersFolders(const fs::path& disk) {
  struct statfs status;
  return statfs(disk.c_str(), &status) || (status.f_type != MSDOS_SUPER_MAGIC && status.f_type != EXFAT_SUPER_MAGIC);
}

std::string numberOf(const fs::path& folder) {
  struct statx now;
  if (statx(AT_FDCWD, folder.c_str(), 0, STATX_INO | STATX_BTIME, &now)) return folder.native();
  const bool isOnDisk = now.stx_dev_major;  // also where the system mounts it when it is asked for
  if (!isOnDisk && (!now.stx_btime.tv_sec || isOnNetwork(folder))) return folder.native();
  static const std::string thisRun = utf8(newGuid());
  if (!now.stx_btime.tv_sec || !numbersFolders(folder)) {
    const std::string disk = nameOfDisk(now);
    return folder.native() + ' ' + (disk.empty() ? numberOfDisk(now) + ' ' + thisRun : disk);
  }
  return std::to_string(now.stx_ino) + ' ' + std::to_string(now.stx_btime.tv_sec) + ' ' +
         std::to_string(now.stx_btime.tv_nsec);
}
