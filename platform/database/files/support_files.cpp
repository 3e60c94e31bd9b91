#include "database/files/support_files.h"

#include <climits>

#include "core/moved_file.h"
#include "core/profile.h"
#include "database/database.h"
#include "database/drawing_state.h"
#include "database/followed_files.h"
#include "database/unrecorded.h"

OdString (*searchSupportFolders)(const OdString&, const OdDbDatabase*) = nullptr;
bool (*mayLeadTo)(const PathIn&, const OdString&) = [](const PathIn&, const OdString&) { return true; };

// Beside work that was left unsaved lies other such work, which that doesn't mean.
OdString findSupportFile(const OdString& name, const OdDbDatabase* drawing) {
  if (name.empty()) return {};
  if (drawing && !isAbsolutePath(name) && !drawing->getFilename().empty()) {
    const OdString beside = joinPath(folderOf(drawing->getFilename()), name);
    if (fileExists(beside) && !isLeftUnsaved(beside)) return absolutePath(beside);
  }
  if (searchSupportFolders) return searchSupportFolders(name, drawing);
  return fileExists(name) ? name : OdString();
}

static constexpr wchar_t folderWhenSaved[] = L"FOLDERWHENSAVED";

static OdString folderNoted(const OdDbDatabase& drawing) {
  OdResBuf noted;
  const bool isNoted = drawing.headerVar(folderWhenSaved, noted) && noted.text().size() <= PATH_MAX;  // none is longer
  return isNoted ? noted.text() : OdString();
}

OdString pathWhenSaved(const OdString& path, const OdDbDatabase& drawing) {
  const OdString before = isAbsolutePath(path) ? folderNoted(drawing) : OdString();
  return before.empty() ? path : relativePath(before, path);
}

OdString findMovedAlong(const OdString& path, const OdDbDatabase& drawing) {
  const OdString folder = folderOf(drawing.getFilename()), before = folderNoted(drawing);
  if (folder.empty() || before.empty()) return {};
  const OdString found =
      absolutePath(isAbsolutePath(path) ? joinPath(folder, relativePath(before, path)) : joinPath(before, path));
  return fileExists(found) ? found : OdString();
}

// Others who get the drawing learn no names by it but those of folders that hold both it and what it names elsewhere:
// the rest stands there as "*". All paths stay as they came, and the former folder goes on leading there, where only that
// leads to what the drawing names by a relative path, which may yet come after it, or to what it may not use: a new path
// would tell who has written the old one which files the user has.
void noteFolder(OdDbDatabase& drawing) {
  const Unrecorded noting(&drawing);
  OdString folder = folderOf(drawing.getFilename()), others;
  std::vector<OdString> files;
  std::vector<std::pair<PathIn, OdString>> changes;
  for (const PathIn& place : withFonts(filesNamedBy(drawing), drawing)) {
    const OdString stored = storedPath(place), named = absolutePath(joinPath(folder, stored));
    if (stored.empty() || (!isAbsolutePath(stored) && isBelow(named, folder))) continue;  // it goes with the drawing
    const OdString moved = fileExists(named) ? OdString() : findMovedAlong(stored, drawing);
    if (!moved.empty() && (!isAbsolutePath(stored) || !mayLeadTo(place, moved))) return;
    if (!moved.empty()) changes.emplace_back(place, moved);
    files.push_back(moved.empty() ? named : moved);
  }
  for (const auto& [place, path] : changes) storePath(place, path);
  const auto holds = [&](const OdString& file) { return isBelow(file, folder); };
  while (!folder.empty() && std::ranges::none_of(files, holds)) {
    const OdString around = folderOf(folder);
    folder = around == folder ? OdString() : around, others += L"\\*";
  }
  drawing.setHeaderVar(folderWhenSaved, {RTSTR, folder.empty() ? folder : OdString(folder + others)});
}

std::vector<std::pair<OdString, OdString>> movesAround(const OdString& path, const OdDbDatabase& drawing) {
  const auto& moved = drawing.state().movedFolders;
  std::vector<std::pair<OdString, OdString>> found;
  if (moved.empty() || !isAbsolutePath(path)) return found;
  OdString inner = absolutePath(path);
  for (OdString folder = folderOf(inner); folder != inner; inner = std::exchange(folder, folderOf(folder)))
    if (const auto at = moved.find(folder.ends_with(L'\\') ? folder : folder + L"\\"); at != moved.end())
      found.insert(found.begin(), *at);
  return found;
}

OdString findMovedFile(const OdString& path, const OdDbDatabase* drawing) {
  if (const OdString found = findSupportFile(path, drawing); !found.empty()) return found;
  const OdString file = drawing ? drawing->getFilename() : OdString();
  if (path == fileName(path) || isLeftUnsaved(file)) return {};
  if (const OdString found = drawing ? findMovedAlong(path, *drawing) : OdString(); !found.empty()) return found;
  if (drawing)
    for (const auto& [before, now] : movesAround(path, *drawing))
      if (const OdString found = joinPath(now, relativePath(before, path)); fileExists(found))
        return absolutePath(found);
  const OdString found = findFileBelow(file.empty() ? OdString() : folderOf(file), path);
  return found.empty() ? findSupportFile(fileName(path), drawing) : found;
}
