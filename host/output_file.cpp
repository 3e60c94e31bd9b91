#include "output_file.h"

#include "core/path.h"

OdString problemWithOutput(const OdString& path, std::wstring_view extensions) {
  const OdString full = absolutePath(path), folder = folderOf(full), extension = fileExtension(full).lower();
  OdString reason;
  if (extension.empty() || (OdString(extensions) + L" ").find(extension + L" ") == OdString::npos) {
    reason = L"its name must end with one of " + OdString(extensions);
  } else if (folderExists(full)) {
    reason = L"it is a folder";
  } else if (!folderExists(folder)) {
    reason = L"there is no folder " + fromUtf8(nativePath(folder));
  } else if (!isWritable(full)) {
    reason = L"no permission";
  }
  return reason.empty() ? reason : formatText(L"%s can't be written: %s", path, reason);
}

OdString writingFailed(const OdString& path) {
  return formatText(L"%s can't be written; perhaps the disk is full", path);
}
