#include "windows/ask_for_files.h"

#include <algorithm>
#include <set>

#include "core/displayed_path.h"
#include "core/failures.h"
#include "core/path.h"
#include "core/run_mode.h"
#include "core/short_list.h"
#include "core/translation.h"
#include "database/database.h"
#include "database/followed_files.h"
#include "windows/choice_box.h"
#include "windows/dialog_script.h"
#include "windows/message_box.h"

static constexpr size_t mostShown = 20;  // files per question, so that the user sees all of them

static OdString listOf(const std::vector<NamedFile>& files) {
  std::set<OdString> places;  // with symbolic links resolved
  for (const NamedFile& one : files) places.insert(L"\n" + inOneLine(displayedSource(one.file)));
  OdString list;
  for (const OdString& place : places) list += place;
  return list;
}

// Folders of the drawings or lists that name these files.
static OdString foldersOf(const std::vector<NamedFile>& files) {
  std::set<OdString> folders;
  for (const NamedFile& one : files) folders.insert(inOneLine(displayedPath(folderOf(one.by))));
  return shortList({folders.begin(), folders.end()});
}

static bool askForPermission(const Text& question, const std::vector<NamedFile>& files, const MessageVerbs& verbs) {
  const OdString text = formatText(question, foldersOf(files)) + listOf(files);
  return KvUiMessageBox(nullptr, text.c_str(), MB_YESNO | MB_ICONQUESTION, verbs) == IDYES;
}

bool askToRead(const std::vector<NamedFile>& wanted) {
  const auto unread = [](std::vector<NamedFile> files) {
    std::erase_if(files, [](const NamedFile& one) { return !fileExists(one.file) || mayRead(one); });
    return files;
  };
  std::vector<NamedFile> files = unread(wanted);
  if (files.empty()) return true;
  if (!isInteractive()) {
    constexpr Text refused{
        0, L"Not read because drawings in %s have no permission to read them (use --project FOLDER to allow it):"};
    reportFailure(formatText(refused, foldersOf(files)) + listOf(files));
    return false;
  }
  std::vector<NamedFile> all = wanted;
  if (workingDatabase()) std::ranges::copy(textFilesNamedIn(*workingDatabase()), std::back_inserter(all));
  constexpr Text question{0,
                          L"Allow drawings in %s to read these files?\nThis applies to all drawings in that "
                          L"folder and to all files in the same folders as these files or in their subfolders.\n"};
  for (files = unread(all); !files.empty(); files = unread(all)) {
    files.resize(std::min(files.size(), mostShown));
    if (!askForPermission(question, files, {L"Read", L"Don't read"})) return false;
    std::ranges::for_each(files, allowReading);
  }
  return true;
}

bool askToWrite(const std::vector<NamedFile>& wanted) {
  std::vector<NamedFile> files = wanted;
  std::erase_if(files, mayWrite);
  if (files.empty()) return true;
  if (!isInteractive()) {
    constexpr Text refused{
        0, L"Not written because drawings in %s have no permission to change them (use --project FOLDER to allow it):"};
    reportFailure(formatText(refused, foldersOf(files)) + listOf(files));
    return false;
  }
  constexpr Text question{0, L"Allow drawings in %s to change these files?\n"};
  if (!askForPermission(question, files, {L"Write", L"Don't write"})) return false;
  std::ranges::for_each(files, allow);
  return true;
}
