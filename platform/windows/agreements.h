// What the user has agreed to, for good: which folders are projects, what else these may use, and the files that he has
// chosen for single works.
#pragma once
#include <filesystem>
#include <map>

#include "core/work.h"

int countAgreements();  // another one after each: what was found out before may no longer hold

// Folders stay what they are when they are renamed or moved on their disk.
std::filesystem::path projectAround(const std::filesystem::path& work);  // the outermost; empty: there is none
void addProject(const std::filesystem::path& folder);
// What all works in a folder may use, and what came along into them. "folder/" means the files in it, but not below.
bool mayProjectUse(const std::filesystem::path& work, const std::filesystem::path& file);
void letProjectUse(const std::filesystem::path& folder, const std::filesystem::path& files, bool isKept = true);

// A single work is known by what it holds: so it may use what was chosen for it under another name, too, and what
// others write in its place doesn't.
struct KnownWork {
  explicit KnownWork(const std::filesystem::path& path, std::string contents = {});
  std::filesystem::path path;
  std::string contents;  // a work that isn't written yet has its path alone
};
bool isByOthers(const Work& work);
std::filesystem::path placeOf(const Work& work);
std::filesystem::path workAtHand();  // the drawing that the user works on
KnownWork knownWork(const Work& work);
using ChosenFiles = std::map<std::filesystem::path, bool>;  // and whether the work may write into them
ChosenFiles chosenFor(const KnownWork& work);
void letWorkUse(const KnownWork& work, const std::filesystem::path& file, bool isWritten);
// Until it is written it keeps what it may use, whatever it holds meanwhile. Another one in its place begins with
// nothing.
void beginWriting(const KnownWork& work, bool isAnother);
struct WrittenWork {
  std::string before;  // what it held; empty: it is another one
  std::string now;     // empty: that is no news
};
WrittenWork endWriting(const std::filesystem::path& work);
