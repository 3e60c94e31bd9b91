#include "windows/agreements.h"

#include <algorithm>
#include <set>

#include "core/file_version.h"
#include "core/missing_files.h"
#include "core/path.h"
#include "core/profile.h"
#include "core/profile_changes.h"
#include "core/real_path.h"
#include "core/thread_lock.h"
#include "core/work_folders.h"
#include "database/database.h"
#include "database/followed_files.h"

namespace fs = std::filesystem;

namespace {

using Chosen = std::set<std::pair<fs::path, fs::path>>;  // where the work lay, and the file

struct Writing {
  ChosenFiles files;
  std::string before;    // what it holds itself
  std::string replaced;  // the contents of another work that was there
};

struct Agreements {
  std::set<std::pair<std::string, fs::path>> used;  // by the numbers of folders
  std::set<std::string> projects;
  std::map<std::string, Chosen> chosen;  // by what the works hold
  std::map<fs::path, Writing> beingWritten;
  std::string version;  // of the settings that were read
  int count = 0, round = 0;
} all;
ThreadLock<> mutex;  // texts are drawn on several threads

constexpr char onlyRead[] = " read";
ProfileKey keyOfFolders() { return fixedProfile() / L"Projects"; }
ProfileKey keyOfWorks() { return fixedProfile() / L"NamedFiles"; }

// Settings tell no capitals from small letters, disks do: "^Notes.txt".
OdString nameOf(const fs::path& work, const fs::path& file) {
  OdString name;
  for (const wchar_t letter : fromUtf8(work.native() + '|' + file.native())) {
    const OdString one(1, letter);
    name += (letter == L'^' || one.lower() != one ? L"^" : L"") + one;
  }
  return name;
}
std::pair<fs::path, fs::path> fromName(const OdString& name) {
  OdString plain;
  for (size_t i = 0; i < name.size(); ++i) plain += name[i] == L'^' && i + 1 < name.size() ? name[++i] : name[i];
  const size_t end = std::min(plain.find(L"|/"), plain.size());  // a file may be called "a|b"
  return {utf8(plain.substr(0, end)), utf8(plain.substr(std::min(end + 1, plain.size())))};
}

void addAgreed(const fs::path& folder, const fs::path& files, const std::string& number) {
  if (folder == files)
    all.projects.insert(number);
  else
    all.used.emplace(number, files);
}

// Also what he has agreed to in other windows meanwhile.
std::unique_lock<ThreadLock<>> upToDate() {
  const std::string version = versionOfSettings();
  std::unique_lock lock(mutex);
  if (std::exchange(all.version, version) == version) return lock;
  lock.unlock();
  const std::map<OdString, OdString> folders = textsInSettings(keyOfFolders()), works = textsInSettings(keyOfWorks());
  lock.lock();
  ++all.count;
  for (const auto& [name, number] : folders) {
    const auto [folder, files] = fromName(name);
    addAgreed(folder, files, utf8(number));
    addAgreed(folder, files, folder.native());  // counts on office servers: earlier builds noted other numbers there
  }
  for (const auto& [name, contents] : works) {
    const auto [work, file] = fromName(name);
    std::string sum = utf8(contents);
    constexpr size_t shortest = 64;  // earlier builds noted the size before it
    if (const size_t size = sum.find(' '); size < shortest) sum.erase(0, size + 1);
    if (sum.size() >= shortest) all.chosen[sum].emplace(work, file);
  }
  return lock;
}

fs::path folderAround(const fs::path& a, const fs::path& b) {
  fs::path folder;
  for (auto i = a.begin(), j = b.begin(); i != a.end() && j != b.end() && *i == *j; ++i, ++j) folder /= *i;
  return folder;
}

// Where its whole project has moved it lies as it did. Among things of all kinds it may be another one.
fs::path seenFrom(const fs::path& folder, const fs::path& before, const fs::path& file) {
  const fs::path moved = (folder / file.lexically_relative(before)).lexically_normal();
  return holdsAllKinds(folderAround(folder, moved)) ? file : moved;
}

// A new file may be there before anything is written into it. A new drawing has none, whatever is called like it.
std::string contentsOf(const fs::path& work) {
  FileStatus status;
  const bool isNew = work.is_relative() || work.filename().native().starts_with('*'),
             isWritten = !isNew && fileStatus(visiblePath(work.native()), status) && status.size;
  const std::string seen = isWritten ? SeenFile(visiblePath(work.native())).contents : std::string();
  const size_t sum = seen.find(' ');
  return sum == seen.npos ? work.native() : seen.substr(sum + 1);
}

}  // namespace

int countAgreements() {
  std::unique_lock lock(mutex);
  if (std::exchange(all.round, searchRound()) == searchRound()) return all.count;
  lock.unlock();
  return upToDate(), all.count;
}

fs::path projectAround(const fs::path& work) {
  fs::path found;
  for (fs::path folder = work.parent_path(); folder.has_relative_path(); folder = folder.parent_path()) {
    const std::string number = numberOf(folder);
    const auto lock = upToDate();
    if (all.projects.contains(number)) found = folder;
  }
  return found;
}

bool mayProjectUse(const fs::path& work, const fs::path& file) {
  std::set<std::string> around;
  for (fs::path folder = work.parent_path(); folder.has_relative_path(); folder = folder.parent_path())
    around.insert(numberOf(folder));
  const auto lock = upToDate();
  return std::ranges::any_of(all.used, [&, beside = file.parent_path()](const auto& one) {
    const auto& [folder, files] = one;
    return around.contains(folder) && (liesIn(files, file) || (files == beside / "" && liesIn(beside, file)));
  });
}

void letProjectUse(const fs::path& folder, const fs::path& files, bool isKept) {
  const std::string number = numberOf(folder);
  const std::lock_guard lock(mutex);
  addAgreed(folder, files, number), ++all.count;
  if (isKept) keyOfFolders().setText(nameOf(folder, files), fromUtf8(number));
}
void addProject(const fs::path& folder) { letProjectUse(folder, folder); }

KnownWork::KnownWork(const fs::path& path, std::string contents) : path(path), contents(std::move(contents)) {
  if (this->contents.empty()) this->contents = contentsOf(path);
}

bool isByOthers(const Work& work) { return work.path.starts_with(L"**"); }

// New drawings have no place. A link names a file as a drawing does, whoever has put it there: it has one of its own.
fs::path placeOf(const Work& work) {
  const OdString path = isByOthers(work) ? OdString(work.path.substr(2)) : work.path;
  if (path.empty() || path.front() == L'*') return "without a name" + utf8(path);
  const fs::path whole = nativePath(absolutePath(path));
  return realPath(whole.parent_path()) / whole.filename();
}

KnownWork knownWork(const Work& work) {
  const fs::path place = placeOf(work);
  return isByOthers(work) ? KnownWork("by others " + place.native()) : KnownWork(place, work.contents);
}

fs::path workAtHand() { return placeOf(workingDatabase() ? workOf(*workingDatabase()) : Work()); }

ChosenFiles chosenFor(const KnownWork& work) {
  auto lock = upToDate();
  if (const auto now = all.beingWritten.find(work.path); now != all.beingWritten.end()) return now->second.files;
  const Chosen read = all.chosen[work.contents + onlyRead], written = all.chosen[work.contents];
  lock.unlock();
  ChosenFiles files;
  for (const Chosen* some : {&read, &written})
    for (const auto& [place, file] : *some) {
      // What still lies where it was hasn't moved: this is a copy, which may lie among files of somebody else. It is
      // the user's own while he works on it: others may have put it into a drawing of theirs.
      const bool isCopy = place != work.path && fileExists(visiblePath(place.native()));
      if (isCopy && work.path != workAtHand()) continue;
      const fs::path moved = isCopy ? file : seenFrom(work.path.parent_path(), place.parent_path(), file);
      files[file] |= some == &written && place == work.path;  // from elsewhere, or a copy, it may only read it
      if (moved != file) files[moved] |= some == &written;
    }
  return files;
}

void letWorkUse(const KnownWork& work, const fs::path& file, bool isWritten) {
  const std::lock_guard lock(mutex);
  ++all.count;
  if (const auto now = all.beingWritten.find(work.path); now != all.beingWritten.end())
    return void(now->second.files[file] |= isWritten);
  const std::string kept = isWritten ? work.contents : work.contents + onlyRead;
  all.chosen[kept].emplace(work.path, file);
  if (work.contents == work.path.native()) return;
  // Its backup holds what it held before: whoever goes back to that isn't asked either.
  const ProfileKey key = keyOfWorks();
  const OdString name = nameOf(work.path, file), now = fromUtf8(kept), before = key.text(name);
  if (!before.empty() && before != now) key.setText(nameOf(work.path.native() + ".bak", file), before);
  key.setText(name, now);
}

void beginWriting(const KnownWork& work, bool isAnother) {
  const Writing writing =
      isAnother ? Writing{{}, {}, contentsOf(work.path)} : Writing{chosenFor(work), work.contents, {}};
  const std::lock_guard lock(mutex);
  all.beingWritten[work.path] = writing, ++all.count;
}

WrittenWork endWriting(const fs::path& work) {
  std::unique_lock lock(mutex);
  const auto ended = all.beingWritten.extract(work);
  ++all.count;
  lock.unlock();
  if (ended.empty()) return {};  // who wrote it within this has told all
  const Writing& writing = ended.mapped();
  const KnownWork now(work);
  if (writing.replaced == now.contents) return {};  // it wasn't written after all
  for (const auto& [file, isWritten] : writing.files) letWorkUse(now, file, isWritten);
  return {writing.before, now.contents};
}
