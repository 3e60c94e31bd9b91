// ZIP archives.
//
//   Archive archive;
//   if (!archive.open(L"C:\\plans.zip")) …archive.error()
//   std::string bytes;
//   archive.read(L"house/plan.dxf", bytes);
//
//   ArchiveWriter writer(L"C:\\plans.zip", password);
//   writer.addFile(L"house/plan.dxf", L"C:\\house\\plan.dxf");
//   if (!writer.close()) …writer.error()
//
// Names inside use "/" between folders and never lead out of the archive: those with ".." or a drive are refused.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "core/text.h"

struct zip;

class Archive {
 public:
  Archive() = default;
  ~Archive();
  Archive(const Archive&) = delete;

  bool open(std::wstring_view path, const OdString& password = {});
  const std::vector<OdString>& names() const { return names_; }  // files only, in their order
  // An entry that is larger than the limit is refused: what an archive says of sizes is not to be trusted.
  bool read(std::wstring_view name, std::string& bytes, uint64_t limit = uint64_t(1) << 30);
  const OdString& error() const { return error_; }

 private:
  bool failed(std::wstring_view why);

  zip* archive_ = nullptr;
  std::vector<OdString> names_;
  std::map<OdString, uint64_t, std::less<>> places_;
  OdString error_;
};

class ArchiveWriter {
 public:
  // The file is written by close(), whole or not at all, and once.
  explicit ArchiveWriter(std::wstring_view path, const OdString& password = {});
  ArchiveWriter(const ArchiveWriter&) = delete;

  bool add(std::wstring_view name, std::string bytes);
  bool addFile(std::wstring_view name, std::wstring_view path);  // read while closing
  bool close(std::function<bool()> goesOn = {});                 // asked often, if there is one
  const OdString& error() const { return error_; }

 private:
  struct Draft;
  bool put(std::wstring_view name, struct zip_source* source);

  const OdString file_;
  const std::string password_;
  const std::shared_ptr<Draft> draft_;
  OdString error_;
};
