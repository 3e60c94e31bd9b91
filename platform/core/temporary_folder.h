// Folders among the temporary files that nobody but the user can look into.
#pragma once
#include "core/path.h"

OdString makeTemporaryFolder(std::wstring_view prefix);  // new and empty; nothing when it can't be made

// Goes with all that lies in it. Links in it go, too, but not what they lead to.
class PassingFolder {
 public:
  explicit PassingFolder(std::wstring_view prefix) : path_(makeTemporaryFolder(prefix)) {}
  ~PassingFolder();
  PassingFolder(const PassingFolder&) = delete;
  const OdString& path() const { return path_; }

 private:
  const OdString path_;
};
