#include "output_file.h"

#include <cerrno>
#include <climits>

#include "core/network_disk.h"
#include "core/path.h"

OdString problemWithOutput(const OdString& path, std::wstring_view extensions) {
  const OdString full = absolutePath(path), folder = folderOf(full), extension = fileExtension(full).lower();
  OdString reason;
  if (extension.empty() || (OdString(extensions) + L" ").find(extension + L" ") == OdString::npos) {
    reason = L"its name must end with one of " + OdString(extensions);
  } else if (isOutOfReach(folder)) {
    reason = L"its disk does not answer";
  } else if (folderExists(full)) {
    reason = L"it is a folder";
  } else if (!folderExists(folder)) {
    reason = L"there is no folder " + fromUtf8(nativePath(folder));
  } else if (utf8(fileName(full)).size() > NAME_MAX) {
    reason = L"its name is too long";
  } else if (!isWritable(full)) {
    reason = L"no permission";
  } else if (!isWritable(joinPath(folder, L"new file"))) {  // where the new one is made before it takes its place
    reason = L"its folder gives no permission";
  }
  return reason.empty() ? reason : formatText(L"%s cannot be written: %s", path, reason);
}

OdString writingFailed(const OdString& path) {
  const int reason = errno;
  const wchar_t* text = L"perhaps the disk is full";
  if (reason == ENOSPC) text = L"the disk is full";
  if (reason == EDQUOT) text = L"you have no more room on that disk";
  if (reason == EIO || reason == ESTALE || reason == ENXIO || reason == ENODEV) text = L"its disk fails";
  if (reason == ECANCELED) text = L"it was stopped";
  if (reason == ETIMEDOUT || reason == ENOTCONN || reason == EHOSTDOWN) text = L"its disk does not answer";
  if (reason == EACCES || reason == EPERM || reason == EROFS) text = L"no permission";
  if (reason == ENOMEM) text = L"memory has run out";
  if (reason == ENAMETOOLONG) text = L"its name is too long";
  if (reason == ENOENT || reason == EINVAL) text = L"its folder takes no files";
  return formatText(L"%s cannot be written: %s", path, text);
}
