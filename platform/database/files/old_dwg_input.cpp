#include "database/files/old_dwg_input.h"

#include <set>

#include "core/translation.h"
#include "database/files/drawing_writer.h"
#include "database/files/dwg_objects.h"
#include "database/files/old_dwg_objects.h"

namespace {

// Releases by the mark at the beginning of the file: 14 is 1.4, and 100 is 10.
int releaseOf(std::string_view mark) {
  constexpr std::pair<std::string_view, int> releases[] = {
      {"AC1.40", 14}, {"AC1.50", 20}, {"AC2.10", 21}, {"AC2.21", 22}, {"AC2.22", 22}, {"AC1001", 24},
      {"AC1002", 25}, {"AC1003", 26}, {"AC1004", 90}, {"AC1005", 90}, {"AC1006", 100}};
  const auto known = std::ranges::find(releases, mark.substr(0, 6), &std::pair<std::string_view, int>::first);
  return known == std::end(releases) ? 110 : known->second;
}

enum EntityType {
  kLine = 1,
  kPoint,
  kRepeat = 5,
  kEndOfRepeat,
  kLoad = 10,
  kBlockBegin = 12,
  kBlockEnd,
  kEndOfParts = 17,
  kJump,
  kPolyline,
  k3dLine = 21,
  k3dFace
};

}  // namespace

// The values at the beginning of each entity.
struct OldDwgInput::Entity {
  int type = 0;
  bool isErased = false;
  size_t size = 0, data = 0;  // size in bytes; offset of the entity's own values
  unsigned layer = 0, flags = 0, has = 0, more = 0;
  size_t jump = 0;
};

enum Flag { kColor = 1, kOwnLinetype = 2, kHeight = 4, kThickness = 8, kHandle = 32, kMore = 64, kHasParts = 128 };
enum More { kData = 2, kViewport = 4 };

OldDwgInput::Entity OldDwgInput::entityAt(size_t at) const {
  constexpr int erased = 0x80;
  Entity entity;
  BitInput in(file_, 8 * at, SIZE_MAX);
  const int type = since(20) ? int8_t(in.byte()) : int8_t(in.int16());
  entity.isErased = type < 0;
  entity.type = type < 0 ? (since(20) ? type + erased : -type) : type;
  if (since(20)) {
    entity.flags = in.byte();
    entity.size = in.int16();
    if (entity.type == kJump) {
      entity.jump = in.int32();
    } else {
      entity.layer = in.int16();
      entity.has = in.int16();
    }
  } else {
    entity.layer = in.int16();
  }
  entity.data = in.at() / 8;
  return entity;
}

OldDwgInput::OldDwgInput(std::string_view file) : file_(file), release_(releaseOf(file)) {
  constexpr size_t places = 0x14, variables = 0x11;
  tables_.resize(oldDwgRecords().size());
  if (since(20)) {
    headerSize_ = number(variables, 2);
    constexpr size_t sizeBits = 0x3FFFFFFF;
    const auto place = [&](size_t i) { return number(places + 4 * i, 4); };
    entities_ = {place(0), place(1)};
    blocks_ = {place(2), place(2) + (place(3) & sizeBits)};
    changed_ = {place(4), place(4) + (place(5) & sizeBits)};
    if (since(110)) findMarks();
  }
  findTables();
  findNames();
  if (!since(20)) {  // the entities follow the header
    readHeader();
    constexpr size_t sizeAt = 36;
    entities_ = {headerEnd_, number(sizeAt, 4)};
  }
  hasEntities_ = entities_.begin && entities_.begin <= file_.size();
  if (hasEntities_) list();
}

// All objects in the order of DXF files.
void OldDwgInput::list() {
  const auto add = [&](const Entries& entries) { order_.insert(order_.end(), entries.begin(), entries.end()); };
  add({{kHeader}, {kEndOfSection}, {kSection, 0}});
  for (OldTable table : {kViewports, kLinetypes, kLayers, kStyles, kViews, kSystems, kApplications, kDimstyles}) {
    order_.push_back({kTable, table});
    for (uint32_t i = 0; i < tables_[table].count; ++i) order_.push_back({kRecord, table, i});
    order_.push_back({kEndOfTable});
  }
  Entries own;
  follow(entities_, own);
  if (!since(20)) separateBlocks(own);
  const Entries inBlocks = blocks();
  add({{kEndOfSection}, {kSection, 1}});
  for (uint32_t i = 0; i < repeated_.size(); ++i) {
    order_.push_back({kRepeatedBlock, 0, i + 1});
    add(repeated_[i]);
    order_.push_back({kEndOfBlock});
  }
  add(inBlocks);
  add({{kEndOfSection}, {kSection, 2}});
  add(own);
  add({{kEndOfSection}, {kEnd}});
  for (const Entry& entry : order_) {
    const Entity entity = entry.kind == kEntity ? entityAt(entry.at) : Entity();
    if (entity.flags & kHandle) lastHandle_ = std::max(lastHandle_, handleOf(entity));
  }
}

// Since release 11 each section is enclosed in sentinels; the second one is the bitwise complement of the first. They
// are used to find the entities if the header is damaged.
void OldDwgInput::findMarks() {
  struct Mark {
    Part& part;
    uint64_t halves[2];
  };
  const Mark marks[] = {{entities_, {0x30336EF854686EC4, 0x0194DC2A85C13E63}},
                        {blocks_, {0x6C888C3EEC7D2B72, 0x26846CC8FD0A727A}},
                        {changed_, {0xA669A90ABBD3F9D5, 0x174B80EEC7871CCD}}};
  for (const auto& [part, halves] : marks) {
    const auto find = [&](uint64_t turned) {
      const uint64_t mark[] = {halves[0] ^ turned, halves[1] ^ turned};
      return file_.find(std::string_view(reinterpret_cast<const char*>(mark), sizeof mark));
    };
    const size_t begin = find(0), end = find(UINT64_MAX);
    isHeaderDamaged_ |= begin == file_.npos || end == file_.npos || part.begin != begin + 16 || part.end != end;
    if (begin != file_.npos) part.begin = begin + 16;
    if (end != file_.npos && end >= part.begin) part.end = end;
  }
}

void OldDwgInput::findTables() {
  struct Place {
    size_t variables, at;  // `at` is valid if the header has more than this number of variables
  };
  constexpr Place places[] = {{0, 0x2C},    {0, 0x36},    {0, 0x40},    {0, 0x4A},   {0, 0x54},
                              {129, 0x3EF}, {129, 0x500}, {158, 0x512}, {160, 0x522}};
  for (size_t i = 0; since(20) && i < std::size(places); ++i) {
    if (places[i].variables && headerSize_ <= places[i].variables) continue;
    Table table{number(places[i].at, 2), number(places[i].at + 2, 2), number(places[i].at + 6, 4)};
    constexpr size_t least = 33;
    if (table.recordSize < least || table.at >= file_.size()) table.count = 0;
    table.count =
        std::min(table.count, (file_.size() - std::min(table.at, file_.size())) / std::max(table.recordSize, least));
    tables_[i] = table;
  }
}

std::string_view OldDwgInput::recordName(size_t table, size_t number) const {
  const Table& in = tables_[table];
  if (number >= in.count) return {};
  const std::string_view name = file_.substr(in.at + number * in.recordSize + 1, 32);
  return name.substr(0, name.find('\0'));
}

std::string_view OldDwgInput::nameOf(uint64_t record) const {
  const size_t table = record >> 32, number = record & UINT32_MAX;
  if (table == kBlocks) return number < blockNames_.size() ? std::string_view(blockNames_[number]) : std::string_view();
  return recordName(table, number);
}

// Anonymous blocks are numbered by their index in the table.
void OldDwgInput::findNames() {
  constexpr size_t offsetAt = 33, sizeBits = 0x3FFFFFFF;
  const Table& table = tables_[kBlocks];
  const size_t count = since(110) ? 2 : 0;  // size of the reference count in bytes
  for (uint32_t i = 0; i < table.count; ++i) {
    std::string name(recordName(kBlocks, i));
    if (name.starts_with('*')) name += std::to_string(i);
    blockNames_.push_back(std::move(name));
    placesOfBlocks_.emplace(number(table.at + i * table.recordSize + offsetAt + count, 4) & sizeBits, i);
  }
}

OldDwgInput::Entries OldDwgInput::blocks() {
  Entries all = std::move(blocksAmongEntities_);
  follow(blocks_, all);
  bool isDimension = false;  // its definition points aren't displayed
  const auto typeOf = [&](const Entry& entry) { return entry.kind == kEntity ? entityAt(entry.at).type : 0; };
  std::erase_if(all, [&](const Entry& entry) {
    const int type = typeOf(entry);
    const auto known = type == kBlockBegin ? placesOfBlocks_.find(entry.at - blocks_.begin) : placesOfBlocks_.end();
    if (type == kBlockBegin)
      isDimension = known != placesOfBlocks_.end() && blockNames_[known->second].starts_with("*D");
    return isDimension && type == kPoint;
  });
  for (Entry& entry : all) {
    const int type = typeOf(entry);
    if (type == kBlockBegin) {
      const auto known = placesOfBlocks_.find(entry.at - blocks_.begin);
      entry = {kBlock, entry.at, known == placesOfBlocks_.end() ? UINT32_MAX : known->second};
    } else if (type == kBlockEnd) {
      entry = {kEndOfBlock};
    }
  }
  return all;
}

// In the first releases, blocks are stored among the entities.
void OldDwgInput::separateBlocks(Entries& entities) {
  Entries others;
  bool isInside = false;
  for (const Entry& entry : entities) {
    const int type = entry.kind == kEntity ? entityAt(entry.at).type : 0;
    isInside |= type == kBlockBegin;
    (isInside ? blocksAmongEntities_ : others).push_back(entry);
    isInside &= type != kBlockEnd;
  }
  entities = std::move(others);
}

// Entities that were changed later are stored at the end of the file; jump records lead there and back.
void OldDwgInput::follow(Part part, Entries& entities) {
  std::set<size_t> visited;
  size_t repeatedFrom = SIZE_MAX;
  for (size_t at = part.begin, end = std::min(part.end, file_.size()); at + 4 <= end;) {
    const Entity entity = entityAt(at);
    if (entity.type == kJump) {
      constexpr size_t address = 0xFFFFFF;
      if (!visited.insert(at).second) break;
      const size_t section = entity.jump >> 24;
      at = (section == 0x80 ? changed_.begin : section == 0x40 ? blocks_.begin : 0) + (entity.jump & address);
      for (const Part& target : {entities_, blocks_, changed_})
        if (at >= target.begin && at < target.end) end = std::min(target.end, file_.size());
      continue;
    }
    if (entity.type <= 0 || size_t(entity.type) >= oldDwgEntities().size()) {
      entities.push_back({kDamaged, uint32_t(at)});
      if (entity.size < 8) break;
      at += entity.size;
      continue;
    }
    if (entity.type == kRepeat) repeatedFrom = entities.size();
    const bool isShown = entity.type != kRepeat && entity.type != kLoad && entity.type != kEndOfRepeat;
    if (entity.type == kEndOfRepeat && repeatedFrom != SIZE_MAX)
      repeat(entities, std::exchange(repeatedFrom, SIZE_MAX), at);
    if (isShown && !entity.isErased) entities.push_back({kEntity, uint32_t(at)});
    const size_t next = endOf(at, entity);
    if (next <= at) break;
    at = next;
  }
}

size_t OldDwgInput::endOf(size_t at, const Entity& entity) {
  if (since(20)) return at + entity.size;
  groups_.clear();
  DwgSource source = sourceAt(entity.data, file_.size());
  OldDwgReader reader(source, release_);
  oldDwgEntities()[size_t(entity.type)].read(reader);
  return source.isOverrun() ? 0 : source.data.at() / 8;
}

void OldDwgInput::repeat(Entries& entities, size_t first, size_t at) {
  repeated_.emplace_back(entities.begin() + ptrdiff_t(first), entities.end());
  entities.resize(first);
  entities.push_back({kRepeated, uint32_t(at), uint32_t(repeated_.size())});
}

// ---- Groups ----

OdString OldDwgInput::place() const {
  return formatText(Text{0, L"byte %d"}, order_.empty() ? 0 : int(order_[std::min(at_, order_.size()) - (at_ > 0)].at));
}

std::string_view OldDwgInput::nextType() const {
  const bool isEntity = at_ < order_.size() && order_[at_].kind == kEntity;
  return isEntity ? oldDwgEntities()[size_t(entityAt(order_[at_].at).type)].type : std::string_view();
}

DwgSource OldDwgInput::sourceAt(size_t at, size_t end) {
  DwgSource source(OdDb::kR12, *this, groups_);
  source.data = {file_, 8 * at, 8 * std::min(end, file_.size())};
  return source;
}

bool OldDwgInput::next() {
  while (at_ < order_.size() && order_[at_].kind == kDamaged) {
    ++at_;
    fail();
  }
  if (at_ >= order_.size()) return false;
  groups_.clear();
  const Entry entry = order_[at_++];
  constexpr std::string_view sections[] = {"TABLES", "BLOCKS", "ENTITIES"};
  switch (entry.kind) {
    case kHeader:
      type_ = "SECTION";
      groups_.text(2, "HEADER");
      readHeader();
      if (isHeaderDamaged_) fail();
      break;
    case kSection:
      type_ = "SECTION";
      groups_.text(2, sections[entry.at]);
      break;
    case kTable:
      type_ = "TABLE";
      groups_.text(2, oldDwgRecords()[entry.at].type);
      break;
    case kRecord:
      readRecord(entry);
      break;
    case kBlock:
    case kRepeatedBlock:
      readBlock(entry);
      break;
    case kEntity:
    case kRepeated:
      readEntity(entry);
      break;
    default:
      type_ = entry.kind == kEndOfSection ? "ENDSEC"
              : entry.kind == kEndOfTable ? "ENDTAB"
              : entry.kind == kEndOfBlock ? "ENDBLK"
                                          : "EOF";
  }
  return true;
}

void OldDwgInput::readHeader() {
  groups_.text(9, "$ACADVER");
  groups_.text(1, "AC1009");
  constexpr size_t first = 0x0C, afterTables = 0x5E;
  DwgSource source = sourceAt(since(20) ? afterTables : first, file_.size());
  readOldDwgVariables(source, release_, headerSize_);
  headerEnd_ = source.data.at() / 8;
}

void OldDwgInput::readRecord(const Entry& entry) {
  const Table& table = tables_[entry.at];
  const size_t at = table.at + entry.number * table.recordSize;
  type_ = oldDwgRecords()[entry.at].type;
  groups_.text(2, recordName(entry.at, entry.number));
  constexpr int erased = 0x80;
  const int flags = int(number(at, 1));
  groups_.integer(70, flags & ~erased);
  constexpr size_t nameEnd = 33;
  DwgSource source = sourceAt(at + nameEnd + (since(110) ? 2 : 0), at + table.recordSize);
  OldDwgReader reader(source, release_);
  oldDwgRecords()[entry.at].read(reader);
}

// Name of the block that is created for repeated entities, for the block and for the references to it.
void OldDwgInput::nameRepeated(uint32_t number) {
  groups_.text(2, groups_.keep("*U" + std::to_string(number)));
  groups_.point(10, std::array<double, 3>().data(), 3);
}

void OldDwgInput::readBlock(const Entry& entry) {
  type_ = "BLOCK";
  if (entry.kind == kRepeatedBlock) return nameRepeated(entry.number);
  const Entity entity = entityAt(entry.at);
  const bool isKnown = entry.number < blockNames_.size();
  if (isKnown) groups_.text(2, blockNames_[entry.number]);
  const size_t first = groups_.items.size();
  readOwn(entity, entry.at);
  if (isKnown)
    std::erase_if(groups_.items, [&](const DxfItem& item) {
      return item.group == 2 && &item - groups_.items.data() >= ptrdiff_t(first);
    });
  const Table& table = tables_[kBlocks];
  constexpr int anonymous = 1, hasAttributes = 2, isReference = 4;
  if (isKnown)
    groups_.integer(
        70, int(number(table.at + entry.number * table.recordSize, 1)) & (anonymous | hasAttributes | isReference));
}

// Reads the common properties of entities. Returns the extended data.
BitInput OldDwgInput::readHead(const Entity& entity, DwgSource& source) {
  BitInput &data = source.data, attached;
  const auto has = [&](unsigned flag) { return (entity.flags & flag) != 0; };
  const unsigned more = has(kMore) ? data.byte() : 0;
  if (has(kMore)) groups_.integer(67, 1);
  if (more & kData) {
    const size_t size = data.int16();
    attached = {file_, data.at(), data.at() + 8 * std::min(size, data.left() / 8)};
    data.skip(8 * size);
  }
  const std::string_view layer = recordName(kLayers, entity.layer);
  const bool isNumbered = !since(20) && entity.layer > 1;  // these have no names
  groups_.text(8, !layer.empty() ? layer : isNumbered ? groups_.keep(std::to_string(entity.layer)) : "0");
  if (has(kColor)) groups_.integer(62, data.byte());
  if (has(kOwnLinetype)) {
    const int linetype = since(110) ? int16_t(data.int16()) : int8_t(data.byte());
    constexpr int byBlock = 32766;
    const std::string_view known = recordName(kLinetypes, size_t(linetype));
    if (!known.empty() || linetype == -1 || linetype == byBlock) groups_.text(6, known.empty() ? "BYBLOCK" : known);
  }
  const bool hasOwnHeights =
      since(100) && (entity.type == kLine || entity.type == kPoint || entity.type == k3dLine || entity.type == k3dFace);
  if (has(kHeight) && !hasOwnHeights) source.height = data.real();
  if (has(kThickness)) groups_.real(39, data.real());
  if (has(kHandle)) {
    uint64_t handle = 0;
    for (unsigned left = data.byte(); left && !data.isOverrun(); --left) handle = handle << 8 | data.byte();
    groups_.handle(5, handle);
  }
  if (more & kViewport) data.int16();
  return attached;
}

uint64_t OldDwgInput::handleOf(const Entity& entity) {
  groups_.clear();
  DwgSource source = sourceAt(entity.data, file_.size());
  readHead(entity, source);
  const auto handle = std::ranges::find(groups_.items, 5, &DxfItem::group);
  return handle == groups_.items.end() ? 0 : std::min(uint64_t(handle->integer), greatestHandle);
}

void OldDwgInput::readOwn(const Entity& entity, size_t at) {
  const size_t checksum = since(110) ? 2 : 0;
  const size_t end = since(20) ? at + entity.size - std::min(entity.size, checksum) : file_.size();
  DwgSource source = sourceAt(entity.data, end);
  BitInput attached = readHead(entity, source);
  if (entity.type == kPolyline) groups_.point(10, std::array{0.0, 0.0, source.height}.data(), 3);
  if (entity.flags & kHasParts || entity.type == kPolyline) groups_.integer(66, 1);
  OldDwgReader reader(source, release_, entity.has, (entity.flags & kHeight) != 0);
  oldDwgEntities()[size_t(entity.type)].read(reader);
  if (source.isOverrun()) fail();
  while (attached.left() >= 16 && !attached.isOverrun()) readData(source, attached);
}

void OldDwgInput::readEntity(const Entry& entry) {
  const Entity entity = entityAt(entry.at);
  type_ = oldDwgEntities()[size_t(entity.type)].type;
  if (entry.kind == kRepeated) nameRepeated(entry.number);
  readOwn(entity, entry.at);
}

// Reads an item of extended data.
void OldDwgInput::readData(DwgSource& source, BitInput& data) {
  enum { kText, kApplication, kBrace, kLayer, kBytes, kReference, kPoint = 10, kReal = 40, kWhole = 70, kLong };
  const int code = data.byte(), group = 1000 + code;
  switch (code) {
    case kText:
      return groups_.text(group, source.plainText(data, data.byte()));
    case kApplication:
      return groups_.text(group, recordName(kApplications, data.int16()));
    case kBrace:
      return groups_.text(group, data.byte() ? "}" : "{");
    case kLayer:
      return groups_.text(group, recordName(kLayers, data.int16()));
    case kBytes:
      return groups_.bytes(group, source.bytes(data, data.byte()));
    case kReference: {
      uint64_t handle = 0;
      for (int i = 0; i < 8; ++i) handle = handle << 8 | data.byte();
      char* const digits = groups_.room(17);
      return groups_.text(group, {digits, size_t(std::snprintf(digits, 17, "%lX", (unsigned long)handle))});
    }
    case kWhole:
      return groups_.integer(group, int16_t(data.int16()));
    case kLong:
      return groups_.integer(group, int32_t(data.int32()));
    default:
      if (code < kPoint || code > kReal + 2) return data.skip(SIZE_MAX);
      double axes[3] = {};
      for (int i = 0; i < (code < kReal ? 3 : 1); ++i) axes[i] = data.real();
      return code < kReal ? groups_.point(group, axes, 3) : groups_.real(group, axes[0]);
  }
}
