// Copies records of unchanged objects from a DXF file.
#pragma once
#include "database/files/dxf_format.h"
#include "database/files/unchanged_records.h"

class OriginalFile;
class OriginalValues;
struct FileForm;
struct WrittenDrawing;

class UnchangedDxf final : public UnchangedRecords {
 public:
  // Null if the drawing was read from a file of another format, version or encoding.
  static std::unique_ptr<UnchangedDxf> of(const OdDbDatabase& drawing, const FileForm& form);
  static UnchangedDxf* in(const FileForm& form);    // null if no records are copied
  static std::string markOf(const FileForm& form);  // see OriginalFile::mark
  // Converts a binary DXF file to text, the only form in which files are saved. `page`: code page of the file.
  static std::string textOfBinary(std::string_view file, const FileForm& form, const OdString& page);
  UnchangedDxf(const OdDbDatabase& drawing, const FileForm& form, std::shared_ptr<const OriginalFile> file);

  // Classes listed in the file. They come first in the new file, since proxies refer to classes by their index.
  const std::vector<OdString>& classes() const { return classes_; }
  WrittenDrawing write(const FileForm& form, bool withThumbnail, DxfOutput& out);  // the whole drawing

 private:
  struct Record {
    uint64_t handle = 0, owner = 0;
    size_t begin = 0, end = 0;
    std::string_view type;
    bool isInSpace = false;  // belongs to the section ENTITIES
    bool isOdd = false;      // can't be copied, since the drawing has changed the object's handle or name
  };
  uint32_t find(uint64_t handle) const override;
  uint64_t handleOf(uint32_t object) const override { return records_[object].handle; }
  uint64_t ownerOf(uint32_t object) const override { return records_[object].owner; }
  std::string_view recordOf(uint32_t object) const override;
  bool isWhole(uint32_t object) const override;
  void readGroups(uint32_t object, const std::function<void(std::span<const DxfItem>)>& take) const override;
  bool refersByName() const override { return true; }

  bool settle(std::span<const BufferedObject> objects);  // see the base class
  std::vector<DxfItem> itemsOf(uint32_t object) const;
  void readRecords();
  void addRecord(std::string_view section, std::string_view type, std::span<const DxfItem> items, size_t begin,
                 size_t end);
  bool noteIfRenamed(uint64_t handle, NameOf what, std::string_view name);
  std::string_view textBetween(size_t begin, size_t end) const { return file_.substr(begin, end - begin); }
  void copy(std::string_view records, DxfOutput& out) const;
  std::string_view sectionNamed(std::string_view name) const;
  std::string fileWithout(const std::function<bool(uint64_t)>& isLeftOut) const;
  void restoreValues(std::span<BufferedObject> objects, const FileForm& form, OriginalValues& values) const;
  void writeAll(std::span<const BufferedObject> objects, DxfOutput& out) const;
  void writeOtherVariables(DxfOutput& out) const;
  void writeBodies(std::span<const BufferedObject* const> written, DxfOutput& out) const;

  const std::shared_ptr<const OriginalFile> original_;
  const std::string_view file_;
  const bool hasUsualEnds_ = file_.substr(0, 1000).find("\r\n") != file_.npos;
  const DxfText text_;
  std::vector<Record> records_;             // by handle
  std::set<OdString, LessNoCase> renamed_;  // names in the file whose object is another one, or a changed text style
  std::vector<OdString> classes_;
  std::vector<DxfItem> header_;
  std::string_view classRecords_;
  std::vector<std::pair<std::string_view, std::string_view>> otherSections_;  // name and text
  uint64_t root_ = 0;                                                         // the named object dictionary
  uint64_t holder_ = 0;  // while reading: owner of the following vertices or attributes
};
