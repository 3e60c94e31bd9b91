#include "core/work_folders.h"

#include <linux/magic.h>
#include <sys/vfs.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <set>

#include "core/path.h"
#include "core/real_path.h"

namespace fs = std::filesystem;

fs::path placeOf(const OdString& file) { return realPath(fs::path(nativePath(absolutePath(file)))); }

bool containsFile(const fs::path& folder, const fs::path& file) {
  const auto [end, rest] = std::mismatch(folder.begin(), folder.end(), file.begin(), file.end());
  return end == folder.end() &&
         std::none_of(rest, file.end(), [](const fs::path& name) { return name.native().starts_with('.'); });
}

static fs::path homeFolder() {
  const char* home = std::getenv("HOME");
  return realPath(fs::path(home ? home : "/"));
}

static fs::path temporaryFiles() {
  std::error_code none;
  return realPath(fs::temp_directory_path(none));
}

// The desktop environment stores the localised folder names as XDG_DOWNLOAD_DIR="$HOME/Downloads".
static std::set<fs::path> desktopAndDownloads() {
  const char* settings = std::getenv("XDG_CONFIG_HOME");
  const fs::path home = homeFolder();
  std::set<fs::path> folders{home / "Desktop", home / "Downloads"};
  std::ifstream list((settings ? fs::path(settings) : home / ".config") / "user-dirs.dirs");
  for (std::string line; std::getline(list, line);)
    for (const std::string start : {"XDG_DESKTOP_DIR=\"$HOME/", "XDG_DOWNLOAD_DIR=\"$HOME/"})
      if (line.starts_with(start)) folders.insert(home / line.substr(start.size(), line.rfind('"') - start.size()));
  return folders;
}

// Matches ~/.cache, ~/.var/app/NAME/cache, ~/.NAME/mimetmp and ~/Downloads/NAME.tmp.
static bool isInCache(const fs::path& file) {
  bool isHidden = false;
  for (const fs::path& folder : file.parent_path()) {
    const std::string& name = folder.native();
    isHidden = isHidden || name.starts_with('.');
    if (name.ends_with(".tmp") || (isHidden && (name.ends_with("cache") || name.ends_with("tmp")))) return true;
  }
  const char* kept = std::getenv("XDG_CACHE_HOME");
  return kept && *kept && containsFile(realPath(fs::path(kept)), file);
}

bool holdsUnrelatedFiles(const fs::path& folder) {
  static const std::set<fs::path> ofDesktop = desktopAndDownloads();
  const fs::path temporary = temporaryFiles();  // programs have subfolders of their own there
  return folder.empty() || containsFile(folder, homeFolder()) || ofDesktop.contains(folder) || folder == temporary ||
         folder.parent_path() == temporary || isInCache(folder / "*");
}

bool isTemporary(const fs::path& file) {
  struct statfs disk;
  if (statfs(file.parent_path().c_str(), &disk) == 0 && disk.f_type == TMPFS_MAGIC) return true;  // in memory
  return isInCache(file) || containsFile(temporaryFiles(), file);
}
