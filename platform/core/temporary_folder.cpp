#include "core/temporary_folder.h"

#include <cstdlib>
#include <filesystem>

OdString makeTemporaryFolder(std::wstring_view prefix) {
  std::string name = nativePath(temporaryFolder()) + "/" + utf8(prefix) + "XXXXXX";
  return mkdtemp(name.data()) ? visiblePath(name) : OdString();
}

TemporaryFolder::~TemporaryFolder() {
  std::error_code ignored;
  if (!path_.empty() && !keepsFiles) std::filesystem::remove_all(nativePath(path_), ignored);
}
