#include "core/find_files.h"

#include <dirent.h>

#include <climits>

#include "core/equivalent_names.h"
#include "core/file_bytes.h"
#include "core/missing_files.h"
#include "core/names_on_disk.h"
#include "core/network_disk.h"
#include "core/path.h"
#include "core/thread_lock.h"

using namespace paths;

static bool matches(std::wstring_view pattern, std::wstring_view name) {
  size_t p = 0, n = 0, star = std::wstring_view::npos, from = 0;
  while (n < name.size()) {
    if (p < pattern.size() && pattern[p] == L'*') {
      star = p++;
      from = n;
    } else if (p < pattern.size() && (pattern[p] == L'?' || foldCase(pattern[p]) == foldCase(name[n]))) {
      ++p;
      ++n;
    } else if (star != std::wstring_view::npos) {
      p = star + 1;
      n = ++from;
    } else {
      return false;
    }
  }
  while (p < pattern.size() && pattern[p] == L'*') ++p;
  return p == pattern.size();
}

std::vector<OdString> findFiles(std::wstring_view pattern) {
  const OdString folder = folderOf(pattern), wanted = fileName(pattern);
  std::vector<OdString> found;
  const std::string native = folder.empty() ? "." : nativePath(folder);
  DIR* dir = diskAnswers(native) ? opendir(native.c_str()) : nullptr;
  if (!dir) return found;
  while (const dirent* entry = readdir(dir)) {
    const OdString name = textOfName(entry->d_name);
    if (name == L"." || name == L"..") continue;
    if (matches(wanted, name) || (wanted == L"*.*")) found.push_back(joinPath(folder, name));
  }
  closedir(dir);
  std::sort(found.begin(), found.end(), LessNoCase());
  return found;
}

bool isInFolder(const OdString& folder, const OdString& name) {
  static ThreadLock guard;
  static std::map<OdString, std::shared_ptr<const Spellings>> known;
  static int round = 0;
  const std::lock_guard lock(guard);
  if (std::exchange(round, searchRound()) != searchRound()) known.clear();
  auto& names = known[folder];
  if (!names) names = spellingsIn(nativePath(folder));
  return names->contains(composed(name));
}

OdString findFileBelow(std::wstring_view folder, std::wstring_view path) {
  if (hasDrive(path)) path.remove_prefix(2);
  if (folder.empty() || path.size() > PATH_MAX) return {};  // longer paths can't exist
  OdString rest;
  const OdString start = joinPath(folder, L"");
  for (const OdString& name : segments(path, true)) rest += L"\\" + name;
  for (size_t at = 0, next = 0; at < rest.size(); at = next) {
    next = std::min(rest.find(L'\\', at + 1), rest.size());
    if (!pathExists(start + rest.substr(at + 1, next - at - 1))) continue;  // the whole rest is missing, too
    if (const OdString found = start + rest.substr(at + 1); fileExists(found)) return absolutePath(found);
  }
  return {};
}

bool isBelow(std::wstring_view path, std::wstring_view folder) {
  return isAbsolutePath(path) && relativePath(folder, path).starts_with(L".\\");
}

bool isSameFile(std::wstring_view path, std::wstring_view other) {
  FileStatus one, two;
  if (!fileStatus(path, one) || !fileStatus(other, two) || one.size != two.size) return false;
  if (isSamePath(path, other)) return true;
  const FileBytes bytes{OdString(path)}, others{OdString(other)};
  return bytes.isRead() && others.isRead() && bytes.all() == others.all();
}
