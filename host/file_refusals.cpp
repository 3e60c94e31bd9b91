#include "file_refusals.h"

#include <climits>

#include "core/displayed_path.h"
#include "core/network_disk.h"
#include "core/path.h"
#include "core/translation.h"

OdString problemWithOutput(const OdString& path, std::wstring_view extensions) {
  const OdString full = absolutePath(path), folder = folderOf(full), extension = fileExtension(full).lower();
  OdString reason;
  if (extension.empty() || (OdString(extensions) + L" ").find(extension + L" ") == OdString::npos) {
    reason = OdString(Text{0, L"its file extension must be one of "}) + OdString(extensions);
  } else if (isOutOfReach(folder)) {
    reason = Text{0, L"the disk does not respond"};
  } else if (folderExists(full)) {
    reason = Text{0, L"it is a folder"};
  } else if (!folderExists(folder)) {
    reason = OdString(Text{0, L"the folder does not exist: "}) + displayedPath(folder);
  } else if (utf8(fileName(full)).size() > NAME_MAX) {
    reason = Text{0, L"its name is too long"};
  } else if (!isWritable(full)) {
    reason = Text{0, L"no permission"};
    // The new file is created there before it replaces the old one.
  } else if (!isWritable(joinPath(folder, L"new file"))) {
    reason = Text{0, L"access to its folder was denied"};
  }
  return reason.empty() ? reason : formatText(Text{0, L"%s cannot be written: %s"}, path, reason);
}
