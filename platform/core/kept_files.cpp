#include "core/kept_files.h"

#include <filesystem>
#include <fstream>
#include <optional>

#include "core/file_version.h"
#include "core/path.h"
#include "core/profile.h"
#include "core/real_path.h"
#include "core/short_list.h"
#include "core/shown_path.h"
#include "core/translation.h"
#include "core/work_folders.h"
#include "core/writing_failed.h"

namespace fs = std::filesystem;

// Also where nothing lies yet.
static OdString placeBehindLinks(const OdString& path) {
  std::error_code none;
  fs::path place = placeOf(path);
  if (fs::is_symlink(place, none)) place = realPath(place.parent_path() / fs::read_symlink(place, none));
  return visiblePath(place.native());
}

static OdString keptBeside(const OdString& place) {
  OdString kept;
  const auto isTaken = [&] { return fs::exists(fs::symlink_status(nativePath(kept))); };  // also by a link to nothing
  for (int i = 1; kept.empty() || isTaken(); ++i) kept = formatText(L"%s (%d).bak", place, i);
  return copyFile(place, kept, true) ? kept : OdString();
}

// What lies where, as a sum. Nothing when it is no file of its own.
static std::string lineFor(const OdString& place) {
  std::error_code none;
  const bool isFile = fs::is_regular_file(fs::symlink_status(nativePath(place), none));
  return isFile ? sha256(placeOf(place).native() + '|' + SeenFile(place).contents) + '\n' : std::string();
}

bool writeKeeping(const OdString& place, std::vector<OdString>& kept, const std::function<bool()>& write) {
  const OdString list = joinPath(profileFolder(), L"written.txt");  // settings are read whole, and often
  const std::string before = lineFor(place);
  std::string known;
  OdString copy;
  if (wouldReplace(place) && pathExists(list)) readFile(list, known);
  if (known.find(before) == known.npos && (copy = keptBeside(place)).empty()) return false;
  const bool isWritten = write();
  const std::string now = lineFor(place);
  if (now != before) std::ofstream(nativePath(list), std::ios::app) << now;
  if (!copy.empty()) now == before ? void(removeFile(copy)) : kept.push_back(copy);
  return isWritten;
}

void tellKept(const std::vector<OdString>& kept, const OdString& file) {
  std::vector<OdString> names;
  for (const OdString& copy : kept) names.push_back(shownSourceFrom(file, copy));
  tellNames(Text{0, L"\nWhat came from elsewhere, or was changed since it was written, is kept: %s"}, names);
}

OdString writeThroughLinks(const OdString& path, const std::function<OdString(const OdString& place)>& write) {
  const OdString place = placeBehindLinks(path);  // or in another spelling: "EG.dwg" for "eg.dwg"
  const bool isNamedSo = fileName(place) == fileName(path);
  if (isNamedSo && nativePath(place) == fs::path(nativePath(absolutePath(path))).lexically_normal()) return write(path);
  std::optional<OdString> problem;
  std::vector<OdString> kept;
  const OdString link = shownPath(folderOf(absolutePath(path))) + L"/" + fileName(path);
  std::error_code none;  // a folder may be reached through links of the user's own
  const bool isNew = !wouldReplace(place) && fs::is_symlink(nativePath(path), none);
  writeKeeping(place, kept, [&] { return (problem = write(place))->empty(); });
  if (isNew) kvutPrintf(Text{0, L"\n%s leads to %s."}, link, shownPath(place));
  if (!kept.empty())
    kvutPrintf(Text{0, L"\n%s leads to %s. What was there before is kept as %s."}, link, shownPath(place),
               shownPath(kept[0]));
  return problem ? *problem : writingFailed(place + L" (1).bak");
}
