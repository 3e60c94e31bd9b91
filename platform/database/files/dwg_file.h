// Reads the structure of a standard .dwg file: its sections, classes and objects, in the order of a DXF file.
#pragma once
#include <map>
#include <unordered_map>

#include "database/files/dwg_header.h"
#include "database/files/dwg_sections.h"
#include "database/files/dwg_source.h"
#include "database/files/original_file.h"

class DwgReader;

// A class that the file lists.
struct DwgFileClass {
  std::string type, className, application;
  int flags = 0;
  bool isEntity = false;
  bool isListed = false;           // its objects are stored as lists of DXF groups
  bool hasProxies = false;         // saved by a program that didn't support the class
  std::array<int32_t, 5> facts{};  // number of objects, version and release, two unknown ones
};

// How objects with a type number are read.
struct DwgFileType {
  std::string type;  // empty: unknown
  std::string marker;
  bool isEntity = false, isListed = false;  // isListed: see DwgFileClass
  void (*description)(DwgReader&) = nullptr;

  bool isReadable() const { return description; }
  void read(DwgSource& source) const;
};

// Where the parts of an object begin, in bits.
struct DwgFrame {
  int type = 0;
  uint64_t handle = 0;
  size_t begin = 0;                          // of the whole record, in bytes
  size_t data = 0, references = 0, end = 0;  // `data`: the extended data
  size_t pictureAt = 0, pictureSize = 0;     // of an entity; the size in bytes
  size_t head = 0;                           // the properties common to all entities or objects
  bool isWhole = false;
};

class DwgFile final : public DwgRecords {
 public:
  explicit DwgFile(std::string_view file);  // which must outlive it
  OdDb::DwgVersion version() const { return version_; }
  int64_t release() const { return release_; }  // of the format

  // Entries of the DXF order: objects, and the markers between them.
  enum Kind : uint8_t {
    kObject,
    kPart,  // a vertex or attribute
    kHeader,
    kClass,
    kTable,
    kBlock,      // the record of a block
    kBlockHead,  // always behind it: the entity at the beginning
    kSection,
    kEndOfSection,
    kEndOfTable,
    kEndOfBlock,
    kEndOfParts,
    kDamaged,
    kEnd
  };
  struct Entry {
    uint32_t object = 0;  // number of the object, class or section, or `none`
    Kind kind = kObject;
    uint8_t number = 0;  // of a viewport in its layout
  };
  static constexpr uint32_t none = UINT32_MAX;
  const std::vector<Entry>& order() const { return order_; }
  static std::string_view nameOfSection(uint32_t number);

  size_t count() const { return objects_.size(); }
  uint32_t find(uint64_t handle) const;  // number of the object, or `none`
  uint64_t handleOf(uint32_t object) const { return objects_[object].handle; }
  int typeNumberOf(uint32_t object) const { return objects_[object].type; }
  uint64_t ownerOf(uint32_t object) const { return objects_[object].owner; }
  DwgFrame frameOf(uint32_t object) const;
  std::string_view recordOf(const DwgFrame& frame) const;  // from its size to its checksum
  bool hasValidChecksum(const DwgFrame& frame) const;
  // Up to version 2000 each entity refers to the previous and the next one.
  struct Neighbours {
    uint64_t previous = 0, next = 0;
    size_t mark = 0;            // position of the bit that replaces both references if the handles are consecutive
    size_t begin = 0, end = 0;  // position of the references otherwise
  };
  Neighbours neighboursOf(const DwgFrame& frame) const;
  std::string recordBetween(const DwgFrame& frame, uint64_t previous, uint64_t next) const;
  const DwgFileType& typeOf(int number) const;
  const std::vector<DwgFileClass>& classes() const { return classes_; }
  DwgClassNames namesOfClasses() const;  // without those that this program has added
  std::string_view objects() const { return objectData_; }
  const DwgHeaderReferences& header() const { return header_; }
  uint64_t spaceOf(unsigned mode) const { return mode == 2 ? header_.modelSpace : mode == 1 ? header_.paperSpace : 0; }
  int codePage() const { return codePage_; }
  int measurement() const { return measurement_; }
  int damagedPages() const { return pages_.damagedPages; }
  std::string_view summary() const { return summary_; }

  void passEntityHead(DwgSource& source) const override;
  std::string_view nameOf(uint64_t record) const override;
  uint64_t linetype(int64_t number) const override;
  std::string_view bodyOf(uint64_t solid) const override;
  const std::map<uint64_t, std::string_view>& bodies() const { return bodies_; }
  std::string_view bodySection() const { return bodyPart_; }
  // Whether that section contains other data of an object: a preview, or a body stored in several pieces.
  bool hasOtherData(uint64_t handle) const { return otherData_.contains(handle); }

  // Streams for decoding an object, and for decoding the header variables.
  DwgSource source(const DwgFrame& frame, GroupList& groups) const;
  DwgSource headerSource(GroupList& groups) const { return sectionSource(headerPart_, groups); }

 private:
  struct Place {
    uint64_t handle = 0, at = 0, owner = 0;
    int type = 0;
  };
  struct Facts;
  class Sorter;
  DwgSource sectionSource(std::string_view part, GroupList& groups) const;

  void findParts(std::string_view file);
  void readClasses(std::string_view part);
  void findTypes();
  void readMap(std::string_view map);
  void sortPlaces();
  void searchObjects();
  DwgFrame frameAt(size_t at) const;
  void readBodies(std::string_view part);
  void readHeader();
  void sort();
  void readNames();

  OdDb::DwgVersion version_ = OdDb::k2018;
  int codePage_ = 30, release_ = 0;
  bool isR13_ = false, isMapLost_ = false;
  RawBytes ownObjects_;
  std::string headerPart_, bodyPart_, summary_;
  std::string_view objectData_;
  std::vector<Place> objects_;  // by handle
  std::vector<DwgFileClass> classes_;
  std::vector<DwgFileType> types_;
  std::vector<Entry> order_;
  std::vector<uint64_t> linetypes_;
  std::unordered_map<uint64_t, int> placesOfBlocks_;
  std::map<uint64_t, std::string_view> bodies_;
  std::set<uint64_t> otherData_;
  std::unordered_map<uint64_t, std::string> names_;
  DwgHeaderReferences header_;
  int measurement_ = 0;
  SectionFacts pages_;
};

// Read the common properties of entities or other objects, and extended data.
void readDwgHead(const DwgFile& file, const DwgFrame& frame, DwgSource& source);
void readDwgData(const DwgFile& file, const DwgFrame& frame, DwgSource& source);
