/*
 * Presents a .dwg file as the groups of a DXF file: DwgInput::next takes the next entry of the
 * file's order and turns it into a type name and a list of groups. A typical object passes through
 * readDwgHead for the common properties, the read function of its type and readDwgData for the
 * extended data. A DwgSource has separate streams for data, texts and references, and flags from
 * the first decide what must be taken from the last, so reads can't be left out or reordered.
 * Types that can't be read become proxies that carry their bits.
 */
#include "database/files/dwg_input.h"

#include "core/translation.h"
#include "database/files/drawing_writer.h"
#include "database/files/dwg_records.h"
#include "database/files/dxf_classes.h"
#include "database/files/group_buffer.h"
#include "database/files/kept_bits.h"

namespace {

// Reactors and extension dictionary, which all classes have.
void readLinks(DwgSource& source, int32_t reactors, bool hasDictionary) {
  GroupList& groups = source.groups;
  if (reactors > 0) groups.text(102, "{ACAD_REACTORS");
  // The count comes from the file and may be damaged, so the loop also ends once the source has
  // run out.
  for (int32_t i = 0; i < reactors && !source.isOverrun(); ++i) groups.handle(330, source.reference());
  if (reactors > 0) groups.text(102, "}");
  const uint64_t dictionary = hasDictionary ? source.reference() : 0;
  if (!dictionary) return;
  groups.text(102, "{ACAD_XDICTIONARY");
  groups.handle(360, dictionary);
  groups.text(102, "}");
}

// The common properties of entities.
class EntityHead {
 public:
  EntityHead(const DwgFile& file, DwgSource& source) : file_(file), source_(source) {}

  // readValues has to come first, as its flags tell which references exist. The other two take
  // these from one stream in the stored order and can't be swapped.
  void read() {
    readValues();
    addLinks();
    addLooks();
  }

 private:
  // Two-bit codes of linetype, material and plot style. With kOther, the handle follows as a
  // reference.
  enum { kByLayer, kByBlock, kContinuous, kOther };
  enum { kTransparent = 0x2000, kNamedColor = 0x4000, kExactColor = 0x8000 };

  // Fields are read only in versions that store them. The version checks stand before the reads,
  // so that && and || pass over a missing bit. One bit too many would shift all later values.
  void readValues() {
    BitInput& data = source_.data;
    const auto since = [&](OdDb::DwgVersion version) { return source_.since(version); };
    mode_ = data.bits(2);
    reactors_ = data.shortInt32();
    const bool hasUsualLinetype = isR14_ && data.bit();
    // A set bit means that there is no dictionary. Versions before 2004 lack the bit, and their
    // reference is always present.
    hasDictionary_ = !since(OdDb::k2004) || !data.bit();
    hasNeighbours_ = !since(OdDb::k2004) && !data.bit();
    source_.hasBodyApart = since(OdDb::k2013) && data.bit();
    color_ = uint16_t(data.shortInt16());
    // For a named colour, the colour object contains the exact one.
    if ((color_ & (kExactColor | kNamedColor)) == kExactColor) exact_ = data.shortInt32() & 0xFFFFFF;
    if (color_ & kTransparent) transparency_ = data.shortInt32();
    linetypeScale_ = data.shortReal();
    // Before 2000 a single bit says that the linetype is by layer. If it isn't set, a reference
    // follows.
    linetype_ = !isR14_ ? data.bits(2) : unsigned(hasUsualLinetype ? kByLayer : kOther);
    if (since(OdDb::k2007)) {
      material_ = data.bits(2);
      shadow_ = data.byte();
    }
    if (!isR14_) plotStyle_ = data.bits(2);
    if (since(OdDb::k2010)) visualStyles_ = data.bits(3);
    hidden_ = data.shortInt16();
    if (!isR14_) weight_ = data.byte();
  }

  // The handles are dropped but must be taken, or later references would be read from the wrong
  // place.
  void passNeighbours() {
    for (int i = 0; hasNeighbours_ && i < 2; ++i) source_.reference();
  }

  void addLinks() {
    GroupList& groups = source_.groups;
    // Modes 0 and 3 store the owner, the other two imply a space of the drawing. The owner's
    // reference precedes the reactors, although its group follows them.
    const uint64_t owner = mode_ == 0 || mode_ == 3 ? source_.reference() : file_.spaceOf(mode_);
    readLinks(source_, reactors_, hasDictionary_);
    groups.handle(330, owner);
    groups.text(100, "AcDbEntity");
    // Since 2000 the neighbours come before colour and layer, in older versions after the
    // linetype.
    if (!isR14_) passNeighbours();
    book_ = color_ & kNamedColor ? source_.reference() : 0;
    groups.handle(8, source_.reference());
    if (linetype_ != kByLayer)
      groups.handle(6, linetype_ == kByBlock      ? file_.header().byBlock
                       : linetype_ == kContinuous ? file_.header().continuous
                                                  : source_.reference());
    if (isR14_) passNeighbours();
  }

  void addLooks() {
    GroupList& groups = source_.groups;
    // Here and below, values that a DXF file takes for granted are left out, such as colour 256 or
    // linetype scale 1.
    if (index() != byLayer) groups.integer(62, index());
    if (exact_ >= 0) groups.integer(420, exact_);
    if (book_) addFromBook(book_);
    if (transparency_) groups.integer(440, transparency_);
    if (linetypeScale_ != 1) groups.real(48, linetypeScale_);
    if (hidden_) groups.integer(60, hidden_);
    if (const int width = hundredthsOfLineWeight(weight_); width != -1) groups.integer(370, width);
    if (material_ == kOther) groups.handle(347, source_.reference());
    if (shadow_) groups.integer(284, shadow_);
    // No group uses this reference, but that of the plot style comes after it.
    if (shadow_ == kOther) source_.reference();
    if (plotStyle_) groups.integer(380, plotStyle_);
    if (plotStyle_ == kOther) groups.handle(390, source_.reference());
    // References are stored from the highest bit down. For the value 5 there are two: the first
    // becomes group 348, the second is only passed over.
    for (unsigned bit : {4u, 2u, 1u}) {
      const uint64_t style = visualStyles_ & bit ? source_.reference() : 0;
      if (bit == 4 && style) groups.handle(348, style);
    }
  }

  // Colours from colour books are separate objects with a name.
  void addFromBook(uint64_t color) {
    // The colour object gets a source of its own, so the entity's references stay in place, while
    // both add to the same groups. If the object is missing or isn't a DBCOLOR, the entity just
    // keeps its index.
    const uint32_t object = file_.find(color);
    if (object == DwgFile::none) return;
    const DwgFrame frame = file_.frameOf(object);
    if (file_.typeOf(frame.type).type != "DBCOLOR") return;
    std::vector<DxfItem>& items = source_.groups.items;
    const size_t first = items.size();
    DwgSource source = file_.source(frame, source_.groups);
    readDwgHead(file_, frame, source);
    // The head was read only to reach the colour behind it, so its groups go.
    items.resize(first);
    source.color(62, source.data);
    if (index() != byLayer) items.erase(items.begin() + ptrdiff_t(first));  // the entity has an index, too
  }
  static constexpr int byLayer = 256;
  // Nine bits, enough for 256. The value 0x2007 means index 7, with a transparency stored as well.
  int index() const { return color_ & 0x1FF; }

  const DwgFile& file_;
  DwgSource& source_;
  // Initialized from source_, so it must stay declared after it.
  const bool isR14_ = !source_.since(OdDb::k2000);
  unsigned mode_ = 0, linetype_ = kByLayer, material_ = kByLayer, plotStyle_ = kByLayer, shadow_ = 0, visualStyles_ = 0;
  int32_t reactors_ = 0;
  bool hasDictionary_ = false, hasNeighbours_ = false;
  int color_ = 0, exact_ = -1, transparency_ = 0, hidden_ = 0, weight_ = 29;  // by layer
  double linetypeScale_ = 1;
  uint64_t book_ = 0;  // the colour's object
};

void readExtendedItem(const DwgFile& file, DwgSource& source, BitInput& in) {
  // The leading byte gives the group and thereby the layout of the rest: 70 means group 1070.
  const int group = 1000 + in.byte();
  GroupList& groups = source.groups;
  switch (group) {
    case 1000: {
      const size_t length = in.int16();
      if (source.since(OdDb::k2007)) return groups.text(group, source.wideText(in, length));
      in.byte();  // the code page
      return groups.text(group, source.plainText(in, length));
    }
    case 1002:
      return groups.text(group, in.byte() ? "}" : "{");
    case 1003:
    case 1005: {
      uint64_t handle = 0;
      // Eight bytes, the highest first. Group 1003 is output as a name, 1005 as up to 16
      // hexadecimal digits, with room for the null that snprintf adds.
      for (int i = 0; i < 8; ++i) handle = handle << 8 | in.byte();
      if (group == 1003) return groups.text(group, file.nameOf(handle));
      constexpr size_t longest = 16;
      char* const digits = groups.room(longest + 1);
      return groups.text(group, {digits, size_t(std::snprintf(digits, longest + 1, "%lX", (unsigned long)handle))});
    }
    case 1004:
      return groups.bytes(group, source.bytes(in, in.byte()));
    case 1070:
      return groups.integer(group, int16_t(in.int16()));
    case 1071:
      return groups.integer(group, int32_t(in.int32()));
    default:
      // The length of an unknown item can't be told, so the rest of this application's data is
      // given up. readDwgData continues with the next application.
      if (group < 1010 || group > 1042) return in.skip(SIZE_MAX);
      double axes[3] = {};
      // Groups 1010 to 1039 have three reals, 1040 to 1042 have one.
      for (int i = 0; i < (group < 1040 ? 3 : 1); ++i) axes[i] = in.real();
      return group < 1040 ? groups.point(group, axes, 3) : groups.real(group, axes[0]);
  }
}

}  // namespace

void readDwgHead(const DwgFile& file, const DwgFrame& frame, DwgSource& source) {
  source.groups.handle(frame.type == kDimensionStyleRecord ? 105 : 5, frame.handle);
  if (file.typeOf(frame.type).isEntity) return EntityHead(file, source).read();
  const int32_t reactors = source.data.shortInt32();
  const bool hasDictionary = !source.since(OdDb::k2004) || !source.data.bit();
  source.hasBodyApart = source.since(OdDb::k2013) && source.data.bit();
  // The owner is the first reference, but its group comes after those of the reactors and the
  // dictionary.
  source.owner = source.reference();
  readLinks(source, reactors, hasDictionary);
  source.groups.handle(330, source.owner);
}

// Leaves the source at the data behind the head. Groups that were there before stay.
void DwgFile::passEntityHead(DwgSource& source) const {
  const size_t first = source.groups.items.size();
  EntityHead(*this, source).read();
  source.groups.items.resize(first);
}

void readDwgData(const DwgFile& file, const DwgFrame& frame, DwgSource& source) {
  // A separate reader starts at frame.data, so it doesn't matter where the source stands, even
  // after an overrun.
  BitInput in(file.objects(), frame.data, frame.end);
  // A size of 0 ends the list. The cast keeps sizes above 32767 positive.
  while (const size_t size = uint16_t(in.shortInt16())) {
    const std::string_view application = file.nameOf(in.handle().value);
    // Sizes are in bytes, positions in bits: 12 bytes take 96 bits. As each application has a
    // reader with its own end, a bad item can't shift the next application.
    BitInput own(file.objects(), in.at(), std::min(frame.end, in.at() + 8 * size));
    in.skip(8 * size);
    source.groups.text(1001, application.empty() ? "ACAD" : application);
    while (own.left() >= 8 && !own.isOverrun()) readExtendedItem(file, source, own);
  }
}

DwgInput::DwgInput(std::string_view data) : file_(std::make_shared<const DwgFile>(data)) {}

// The shared pointer owns nothing here, so the file must outlive this input and those made by
// another().
DwgInput::DwgInput(const DwgFile& file, const std::function<bool(uint32_t)>& isWanted)
    : file_(std::shared_ptr<const DwgFile>(), &file) {
  const Order& all = file.order();
  Order some;
  const auto isPart = [](const DwgFile::Entry& entry) {
    return entry.kind == DwgFile::kPart || entry.kind == DwgFile::kEndOfParts;
  };
  // Entries that aren't objects or parts stay. An end of parts doesn't count by itself, or no
  // group with such an end would ever be dropped.
  const auto isNeeded = [&](const DwgFile::Entry& entry) {
    if (entry.kind != DwgFile::kObject && entry.kind != DwgFile::kPart) return entry.kind != DwgFile::kEndOfParts;
    return !file.typeOf(file.typeNumberOf(entry.object)).isEntity || isWanted(entry.object);
  };
  // An entry and the parts behind it stay or go together. If one of an INSERT's two attributes is
  // wanted, all four entries are taken, including the end.
  for (auto begin = all.begin(); begin != all.end();) {
    const auto end = std::find_if_not(begin + 1, all.end(), isPart);
    if (std::any_of(begin, end, isNeeded)) some.insert(some.end(), begin, end);
    begin = end;
  }
  some_ = std::make_shared<const Order>(std::move(some));
}

std::unique_ptr<GroupInput> DwgInput::another() const {
  return std::unique_ptr<GroupInput>(new DwgInput(file_, some_));
}

OdString DwgInput::place() const {
  // at_ is already behind the entry being read, so the one before it is meant, or the first if
  // nothing has been read.
  const DwgFile::Entry entry = order()[std::min(at_, order().size()) - (at_ > 0)];
  if (entry.object == DwgFile::none) return Text{0, L"the list of objects"};
  const bool isObject = entry.object < file_->count();
  return formatText(Text{0, L"object %s"}, OdDbHandle(isObject ? file_->handleOf(entry.object) : 0).ascii());
}

uint64_t DwgInput::handleSeed() const {
  // The stored seed may be too low: with a last handle of 0x2F and a seed of 0x20 the result is
  // 0x30. This relies on the last object having the greatest handle.
  const uint64_t last = file_->count() ? file_->handleOf(uint32_t(file_->count() - 1)) : 0;
  return std::min(std::max(last + 1, file_->header().handleSeed), greatestHandle + 1);
}

std::string_view DwgInput::nextType() const {
  return at_ < order().size() && order()[at_].kind == DwgFile::kPart ? "ATTRIB" : "";
}

constexpr size_t usualSize = 400;  // typical size of an object in a DXF file

// An estimate: 1000 remaining entries count as 400000 bytes. Limiting at_ keeps the unsigned
// difference from wrapping around.
size_t DwgInput::bytesLeft() const { return usualSize * (order().size() - std::min(at_, order().size())); }

InputPlace DwgInput::endOfPiece(InputPlace begin) {
  constexpr size_t count = 1000;  // of objects
  // With 2500 entries, pieces begin at 0, 1000 and 2000, and the last one extends to the end of
  // the input.
  const size_t end = begin.at + count;
  return end < order().size() ? InputPlace{0, end} : endOfInput;
}

bool DwgInput::next() {
  const Order& all = order();
  // Each damaged entry is reported through fail() and passed over, so the caller gets the next
  // readable one.
  while (at_ < all.size() && all[at_].kind == DwgFile::kDamaged) {
    ++at_;
    fail();
  }
  if (at_ >= all.size()) return false;
  groups_.clear();
  // at_ moves on before the entry is read. place() and the kBlock case rely on that.
  const DwgFile::Entry entry = all[at_++];
  switch (entry.kind) {
    case DwgFile::kObject:
    case DwgFile::kPart:
      readObject(entry);
      break;
    case DwgFile::kHeader:
      readHeader();
      break;
    case DwgFile::kClass:
      readClass(file_->classes()[entry.object]);
      break;
    case DwgFile::kTable:
      readTable(entry);
      break;
    case DwgFile::kBlock:
      // The following entry tells the BLOCK entity, or none, and is used up here.
      readBlock(entry.object, order()[at_++].object);
      break;
    case DwgFile::kSection:
      type_ = "SECTION";
      groups_.text(2, DwgFile::nameOfSection(entry.object));
      break;
    case DwgFile::kEndOfBlock:
      // The type is set afterwards, because readObject sets one as well.
      if (entry.object != DwgFile::none) readObject(entry);
      type_ = "ENDBLK";
      break;
    default:
      type_ = entry.kind == DwgFile::kEndOfSection ? "ENDSEC"
              : entry.kind == DwgFile::kEndOfTable ? "ENDTAB"
              : entry.kind == DwgFile::kEndOfParts ? "SEQEND"
                                                   : "EOF";
  }
  return true;
}

void DwgInput::readHeader() {
  type_ = "SECTION";
  groups_.text(2, "HEADER");
  groups_.text(9, "$ACADVER");
  groups_.text(1, markOfVersion(file_->version()));
  groups_.text(9, "$DWGCODEPAGE");
  // Items only point to their text, so the temporary string has to be kept with the groups.
  groups_.text(3, groups_.keep(utf8(codePageOfNumber(file_->codePage()))));
  groups_.text(9, "$MEASUREMENT");
  groups_.integer(70, file_->measurement());
  DwgSource source = file_->headerSource(groups_);
  readDwgHeader(source);
  if (source.isOverrun()) fail();
  readSummary(source);
}

// Drawing properties such as title and author.
void DwgInput::readSummary(DwgSource& source) {
  // In stored order. Texts with an empty name are read to keep the position right, but not output.
  constexpr std::string_view names[] = {"$TITLE",    "$SUBJECT", "$AUTHOR",         "$KEYWORDS",
                                        "$COMMENTS", "",         "$REVISIONNUMBER", ""};
  BitInput in(file_->summary(), 0, SIZE_MAX);
  const auto add = [&](std::string_view name) {
    const size_t size = in.int16();
    const std::string_view text = source.since(OdDb::k2007) ? source.wideText(in, size) : source.plainText(in, size);
    // Custom texts stay even if empty, or tags and values would no longer form pairs.
    if (name.empty() || (text.empty() && !name.starts_with("$CUSTOM"))) return;
    groups_.text(9, name);
    groups_.text(1, text);
  };
  for (std::string_view name : names) add(name);
  constexpr size_t times = 24;
  in.skip(8 * times);
  for (size_t left = in.int16(); left && !in.isOverrun(); --left) {
    add("$CUSTOMPROPERTYTAG");
    add("$CUSTOMPROPERTY");
  }
}

void DwgInput::readClass(const DwgFileClass& one) {
  type_ = "CLASS";
  // DwgIndex takes the first item of a CLASS as its type, so group 1 must stay in front.
  groups_.text(1, one.type);
  groups_.text(2, one.className);
  groups_.text(3, one.application);
  groups_.integer(90, one.flags);
}

void DwgInput::readTable(const DwgFile::Entry& entry) {
  type_ = "TABLE";
  // For a table without an object, the top byte contains the type number: 0x32000000 means type
  // 50. Such a table is output with its name only.
  const bool isThere = entry.object < file_->count();
  const int type = isThere ? file_->typeNumberOf(entry.object) : int(entry.object >> 24);
  groups_.text(2, file_->typeOf(type).marker);
  if (!isThere) return;
  const DwgFrame frame = file_->frameOf(entry.object);
  DwgSource source = file_->source(frame, groups_);
  readDwgHead(*file_, frame, source);
  file_->typeOf(type).read(source);
  readDwgData(*file_, frame, source);
}

// In DXF, some properties of a block belong to the BLOCK entity.
void DwgInput::readBlock(uint32_t record, uint32_t head) {
  // Combines two records: the BLOCK entity supplies the head, the block's record the name and
  // other properties. Without the entity, the owner and a marker replace its head.
  DwgFrame frame = file_->frameOf(record);
  const uint64_t owner = frame.handle;
  if (head != DwgFile::none) {
    frame = file_->frameOf(head);
    DwgSource source = file_->source(frame, groups_);
    readDwgHead(*file_, frame, source);
  } else {
    groups_.handle(330, owner);
    groups_.text(100, "AcDbEntity");
  }
  const DwgFrame ofRecord = file_->frameOf(record);
  DwgSource source = file_->source(ofRecord, groups_);
  const size_t first = groups_.items.size();
  // Has to be read to reach the data behind it, but its groups describe the record and would
  // repeat the head above.
  readDwgHead(*file_, ofRecord, source);
  groups_.items.resize(first);
  DwgReader reader(source, "AcDbBlockBegin");
  dwg::blockHead(reader);
  setName(first, file_->nameOf(owner));
  if (head != DwgFile::none) {
    // `frame` is that of the BLOCK entity here, so its extended data is added and not the
    // record's.
    DwgSource data = file_->source(frame, groups_);
    readDwgData(*file_, frame, data);
  }
  type_ = "BLOCK";
}

void DwgInput::readObject(const DwgFile::Entry& entry) {
  const DwgFrame frame = file_->frameOf(entry.object);
  const DwgFileType& type = file_->typeOf(frame.type);
  type_ = type.type;
  DwgSource source = file_->source(frame, groups_);
  source.type = type.type;
  source.hasAll = readsAllValues_;
  readDwgHead(*file_, frame, source);
  if (type.isListed) picture(frame);
  // Remembers the beginning of the class's own data, so that readUnknown can start there after a
  // failed attempt.
  DwgSource unread = source;
  const size_t first = groups_.items.size();
  if (type.isReadable()) {
    type.read(source);
    if (entry.number) groups_.integer(69, entry.number);
    if (frame.type == kBlockRecord) setName(first, file_->nameOf(frame.handle));
  }
  const bool isOverrun = source.isOverrun();
  // Bits left over show, like an overrun, that the surface wasn't fully understood.
  if (type_.ends_with("SURFACE") && (isOverrun || source.data.left())) {
    dropMaking(first);
  } else if (!type.isReadable() || (isOverrun && frame.type >= firstProxyClass)) {
    // Removes the groups of the failed attempt before the same data is added as bits. An overrun
    // in a readable type below firstProxyClass is only reported and keeps its groups.
    groups_.items.resize(first);
    readUnknown(frame, type, unread);
  } else if (isOverrun) {
    fail();
  }
  readDwgData(*file_, frame, source);
}

// Sets the name of an anonymous block, whose number isn't stored with it.
void DwgInput::setName(size_t first, std::string_view name) {
  // Starts at `first`, so a group 2 further ahead isn't changed. The name isn't copied and must
  // live as long as the groups.
  const auto at = std::find_if(items_.begin() + ptrdiff_t(first), items_.end(),
                               [](const DxfItem& item) { return item.group == 2; });
  if (name.empty() || at == items_.end()) return;
  at->text = name.data();
  at->length = uint32_t(name.size());
}

// Drops the groups that describe how a surface was created if that is unsupported. The surface keeps its shape.
void DwgInput::dropMaking(size_t first) {
  const auto isMaking = [](const DxfItem& item) {
    const std::string_view text = item.group == 100 ? textOf(item) : std::string_view();
    return !text.empty() && text != "AcDbModelerGeometry" && text != "AcDbSurface";
  };
  // Cuts at the first other marker: with AcDbModelerGeometry, AcDbSurface and AcDbExtrudedSurface,
  // everything from the third on goes.
  items_.erase(std::find_if(items_.begin() + ptrdiff_t(first), items_.end(), isMaking), items_.end());
  type_ = "SURFACE";
}

// Preview graphics, for programs that don't support the class.
void DwgInput::picture(const DwgFrame& frame) {
  if (!frame.pictureSize) return;
  groups_.integer(160, int64_t(frame.pictureSize));
  char* const bytes = groups_.room(frame.pictureSize);
  BitInput(file_->objects(), frame.pictureAt, frame.references).bytes(bytes, frame.pictureSize);
  groups_.bytes(310, {bytes, frame.pictureSize});
}

// Adds the remaining bits as binary groups, preceded by their number.
void DwgInput::bits(int sizeGroup, int group, BitInput from) {
  // `from` is a copy, so the caller's stream doesn't move. 13 bits need two bytes: the first is
  // copied, and the other 5 bits fill the top of the second, above three zeros.
  const size_t count = from.left(), size = (count + 7) / 8;
  groups_.integer(sizeGroup, int64_t(count));
  if (!count) return;
  char* const bytes = groups_.room(size);
  from.bytes(bytes, count / 8);
  if (const int rest = int(count % 8)) bytes[size - 1] = char(from.bits(rest) << (8 - rest));
  groups_.bytes(group, {bytes, size});
}

// Unsupported objects become proxies, which contain the record bit by bit. The file itself may also contain proxies.
void DwgInput::readUnknown(const DwgFrame& frame, const DwgFileType& type, DwgSource& source) {
  // A proxy of the file stores the number and version of its original class at the beginning of
  // its data. They must be taken before the remaining bits are copied.
  const bool isProxy = frame.type == proxyEntity || frame.type == proxyObject;
  type_ = type.isEntity ? "ACAD_PROXY_ENTITY" : "ACAD_PROXY_OBJECT";
  groups_.text(100, type.isEntity ? "AcDbProxyEntity" : "AcDbProxyObject");
  groups_.integer(90, type.isEntity ? proxyEntity : proxyObject);
  groups_.integer(91, isProxy ? source.data.shortInt32() : frame.type);
  int64_t version = file_->release() << 16 | file_->version();
  if (isProxy) version = source.data.shortInt32();
  // The upper half is stored separately here: 33 followed by 1 gives 65569.
  if (isProxy && source.since(OdDb::k2018)) version |= int64_t(source.data.shortInt32()) << 16;
  groups_.integer(95, version);
  groups_.integer(70, isProxy && source.since(OdDb::k2000) && source.data.bit());
  picture(frame);
  if (source.hasBodyApart) return;
  if (source.since(OdDb::k2007)) bits(162, 311, source.texts);
  bits(161, 310, source.data);
  // A handle takes at least 8 bits, so a shorter rest can't contain one.
  while (source.references.left() >= 8) {
    const BitInput::Handle reference = source.references.handle();
    // Codes that aren't in the table use group 330. A reference may be relative to the object's
    // own handle, which is why `from` needs it.
    const auto known = std::ranges::find(groupsOfReferences, reference.code, &std::pair<DwgReference, int>::first);
    groups_.handle(known == std::end(groupsOfReferences) ? 330 : known->second, reference.from(frame.handle));
  }
  groups_.integer(94, 0);
}
