#include "windows/read_files.h"

#include <fstream>
#include <iterator>

#include "core/file_version.h"
#include "core/missing_files.h"
#include "core/path.h"
#include "core/profile.h"
#include "core/real_path.h"
#include "core/short_list.h"
#include "core/translation.h"
#include "database/database.h"
#include "windows/choice_box.h"
#include "windows/driver.h"
#include "windows/work_folders.h"

namespace fs = std::filesystem;

static fs::path listOfTold() { return nativePath(joinPath(profileFolder(), L"told files.txt")); }

// A sum for each work and file, and a line for each in a file that only grows: it is read once.
static std::set<std::string>& told() {
  static std::set<std::string> sums = [] {
    std::ifstream list(listOfTold());
    return std::set<std::string>(std::istream_iterator<std::string>(list), {});
  }();
  return sums;
}

// Its project may be renamed or moved on its disk. What others have named in a work is read by it as well.
static std::string sumOfNames(const NamedFile& named, std::wstring_view reason = {}) {
  const OdString& path = named.work.path;
  const fs::path work = placeOf(path.starts_with(L"**") ? OdString(path.substr(2)) : path);
  const OdString file = relativePath(visiblePath(work.parent_path().native()), realPath(named.file));
  return sha256(numberOf(work.parent_path()) + '/' + work.filename().native() + '|' + utf8(file) + '|' + utf8(reason))
      .substr(0, 16);
}

static bool noteSum(const std::string& sum, bool isKept = true) {
  if (!told().insert(sum).second) return false;
  if (isKept) std::ofstream(listOfTold(), std::ios::app) << sum + '\n';
  return true;
}

void noteTold(const NamedFile& named) { noteSum(sumOfNames(named)); }
void noteToldToo(const Work& work, const NamedFile& named) {
  if (told().contains(sumOfNames(named))) noteTold({work, named.file});
}

std::set<OdString> takeUntold(const Work& work, const std::set<OdString>& files, const wchar_t* reason) {
  std::set<OdString> untold;
  for (const OdString& file : files)  // nobody hears what scripts say
    if (noteSum(sumOfNames({work, file}, reason), isPersonAsked())) untold.insert(file);
  return untold;
}

bool tellReadFiles(const std::set<OdString>& justNamed) {
  static ReadFiles known;  // texts are read each time that they are drawn
  const OdDbDatabase* const drawing = workingDatabase();
  const OdString folder = drawing ? folderOf(drawing->getFilename()) : OdString();
  std::set<OdString> files;
  for (const auto& [work, file] : takeRead()) {
    if (!known.emplace(work, file).second || takeUntold(work, {file}, L"").empty() || justNamed.contains(file))
      continue;
    files.insert(inOneLine(shownSourceFrom(folder, file)));
  }
  if (!files.empty()) kvutPrintf(Text{0, L"\nRead from other files: %s"}, wholeList(files));
  return !files.empty();
}
