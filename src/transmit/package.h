// Puts the files of a transmittal into a folder, an archive or a self-extracting program, with drawings that find each
// other there.
#pragma once
#include <functional>

#include "core/long_work.h"
#include "core/translation.h"
#include "services/shown_files.h"
#include "transmit/files.h"
#include "windows/file_dialog.h"

struct PackagePath {
  OdString path;  // of a folder: ends with a separator
  bool isRenamed = false;
};
struct PackagePathRules {
  // Asks for a file, if not in a dialog.
  HostStatus (*ask)(const OdString& title, const CNavFilter& filter, const OdString& offered, OdString& path) = nullptr;
  bool countsOn = false;  // behind "plan09" comes "plan10", else "plan09 1"
};
// Where the package goes, by the setup and the name of the drawing; asks for the file when the setup wants that. False:
// there is no folder, or the user gave up.
bool choosePackagePath(const TransmittalSetup& setup, const OdString& drawing, PackagePath& chosen,
                       const PackagePathRules& rules = {});

enum class ReplaceAnswer { kYes, kAll, kNo, kCancel };
enum class PackageResult { kMade, kStopped, kFailed, kOntoSources };  // a file can't be its own copy
extern const Text cantWrite, ontoSources;                             // say so

struct PackageRequest {
  const PackageFiles& files;
  const TransmittalSetup& setup;
  OdString path, drawing, password{};
  bool removesPaths = false;  // bare names where files are found all the same, or don't come along
  bool asksAboutAll = false;  // also about fonts, and about the report when all else is to be replaced
  OdString reportName{};
  std::function<std::string()> report{};                               // asked for when all files are in place
  std::function<void(const PackageFile& file, bool isSaved)> saved{};  // told of each drawing
  std::function<ReplaceAnswer(const OdString& existing, const OdString& source)> askReplace{};
  // False: stop. On the main thread that is what Esc means.
  std::function<bool(size_t done, size_t all, const OdString& name)> progress =
      [work = LongWork()](size_t, size_t, const OdString&) mutable { return !work.isEnded(); };
  std::function<void(const std::function<void()>&)> onMain = [](const std::function<void()>& step) { step(); };
};
PackageResult makePackage(const PackageRequest& request);  // names what the user hasn't picked himself
// At the command line: which drawings came along in another form than they had, or couldn't be changed; what else lies
// in the folder of the package.
void tellFlaws(const PackageRequest& request);

// Of references whose files stay here, or that are detached, while the drawing goes to somebody as this file.
void tellLayersOf(const OdDbDatabase& drawing, const std::vector<OdDbObjectId>& references, const OdString& file);
// Other paths that stand in it, as they do: whoever gets it reads the names of the user's folders.
void tellPathsOf(const OdDbDatabase& drawing, const OdString& file,
                 const std::function<bool(const OdString& path)>& isKnown);

// The drawings that are shown within a drawing become parts of it.
void bindReferences(OdDbDatabase& drawing, bool insert, const FileTest& mayTakeIn, std::set<OdString>* taken = nullptr);
