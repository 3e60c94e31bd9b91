// Tells when others work on the file of an open drawing. Of this program nothing lies beside the file, and nothing is
// left when it ends: the system forgets the claim with it.
#pragma once
#include <sys/stat.h>

#include "core/text.h"

// What another program has put beside the file that it has open, and will save over; empty when there is nothing.
OdString signOfOther(const OdString& file);

// Whether the drawing of this file is open here with changes that the file lacks. Set by the host.
extern bool (*hasUnsavedChanges)(const OdString& path);

class OpenFile {
 public:
  explicit OpenFile(const OdString& path);
  OpenFile(const OpenFile&) = delete;
  ~OpenFile();
  bool isOpenElsewhere();
  bool isAt(const OdString& path) const;  // also after its folder was renamed
  bool isGone() const;                    // moved or deleted
  bool isDiskGone() const;                // what has its place now is another one

 private:
  const std::string path_;
  int file_;
  bool isOurs_ = false;
  struct stat folder_ = {};
};
