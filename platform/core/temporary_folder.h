// Temporary folders that only the user can access.
#pragma once
#include "core/path.h"

OdString makeTemporaryFolder(std::wstring_view prefix);  // new and empty; an empty text on failure

// Temporary folder that is deleted recursively at the end of the scope. Symbolic links are removed, but not their
// targets.
class TemporaryFolder {
 public:
  explicit TemporaryFolder(std::wstring_view prefix) : path_(makeTemporaryFolder(prefix)) {}
  ~TemporaryFolder();
  TemporaryFolder(const TemporaryFolder&) = delete;
  const OdString& path() const { return path_; }

 private:
  const OdString path_;
};
