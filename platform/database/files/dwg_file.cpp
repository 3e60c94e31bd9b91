/*
 * Takes the bytes of a DWG file, finds its objects and puts them in the order of a DXF file. The
 * constructor calls findParts, which cuts out the sections by the layout of the version and passes
 * them to the other steps. Their order matters: readMap checks objects against the types from
 * readClasses, the Sorter needs the handles from readHeader, and readNames walks the order that
 * the Sorter made. Objects are known by their index in objects_, which is sorted by handle, and
 * frameAt finds where the pieces of a record begin.
 */
#include "database/files/dwg_file.h"

#include "core/memory_budget.h"
#include "core/on_threads.h"
#include "database/files/bit_output.h"
#include "database/files/drawing_reader.h"
#include "database/files/dwg_class_table.h"
#include "database/files/dwg_definitions.h"
#include "database/files/dwg_sections_2007.h"
#include "database/files/dxf_classes.h"
#include "database/files/sorted_handles.h"

namespace {

// Positions are given in bytes here, while BitInput counts in bits.
size_t numberAt(std::string_view data, size_t at, int bytes) { return BitInput(data, 8 * at, SIZE_MAX).number(bytes); }

// Tables in the order of DXF files, except that block records precede dimension styles, which before version 2000 store
// block names.
constexpr DwgType tableTypes[] = {kModelViewTable, kLinetypeTable,    kLayerTable, kStyleTable,         kViewTable,
                                  kUcsTable,       kApplicationTable, kBlockTable, kDimensionStyleTable};

// A table has an even number and its records have the next one. isRecord and Sorter::tables rely
// on this pairing.
bool isTable(int type) { return type >= kBlockTable && type <= kViewportTable && type % 2 == 0; }
bool isRecord(int type) { return isTable(type - 1); }

}  // namespace

// The number must be one of the Section values below; it is used as an index without a check.
std::string_view DwgFile::nameOfSection(uint32_t number) {
  constexpr std::string_view names[] = {"CLASSES", "TABLES", "BLOCKS", "ENTITIES", "OBJECTS"};
  return names[number];
}

// The values are indexes into the names above, so both lists must keep the same order.
enum Section : uint32_t { kClasses, kTables, kBlocks, kEntities, kObjects };

DwgFile::DwgFile(std::string_view file) : version_(versionOfMark(file.substr(0, 6))) {
  constexpr size_t releaseAt = 0x0B, codePageAt = 0x13;
  release_ = int(numberAt(file, releaseAt, 1));
  codePage_ = int(numberAt(file, codePageAt, 2));
  constexpr int firstWithAll = 5;
  // The same mark occurs with different layouts, told apart by the release byte: 4 counts as R13,
  // 5 doesn't. source() hands the result on to the readers of objects.
  isR13_ = file.starts_with("AC1012") && release_ < firstWithAll;
  findParts(file);
}

void DwgFile::findParts(std::string_view file) {
  std::string classes, map, bodies;
  if (version_ < OdDb::k2004) {
    // The file starts with a table of the sections.
    enum Part { kHeader, kClasses, kMap, kFree, kUnits };
    // An entry consists of a number (1 byte), a position (4) and a size (4). For the map, entry 2,
    // the entry starts at 25 + 18 = 43, the position at 44 and the size at 48.
    constexpr size_t entry = 9, first = 25;
    const auto part = [&](Part number) {
      const size_t at = numberAt(file, first + number * entry + 1, 4),
                   size = numberAt(file, first + number * entry + 5, 4);
      // substr throws if the start lies behind the end, so a wrong position is limited and gives
      // an empty part. It limits the size by itself.
      return std::string(file.substr(std::min(at, file.size()), size));
    };
    // Both sections start with a sentinel, by which they can be found if the table is damaged.
    const auto marked = [&](Part number, std::string_view mark) {
      std::string found = part(number);
      // A part found by its mark extends to the end of the file, since its size in the table can't
      // be relied on; sectionSource uses the size behind the mark instead. If the mark is missing
      // too, the part is empty.
      return found.starts_with(mark) ? found : std::string(file.substr(std::min(file.find(mark), file.size())));
    };
    headerPart_ = marked(kHeader, "\xCF\x7B\x1F\x23\xFD\xDE\x38\xA9");
    classes = marked(kClasses, "\x8D\xA1\xC4\xB8\xC4\xA9\xF8\xC5");
    map = part(kMap);
    const std::string units = part(kUnits);
    measurement_ = int(numberAt(units, 2, 2));
    // Places in the map count from the start of the file in these versions, so the whole file
    // serves as object data.
    objectData_ = file;
  } else {
    const auto part = [&](std::string_view name) {
      return version_ == OdDb::k2007 ? sectionOf2007(file, name) : sectionOf(file, name, &pages_);
    };
    headerPart_ = part("AcDb:Header");
    summary_ = part("AcDb:SummaryInfo");
    classes = part("AcDb:Classes");
    map = part("AcDb:Handles");
    const std::string settings(part("AcDb:Template"));  // ends with the value of MEASUREMENT
    // Takes the last two bytes. Raising the size to at least 2 keeps the subtraction from wrapping
    // around when the section is empty or has a single byte.
    measurement_ = int(numberAt(settings, std::max<size_t>(settings.size(), 2) - 2, 2));
    // Here places in the map count from the start of the unpacked section, which ownObjects_ keeps
    // for as long as objects are read from it.
    ownObjects_ = part("AcDb:AcDbObjects");
    objectData_ = ownObjects_;
    if (version_ >= OdDb::k2013) bodyPart_ = part("AcDb:AcDsPrototype_1b");
    if (pages_.damagedPages == pages_.pages) pages_.damagedPages = 0;  // some programs write no checksums
  }
  readClasses(classes);
  readMap(map);
  readBodies(bodyPart_);
  readHeader();
  sort();
  readNames();
}

// Reads the modelling data of solids. The header of each segment contains the offsets of its records and of their data.
void DwgFile::readBodies(std::string_view part) {
  constexpr std::string_view mark = "\xAC\xD5_data_";
  constexpr size_t headSize = 48, recordSize = 20, unit = 16;
  for (size_t head = part.find(mark); head != part.npos; head = part.find(mark, head + 1)) {
    // The offset counts units of 16 bytes from the head of the segment. With 5, the data starts 80
    // bytes behind the head, and the 32 bytes from 48 to 80 hold one record of 20.
    const size_t data = head + numberAt(part, head + 36, 4) * unit;
    for (size_t at = head + headSize; at + recordSize <= std::min(data, part.size()); at += recordSize) {
      // A record starts with its own size, so a different number means that the list has ended.
      if (numberAt(part, at, 4) != recordSize) break;
      const size_t body = data + numberAt(part, at + 16, 4);
      // Skips just this record, as the others may still point into the part. A length that is too
      // large is cut off by substr.
      if (body + 4 > part.size()) continue;
      const std::string_view own = part.substr(body + 4, numberAt(part, body, 4));
      // Data in other formats isn't kept, but its owner is noted in otherData_, so that it can be
      // told from a solid without data.
      const bool isBody = own.starts_with("ACIS BinaryFile") || own.starts_with("ASM BinaryFile");
      const uint64_t owner = numberAt(part, at + 8, 8);
      if (isBody)
        bodies_.emplace(owner, own);
      else
        otherData_.insert(owner);
    }
  }
}

// Empty if there is no modelling data for the solid, which includes owners whose data has another
// format.
std::string_view DwgFile::bodyOf(uint64_t solid) const {
  const auto at = bodies_.find(solid);
  return at == bodies_.end() ? std::string_view() : at->second;
}

// ---- Classes ----

DwgSource DwgFile::sectionSource(std::string_view part, GroupList& groups) const {
  // A sentinel of 16 bytes and the size precede the contents. The end is limited to the part, so a
  // wrong size can't lead outside.
  constexpr size_t mark = 16;
  DwgSource source(version_, *this, groups);
  const size_t size = numberAt(part, mark, 4);
  size_t at = mark + 4;
  // Newer releases add the upper half of the size.
  const bool isLong = version_ >= OdDb::k2010 && !numberAt(part, at, 4);
  if (isLong) at += 4;
  const size_t end = std::min(part.size(), at + size);
  source.data = {part, 8 * at, 8 * end};
  if (version_ < OdDb::k2007) return source;
  // Since 2007 the contents start with the number of bits up to the other streams, counted from
  // the contents and not from the part. Reading it also moves the data to the first value. The
  // limit keeps a wrong number inside the part.
  const size_t references = 8 * at + source.data.int32();
  source.setStreams(part, std::min(references, 8 * end), 8 * end);
  return source;
}

void DwgFile::readClasses(std::string_view part) {
  std::vector<DxfItem> items;
  GroupList groups(items);
  DwgSource source = sectionSource(part, groups);
  BitInput& data = source.data;
  // These bits aren't needed, but the first class starts right behind them.
  if (version_ >= OdDb::k2004) {
    data.shortInt16();
    data.skip(17);
  }
  constexpr size_t least = 20;  // minimum size of a class in bits
  while (data.left() > least && !source.isOverrun()) {
    DwgFileClass one;
    const int number = data.shortInt16();
    one.flags = uint16_t(data.shortInt16());
    one.application = source.text();
    one.className = source.text();
    one.type = source.text();
    // The prefix is looked for in the type alone and its length is then cut off both names, so the
    // result must be kept before the type changes.
    one.isListed = one.type.starts_with(listedClass);
    for (std::string* name : {&one.type, &one.className})
      if (one.isListed) name->erase(0, listedClass.size());
    one.hasProxies = data.bit();
    one.isEntity = data.shortInt16() == proxyEntity;
    if (version_ >= OdDb::k2004) {
      for (int32_t& fact : one.facts) fact = data.shortInt32();
    }
    constexpr int most = 10000;
    // The number becomes an index, and the upper limit keeps a damaged one from requesting a huge
    // table. What follows such a number can't be aligned either, so reading stops.
    if (source.isOverrun() || number < firstProxyClass || number > firstProxyClass + most) break;
    // Numbers may have gaps or come in any order. With firstProxyClass + 2 as the first number,
    // the table gets three rows, of which the first two stay empty for now.
    if (size_t(number - firstProxyClass) >= classes_.size()) classes_.resize(size_t(number - firstProxyClass) + 1);
    classes_[size_t(number - firstProxyClass)] = std::move(one);
  }
  findTypes();
}

// Builds the table from type numbers to types. Classes of the file come behind the fixed numbers,
// at firstProxyClass plus their index, which is also the number that objects use for them.
void DwgFile::findTypes() {
  types_.resize(firstProxyClass + classes_.size());
  const auto fill = [&](DwgFileType& type, const DwgClass& row, bool isEntity, std::string_view className = {}) {
    const OdRxClass* known = OdRxClass::findDxf(fromUtf8(row.type));
    type.type = row.type;
    type.isEntity = isEntity;
    // The name in the row takes precedence, then that of a registered class, and finally the one
    // that the file gives.
    type.marker = !row.className.empty() ? std::string(row.className)
                  : known                ? utf8(known->name())
                                         : std::string(className);
    if (row.type == "SEQEND") type.marker.clear();
    type.description = row.read;
  };
  // First, each class gets its name and kind from the file, so that objects of classes without a
  // row are still recognised by frameAt. Rows then replace these entries where they match.
  for (size_t i = 0; i < classes_.size(); ++i) {
    types_[firstProxyClass + i].type = classes_[i].type;
    types_[firstProxyClass + i].isEntity = classes_[i].isEntity;
    types_[firstProxyClass + i].isListed = classes_[i].isListed;
    if (classes_[i].isListed) types_[firstProxyClass + i].description = dwg::readGroups;
  }
  for (bool isEntity : {true, false}) {
    for (const DwgClass& row : dwgClasses(isEntity)) {
      const int number = dwgTypeNumber(row.type, row.number, version_);
      if (number) {
        // Several rows may lead to the same number; the first one stays.
        if (types_[size_t(number)].type.empty()) fill(types_[size_t(number)], row, isEntity);
        continue;
      }
      // Types without a fixed number in this version are found by name among the classes. The kind
      // must agree as well, and listed classes keep readGroups. The loop goes on after a match,
      // since a file may declare a type twice.
      for (size_t i = 0; i < classes_.size(); ++i) {
        const bool isIt = classes_[i].type == row.type && classes_[i].isEntity == isEntity && !classes_[i].isListed;
        if (isIt) fill(types_[firstProxyClass + i], row, isEntity, classes_[i].className);
      }
    }
  }
  // frameAt looks for a picture in entities only, so without this the picture of a proxy would be
  // taken for its data.
  types_[proxyEntity].isEntity = true;
}

DwgClassNames DwgFile::namesOfClasses() const {
  DwgClassNames names;
  for (const DwgFileClass& one : classes_)
    if (!one.isListed) names.insert(one.type);
  // All types of surfaces are written as SURFACE.
  if (std::ranges::any_of(names, [](const std::string& name) { return name.ends_with("SURFACE"); }))
    names.insert("SURFACE");
  return names;
}

void DwgFileType::read(DwgSource& source) const {
  DwgReader reader(source, marker);
  description(reader);
}

// The conversion turns negative numbers into huge ones, so a single comparison catches both ends
// of the range.
const DwgFileType& DwgFile::typeOf(int number) const {
  static const DwgFileType unknown;
  return size_t(number) < types_.size() ? types_[size_t(number)] : unknown;
}

// ---- Objects ----

void DwgFile::readMap(std::string_view map) {
  MemoryBudget wanted(4);         // sorting takes four times as much
  constexpr size_t shortest = 2;  // minimum size of an entry in bytes
  objects_.reserve(map.size() / shortest);
  for (size_t at = 0; at + 2 < map.size();) {
    // The map consists of blocks. The size has its high byte first and counts its own two bytes,
    // but not the checksum: 00 0A means 8 bytes of entries. A size of 2 is a block without entries
    // and ends the map.
    const size_t size = size_t(uint8_t(map[at])) << 8 | uint8_t(map[at + 1]), end = std::min(at + size, map.size());
    if (size <= 2) break;
    // Bytes with the top bit set supply 7 bits each, lowest first; the last byte supplies the
    // given number of bits, with the sign above them. For 82 41, distance(6) is -(2 + 1 * 128) =
    // -130, and distance(7) is 2 + 65 * 128 = 8322.
    const auto distance = [&](int lowest) {  // bits of the last byte
      int64_t value = 0;
      int shift = 0;
      for (; at < end && map[at] & 0x80 && shift < 56; shift += 7) value |= int64_t(map[at++] & 0x7F) << shift;
      const int last = at < end ? map[at++] : 0;
      value |= int64_t(last & ((1 << lowest) - 1)) << shift;
      return last >> lowest & 1 ? -value : value;
    };
    // The sums start again in each block, so damage in one block doesn't shift the entries of the
    // next.
    uint64_t handle = 0, place = 0;
    for (at += 2; at < end;) {
      handle += uint64_t(distance(7));
      place += uint64_t(distance(6));
      // An impossible place is left out, but stays in the sums, because the next entry is relative
      // to it. Negative distances work through the wraparound of unsigned numbers.
      if (!place || place >= objectData_.size()) continue;
      wanted.add(sizeof(Place));
      objects_.push_back({handle, place});
    }
    at += 2;  // the checksum
  }
  sortPlaces();
  constexpr size_t samples = 100;
  // Tests at most 100 objects, evenly spread. For 1000 objects the step is 11, which gives 91
  // samples, and 46 of them must be whole for the map to be used. An empty map counts as lost too.
  const size_t step = objects_.size() / samples + 1;
  size_t found = 0, seen = 0;
  for (size_t i = 0; i < objects_.size(); i += step, ++seen) found += frameOf(uint32_t(i)).isWhole;
  isMapLost_ = 2 * found <= seen;
  if (isMapLost_) searchObjects();
}

// find() needs handles that ascend without repetition. The sort is stable, so of several places
// for one handle the first one found stays.
void DwgFile::sortPlaces() {
  const auto byHandle = [](const Place& a, const Place& b) { return a.handle < b.handle; };
  if (!std::ranges::is_sorted(objects_, byHandle)) std::ranges::stable_sort(objects_, byHandle);
  const auto repeated = std::ranges::unique(objects_, {}, &Place::handle);
  objects_.erase(repeated.begin(), repeated.end());
}

// Finds the objects without the map: they follow each other, and are recognised by their checksums.
void DwgFile::searchObjects() {
  objects_.clear();
  size_t left = size_t(1) << 30;  // limits the bytes for which checksums are calculated
  for (size_t at = 0; at < objectData_.size() && left;) {
    const DwgFrame frame = frameAt(at);
    const size_t end = frame.end / 8;
    const bool isLikely = frame.isWhole && frame.handle && end + 2 <= objectData_.size();
    // Only plausible frames cost a checksum, so only these are charged to the limit.
    if (isLikely) left -= std::min(left, end - at);
    const bool isIt = isLikely && checkSum(objectData_.substr(at, end - at)) == numberAt(objectData_, end, 2);
    if (isIt) objects_.push_back({frame.handle, at});
    // Behind a match, the search goes on after the two bytes of the checksum; otherwise it moves
    // by one byte, since nothing tells where the next object starts.
    at = isIt ? end + 2 : at + 1;
  }
  sortPlaces();
}

uint32_t DwgFile::find(uint64_t handle) const { return indexOfHandle(objects_, handle); }

// The handle in the record must agree with the one in the map. Otherwise the place belongs to
// another object, and the frame doesn't count as whole.
DwgFrame DwgFile::frameOf(uint32_t object) const {
  DwgFrame frame = frameAt(objects_[object].at);
  frame.isWhole &= frame.handle == objects_[object].handle;
  return frame;
}

// Walks through the start of a record up to its own fields and notes the positions in bits, except
// begin, which is in bytes. Callers must test isWhole, since a frame with an impossible size is
// returned half filled.
DwgFrame DwgFile::frameAt(size_t at) const {
  DwgFrame frame;
  frame.begin = at;
  BitInput in(objectData_, 8 * at, SIZE_MAX);
  // Joins units whose top bit announces another one, lowest part first. In units of 16 bits, 8001
  // and 0002 give 1 + (2 << 15) = 65537.
  const auto number = [&](int bits, auto next) {
    size_t value = 0;
    for (int shift = 0; shift < 60; shift += bits) {
      const size_t part = next();
      value |= (part & ((size_t(1) << bits) - 1)) << shift;
      if (!(part >> bits)) break;
    }
    return value;
  };
  const size_t size = number(15, [&] { return size_t(in.int16()); });
  const bool isNewest = version_ >= OdDb::k2010;
  // Since 2010 the number of bits for references stands between the size and the contents. The
  // size doesn't include it, so the start of the contents is taken after it.
  const size_t referenceBits = isNewest ? number(7, [&] { return size_t(in.byte()); }) : 0;
  const size_t begin = in.at();
  frame.end = begin + 8 * size;
  if (size > objectData_.size() || frame.end > 8 * objectData_.size() || referenceBits > 8 * size) return frame;
  in = {objectData_, begin, frame.end};
  if (isNewest) {
    constexpr int firstOfOthers = 0x1F0;
    // Two bits choose the form of the type: 0 is a byte, 1 a byte added to 0x1F0, so that 4 means
    // 500, and the others a full 16-bit number.
    const uint32_t kind = in.bits(2);
    frame.type = !kind ? in.byte() : kind == 1 ? in.byte() + firstOfOthers : in.int16();
    frame.references = frame.end - referenceBits;
  } else {
    frame.type = uint16_t(in.shortInt16());
    // The start of the references is counted from the contents and stored here from 2000 on, but
    // behind the picture in older files. Since 2010 it follows from the end instead.
    if (version_ >= OdDb::k2000) frame.references = begin + in.int32();
  }
  frame.handle = in.handle().value;
  frame.data = in.at();
  // Extended data comes as a size, the handle of an application and that many bytes, repeated
  // until a size of 0.
  while (const size_t data = uint16_t(in.shortInt16())) {
    in.handle();
    in.skip(8 * data);
  }
  if (typeOf(frame.type).isEntity && in.bit()) {
    // Since 2010, three bits tell how many bytes the size of the picture takes.
    frame.pictureSize = in.number(isNewest ? int(in.bits(3)) : 4);
    frame.pictureAt = in.at();
    in.skip(8 * std::min(frame.pictureSize, in.left()));
  }
  if (version_ < OdDb::k2000) frame.references = begin + in.int32();
  frame.head = in.at();
  const bool isKnown = size_t(frame.type) < types_.size() && frame.type;
  // Type 0 and numbers outside the table are rejected, as are references that start before the
  // head or behind the end. The later readers rely on these limits.
  frame.isWhole = isKnown && !in.isOverrun() && frame.references >= frame.head && frame.references <= frame.end;
  return frame;
}

// The record includes the size in front and the checksum behind, unless the data ends earlier.
std::string_view DwgFile::recordOf(const DwgFrame& frame) const {
  constexpr size_t sumSize = 2;
  return objectData_.substr(frame.begin, frame.end / 8 - frame.begin + sumSize);
}

bool DwgFile::hasValidChecksum(const DwgFrame& frame) const {
  const size_t size = frame.end / 8 - frame.begin;
  const std::string_view record = recordOf(frame);
  // A checksum that is cut off by the end of the data counts as wrong and isn't read.
  return record.size() > size + 1 && checkSum(record.substr(0, size)) == numberAt(record, size, 2);
}

// Follows the common start of an entity just far enough to find the bit for neighbours and the
// references that depend on it. Each value on the way must be consumed in the stored order, from
// both streams.
DwgFile::Neighbours DwgFile::neighboursOf(const DwgFrame& frame) const {
  BitInput data(objectData_, frame.head, frame.references), references(objectData_, frame.references, frame.end);
  const unsigned mode = data.bits(2);
  if (mode != 1 && mode != 2) references.handle();  // the owner
  for (int32_t reactors = data.shortInt32(); reactors > 0 && !references.isOverrun(); --reactors) references.handle();
  const bool isR14 = version_ < OdDb::k2000;
  const bool hasUsualLinetype = isR14 && data.bit();
  references.handle();  // the extension dictionary
  // Before 2000 the layer and the linetype come ahead of the neighbours; the bit above tells that
  // the linetype is left out, which leaves one reference instead of two.
  for (int i = 0; isR14 && i < 2 - hasUsualLinetype; ++i) references.handle();
  // If the bit is set, the neighbours are the handles directly before and after and no references
  // are stored. The stretch to replace is then empty, with equal begin and end.
  Neighbours found{frame.handle - 1, frame.handle + 1, data.at(), references.at(), references.at()};
  if (data.bit()) return found;
  found.previous = references.handle().from(frame.handle);
  found.next = references.handle().from(frame.handle);
  found.end = references.at();
  return found;
}

// The record of an entity with new references to the neighbouring entities.
std::string DwgFile::recordBetween(const DwgFrame& frame, uint64_t previous, uint64_t next) const {
  constexpr size_t longSize = 0x8000;
  const Neighbours before = neighboursOf(frame);
  // The size takes four bytes if the top bit of its first number is set, otherwise two. It is left
  // out here and written anew below.
  const size_t begin = 8 * (frame.begin + (numberAt(objectData_, frame.begin, 2) & longSize ? 4 : 2));
  BitOutput data, whole;
  const auto copy = [&](size_t from, size_t to) {
    for (BitInput in(objectData_, from, to); in.left();) {
      const int count = int(std::min<size_t>(in.left(), 8));
      data.bits(in.bits(count), count);
    }
  };
  // One bit is replaced by one bit, so the stored start of the references stays right. Clearing it
  // announces two references, which take the place of the old ones, if any; the rest is copied.
  copy(begin, before.mark);
  data.bit(false);
  copy(before.mark + 1, before.begin);
  data.handle(kSoftPointer, previous);
  data.handle(kSoftPointer, next);
  copy(before.end, frame.end);
  writeDwgSize(whole, data.data().size());
  whole.bytes(data.data());
  // The checksum covers the size as well, so it is calculated after both have been written.
  whole.int16(checkSum(whole.data()));
  return whole.data();
}

// Reading starts behind the extended data and the picture, which callers find through the frame.
// The frame should be whole, as its positions are used unchecked.
DwgSource DwgFile::source(const DwgFrame& frame, GroupList& groups) const {
  DwgSource source(version_, *this, groups);
  source.handle = frame.handle;
  source.isR13 = isR13_;
  source.data = {objectData_, frame.head, frame.references};
  source.setStreams(objectData_, frame.references, frame.end);
  return source;
}

// What determines the position of an object in the DXF order.
struct DwgFile::Facts {
  // Filled only for files before 2004, where entities form chains.
  uint64_t next = 0;
  uint32_t number = 0;  // number of the owner
  uint32_t size = 0;
  // Both change while sorting: inOrder clears isEntity for parts it has placed, and tables()
  // clears isThere for records it has taken.
  bool isEntity = false, isThere = false;
};

// Finds the order of DXF files: tables, blocks with their entities, other objects.
class DwgFile::Sorter {
 public:
  explicit Sorter(DwgFile& file) : file_(file), facts_(file.objects_.size()) {}

  // findTables comes before findOwners, which assigns entities without a known owner to the model
  // space. blocks() needs the records that tables() collects.
  void sort() {
    readAllFacts();
    findTables();
    findOwners();
    file_.order_.reserve(facts_.size() + facts_.size() / 8);
    add(kHeader);
    if (file_.isMapLost_) add(kDamaged, none);
    // Must run before tables(), which clears isThere for sound records too; they would be reported
    // as damaged.
    for (uint32_t i = 0; i < facts_.size(); ++i)
      if (!facts_[i].isThere) add(kDamaged, i);
    begin(kClasses);
    for (uint32_t i = 0; i < file_.classes_.size(); ++i) add(kClass, i);
    add(kEndOfSection);
    tables();
    blocks();
    begin(kEntities);
    // These are the entities that blocks() leaves out.
    for (uint32_t space : {model_, paper_}) entities(space);
    add(kEndOfSection);
    others();
    add(kEnd);
  }

 private:
  int typeOf(uint32_t object) const { return file_.typeNumberOf(object); }
  void add(Kind kind, uint32_t object = 0) { file_.order_.push_back({object, kind}); }
  void begin(Section section) { add(kSection, section); }

  void readAllFacts() {
    constexpr size_t worthwhile = 20'000;  // minimum number of objects per thread
    // Each call writes just to the facts and the place of its own object, so the threads need no
    // lock.
    onThreads(facts_.size(), worthwhile, [this](size_t i, size_t end) {
      for (; i < end; ++i) readFacts(uint32_t(i));
    });
    // Limits the time for damaged files, in which objects may overlap.
    size_t left = 2 * file_.objectData_.size();
    for (size_t i = 0; i < facts_.size(); ++i) {
      // With 1000 bytes of data, objects may add up to 2000 bytes. One that exceeds the rest loses
      // its facts and its place is moved to the end of the data, so that it can't be read later.
      // Its handle stays, which keeps objects_ sorted. Its size is 0 now, so nothing is
      // subtracted.
      if (facts_[i].size > left) {
        facts_[i] = {};
        file_.objects_[i] = {file_.handleOf(uint32_t(i)), file_.objectData_.size()};
      }
      left -= facts_[i].size;
    }
  }

  void readFacts(uint32_t i) {
    const DwgFrame frame = file_.frameOf(i);
    Facts& facts = facts_[i];
    if (!frame.isWhole) return;
    facts.isThere = true;
    facts.size = uint32_t(std::min<size_t>((frame.end - frame.data) / 8, UINT32_MAX));
    DwgFile::Place& place = file_.objects_[i];
    place.type = frame.type;
    facts.isEntity = file_.typeOf(frame.type).isEntity;
    BitInput references(file_.objectData_, frame.references, frame.end);
    // An entity in the model or paper space has a mode other than 0 and no reference to its owner.
    // Otherwise, the owner is the first reference, which may be relative to the object's handle.
    const unsigned mode = facts.isEntity ? BitInput(file_.objectData_, frame.head, frame.references).bits(2) : 0;
    place.owner = mode ? file_.spaceOf(mode) : references.handle().from(frame.handle);
    if (facts.isEntity && file_.version_ < OdDb::k2004) facts.next = file_.neighboursOf(frame).next;
  }

  // The objects that an object owns, in the order in which it lists them.
  std::vector<uint32_t> owned(uint32_t object, std::initializer_list<int> codes) const {
    std::vector<uint32_t> all;
    if (object == none) return all;
    const DwgFrame frame = file_.frameOf(object);
    BitInput references(file_.objectData_, frame.references, frame.end);
    // A reference takes at least a byte, so fewer bits are just padding.
    constexpr size_t least = 8;
    uint32_t last = none;
    references.handle();  // its owner
    while (references.left() >= least) {
      const BitInput::Handle handle = references.handle();
      // Drops references of other kinds and null handles; those to objects that don't exist are
      // dropped below.
      if (std::ranges::find(codes, handle.code) == codes.end() || !handle.value) continue;
      // Mostly, the next handle belongs to the next object.
      const bool isNext =
          last != none && last + 1 < file_.objects_.size() && file_.objects_[last + 1].handle == handle.value;
      const uint32_t found = isNext ? last + 1 : file_.find(handle.value);
      if (found == none) continue;
      all.push_back(last = found);
    }
    return all;
  }

  void findTables() {
    for (uint32_t i = 0; i < facts_.size(); ++i) {
      const int type = typeOf(i);
      if (facts_[i].isThere && isTable(type)) tables_.try_emplace(type, i);
    }
    const auto records = owned(table(kBlockTable), {kHardOwner});
    // The two spaces are expected as the last blocks that the table owns. Handles in the header
    // take precedence if their objects exist.
    if (records.size() >= 2) {
      model_ = records[records.size() - 2];
      paper_ = records.back();
    }
    for (const auto& [space, handle] :
         {std::pair(&model_, file_.header_.modelSpace), {&paper_, file_.header_.paperSpace}})
      if (const uint32_t found = file_.find(handle); found != none) *space = found;
  }
  uint32_t table(int type) const {
    const auto at = tables_.find(type);
    return at == tables_.end() ? none : at->second;
  }

  // Entities by their owners.
  void findOwners() {
    uint32_t last = none;
    std::vector<uint32_t>& first = firstOfOwner_;
    // One more group than there are objects: it takes entities without a known owner if there is
    // no model space either.
    first.assign(facts_.size() + 2, 0);
    for (Facts& facts : facts_) {
      if (!facts.isEntity) continue;
      const uint64_t owner = file_.ownerOf(uint32_t(&facts - facts_.data()));
      // Consecutive entities often share an owner, so the last result is tried before searching.
      if (last == none || file_.objects_[last].handle != owner) last = file_.find(owner);
      facts.number = last == none ? (model_ == none ? uint32_t(facts_.size()) : model_) : last;
      ++first[facts.number + 1];
    }
    // Turns the counts into starting positions: owners with 2, 0 and 1 parts give 0, 2, 2, 3, so
    // the part of the third one is parts_[2].
    for (size_t i = 1; i < first.size(); ++i) first[i] += first[i - 1];
    parts_.resize(first.back());
    // A copy that moves on as the groups are filled; firstOfOwner_ must keep the starts for
    // partsOf.
    std::vector<uint32_t> next(first.begin(), first.end() - 1);
    for (uint32_t i = 0; i < facts_.size(); ++i)
      if (facts_[i].isEntity) parts_[next[facts_[i].number]++] = i;
  }

  std::span<uint32_t> partsOf(uint32_t owner) {
    if (owner == none) return {};
    return std::span(parts_).subspan(firstOfOwner_[owner], firstOfOwner_[owner + 1] - firstOfOwner_[owner]);
  }

  // The parts in the order in which the owner lists them, or in which each refers to the next one. In damaged files,
  // parts that can't be reached this way are appended.
  std::vector<uint32_t> inOrder(uint32_t owner) {
    const std::span<uint32_t> parts = partsOf(owner);
    std::vector<uint32_t> all;
    all.reserve(parts.size());
    // Accepts a part once and only for its own owner. This also ends chains that run in a circle
    // or into another block.
    const auto take = [&](uint32_t part) {
      if (part == none || !facts_[part].isEntity || facts_[part].number != owner) return false;
      facts_[part].isEntity = false;  // taken
      all.push_back(part);
      return true;
    };
    // Since 2004 owners list their parts; before, the parts refer to each other. A single part
    // needs no ordering.
    if (parts.size() < 2 || file_.version_ >= OdDb::k2004) {
      if (parts.size() > 1)
        for (uint32_t part : owned(owner, {kHardOwner})) take(part);
    } else {
      const auto follow = [&](uint32_t part) {
        while (take(part)) {
          const uint64_t next = facts_[part].next;
          // Handles in a chain are often consecutive, which saves the search.
          const bool isBehind = part + 1 < facts_.size() && file_.objects_[part + 1].handle == next;
          part = isBehind ? part + 1 : file_.find(next);
        }
      };
      // The owner refers to the start of the chain; a further reference is tried only if the ones
      // before led to nothing.
      for (uint32_t first : owned(owner, {kSoftPointer})) {
        follow(first);
        if (!all.empty()) break;
      }
      std::set<uint64_t> followers;
      for (uint32_t part : parts)
        if (facts_[part].isEntity) followers.insert(facts_[part].next);
      // Pieces of a broken chain start at parts to which no remaining part refers. If 6 leads to 7
      // and 7 to 8, following 6 keeps the three together. Circles have no such start and are left
      // to the last loop.
      for (uint32_t part : parts)
        if (!followers.contains(file_.objects_[part].handle)) follow(part);
    }
    for (uint32_t part : parts) take(part);
    return all;
  }

  void tables() {
    begin(kTables);
    for (int type : tableTypes) {
      const uint32_t table = this->table(type);
      // A missing table still gets its entry, with the type in the upper eight bits in place of an
      // index.
      add(kTable, table == none ? uint32_t(type) << 24 : table);
      std::vector<uint32_t> records;
      const auto take = [&](uint32_t record) {  // ignores duplicates in damaged tables
        if (typeOf(record) == type + 1 && std::exchange(facts_[record].isThere, false)) records.push_back(record);
      };
      for (uint32_t record : owned(table, {kSoftOwner, kHardOwner})) take(record);
      // Without the table, its records are collected from all objects by their type.
      for (uint32_t i = 0; table == none && i < facts_.size(); ++i) take(i);
      std::ranges::stable_partition(records, [&](uint32_t record) { return record == model_ || record == paper_; });
      for (uint32_t record : records) add(kObject, record);
      add(kEndOfTable);
      if (type == kBlockTable) {
        records_ = records;
        findPlaces(table);
      }
      // Older entities give their linetype as a position in this list, so the order must be that
      // of the table.
      if (type == kLinetypeTable)
        for (uint32_t record : records) file_.linetypes_.push_back(file_.objects_[record].handle);
    }
    add(kEndOfSection);
  }

  // Anonymous blocks are numbered by their index in the table, which may have gaps.
  void findPlaces(uint32_t table) {
    if (table == none) return;
    const DwgFrame frame = file_.frameOf(table);
    BitInput references(file_.objectData_, frame.references, frame.end);
    for (int place = 0; references.left() >= 8;) {
      const BitInput::Handle handle = references.handle();
      // Null handles are counted too, unlike in owned(): in a list of A, 0 and B, the block B has
      // place 2. The two spaces have references of another kind and get no place.
      if (handle.code == kSoftOwner) file_.placesOfBlocks_.emplace(handle.value, place++);
    }
  }

  void blocks() {
    begin(kBlocks);
    for (uint32_t record : records_) {
      // A missing start or end of a block gives none, so that the entries of a block stay
      // complete.
      const auto part = [&](int type) {
        const auto parts = partsOf(record);
        const auto at = std::ranges::find(parts, type, [&](uint32_t i) { return typeOf(i); });
        return at == parts.end() ? none : *at;
      };
      add(kBlock, record);
      add(kBlockHead, part(kBlockType));
      if (record != model_ && record != paper_) entities(record);
      add(kEndOfBlock, part(kEndOfBlockType));
    }
    add(kEndOfSection);
  }

  void entities(uint32_t owner) {
    uint8_t viewports = 0;
    for (uint32_t entity : inOrder(owner)) {
      const int type = typeOf(entity);
      if (type == kBlockType || type == kEndOfBlockType || type == kEndOfPartsType) continue;
      add(kObject, entity);
      // Numbers the viewports of each owner from 1 on and stays at 255 instead of wrapping to 0.
      if (type == kViewportType) file_.order_.back().number = viewports += viewports < UINT8_MAX;
      if (partsOf(entity).empty()) continue;
      for (uint32_t part : inOrder(entity))
        if (typeOf(part) != kEndOfPartsType) add(kPart, part);
      // Stands for the SEQEND, which is left out of the parts, so the end is there even if the
      // file lacks it.
      add(kEndOfParts, entity);
    }
  }

  void others() {
    begin(kObjects);
    const auto isOther = [&](uint32_t i) {
      const int type = typeOf(i);
      return facts_[i].isThere && !file_.typeOf(type).isEntity && !isTable(type) && !isRecord(type);
    };
    uint32_t root = file_.find(file_.header_.namedObjects);
    // If the header doesn't lead to the root, the first dictionary without an owner takes its
    // place. DXF files expect it at the start of the objects.
    for (uint32_t i = 0; root == none && i < facts_.size(); ++i)
      if (typeOf(i) == kDictionaryType && !file_.ownerOf(i)) root = i;
    if (root != none) add(kObject, root);
    for (uint32_t i = 0; i < facts_.size(); ++i)
      if (i != root && isOther(i)) add(kObject, i);
    add(kEndOfSection);
  }

  DwgFile& file_;
  std::vector<Facts> facts_;
  std::map<int, uint32_t> tables_;
  uint32_t model_ = none, paper_ = none;
  std::vector<uint32_t> records_;               // of blocks
  std::vector<uint32_t> firstOfOwner_, parts_;  // of each object in turn
};

void DwgFile::readHeader() {
  std::vector<DxfItem> items;
  GroupList groups(items);
  DwgSource source = headerSource(groups);
  header_ = readDwgHeader(source);
}

// The Sorter exists just for this call; what remains is order_, linetypes_ and placesOfBlocks_.
void DwgFile::sort() { Sorter(*this).sort(); }

// ---- Names ----

// Reads the names of applications and layers, which extended data refer to, and of blocks. Adds the numbers of
// anonymous blocks, which files omit.
void DwgFile::readNames() {
  std::vector<DxfItem> items;
  GroupList groups(items);
  constexpr int types[] = {kBlockRecord, kLayerRecord, kViewRecord, kApplicationRecord};
  for (const Entry& entry : order_) {
    // The records wanted here are all among the tables, so the rest of the order needn't be
    // visited.
    if (entry.kind == kSection && entry.object == kBlocks) break;
    if (entry.kind != kObject) continue;
    if (std::ranges::find(types, typeNumberOf(entry.object)) == std::end(types)) continue;
    const DwgFrame frame = frameOf(entry.object);
    groups.clear();
    DwgSource source = this->source(frame, groups);
    // Moves the source behind the common start of the object, where the name is the first text.
    readDwgHead(*this, frame, source);
    std::string name(source.text());
    const auto place = frame.type == kBlockRecord ? placesOfBlocks_.find(frame.handle) : placesOfBlocks_.end();
    if (name.starts_with('*') && place != placesOfBlocks_.end()) {
      // Cuts off digits at the end before adding the place, so both *U and *U3 become *U12 at
      // place 12. Names of the two spaces stay as they are, because findPlaces gives them no
      // place.
      name.erase(name.find_last_not_of("0123456789") + 1);
      name += std::to_string(place->second);
    }
    names_.emplace(frame.handle, std::move(name));
  }
}

std::string_view DwgFile::nameOf(uint64_t record) const {
  const auto at = names_.find(record);
  return at == names_.end() ? std::string_view() : at->second;
}

// Two numbers have a special meaning; others are positions in the table, with 0 for its first
// record. Negative or too large ones fall back to the linetype of the layer.
uint64_t DwgFile::linetype(int64_t number) const {
  enum { kByLayer = 32767, kByBlock = 32766 };
  if (number == kByBlock) return header_.byBlock;
  if (number == kByLayer || size_t(number) >= linetypes_.size()) return header_.byLayer;
  return linetypes_[size_t(number)];
}
