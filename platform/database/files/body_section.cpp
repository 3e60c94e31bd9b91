#include "database/files/body_section.h"

#include <algorithm>
#include <initializer_list>

#include "database/files/bit_output.h"

namespace {

constexpr size_t headSize = 0x80, segmentHead = 48, segmentUnit = 0x80, inner = 16;

void numbers(std::string& out, std::initializer_list<uint64_t> values) {
  for (uint64_t value : values) appendInt32(out, value);
}
void names(std::string& out, std::initializer_list<std::string_view> all) {
  appendInt32(out, all.size());
  for (std::string_view name : all) out.append(name).append(1, '\0');
}

// The numbers of the segments, in their order in the file. 0 is none.
enum Segment { kIndex = 1, kRecordIndex, kRecords, kSchemaIndex, kSchemas, kSearch, kSegments };

struct Content {
  std::string_view name;
  std::string data;
  size_t namesAt = 0, bodiesAt = 0;  // offsets in the segment, in units of 16 bytes
};

size_t whole(size_t size, size_t unit) { return (size + unit - 1) / unit * unit; }

// Fills up to the next unit, counted from the beginning of the segment, and returns its number.
size_t align(std::string& data, char filler) {
  data.resize(whole(data.size(), inner), filler);
  return (segmentHead + data.size()) / inner;
}

Content recordIndex(size_t count) {
  Content content{"datidx", {}};
  numbers(content.data, {count, 0});
  constexpr size_t recordSize = 20;
  for (size_t i = 0; i < count; ++i) numbers(content.data, {kRecords, i * recordSize, 0});
  return content;
}

Content records(const StoredBodies& bodies) {
  Content content{"_data_", {}};
  size_t at = 0;
  for (const auto& [owner, body] : bodies) {
    numbers(content.data, {20, 1});
    appendInt64(content.data, owner);
    appendInt32(content.data, at);
    at += 4 + body.size();
  }
  content.bodiesAt = align(content.data, 'b');
  for (const auto& [owner, body] : bodies) {
    appendInt32(content.data, body.size());
    content.data += body;
  }
  return content;
}

// The schema of the records and those that all files contain, with their places in the next segment.
Content schemaIndex() {
  Content content{"schidx", {}};
  constexpr int places[] = {0x20, 0x60, 0x72, 0x84, 0x96};
  numbers(content.data, {std::size(places), 0});
  for (size_t i = 0; i < std::size(places); ++i) numbers(content.data, {i, kSchemas, uint64_t(places[i])});
  constexpr uint64_t indexes = 4;
  numbers(content.data, {0xAF10C, 0, indexes, 0});
  for (uint64_t i = 0; i < indexes; ++i) numbers(content.data, {kSchemas, 8 * i, i + 1});
  content.namesAt = align(content.data, 's');
  names(content.data, {"AcDb3DSolid_ASM_Data", "AcDbDs::TreatedAsObjectDataSchema", "AcDbDs::LegacySchema",
                       "AcDbDs::IndexedPropertySchema", "AcDbDs::HandleAttributeSchema"});
  return content;
}

Content schemas() {
  enum Type { kFlag = 1, kByte = 7, kHandle = 10, kBytes = 15 };
  Content content{"schdat", {}};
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

Content search(const StoredBodies& bodies) {
  Content content{"search", {}};
  std::string& data = content.data;
  numbers(data, {1, 0});
  appendInt64(data, bodies.size());
  for (size_t i = 0; i < bodies.size(); ++i) appendInt64(data, i);
  numbers(data, {1, 0, bodies.size()});
  std::vector<std::pair<uint64_t, size_t>> places;
  for (const auto& [owner, body] : bodies) places.emplace_back(owner, places.size());
  std::ranges::sort(places);
  for (const auto& [owner, place] : places) {
    appendInt64(data, owner);
    appendInt64(data, 1);
    appendInt64(data, place);
  }
  return content;
}

}  // namespace

std::string bodySection(const StoredBodies& bodies) {
  Content contents[kSegments] = {{},
                                 {"segidx", std::string(12 * kSegments, '\0')},
                                 recordIndex(bodies.size()),
                                 records(bodies),
                                 schemaIndex(),
                                 schemas(),
                                 search(bodies)};
  std::string index;
  std::string file;
  size_t at = headSize;
  for (const Content& content : contents) {
    const size_t size = content.name.empty() ? 0 : whole(segmentHead + content.data.size(), segmentUnit);
    appendInt64(index, size ? at : 0);
    appendInt32(index, size);
    at += size;
  }
  contents[kIndex].data = index;

  numbers(file, {0x6472616A, headSize, 8, 2, 0, 1, headSize, 0, kSegments, kSchemaIndex, kRecordIndex, kSearch, 0, at});
  file.resize(headSize);
  for (size_t i = kIndex; i < kSegments; ++i) {
    const Content& content = contents[i];
    const size_t size = whole(segmentHead + content.data.size(), segmentUnit);
    appendInt16(file, 0xD5AC);
    file += content.name;
    numbers(file, {i, 0, size, 0, 1, 0, content.namesAt, content.bodiesAt});
    file.append(8, 'U');
    file += content.data;
    file.append(size - segmentHead - content.data.size(), 'p');
  }
  return file;
}
