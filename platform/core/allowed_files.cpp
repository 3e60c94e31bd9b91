#include "core/allowed_files.h"

#include <algorithm>
#include <fstream>
#include <set>

#include "core/path.h"
#include "core/profile.h"
#include "core/thread_lock.h"
#include "core/work_folders.h"

namespace fs = std::filesystem;

namespace {

struct Permission {
  fs::path drawings, files;  // both are a folder with its subfolders, or a single file
  bool toWrite = false;
  auto operator<=>(const Permission&) const = default;
};
ThreadLock<> mutex;

fs::path permissionFile() { return nativePath(joinPath(profileFolder(), L"allowed files.txt")); }

// Permissions are only ever appended, possibly by other sessions, so reading on from the last position is enough.
std::set<Permission>& permissions() {
  static std::set<Permission> all;
  static std::ifstream file;
  if (!file.is_open()) file.open(permissionFile());
  for (std::string line; std::getline(file, line);) {
    const size_t tab = line.find('\t'), end = std::min(line.find('\t', tab + 1), line.size());
    if (tab < end) all.insert({line.substr(0, tab), line.substr(tab + 1, end - tab - 1), end < line.size()});
  }
  file.clear();
  return all;
}

void add(const Permission& one) {
  const std::lock_guard lock(mutex);
  const auto isPlain = [](const fs::path& path) {
    return path.is_absolute() && path.native().find_first_of("\t\n") == std::string::npos;
  };
  if (permissions().insert(one).second && isPlain(one.drawings) && isPlain(one.files))
    std::ofstream(permissionFile(), std::ios::app)
        << one.drawings.native() + '\t' + one.files.native() + (one.toWrite ? "\twrite\n" : "\n");
}

fs::path placeOfDrawing(const OdString& path) {
  if (path.empty()) return "*";
  return path.front() == L'*' ? fs::path(utf8(path)) : placeOf(path);  // an unsaved drawing has only a name
}

// The permission covers the file's whole folder, unless that folder holds unrelated files (home, downloads): then only
// the file.
fs::path folderAround(const fs::path& file) {
  const fs::path folder = file.parent_path();
  return holdsUnrelatedFiles(folder) || !containsFile(folder, file) ? file : folder;
}

bool isPermitted(const NamedFile& named, bool toWrite) {
  const fs::path drawing = placeOfDrawing(named.by), file = placeOf(named.file);
  const std::lock_guard lock(mutex);
  return std::ranges::any_of(permissions(), [&](const Permission& one) {
    return one.toWrite >= toWrite && containsFile(one.drawings, drawing) && containsFile(one.files, file);
  });
}

bool isBeside(const NamedFile& named) {
  return containsFile(folderAround(placeOfDrawing(named.by)), placeOf(named.file));
}

}  // namespace

bool mayRead(const NamedFile& named) { return isBeside(named) || isPermitted(named, false); }
bool mayWrite(const NamedFile& named) { return isBeside(named) || isPermitted(named, true); }

void allowReading(const NamedFile& named) {
  add({folderAround(placeOfDrawing(named.by)), folderAround(placeOf(named.file))});
}
void allow(const NamedFile& named) {
  if (!mayRead(named)) allowReading(named);
  if (!mayWrite(named)) add({folderAround(placeOfDrawing(named.by)), placeOf(named.file), true});
}
void allowCopy(const OdString& copy, const NamedFile& named) {
  const NamedFile copied{copy, named.file};
  const bool canWrite = isPermitted(named, true);
  if (mayRead(named) && !(canWrite ? mayWrite(copied) : mayRead(copied)))
    add({folderAround(placeOfDrawing(copy)), placeOf(named.file), canWrite});
}

void allowFolders(const std::vector<OdString>& folders) {
  const auto place = [](const OdString& folder) { return placeOf(joinPath(folder, L"*")).parent_path(); };
  const std::lock_guard lock(mutex);
  for (const OdString& one : folders)
    for (const OdString& other : folders) permissions().insert({place(one), place(other), one == other});
}
