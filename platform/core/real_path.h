// Where the links in a path lead to; some lead nowhere. What was read through one goes back there, since to write a
// file replaces a link.
#pragma once
#include <filesystem>

#include "core/text.h"

std::filesystem::path realPath(const std::filesystem::path& native);
OdString realPath(const OdString& path);

// A file that stays the one that was looked at until it is read: others may put a link in its place meanwhile.
class FoundInPlace {
 public:
  explicit FoundInPlace(const OdString& path);
  ~FoundInPlace();
  FoundInPlace(const FoundInPlace&) = delete;
  OdString place() const;  // where it really lies; empty when there is none
  OdString path() const;   // by which it is read

 private:
  int file_ = -1;
};
