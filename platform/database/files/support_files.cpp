#include "database/files/support_files.h"

#include "core/path.h"
#include "database/database.h"

OdString (*searchSupportFolders)(const OdString&, const OdDbDatabase*) = nullptr;

OdString findSupportFile(const OdString& name, const OdDbDatabase* drawing) {
  if (name.empty()) return {};
  if (drawing && !isAbsolutePath(name) && !drawing->getFilename().empty()) {
    const OdString beside = joinPath(folderOf(drawing->getFilename()), name);
    if (fileExists(beside)) return absolutePath(beside);
  }
  if (searchSupportFolders) return searchSupportFolders(name, drawing);
  return fileExists(name) ? name : OdString();
}
