// Reads .dwg files of releases before 13 as a stream of objects like those in a DXF file of release 12.
#pragma once
#include <map>

#include "database/files/dwg_source.h"
#include "database/files/group_stream.h"

class OldDwgInput final : public GroupInput, private DwgRecords {
 public:
  explicit OldDwgInput(std::string_view file);  // which must outlive it
  bool isReadable() const { return hasEntities_; }

  bool next() override;
  OdString place() const override;
  uint64_t handleSeed() const override { return lastHandle_ + 1; }
  std::string_view nextType() const override;
  InputPlace nextPlace() const override { return at_ < order_.size() ? InputPlace{0, at_} : endOfInput; }
  void goTo(InputPlace place) override { at_ = place.at; }

 private:
  enum Kind : uint8_t {
    kHeader,
    kSection,
    kEndOfSection,
    kTable,
    kRecord,
    kEndOfTable,
    kBlock,
    kEndOfBlock,
    kEntity,
    kRepeatedBlock,  // block created for entities that are repeated in rows and columns
    kRepeated,       // the reference to it
    kDamaged,
    kEnd
  };
  struct Entry {
    Kind kind = kEntity;
    uint32_t at = 0;      // offset in the file, or number of the section or table
    uint32_t number = 0;  // of a record, block or table
  };
  struct Table {
    size_t recordSize = 0, count = 0, at = 0;
  };
  struct Entity;
  struct Part {
    size_t begin = 0, end = 0;
  };
  using Entries = std::vector<Entry>;

  size_t number(size_t at, int bytes) const { return BitInput(file_, 8 * at, SIZE_MAX).number(bytes); }
  bool since(int release) const { return release_ >= release; }
  void list();
  void findMarks();
  void findTables();
  void findNames();
  Entries blocks();
  void separateBlocks(Entries& entities);
  void follow(Part part, Entries& entities);
  void repeat(Entries& entities, size_t first, size_t at);
  Entity entityAt(size_t at) const;
  size_t endOf(size_t at, const Entity& entity);
  std::string_view recordName(size_t table, size_t number) const;

  void readHeader();
  DwgSource sourceAt(size_t at, size_t end);
  void readRecord(const Entry& entry);
  void readBlock(const Entry& entry);
  void readEntity(const Entry& entry);
  void nameRepeated(uint32_t number);
  BitInput readHead(const Entity& entity, DwgSource& source);
  uint64_t handleOf(const Entity& entity);
  void readOwn(const Entity& entity, size_t at);
  void readData(DwgSource& source, BitInput& data);

  std::string_view nameOf(uint64_t record) const override;  // `record`: see oldRecord()
  uint64_t linetype(int64_t) const override { return 0; }

  std::string_view file_;
  int release_ = 0;
  bool hasEntities_ = false, isHeaderDamaged_ = false;
  size_t headerSize_ = 0;  // number of variables
  std::vector<Table> tables_;
  Part entities_, blocks_, changed_;
  size_t headerEnd_ = 0;
  Entries blocksAmongEntities_;
  std::vector<std::string> blockNames_;
  std::map<size_t, uint32_t> placesOfBlocks_;
  Entries order_;
  std::vector<Entries> repeated_;
  size_t at_ = 0;
  uint64_t lastHandle_ = 0;
  GroupList groups_{items_};
};
