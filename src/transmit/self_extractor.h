// A program that holds files and writes them out when it is started: the unpacker, then the files one behind the other,
// a table of them, and a mark at the very end.
#pragma once
#include <vector>

#include "core/text.h"

class SelfExtractor {
 public:
  void add(const OdString& name, std::string bytes) { entries_.push_back({name, {}, std::move(bytes)}); }
  void addFile(const OdString& name, const OdString& path) { entries_.push_back({name, path, {}}); }
  // The unpacker asks for it before it writes anything; the files themselves are not enciphered. Only plain letters,
  // digits and signs: false for others.
  bool setPassword(const OdString& password);
  bool write(const OdString& path) const;  // whole or not at all

 private:
  struct Entry {
    OdString name, path;
    std::string bytes;
  };
  std::vector<Entry> entries_;
  std::string password_;
};
