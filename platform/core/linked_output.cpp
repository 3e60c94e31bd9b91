#include "core/linked_output.h"

#include <filesystem>

#include "core/file_version.h"
#include "core/path.h"
#include "core/profile.h"
#include "core/real_path.h"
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

OdString keptBeside(const OdString& place) {
  OdString kept;
  for (int i = 1; kept.empty() || pathExists(kept); ++i) kept = formatText(L"%s (%d).bak", place, i);
  return copyFile(place, kept, true) ? kept : OdString();
}

OdString writeThroughLinks(const OdString& path, const std::function<OdString(const OdString& place)>& write) {
  const OdString place = placeBehindLinks(path);  // or in another spelling: "EG.dwg" for "eg.dwg"
  const bool isNamedSo = fileName(place) == fileName(path);
  if (isNamedSo && nativePath(place) == fs::path(nativePath(absolutePath(path))).lexically_normal()) return write(path);
  const ProfileKey written = fixedProfile() / L"WrittenThroughLinks";
  const OdString name = fromUtf8(sha256(utf8(place)));
  OdString kept;
  std::error_code none;
  if (fs::is_regular_file(nativePath(place), none) && written.text(name) != fromUtf8(SeenFile(place).contents)) {
    kept = keptBeside(place);
    if (kept.empty()) return writingFailed(place + L" (1).bak");
  }
  const std::string before = fileVersion(place);
  const OdString problem = write(place);
  if (fileVersion(place) == before) {
    if (!kept.empty()) removeFile(kept);
    return problem;
  }
  written.setText(name, fromUtf8(SeenFile(place).contents));
  if (!kept.empty())
    kvutPrintf(Text{0, L"\n%s leads to %s. What was there before is kept as %s."},
               shownPath(folderOf(absolutePath(path))) + L"/" + fileName(path), shownPath(place), shownPath(kept));
  return problem;
}
