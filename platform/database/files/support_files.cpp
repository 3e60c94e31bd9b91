/*
 * Looks for the files that a drawing names: first beside the drawing and in the support folders,
 * then where they would be if they had moved along with it, at last below its folder or by the
 * bare name. The second step needs the folder that noteFolder stores in a header variable of the
 * drawing. On opening, followFolder uses it to replace stored paths by those of the copies, and
 * then stores the folder anew.
 */
#include "database/files/support_files.h"

#include <climits>

#include "core/find_files.h"
#include "core/profile.h"
#include "database/database.h"
#include "database/drawing_state.h"
#include "database/external_references.h"
#include "database/followed_files.h"
#include "database/unrecorded.h"
#include "database/upcalls.h"

// Beside recovered unsaved drawings there are only other recovered files, which the drawing doesn't refer to.
OdString findSupportFile(const OdString& name, const OdDbDatabase* drawing) {
  if (name.empty()) return {};
  if (drawing && !isAbsolutePath(name) && !drawing->getFilename().empty()) {
    const OdString beside = joinPath(folderOf(drawing->getFilename()), name);
    if (fileExists(beside) && !isRecoveryFile(beside)) return absolutePath(beside);
  }
  return searchSupportFolders(name, drawing);
}

static constexpr wchar_t folderWhenSaved[] = L"FOLDERWHENSAVED";

OdString pathWhenSaved(const OdString& path, const OdDbDatabase& drawing) {
  OdResBuf before;
  if (!isAbsolutePath(path) || !drawing.headerVar(folderWhenSaved, before)) return path;
  if (before.text().empty() || before.text().size() > PATH_MAX) return path;  // longer than any valid path
  return relativePath(before.text(), path);
}

OdString findMovedWithDrawing(const OdString& path, const OdDbDatabase& drawing) {
  const OdString folder = folderOf(drawing.getFilename()), before = pathWhenSaved(path, drawing);
  // pathWhenSaved returns the path as it was if it is relative already or the former folder is
  // unknown; then there is nothing to try.
  if (folder.empty() || before == path) return {};
  const OdString found = joinPath(folder, before);
  return fileExists(found) ? absolutePath(found) : OdString();
}

// Stores the drawing's folder. Path components that don't occur in the drawing's paths are replaced by "*", so that
// recipients of the drawing don't learn them.
void noteFolder(OdDbDatabase& drawing) {
  const Unrecorded noting(&drawing);
  std::vector<OdString> files;
  for (const PathIn& place : filesNamedBy(drawing)) {
    // Has to happen before the header variable is set below, as findMovedWithDrawing still reads
    // the former folder from it.
    const OdString stored = storedPath(place),
                   moved = fileExists(stored) ? OdString() : findMovedWithDrawing(stored, drawing);
    files.push_back(moved.empty() ? stored : moved);
    if (!moved.empty()) storePath(place, files.back());
  }
  OdString folder = folderOf(drawing.getFilename()), others;
  const auto holds = [&](const OdString& file) { return isBelow(file, folder); };
  // For a drawing in C:\a\b whose files are all in C:\a\c this goes up once and stores C:\a\*. At
  // the root folderOf yields the same folder again, so the folder is emptied to end the loop, and
  // an empty text is stored.
  while (!folder.empty() && std::ranges::none_of(files, holds)) {
    const OdString around = folderOf(folder);
    folder = around == folder ? OdString() : around;
    others += L"\\*";
  }
  drawing.setHeaderVar(folderWhenSaved, {RTSTR, folder.empty() ? folder : OdString(folder + others)});
}

void followFolder(OdDbDatabase& drawing) {
  if (isRecoveryFile(drawing.getFilename())) return;
  const Unrecorded following(&drawing);
  bool hasMoved = false;
  for (const PathIn& place : filesNamedBy(drawing)) {
    const OdString stored = storedPath(place), moved = findMovedWithDrawing(stored, drawing);
    if (moved.empty() || isSamePath(moved, stored)) continue;
    storePath(place, moved);
    hasMoved = true;
  }
  // The stored folder must fit the new paths, or the next search would take them relative to the
  // old one.
  if (hasMoved) noteFolder(drawing);
}

OdString findNamedFile(const OdString& path, const OdDbDatabase* drawing) {
  const OdString found = findSupportFile(path, drawing);
  if (!found.empty() || !drawing || isRecoveryFile(drawing->getFilename())) return found;
  return findMovedWithDrawing(path, *drawing);
}

OdString findMovedFile(const OdString& path, const OdDbDatabase* drawing) {
  if (const OdString found = findNamedFile(path, drawing); !found.empty()) return found;
  const OdString file = drawing ? drawing->getFilename() : OdString();
  // A bare name was already looked up by findNamedFile.
  if (path == fileName(path) || isRecoveryFile(file)) return {};
  const OdString found = findFileBelow(file.empty() ? OdString() : folderOf(file), path);
  return found.empty() ? findSupportFile(fileName(path), drawing) : found;
}
