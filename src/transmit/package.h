// Puts the files of a transmittal into a folder, an archive or a self-extracting program, with drawings that find each
// other there.
#pragma once
#include <functional>

#include "core/long_work.h"
#include "core/translation.h"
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
  bool removesPaths = false;  // bare names where files are found all the same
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
PackageResult makePackage(const PackageRequest& request);
// At the command line: which files are missing, and which drawings came along in another form than they had.
void tellFlaws(const PackageFiles& files);

// The drawings that are shown within a drawing become parts of it.
void bindReferences(OdDbDatabase& drawing, bool insert);
