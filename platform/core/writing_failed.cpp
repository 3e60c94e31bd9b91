#include "core/writing_failed.h"

#include <cerrno>

#include "core/path.h"
#include "core/shown_path.h"

OdString writingFailed(std::wstring_view path) {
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
  const OdString folder = folderOf(path);
  if (reason == ENOENT && !folder.empty() && !folderExists(folder)) text = L"its folder does not exist";
  return formatText(L"%s cannot be written: %s", shownPath(path), text);
}
