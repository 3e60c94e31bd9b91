#include "core/folder_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include "core/network_disk.h"
#include "core/path.h"

static int openFolder(const std::string& path) {
  return diskAnswers(path) ? open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC) : -1;
}

FolderLock::FolderLock(const OdString& folder) : handle_(openFolder(nativePath(folder))) {
  if (handle_ >= 0) flock(handle_, LOCK_EX);
}
FolderLock::~FolderLock() {
  if (handle_ >= 0) close(handle_);
}
