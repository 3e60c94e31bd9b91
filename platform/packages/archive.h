// Reads and writes ZIP archives.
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
// Names within archives use "/" between folders. Names that would lead out of the archive, with ".." or a drive, are
// refused.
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
  bool openInMemory(std::string_view bytes, const OdString& password = {});  // `bytes` must outlive the archive
  const std::vector<OdString>& names() const { return names_; }              // files only, in the order of the archive
  // Fails if the entry is larger than `limit`, as the sizes stated in an archive can't be trusted.
  bool read(std::wstring_view name, std::string& bytes, uint64_t limit = uint64_t(1) << 30);
  bool isEncrypted(std::wstring_view name) const;
  const OdString& error() const { return error_; }

 private:
  bool failed(std::wstring_view why);
  bool take(zip* archive, const OdString& password);

  zip* archive_ = nullptr;
  std::vector<OdString> names_;
  std::map<OdString, uint64_t, std::less<>> places_;
  OdString error_;
};

class ArchiveWriter {
 public:
  // Nothing is written before close(), which writes the file atomically and can be called only once.
  explicit ArchiveWriter(std::wstring_view path, const OdString& password = {});
  ArchiveWriter(const ArchiveWriter&) = delete;

  bool add(std::wstring_view name, std::string bytes);
  bool addFile(std::wstring_view name, std::wstring_view path);  // the file is read by close()
  bool close(std::function<bool()> goesOn = {});                 // goesOn: called regularly; false cancels
  const OdString& error() const { return error_; }

 private:
  struct Draft;
  bool put(std::wstring_view name, struct zip_source* source);

  const OdString file_;
  const std::string password_;
  const std::shared_ptr<Draft> draft_;
  OdString error_;
};
