#include "core/writing_failed.h"

#include <cerrno>
#include <climits>

#include "core/displayed_path.h"
#include "core/network_disk.h"
#include "core/path.h"
#include "core/translation.h"

static constexpr Text cannotBeWritten{0, L"%s cannot be written: %s"};

OdString writingFailed(std::wstring_view path) {
  const int reason = errno;
  const wchar_t* text = Text{0, L"perhaps the disk is full"};
  if (reason == ENOSPC) text = Text{0, L"the disk is full"};
  if (reason == EDQUOT) text = Text{0, L"your disk quota is exceeded"};
  if (reason == EIO || reason == ESTALE || reason == ENXIO || reason == ENODEV)
    text = Text{0, L"the disk reported an error"};
  if (reason == ECANCELED) text = Text{0, L"it was cancelled"};
  if (reason == ETIMEDOUT || reason == ENOTCONN || reason == EHOSTDOWN) text = Text{0, L"the disk does not respond"};
  if (reason == EACCES || reason == EPERM || reason == EROFS) text = Text{0, L"access denied"};
  if (reason == ENOMEM) text = Text{0, L"there is not enough memory"};
  if (reason == EEXIST) text = Text{0, L"another user or program has changed it in the meantime"};
  if (reason == ELOOP) text = Text{0, L"it is a link to another file"};
  if (reason == ENOTSUP) text = Text{0, L"its encoding does not support some of the new characters"};
  if (reason == EILSEQ) text = Text{0, L"it is not a text file, or its encoding is unknown"};
  if (reason == EISDIR) text = Text{0, L"it is a folder"};
  if (reason == ENAMETOOLONG) text = Text{0, L"its name is too long"};
  if (reason == ENOENT || reason == EINVAL) text = Text{0, L"files cannot be created in its folder"};
  const OdString folder = folderOf(path);
  if (reason == ENOENT && !folder.empty() && !folderExists(folder)) text = Text{0, L"its folder does not exist"};
  return formatText(cannotBeWritten, displayedPath(path), text);
}

OdString problemWithOutput(const OdString& path, std::wstring_view extensions) {
  const OdString full = absolutePath(path), folder = folderOf(full), extension = fileExtension(full).lower();
  if (extension.empty() || (OdString(extensions) + L" ").find(extension + L" ") == OdString::npos)
    return formatText(cannotBeWritten, path,
                      OdString(Text{0, L"its file extension must be one of "}) + OdString(extensions));
  // The new file is created beside the old one, so the folder must be writable, too.
  errno = isOutOfReach(folder)                                              ? ETIMEDOUT
          : folderExists(full)                                              ? EISDIR
          : !folderExists(folder)                                           ? ENOENT
          : utf8(fileName(full)).size() > NAME_MAX                          ? ENAMETOOLONG
          : !isWritable(full) || !isWritable(joinPath(folder, L"new file")) ? EACCES
                                                                            : 0;
  return errno ? writingFailed(path) : OdString();
}
