#include "windows/replaced_file.h"

#include "core/path.h"
#include "core/shown_path.h"

bool mayReplace(const OdString& path, const wchar_t* question, const MessageVerbs& verbs) {
  return !wouldReplace(path) || KvUiMessageBox(nullptr, formatText(question, shownPlace(path)).c_str(),
                                               MB_YESNO | MB_ICONQUESTION, verbs) == IDYES;
}
