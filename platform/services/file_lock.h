// Detects that another program works on the file of an open drawing. Uses a lock on the file itself, which the system
// releases when this program ends; no lock file is created.
#pragma once
#include <sys/stat.h>

#include "core/text.h"

// The lock file or temporary file that another program keeps beside a file it has open; empty if there is none. That
// program will overwrite the file when it saves.
OdString lockFileOfOtherProgram(const OdString& file);

// Whether this program has the drawing open with unsaved changes. Set by the host.
extern bool (*hasUnsavedChanges)(const OdString& path);

class FileLock {
 public:
  explicit FileLock(const OdString& path);
  FileLock(const FileLock&) = delete;
  ~FileLock();
  bool isOpenElsewhere();
  bool isAt(const OdString& path) const;  // compares the files, so a renamed folder doesn't matter
  bool isGone() const;                    // moved or deleted
  bool isDiskGone() const;                // another file system is at this path now

 private:
  const std::string path_;
  int file_;
  bool isOurs_ = false;
  struct stat folder_ = {};
};
