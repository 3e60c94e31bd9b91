// Decodes single objects of standard .dwg files, by the table that also encodes them (dwg_class_layouts.h). Their lists
// of fields are read as they are. What functions write there is described in dwg_read_layouts.cpp, with more entries:
//
//   70:BL#n  n*( … )   keeps a value under a name; repeats fields so many times, or 3*( … )
//   f?( … )  f=2?( … )  f&4?( … )   only if the value isn't zero, is 2, contains bit 4; !f?( … ) if not
//   #f                 sets the value to 1
//   70|4:B             a bit of a number: adds 4 to group 70 if it is set. NB: if it isn't set
//   40:BD?             left out if it is zero
//   70:=64  300'TEXT'  groups that the file doesn't contain
//   310:#n  310:#n/8   so many bytes, or bits
//   hold( … )  held    moves groups to a later place: to `held` or to the end. hold2 to hold7 follow them at the end
//   drop( … )          reads what DXF files don't have
//   Value              the fields with that name in the list of parts
//   ~text              a function
// Further encodings: RA a plain angle, 2RH a point at the known height, TV a text with its size, F32 one in 32 bytes,
// BB two bits, RS RL plain integers, BLL 64 bits, 3RD, HD a handle among the data, HN the name of a record, BLD a whole
// number that may be negative.
#pragma once
#include <array>
#include <memory>
#include <span>

#include "database/filer.h"
#include "database/files/bit_input.h"

struct DwgClassLayout;
struct DwgSource;

// The groups of an object. Their texts stay where they are until the next object.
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

// What objects of a file refer to.
class DwgRecords {
 public:
  virtual ~DwgRecords() = default;
  virtual std::string_view nameOf(uint64_t record) const = 0;  // empty if there is none
  virtual uint64_t linetype(int64_t number) const = 0;         // by its place in the table
  virtual std::string_view bodyOf(uint64_t solid) const = 0;   // since 2013 in a section of its own
};

class DwgFields;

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
  bool hasBodyApart = false;  // in a section of its own
  bool isR13 = false;         // older than the oldest version with a number
  int64_t kept = 0;           // by a function, for later ones
  double height = 0;          // of flat entities in old files

  bool since(OdDb::DwgVersion first) const { return version >= first; }
  // The streams from the current place of `data`: texts end where the references begin.
  void setStreams(std::string_view file, size_t referencesAt, size_t end);
  std::string_view text();  // encoded as in DXF files of the version
  uint64_t reference() { return references.handle().from(handle); }
  std::string_view wideText(BitInput& from, size_t units);
  std::string_view plainText(BitInput& from, size_t size);
  // Or there are too many groups: in a damaged file each may take only two bits.
  bool isOverrun() const {
    constexpr size_t most = 1 << 24;
    return data.isOverrun() || texts.isOverrun() || references.isOverrun() || groups.items.size() > most;
  }
  void color(int group, BitInput& from);
};

// Reads fields as groups. Prepared once for each class, since a file may have millions of objects.
class DwgFields {
 public:
  DwgFields(std::string_view fields, OdDb::DwgVersion version);
  void read(DwgSource& source) const;

 private:
  enum Code : uint8_t;
  struct Step {
    Code code;
    uint8_t name = 0;  // of the value that is kept, or asked for
    int16_t group = 0;
    int16_t bit = 0;     // of group
    uint32_t end = 0;    // behind the fields in brackets
    int64_t number = 0;  // repetitions, or what the value is compared with
    bool isNot = false;  // for conditions
    bool mayBeZero = true;
    bool hasNull = false;  // for references: in lists even those to nothing count
    std::string_view text{};
    void (*function)(DwgSource&) = nullptr;
  };
  struct Run;
  class Parser;
  void run(Run& run, size_t at, size_t end) const;
  void read(Run& run, const Step& step) const;

  std::vector<Step> steps_;
};

// The same for a few fields of a function.
void readFields(DwgSource& source, std::string_view fields);

// How objects of a class are read: `fields` replaces those of its row in the table for writing.
struct DwgReadLayout {
  std::string_view type, className, fields;
};
std::span<const DwgReadLayout> dwgReadLayouts();
std::string_view partOfDwgLayouts(std::string_view name);
using ReadDwgField = void (*)(DwgSource&);
ReadDwgField functionOfDwgLayouts(std::string_view name);

// What functions for writing have as counterparts, beside them.
void endDwgObject(DwgSource&);  // for what can't be read
