// Writes the files of a transmittal to a folder, an archive or a self-extracting program, and adjusts the paths in
// drawings, so that they find each other there.
#pragma once
#include <functional>

#include "core/long_work.h"
#include "core/translation.h"
#include "transmit/files.h"
#include "windows/file_dialog.h"

struct PackagePath {
  OdString path;  // ends with a separator for a folder
  bool isRenamed = false;
};
struct PackagePathRules {
  // Prompts for the file on the command line; by default a dialog is used.
  HostStatus (*ask)(const OdString& title, const CNavFilter& filter, const OdString& offered, OdString& path) = nullptr;
  bool continuesNumber = false;  // "plan09" is followed by "plan10", not by "plan09 1"
};
// Determines the path of the package from the setup and the name of the drawing. Asks the user if the setup says so.
// Returns false if there is no folder or the user cancelled.
bool choosePackagePath(const TransmittalSetup& setup, const OdString& drawing, PackagePath& chosen,
                       const PackagePathRules& rules = {});

enum class ReplaceAnswer { kYes, kAll, kNo, kCancel };
// kOntoSources: the package would overwrite its own source files.
enum class PackageResult { kMade, kStopped, kFailed, kOntoSources };
extern const Text cantWrite, ontoSources;  // messages for kFailed and kOntoSources

struct PackageRequest {
  const PackageFiles& files;
  const TransmittalSetup& setup;
  OdString path, drawing, password{};
  bool removesPaths = false;  // store file names without folders where files are found nevertheless
  bool asksAboutAll = false;  // ask before replacing fonts, and before replacing the report even after the answer "all"
  OdString reportName{};
  std::function<std::string()> report{};                               // called when all files are in place
  std::function<void(const PackageFile& file, bool isSaved)> saved{};  // called for each drawing
  std::function<ReplaceAnswer(const OdString& existing, const OdString& source)> askReplace{};
  // Returns false to cancel. By default Esc cancels, in the main thread.
  std::function<bool(size_t done, size_t all, const OdString& name)> progress =
      [work = LongWork()](size_t, size_t, const OdString&) mutable { return !work.isCancelled(); };
  std::function<void(const std::function<void()>&)> onMain = [](const std::function<void()>& step) { step(); };
};
PackageResult makePackage(const PackageRequest& request);
// Prints missing files, and drawings that had to be changed or converted.
void printWarnings(const PackageFiles& files);

void bindReferences(OdDbDatabase& drawing, bool insert);
