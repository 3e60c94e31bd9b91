// Input streams for decoding an object of a .dwg file, and the list of DXF groups that it is decoded to.
#pragma once
#include <array>
#include <memory>
#include <span>

#include "database/filer.h"
#include "database/files/bit_input.h"

// The groups of an object. Texts passed to the list must stay valid until the next object; keep() copies them.
class GroupList {
 public:
  explicit GroupList(std::vector<DxfItem>& items) : items(items) {}
  std::vector<DxfItem>& items;

  void clear();
  char* room(size_t size);
  std::string_view keep(std::string_view text);
  DxfItem& add(int group, DxfItem::Kind kind) {
    DxfItem& item = items.emplace_back();
    item.group = group;
    item.kind = kind;
    return item;
  }
  void integer(int group, int64_t value) { add(group, DxfItem::kInteger).integer = value; }
  void real(int group, double value) { add(group, DxfItem::kReal).real[0] = value; }
  void handle(int group, uint64_t value) { add(group, DxfItem::kHandle).integer = int64_t(value); }
  void point(int group, const double* axes, int count);
  void text(int group, std::string_view kept) { words(group, DxfItem::kText, kept); }
  void bytes(int group, std::string_view kept) { words(group, DxfItem::kBytes, kept); }
  void addBit(int group, int bit);  // to the last group with that number in the current class

 private:
  void words(int group, DxfItem::Kind kind, std::string_view kept);
  std::vector<std::unique_ptr<char[]>> chunks_;
  char* next_ = nullptr;
  size_t left_ = 0, firstSize_ = 0;
};

struct DwgSource;

// Access to other objects of the file while one is decoded.
class DwgRecords {
 public:
  virtual ~DwgRecords() = default;
  virtual std::string_view nameOf(uint64_t record) const = 0;  // empty if there is none
  virtual uint64_t linetype(int64_t number) const = 0;         // by its index in the table
  // Only for newer files: modelling data in a separate section, and entities embedded in others.
  virtual std::string_view bodyOf(uint64_t /*solid*/) const { return {}; }
  virtual void passEntityHead(DwgSource& /*source*/) const {}
};

// DXF: distance of a colour's group from those of its exact value and of its name in a colour book
constexpr int exactColorGroup = 358, colorNameGroup = 368;
constexpr int exactDimensionColorGroup = 250;  // the same for colours of dimension styles

// Group code for values that DXF lacks. They are only read to keep them in changed objects (original_values.h).
constexpr int onlyInDwg = 500;

// An object, the header or the classes while they are decoded.
struct DwgSource {
  DwgSource(OdDb::DwgVersion version, const DwgRecords& records, GroupList& groups)
      : version(version), records(records), groups(groups) {}
  const OdDb::DwgVersion version;
  const DwgRecords& records;
  GroupList& groups;
  BitInput data, texts, references;
  uint64_t handle = 0, owner = 0;
  std::string_view type;
  bool hasBodyApart = false;  // the modelling data are in a separate section
  bool hasAll = false;        // also read values with the group code onlyInDwg
  bool isR13 = false;         // R13 has no value of OdDb::DwgVersion
  double height = 0;          // of flat entities in old files

  bool since(OdDb::DwgVersion first) const { return version >= first; }
  // The streams from the current place of `data`: texts end where the references begin.
  void setStreams(std::string_view file, size_t referencesAt, size_t end);
  std::string_view text();  // encoded as in DXF files of the version
  uint64_t reference() { return references.handle().from(handle); }
  std::string_view wideText(BitInput& from, size_t units);
  std::string_view plainText(BitInput& from, size_t size);
  std::string_view bytes(BitInput& from, size_t size);  // empty if there are fewer left
  // Also true if there are too many groups: in a damaged file each may take only two bits.
  bool isOverrun() const {
    constexpr size_t most = 1 << 24;
    return data.isOverrun() || texts.isOverrun() || references.isOverrun() || groups.items.size() > most;
  }
  void color(int group, BitInput& from);
};
