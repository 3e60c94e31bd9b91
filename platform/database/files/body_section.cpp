#include "database/files/body_section.h"

#include <algorithm>
#include <cstring>
#include <initializer_list>
#include <optional>
#include <set>

#include "database/files/bit_output.h"

namespace {

constexpr size_t headSize = 0x80, segmentHead = 48, segmentUnit = 0x80, inner = 16, recordSize = 20, entrySize = 12;
constexpr std::string_view recordsName = "_data_", solids = "AcDb3DSolid_ASM_Data", segmentMark = "\xAC\xD5";

void numbers(std::string& out, std::initializer_list<uint64_t> values) {
  for (uint64_t value : values) appendInt32(out, value);
}
void names(std::string& out, std::initializer_list<std::string_view> all) {
  appendInt32(out, all.size());
  for (std::string_view name : all) out.append(name).append(1, '\0');
}
uint64_t numberAt(std::string_view data, size_t at, size_t size = 4) {
  uint64_t value = 0;
  if (at < data.size()) std::memcpy(&value, data.data() + at, std::min(size, data.size() - at));
  return value;
}
std::string_view from(std::string_view data, size_t at) { return data.substr(std::min(at, data.size())); }

// Numbers of the segments in new files, in their order. 0 means none.
enum Segments { kIndex = 1, kRecordIndex, kRecords, kSchemaIndex, kSchemas, kSearch, kSegments };

struct Segment {
  std::string name, data;             // data: without the header
  size_t namesAt = 0, recordsAt = 0;  // offsets in the segment, in units of 16 bytes
};

size_t whole(size_t size, size_t unit) { return (size + unit - 1) / unit * unit; }

// Fills up to the next unit, counted from the beginning of the segment, and returns its number.
size_t align(std::string& data, char filler) {
  data.resize(whole(data.size(), inner), filler);
  return (segmentHead + data.size()) / inner;
}

// The schema of the records and those that all files contain, with their places in the next segment.
Segment schemaIndex() {
  Segment content{"schidx", {}};
  constexpr int places[] = {0x20, 0x60, 0x72, 0x84, 0x96};
  numbers(content.data, {std::size(places), 0});
  for (size_t i = 0; i < std::size(places); ++i) numbers(content.data, {i, kSchemas, uint64_t(places[i])});
  constexpr uint64_t indexes = 4;
  numbers(content.data, {0xAF10C, 0, indexes, 0});
  for (uint64_t i = 0; i < indexes; ++i) numbers(content.data, {kSchemas, 8 * i, i + 1});
  content.namesAt = align(content.data, 's');
  names(content.data, {solids, "AcDbDs::TreatedAsObjectDataSchema", "AcDbDs::LegacySchema",
                       "AcDbDs::IndexedPropertySchema", "AcDbDs::HandleAttributeSchema"});
  return content;
}

Segment schemas() {
  enum Type { kFlag = 1, kByte = 7, kHandle = 10, kBytes = 15 };
  Segment content{"schdat", {}};
  std::string& data = content.data;
  numbers(data, {8, 1, 8, 1, 8, 1, 8, 0});
  // A record has a handle and the modelling data.
  appendInt16(data, 2);
  appendInt64(data, 0);
  appendInt64(data, 1);
  appendInt16(data, 2);
  numbers(data, {0, 0, kHandle});
  appendInt16(data, 2);
  appendInt64(data, 2);
  appendInt64(data, 3);
  numbers(data, {0, 1, kBytes});
  appendInt16(data, 0);
  for (uint64_t name = 2; name < 5; ++name) {
    appendInt16(data, 0);
    appendInt16(data, 1);
    numbers(data, {0, name, kFlag});
    appendInt16(data, 0);
  }
  appendInt16(data, 0);
  appendInt16(data, 1);
  numbers(data, {8, 5, kByte, 1});
  appendInt16(data, 1);
  data += '\0';
  content.namesAt = align(data, 's');
  names(data, {"AcDbDs::ID", "ASM_Data", "AcDbDs::TreatedAsObjectData", "AcDbDs::Legacy", "AcDs:Indexable",
               "AcDbDs::HandleAttribute"});
  return content;
}

// The whole section. Unsupported segments stay unchanged.
class BodySection {
 public:
  BodySection();
  explicit BodySection(std::string_view file);
  bool isReadable() const;
  size_t remove(const std::function<bool(uint64_t)>& isGone) {
    return std::erase_if(records_, [&](const Record& record) { return isGone(record.owner); });
  }
  std::set<uint64_t> owners() const {
    std::set<uint64_t> owners;
    for (const Record& record : records_) owners.insert(record.owner);
    return owners;
  }
  void add(uint64_t solid, std::string_view body);
  std::string write();

 private:
  enum Part {
    kIndexAt = 6,
    kCount = 8,
    kSchemaIndexOf,
    kRecordIndexOf,
    kSearchOf,
    kSize = 13
  };  // indices of numbers in the header
  struct Record {
    uint64_t owner = 0, schema = 0;
    size_t segment = 0;
    std::string data;  // begins with its size
  };
  size_t part(Part part) const { return numberAt(head_, 4 * part); }
  void set(Part part, size_t value) {
    for (size_t i = 0; i < 4; ++i) head_[4 * part + i] = char(value >> 8 * i);
  }
  const Segment& segmentOf(Part part) const {
    const size_t number = this->part(part);
    return segments_[number < segments_.size() ? number : 0];
  }
  void readRecords(size_t left);
  void writeRecords();
  std::string search() const;

  std::string head_;
  std::vector<Segment> segments_;  // by number
  std::vector<Record> records_;
  std::optional<uint64_t> schemaOfSolids_;
  size_t lastRecords_ = 0;  // the last segment with records
};

BodySection::BodySection()
    : segments_{{},        {"segidx", {}}, {"datidx", {}}, {std::string(recordsName), {}}, schemaIndex(),
                schemas(), {"search", {}}},
      schemaOfSolids_(0),
      lastRecords_(kRecords) {
  numbers(head_, {0x6472616A, headSize, 8, 2, 0, 1, headSize, 0, kSegments, kSchemaIndex, kRecordIndex, kSearch, 0, 0});
  head_.resize(headSize);
}

// In damaged files, segments and records may overlap. Copying stops once their total size would exceed that of the
// file.
BodySection::BodySection(std::string_view file) : head_(file.substr(0, headSize)) {
  head_.resize(headSize);
  const std::string_view index = from(file, part(kIndexAt) + segmentHead);
  size_t left = file.size();
  for (size_t i = 0; i < std::min(part(kCount), index.size() / entrySize); ++i) {
    const std::string_view segment =
        from(file, numberAt(index, i * entrySize, 8)).substr(0, numberAt(index, i * entrySize + 8));
    Segment& known = segments_.emplace_back();
    if (!segment.starts_with(segmentMark) || segment.size() < segmentHead || segment.size() > left) continue;
    left -= segment.size();
    known = {std::string(segment.substr(2, 6)), std::string(segment.substr(segmentHead)), numberAt(segment, 32),
             numberAt(segment, 36)};
    if (known.name == recordsName) lastRecords_ = i;
  }
  segments_.resize(std::max<size_t>(segments_.size(), 1));
  const Segment& schemas = segmentOf(kSchemaIndexOf);
  std::string_view names = from(schemas.data, schemas.namesAt * inner - segmentHead + 4);
  for (uint64_t i = 0; !schemaOfSolids_ && !names.empty(); ++i) {
    const std::string_view name = names.substr(0, names.find('\0'));
    if (name == solids) schemaOfSolids_ = i;
    names = from(names, name.size() + 1);
  }
  readRecords(file.size());
}

void BodySection::readRecords(size_t left) {
  const std::string_view list = segmentOf(kRecordIndexOf).data;
  for (size_t count = numberAt(list, 0), at = 8; count && at + entrySize <= list.size(); --count, at += entrySize) {
    const size_t number = numberAt(list, at), place = numberAt(list, at + 4);
    if (number >= segments_.size() || segments_[number].name != recordsName) continue;
    const Segment& segment = segments_[number];
    const size_t first = segment.recordsAt * inner - segmentHead, begin = numberAt(segment.data, place + 16);
    std::string_view data = from(from(segment.data, first), begin);
    const size_t size = 4 + numberAt(data, 0), next = numberAt(segment.data, place + recordSize + 16);
    // Large data are stored in other segments, which the record refers to. Such a record doesn't state its own size.
    const bool isLast = place + 2 * recordSize > first || next <= begin;
    data = data.substr(0, size <= data.size() ? size : isLast ? data.size() : next - begin);
    if (data.size() > left) return;
    left -= data.size();
    records_.push_back({numberAt(segment.data, place + 8, 8), numberAt(list, at + 8), number, std::string(data)});
  }
}

bool BodySection::isReadable() const {
  const bool hasIndex = std::ranges::find(segments_, "segidx", &Segment::name) != segments_.end();
  return hasIndex && schemaOfSolids_ && lastRecords_ && segmentOf(kRecordIndexOf).name == "datidx" &&
         segmentOf(kSearchOf).name == "search";
}

void BodySection::add(uint64_t solid, std::string_view body) {
  Record& record = records_.emplace_back(solid, *schemaOfSolids_, lastRecords_);
  appendInt32(record.data, body.size());
  record.data += body;
}

void BodySection::writeRecords() {
  std::ranges::stable_sort(records_, {}, &Record::owner);  // some readers only find them in this order
  std::string& index = segments_[part(kRecordIndexOf)].data;
  index.clear();
  numbers(index, {records_.size(), 0});
  std::vector<std::string> data(segments_.size());
  for (Segment& segment : segments_)
    if (segment.name == recordsName) segment.data.clear();
  for (const Record& record : records_) {
    std::string& heads = segments_[record.segment].data;
    numbers(index, {record.segment, heads.size(), record.schema});
    numbers(heads, {recordSize, 1});
    appendInt64(heads, record.owner);
    appendInt32(heads, data[record.segment].size());
    data[record.segment] += record.data;
  }
  for (size_t i = 0; i < segments_.size(); ++i) {
    if (segments_[i].name != recordsName) continue;
    segments_[i].recordsAt = align(segments_[i].data, 'b');
    segments_[i].data += data[i];
  }
}

std::string BodySection::search() const {
  std::map<uint64_t, std::vector<size_t>> places;  // by schema
  for (size_t i = 0; i < records_.size(); ++i) places[records_[i].schema].push_back(i);
  std::string data;
  appendInt32(data, places.size());
  for (const auto& [schema, all] : places) {
    appendInt32(data, schema);
    appendInt64(data, all.size());
    for (size_t place : all) appendInt64(data, place);
    numbers(data, {1, 0, all.size()});
    for (size_t place : all)
      for (uint64_t value : {records_[place].owner, uint64_t(1), uint64_t(place)}) appendInt64(data, value);
  }
  return data;
}

std::string BodySection::write() {
  writeRecords();
  segments_[part(kSearchOf)].data = search();
  const auto list = std::ranges::find(segments_, "segidx", &Segment::name);
  std::string index;
  size_t at = headSize;
  list->data.assign(entrySize * segments_.size(), '\0');
  for (const Segment& segment : segments_) {
    const size_t size = segment.name.empty() ? 0 : whole(segmentHead + segment.data.size(), segmentUnit);
    if (&segment == &*list) set(kIndexAt, at);
    appendInt64(index, size ? at : 0);
    appendInt32(index, size);
    at += size;
  }
  list->data = index;
  set(kSize, at);
  std::string file = head_;
  for (size_t i = 0; i < segments_.size(); ++i) {
    const Segment& segment = segments_[i];
    if (segment.name.empty()) continue;
    const size_t size = whole(segmentHead + segment.data.size(), segmentUnit);
    file.append(segmentMark).append(segment.name);
    numbers(file, {i, 0, size, 0, 1, 0, segment.namesAt, segment.recordsAt});
    file.append(8, 'U');
    file += segment.data;
    file.append(size - segmentHead - segment.data.size(), 'p');
  }
  return file;
}

}  // namespace

std::string bodySection(const BodiesOfFile& before, const StoredBodies& bodies,
                        const std::function<bool(uint64_t)>& isGone) {
  BodySection section(before.section);
  if (!section.isReadable()) {
    section = {};
    for (const auto& [solid, body] : before.found) section.add(solid, body);
  }
  bool isSame = !section.remove(isGone);
  const std::set<uint64_t> known = section.owners();
  for (const auto& [solid, body] : bodies) {
    if (known.contains(solid)) continue;
    section.add(solid, body);
    isSame = false;
  }
  return isSame ? std::string(before.section) : section.write();
}
