#include "database/files/support_files.h"

#include "core/moved_file.h"
#include "core/profile.h"
#include "database/database.h"
#include "database/drawing_state.h"

OdString (*searchSupportFolders)(const OdString&, const OdDbDatabase*) = nullptr;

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

OdString findMovedFile(const OdString& path, const OdDbDatabase* drawing) {
  if (const OdString found = findSupportFile(path, drawing); !found.empty()) return found;
  const OdString file = drawing ? drawing->getFilename() : OdString();
  if (path == fileName(path) || isLeftUnsaved(file)) return {};
  if (drawing)
    for (const auto& [before, now] : drawing->state().movedFolders)
      if (const OdString found = joinPath(now, relativePath(before, path)); isBelow(path, before) && fileExists(found))
        return absolutePath(found);
  const OdString found = findFileBelow(file.empty() ? OdString() : folderOf(file), path);
  return found.empty() ? findSupportFile(fileName(path), drawing) : found;
}
