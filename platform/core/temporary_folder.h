// Temporary folders that only the user can access.
#pragma once
#include "core/path.h"

OdString makeTemporaryFolder(std::wstring_view prefix);  // new and empty; an empty text on failure

// Temporary folder that is deleted recursively at the end of the scope. Symbolic links are removed, but not their
// targets.
class PassingFolder {
 public:
  explicit PassingFolder(std::wstring_view prefix) : path_(makeTemporaryFolder(prefix)) {}
  ~PassingFolder();
  PassingFolder(const PassingFolder&) = delete;
  const OdString& path() const { return path_; }

 private:
  const OdString path_;
};
