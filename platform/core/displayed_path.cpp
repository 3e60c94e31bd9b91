#include "core/displayed_path.h"

#include "core/names_on_disk.h"
#include "core/real_path.h"

using namespace paths;

OdString displayedPath(std::wstring_view path) {
  const bool isHere = isAbsolutePath(path) && !path.starts_with(L"\\\\");
  return isHere ? textOfPath(nativePath(path), L'/') : OdString(path);
}
OdString withSlashes(OdString path) {
  std::ranges::replace(path, L'\\', L'/');
  return path;
}
OdString displayedSource(const OdString& path) { return displayedPath(realPath(path)); }
OdString displayedTarget(std::wstring_view path) {
  const OdString folder = folderOf(absolutePath(path)), real = realPath(folder);
  return displayedPath(isSamePath(folder, real) ? OdString(path) : joinPath(real, fileName(path)));
}

OdString displayedSavedPath(std::wstring_view path) {
  if (!isAbsolutePath(path)) return withSlashes(path);
  const size_t firstFolder = path.find_first_of(L"\\/", hasDrive(path) ? 3 : 1);
  return pathExists(path.substr(0, firstFolder)) ? displayedPath(path) : OdString(path);
}
