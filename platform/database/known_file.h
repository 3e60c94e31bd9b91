// What is known of the file that a drawing is stored in.
#pragma once
#include <memory>
#include <set>
#include <vector>

#include "core/file_version.h"
#include "database/filer.h"

class FileLock;
class OriginalFile;

struct KnownFile {
  OdString path;                        // see OdDbDatabase::getFilename
  OdString shownPath;                   // shown by fields instead of `path`, for copies in packages
  OdString readFrom;                    // see OdDbDatabase::originalFileName
  int version = OdDb::kDefaultVersion;  // see OdDbDatabase::originalFileVersion
  bool isVersionChosen = false;         // by the user: saving doesn't switch to a newer version that holds more
  bool keepsTimes = false;              // saving doesn't update dates and last editor: for copies in packages
  std::vector<OdString> formerFolders;  // where the drawing was stored since it was opened, oldest first

  // The file as it was when last read or saved; empty for new drawings. For a recovered backup copy, this is the
  // original file as it was when the copy was made.
  FileStamp stamp;
  OdString target;                  // its path with symbolic links resolved
  void note(const OdString& path);  // sets both. Call it before reading, so that changes made meanwhile are noticed
  std::string checksum;             // only for external references
  std::shared_ptr<FileLock> lock;   // shows other sessions that the drawing is open; null for new drawings
  std::string reportedLock;         // version of another program's lock file that the user knows about
  std::shared_ptr<const OriginalFile> original;  // null for new drawings

  // Differences between the drawing and its file.
  bool isReadInPart = false;         // parts were damaged or unsupported: they would be lost when saving
  OdString soundBackup;              // the backup found beside a file read in part: saving doesn't replace it
  OdString lost;                     // "version R12 cannot hold ...", if no other file may contain it
  OdString simplified;               // what an older version stores in a simpler form, as last reported
  std::set<OdString> missingNames;   // linetypes and blocks that the file refers to but doesn't contain
  std::set<OdString> textsAskedFor;  // text files shown in the drawing that the user was asked to permit
  bool lacksScales = false;          // the file had no list of annotation scales
  bool lacksCodePage = false;        // its encoding had to be guessed
};

KnownFile& knownFile(const OdDbDatabase& drawing);
