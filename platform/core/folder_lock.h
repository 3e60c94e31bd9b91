// Programs that want the same folder for a moment take turns. The system gives it back when one of them ends; nobody
// waits for a folder that is missing or out of reach.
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
