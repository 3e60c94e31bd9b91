#include "services/file_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <filesystem>

#include "core/network_disk.h"
#include "core/path.h"

bool (*hasUnsavedChanges)(const OdString& path) = [](const OdString&) { return false; };

static std::string folderOf(const std::string& path) { return std::filesystem::path(path).parent_path(); }

OdString lockFileOfOtherProgram(const OdString& file) {
  const OdString name = fileName(file);
  std::vector<OdString> signs{L".~lock." + name + L"#", L"~$" + name};
  if (equalNoCase(fileExtension(name), L".dwg")) signs.push_back(withExtension(name, L".dwl"));
  for (const OdString& one : signs)
    if (const OdString sign = joinPath(folderOf(file), one); fileExists(sign)) return sign;
  return {};
}

FileLock::FileLock(const OdString& path)
    : path_(nativePath(path)), file_(diskAnswers(path_) ? open(path_.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC) : -1) {
  if (file_ >= 0) stat(folderOf(path_).c_str(), &folder_);
  isOpenElsewhere();
}

FileLock::~FileLock() {
  if (file_ >= 0 && diskAnswers(path_)) close(file_);  // closing would block if the disk doesn't respond
}

bool FileLock::isOpenElsewhere() {
  if (!isOurs_ && file_ >= 0 && diskAnswers(path_))
    isOurs_ = flock(file_, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
  return !isOurs_ && file_ >= 0;
}

bool FileLock::isAt(const OdString& path) const {
  struct stat own, there;
  const std::string file = nativePath(path);
  return file_ >= 0 && diskAnswers(path_) && diskAnswers(file) && fstat(file_, &own) == 0 &&
         stat(file.c_str(), &there) == 0 && own.st_dev == there.st_dev && own.st_ino == there.st_ino;
}

// When a network folder is unmounted, its empty mount point remains. Files saved there would be hidden once it is
// mounted again.
bool FileLock::isDiskGone() const {
  struct stat now;
  if (file_ < 0 || !diskAnswers(path_) || stat(path_.c_str(), &now) == 0 || stat(folderOf(path_).c_str(), &now) != 0)
    return false;
  return now.st_dev != folder_.st_dev;
}

bool FileLock::isGone() const {
  struct stat now;
  return file_ >= 0 && diskAnswers(path_) && stat(path_.c_str(), &now) != 0;
}
