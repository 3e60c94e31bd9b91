#include "core/path.h"
#include "layout/layout_command.h"
#include "services/folders.h"

OdString templateFolder() {
  OdString folder;
  kvedGetEnv(L"TemplatePath", folder);
  if (folder.empty() || folderExists(folder) || !createFolder(folder)) return folder;
  for (const OdString& file : findFiles(visiblePath(resourceFolder() + "/templates/*.dwg")))
    copyFile(file, joinPath(folder, fileName(file)));
  return folder;
}
