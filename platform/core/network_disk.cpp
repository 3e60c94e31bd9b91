#include "core/network_disk.h"

#include <mntent.h>
#include <poll.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <future>
#include <map>
#include <memory>
#include <thread>

#include "core/child_process.h"
#include "core/path.h"
#include "core/thread_lock.h"

bool (*waitsForDisk)(const std::string& disk, double seconds, double silentSeconds) = nullptr;

namespace {

using Clock = std::chrono::steady_clock;

struct Disk {
  bool isMounted = false;
  bool mountsOthers = false;      // automounter; the fact that it responds says nothing about the disks it mounts
  std::shared_future<void> work;  // the last task for this disk
  Clock::time_point answered = {};
  bool isBusy() const { return work.valid() && work.wait_for(std::chrono::seconds(0)) != std::future_status::ready; }
};

bool isNetwork(std::string_view type) {
  constexpr std::string_view kinds[] = {"nfs",   "cifs",     "smb",   "fuse",   "9p",        "autofs",
                                        "ceph",  "afs",      "davfs", "coda",   "glusterfs", "lustre",
                                        "ncpfs", "virtiofs", "gfs2",  "beegfs", "gpfs"};
  return std::ranges::any_of(kinds, [&](std::string_view kind) { return type.starts_with(kind); });
}

ThreadLock guard;

// Network disks by mount point. Updated when the system reports a change in the mount table; entries are never removed.
std::map<std::string, Disk>& networkDisks() {
  static auto& disks = *new std::map<std::string, Disk>;
  static FILE* const table = setmntent("/proc/self/mounts", "re");
  static bool isRead = false;
  if (!table) return disks;
  pollfd changed{fileno(table), POLLPRI, 0};
  if (poll(&changed, 1, 0) <= 0 && isRead) return disks;
  isRead = true;
  rewind(table);
  for (auto& [place, disk] : disks) disk.isMounted = false;
  while (const mntent* entry = getmntent(table)) {
    if (!isNetwork(entry->mnt_type)) continue;
    Disk& disk = disks[entry->mnt_dir];
    disk.isMounted = true;
    disk.mountsOthers = std::string_view(entry->mnt_type) == "autofs";
  }
  return disks;
}

// Resolves symbolic links as long as they are on local disks. Returns the innermost network mount.
std::pair<const std::string, Disk>* diskOf(std::string& path) {
  const std::lock_guard lock(guard);
  auto& disks = networkDisks();
  if (disks.empty()) return nullptr;
  char buffer[4096];
  if (!path.starts_with('/') && getcwd(buffer, sizeof buffer)) path = std::string(buffer) + "/" + path;
  const auto mounted = [&](const std::string& place) {
    const auto disk = disks.find(place);
    return disk == disks.end() || disk->second.isMounted ? disk : disks.end();
  };
  int links = 0;
  for (size_t end = path.find('/', 1);; end = path.find('/', end + 1)) {
    const std::string part = path.substr(0, end);
    if (const auto disk = mounted(part); disk != disks.end()) {
      auto innermost = disk;
      while (end != path.npos) {
        end = path.find('/', end + 1);
        if (const auto inner = mounted(path.substr(0, end)); inner != disks.end()) innermost = inner;
      }
      return &*innermost;
    }
    constexpr int mostLinks = 40;
    const ssize_t size = links < mostLinks ? readlink(part.c_str(), buffer, sizeof buffer) : -1;
    if (size > 0) {
      const std::string target(buffer, size_t(size)), rest = end == path.npos ? "" : path.substr(end);
      path = (target.starts_with('/') ? "" : part.substr(0, part.rfind('/') + 1)) + target + rest;
      end = 0;
      ++links;
    } else if (end == path.npos) {
      return nullptr;
    }
  }
}

// Only the main thread prompts the user. Other threads and processes simply wait.
bool canAsk() { return waitsForDisk && !isChildProcess() && isMainThread(); }

bool doOn(std::pair<const std::string, Disk>& place, const std::function<void(const CancelToken&)>& work) {
  const std::string name = place.first;
  Disk& disk = place.second;
  if (disk.isBusy()) {
    errno = ETIMEDOUT;
    return false;
  }
  struct Task {
    std::function<void(const CancelToken&)> work;
    CancelToken isCancelled;
    int error = 0;
    std::promise<void> end;
  };
  const auto task = std::make_shared<Task>();
  task->work = work;
  const std::shared_future<void> done = disk.work = task->end.get_future().share();
  std::thread([task] {
    // The thread may outlive the program while the disk doesn't respond, so it must not keep files, windows or locks
    // open.
    close_range(3, ~0u, CLOSE_RANGE_UNSHARE);
    try {
      task->work(task->isCancelled);
      task->error = errno;
      task->work = {};  // release what the task owns before signalling its end
      task->end.set_value();
    } catch (...) {
      task->end.set_exception(std::current_exception());
    }
  }).detach();
  const Clock::time_point start = Clock::now();
  Clock::time_point lastStep = start;
  int steps = 0;
  constexpr std::chrono::milliseconds pause(150);
  while (done.wait_for(pause) != std::future_status::ready) {
    const Clock::time_point now = Clock::now();
    if (std::exchange(steps, task->isCancelled.steps) != steps) lastStep = now;
    const std::chrono::duration<double> waited = now - start, silent = now - lastStep;
    if (waited.count() < 1 || waitsForDisk(name, waited.count(), silent.count())) continue;
    task->isCancelled.isSet = true;
    errno = silent.count() < 1 ? ECANCELED : ETIMEDOUT;
    return false;
  }
  disk.answered = Clock::now();
  done.get();
  errno = task->error;
  return true;
}

}  // namespace

bool onDisk(const std::string& path, const std::function<void(const CancelToken&)>& work) {
  std::string real = path;
  auto* disk = diskOf(real);
  if (disk && canAsk()) return doOn(*disk, work);
  work(CancelToken());
  return true;
}

bool diskAnswers(const std::string& path) {
  std::string real = path;
  auto* disk = diskOf(real);
  if (!disk || !canAsk()) return true;
  if (disk->second.isBusy()) {
    errno = ETIMEDOUT;
    return false;
  }
  const bool mountsOthers = disk->second.mountsOthers;
  if (!mountsOthers && Clock::now() - disk->second.answered < std::chrono::seconds(1)) return true;
  return doOn(*disk, [place = mountsOthers ? path : disk->first](const CancelToken&) {
    struct statvfs space;  // statvfs needs a response from the server, while file attributes may come from the cache
    statvfs(place.c_str(), &space);
  });
}

bool isOnNetwork(std::string path) { return diskOf(path); }

bool isOutOfReach(std::wstring_view path) {
  const std::string native = nativePath(path);
  struct stat status;
  if (!diskAnswers(native)) return true;
  if (stat(native.c_str(), &status) == 0) return false;
  constexpr int usual[] = {ENOENT, ENOTDIR, EACCES, ENAMETOOLONG, ELOOP};
  return std::ranges::find(usual, errno) == std::end(usual);
}
