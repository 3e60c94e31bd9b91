#include "windows/read_files.h"

#include <algorithm>
#include <fstream>
#include <ranges>

#include "core/file_version.h"
#include "core/missing_files.h"
#include "core/moved_file.h"
#include "core/path.h"
#include "core/profile.h"
#include "core/real_path.h"
#include "core/short_list.h"
#include "core/shown_path.h"
#include "core/translation.h"
#include "core/work_folders.h"
#include "database/drawing_state.h"
#include "database/external_references.h"
#include "database/followed_files.h"
#include "windows/agreements.h"
#include "windows/choice_box.h"
#include "windows/driver.h"
#include "windows/screen.h"

namespace fs = std::filesystem;

bool (*hasUnsavedChanges)(const OdString& path) = [](const OdString&) { return false; };

static std::set<OdString> justNamed;

// Of a long line the command area shows the end: there stand those from elsewhere, after what the work has beside it.
static int distanceOf(const OdString& place) {
  if (place == fileName(place)) return 0;
  return place.starts_with(L"../") || isAbsolutePath(place) ? 2 : 1;
}

OdString placesOf(const std::set<OdString>& files, const OdString& seenFrom, const std::set<OdString>& picked) {
  std::set<std::pair<int, OdString>> places;
  for (const OdString& file : files) {
    const bool isOlder = hasUnsavedChanges(file);
    if (picked.contains(file) && !isOlder && !isBehindOtherLink(file)) continue;
    const OdString place = inOneLine(shownSourceFrom(seenFrom, file));
    places.emplace(distanceOf(place), isOlder ? formatText(L"%s (%s)", place, savedState) : place);
    justNamed.insert(realPath(file));
  }
  return wholeList(places | std::views::values);
}

static fs::path listOfTold() { return nativePath(joinPath(profileFolder(), L"told files.txt")); }

// A sum for each thing that is known, and a line for each in a file that only grows, also by other windows. Nobody
// hears what scripts say, nor sees what they save.
static std::set<std::string>& known() {
  static std::set<std::string> sums;
  static std::ifstream list;
  if (!list.is_open()) list.open(listOfTold());
  for (std::string sum; list >> sum;) sums.insert(sum);
  list.clear();  // more may come
  return sums;
}
static std::string sumFor(const std::string& text) { return sha256(text).substr(0, 16); }
static bool note(const std::string& sum, bool isKept = true) {
  if (!known().insert(sum).second) return false;
  if (isKept && isPersonAsked()) std::ofstream(listOfTold(), std::ios::app) << sum + '\n';
  return true;
}

// New drawings, and those that a crash left, are called the same each time: what is known of them ends with the
// program.
static bool hasName(const Work& work) {
  return !work.path.empty() && !fileName(work.path).starts_with(L'*') && !isLeftUnsaved(work.path);
}

// Their folders may be renamed or moved on their disk.
static std::string nameOf(const fs::path& file) {
  return numberOf(file.parent_path()) + '/' + file.filename().native();
}
static std::string sumOfVersion(const std::string& contents) { return sumFor("version " + contents); }
bool isOwnVersion(const std::string& contents) { return known().contains(sumOfVersion(contents)); }

// Mail programs put the plans of all senders into one folder, under the same names.
static std::string sumOfNames(const NamedFile& named, std::wstring_view reason = {}) {
  const fs::path work = placeOf(named.work);
  std::string sent = passesAway(work) ? knownWork(named.work).contents : std::string();
  if (isOwnVersion(sent)) sent.clear();
  return sumFor(nameOf(work) + sent + '|' + nameOf(placeOf(named.file)) + '|' + utf8(reason));
}
static bool isChosen(const NamedFile& named) {
  return known().contains(sumOfNames(named, L"chosen")) && isOwnVersion(knownWork(named.work).contents);
}

void noteLinkTo(const OdString& chosen) {
  if (!isBehindOtherLink(chosen)) return;
  const std::vector<OdString> own = foldersForAll ? foldersForAll() : std::vector<OdString>();
  const auto holdsIt = [&](const OdString& folder) { return isBelow(chosen, absolutePath(folder)); };
  if (std::ranges::none_of(own, holdsIt)) noteRead(realPath(chosen), Work());
}

void noteChosen(const NamedFile& named) {
  note(sumOfVersion(knownWork(named.work).contents), false);
  note(sumOfNames(named, L"chosen"), hasName(named.work));
}
void noteOwnVersion(const std::string& contents) {
  if (!contents.empty()) note(sumOfVersion(contents));
}
void noteKnownToo(const Work& work, const Work& other, const std::set<OdString>& files) {
  for (const OdString& file : files) {
    if (isChosen({other, file})) noteChosen({work, file});
    for (const wchar_t* reason : {L"", standsIn})
      if (known().contains(sumOfNames({other, file}, reason))) note(sumOfNames({work, file}, reason), hasName(work));
  }
}

std::set<OdString> takeUntold(const Work& work, const std::set<OdString>& files, const wchar_t* reason) {
  std::set<OdString> untold;
  for (const OdString& file : files)
    if (note(sumOfNames({work, file}, reason), hasName(work))) untold.insert(file);
  return untold;
}

[[maybe_unused]] static const bool remembersForReferences = [] {
  isByUser = [](const OdDbDatabase& drawing) { return isOwnVersion(knownWork(workOf(drawing)).contents); };
  isUntold = [](const OdDbDatabase& drawing, const OdString& named, const wchar_t* reason) {
    return !takeUntold(workOf(drawing), {joinPath(folderOf(drawing.getFilename()), named)}, reason).empty();
  };
  return true;
}();

void tellLinkedPlace(const OdString& written) {
  std::error_code none;
  bool isNew = false;
  for (fs::path at = nativePath(absolutePath(written)); at.has_relative_path(); at = at.parent_path())
    if (fs::is_symlink(at, none))
      isNew |= !takeUntold(visiblePath(at.native()), {visiblePath(at.parent_path().native())}, L"written").empty();
  if (isNew) kvutPrintf(Text{0, L"\nIt is a link to %s."}, shownPath(realPath(written)));
}

bool tellPassing(std::set<OdString> files) {
  std::erase_if(files, [](const OdString& file) { return !screen() || !passesAway(placeOf(file)); });
  tellFiles(Text{0, L"\nOther programs may remove these files. Copy them to where you save the drawing: %s"}, L"",
            files);
  return !files.empty();
}

bool tellReadFiles() {
  OdDbDatabase* const drawing = workingDatabase();
  const Work current = drawing ? workOf(*drawing) : Work();
  std::set<OdString> files, passing;
  for (const auto& [by, file] : takeRead()) {
    const Work& work = by.path.empty() ? current : by;
    const bool isCurrent = drawing && work.path == current.path;
    if (isCurrent && !drawing->state().readFiles.insert(file).second) continue;  // texts are read at each drawing
    if (isCurrent && !justNamed.contains(file)) passing.insert(file);            // also what he has chosen himself
    if (isChosen({work, file}) || takeUntold(work, {file}, L"").empty() || justNamed.contains(file)) continue;
    files.insert(file), passing.insert(file);
  }
  const bool arePassing = drawing && !passesAway(placeOf(drawing->getFilename())) && tellPassing(passing);
  tellFiles(Text{0, L"\nRead from other files: %s"}, drawing ? drawing->getFilename() : OdString(), files);
  justNamed.clear();
  return !files.empty() || arePassing;
}
