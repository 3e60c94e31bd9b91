#include "windows/replaced_file.h"

#include "core/displayed_path.h"
#include "core/path.h"
#include "core/translation.h"
#include "core/write_file.h"
#include "database/database.h"
#include "database/followed_files.h"

OdString replacedFile(const OdString& path) {
  const OdDbDatabase* drawing = workingDatabase();
  const auto isIt = [&](const PathIn& place) { return isSamePath(fileBehind(place), path); };
  const bool isShown = drawing && std::ranges::any_of(filesNamedIn(*drawing), isIt);
  return isShown ? formatText(Text{0, L"%s, which is used in this drawing,"}, displayedTarget(path))
                 : displayedTarget(path);
}

bool mayReplace(const OdString& path, const wchar_t* question, const MessageVerbs& verbs) {
  return !noteExistingFile(path) || KvUiMessageBox(nullptr, formatText(question, replacedFile(path)).c_str(),
                                                   MB_YESNO | MB_ICONQUESTION, verbs) == IDYES;
}
