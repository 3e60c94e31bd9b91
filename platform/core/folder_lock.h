// RAII lock on a folder, shared between processes. The system releases it when a process ends. Missing or unreachable
// folders aren't locked.
#pragma once
#include "core/text.h"

class FolderLock {
 public:
  explicit FolderLock(const OdString& folder);
  ~FolderLock();
  FolderLock(const FolderLock&) = delete;

 private:
  const int handle_;
};
