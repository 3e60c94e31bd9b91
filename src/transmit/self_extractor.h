// Writes a self-extracting program: the unpacker, followed by the files, a table of contents and a signature at the
// end.
#pragma once
#include <vector>

#include "core/text.h"

class SelfExtractor {
 public:
  void add(const OdString& name, std::string bytes) { entries_.push_back({name, {}, std::move(bytes)}); }
  void addFile(const OdString& name, const OdString& path) { entries_.push_back({name, path, {}}); }
  // The unpacker asks for the password before it extracts anything, but the files themselves aren't encrypted. Returns
  // false if the password contains anything but ASCII characters.
  bool setPassword(const OdString& password);
  bool write(const OdString& path) const;  // atomic

 private:
  struct Entry {
    OdString name, path;
    std::string bytes;
  };
  std::vector<Entry> entries_;
  std::string password_;
};
