/*
 * Converts tables and their records between .dwg data and DXF groups, where the two differ too
 * much for a description shared by both directions. The DwgReader overloads take values in the
 * order of the stream and append groups; the DwgWriter overloads look up groups and the index of
 * the drawing and write in that same order. Except for symbolTable, whose reader stops after the
 * count, the overloads of a pair must therefore keep the same order of fields and the same version
 * checks. blockRecord relies on blockHead for the counts of the references it reads afterwards.
 */
#include "database/files/dwg_records.h"

#include <charconv>

// Readers name anonymous blocks after their index in the table. So "*D5" gets index 5 if that is free, and blocks
// without a number fill the gaps.
static std::vector<uint64_t> inPlaces(const std::vector<const BufferedObject*>& blocks) {
  // Limits the table, so that a high number in a name doesn't create a huge one. With 3 blocks, it
  // is 1006, and "*D2000" is treated like a block without a number.
  const size_t most = 2 * blocks.size() + 1000;
  std::vector<uint64_t> places, others;
  for (const BufferedObject* block : blocks) {
    const std::string_view name = block->text(2);
    // Index of the first digit at the end of the name: 2 for "*D5". If there are no such digits,
    // it is the length of the name.
    const size_t digits = name.find_last_not_of("0123456789") + 1;
    size_t place = most;
    // from_chars leaves place unchanged if there are no digits or the number is too large, so it
    // remains at most and the block goes to the others.
    if (name.starts_with('*')) std::from_chars(name.data() + digits, name.data() + name.size(), place);
    if (place < most && place >= places.size()) places.resize(place + 1);
    // A handle of 0 marks a free place. If two names have the same number, the first block keeps
    // it and the second fills a gap.
    const bool isFree = place < most && !places[place];
    if (isFree)
      places[place] = block->handle;
    else
      others.push_back(block->handle);
  }
  // Places before next are filled already, so the search never goes back. For "*D2", "A", "B" and
  // "C", A gets 0, B gets 1, and C is appended as 3.
  auto next = places.begin();
  for (uint64_t block : others) {
    next = std::find(next, places.end(), 0);
    // insert() may move the vector, so next has to be taken from its result.
    if (next == places.end()) next = places.insert(next, 0);
    *next = block;
  }
  // Gaps can remain as 0: a single "*D5" gives six places, five of them null. They are counted and
  // written like the others, to keep the index.
  return places;
}

// Takes just the count; the references to the records aren't read here.
void dwg::symbolTable(DwgReader& f) { f.subclass("AcDbSymbolTable"), f.int32(70); }

void dwg::symbolTable(DwgWriter& f) {
  DwgObject& object = f.object;
  const std::string_view name = object.from.lastClass;
  const DwgIndex& drawing = object.drawing;
  // These are stored after the others.
  std::vector<uint64_t> special;
  if (name == "BLOCK_RECORD") special = {drawing.modelSpace, drawing.paperSpace};
  if (name == "LTYPE") special = {drawing.byBlock, drawing.byLayer};
  std::vector<const BufferedObject*> ordinary = drawing.records(name);
  // The special records get their own references below and would otherwise be listed twice.
  std::erase_if(ordinary, [&](const BufferedObject* record) {
    return std::ranges::find(special, record->handle) != special.end();
  });
  std::vector<uint64_t> records;
  for (const BufferedObject* record : ordinary) records.push_back(record->handle);
  if (name == "BLOCK_RECORD") records = inPlaces(ordinary);
  // The special records aren't included in this count.
  object.data.shortInt32(int64_t(records.size()));
  constexpr size_t most = 255;
  const bool isListedAgain = name == "DIMSTYLE" && drawing.since(OdDb::k2000);
  // The second count is a single byte, so of 300 styles, the first 255 are repeated.
  const size_t again = isListedAgain ? std::min(records.size(), most) : 0;  // dimension styles are listed twice
  if (isListedAgain) object.data.byte(unsigned(again));
  // Ordinary records, special ones, then the repeated styles: references have no labels, so their
  // order tells them apart.
  for (uint64_t record : records) object.reference(kSoftOwner, record);
  for (uint64_t record : special) object.reference(kHardOwner, record);
  for (size_t i = 0; i < again; ++i) object.reference(kHardPointer, records[i]);
}

// Bits of group 70, in the order in which they are stored as single bits.
enum BlockKind { kAnonymous = 1, kHasAttributes = 2, kExternal = 4, kOverlaid = 8 };

dwg::BlockHead dwg::blockHead(DwgReader& f) {
  BlockHead head;
  f.name(2), f.flag(70, kAnonymous), f.flag(70, kHasAttributes);
  const bool isExternal = f.flag(70, kExternal), isOverlaid = f.flag(70, kOverlaid);
  // Overlaid blocks are external, too, even if just that bit is set.
  head.isExternal = isExternal || isOverlaid;
  if (f.since(OdDb::k2000)) f.bit();
  // Keeps the count for the caller, which reads the references to the entities later. Without a
  // count, it stays 0 and that loop ends at once.
  if (f.since(OdDb::k2004) && !head.isExternal) head.entities = f.count();
  f.point(10), f.text(1);
  if (!f.since(OdDb::k2000)) return head;
  while (f.byte()) ++head.references;  // one byte per reference, ending with zero
  f.text(4);
  return head;
}

void dwg::blockRecord(DwgReader& f) {
  std::vector<DxfItem>& items = f.source.groups.items;
  const size_t name = items.size();
  BlockHead head = blockHead(f);
  // Keeps the name, which name() adds as the first group, and removes the groups of the other
  // values, which DXF stores in the BLOCK entity.
  items.resize(name + 1);
  if (f.since(OdDb::k2000)) f.bytes(310, f.int32());
  if (f.since(OdDb::k2007)) f.int16(70), f.bit(280), f.byte(281);
  f.hardOwner();
  // Before 2004 there are two references here instead of a counted list.
  if (!f.since(OdDb::k2004) && !head.isExternal) f.softPointer(), f.softPointer();
  while (f.more(head.entities)) f.hardOwner();
  f.hardOwner();
  while (f.more(head.references)) f.softPointer();
  if (f.since(OdDb::k2000)) f.hardPointer(340);
}

void dwg::blockRecord(DwgWriter& f) {
  DwgObject& object = f.object;
  BitOutput& data = object.data;
  const DwgIndex::Contents& contents = object.drawing.contents(object.from.handle);
  // Without a BLOCK entity, an empty object takes its place, so the lines below need no check for
  // null.
  const BufferedObject none, &block = contents.block ? *contents.block : none;
  const int64_t kind = block.integer(70);
  const bool isExternal = kind & (kExternal | kOverlaid), hasReferences = f.since(OdDb::k2000);
  f.name(2);
  // An overlaid block also gets the external bit: 8 in group 70 is stored as 0, 0, 1, 1, from
  // which blockHead() takes 4 and 8.
  for (bool is : {(kind & kAnonymous) != 0, (kind & kHasAttributes) != 0, isExternal, (kind & kOverlaid) != 0})
    data.bit(is);
  if (hasReferences) f.bit();
  if (f.since(OdDb::k2004) && !isExternal) data.shortInt32(int64_t(contents.entities.size()));
  double origin[3] = {};
  block.point(10, origin);
  data.shortPoint(origin);
  object.text(isExternal ? block.text(1) : "");
  if (hasReferences) {
    // The number of references is stored as that many ones and a final zero: 1, 1, 0 for two.
    // blockHead() counts them again.
    for (size_t i = 0; i < contents.references.size(); ++i) data.byte(1);
    data.byte(0);
    object.text(block.text(4));
    f.int32();  // no preview image
  }
  if (f.since(OdDb::k2007)) f.int16(70), f.bit(280, true), f.byte(281);

  object.reference(kHardOwner, block.handle);
  if (!isExternal) object.contents(contents.entities);
  object.reference(kHardOwner, contents.end);
  // Before 2000 the references weren't counted above, so a reader couldn't tell how many follow.
  if (!hasReferences) return;
  for (uint64_t reference : contents.references) object.reference(kSoftPointer, reference);
  f.hardPointer(340);
}

enum LayerFlag { kFrozen = 1, kFrozenInNew = 2, kLocked = 4 };
// The bits differ from those of DXF above: locked is 4 there and 8 here, and 2 means off instead
// of frozen in new viewports.
enum StoredLayerFlag { kStoredFrozen = 1, kStoredOff = 2, kStoredFrozenInNew = 4, kStoredLocked = 8, kPrinted = 16 };

void dwg::layerState(DwgReader& f) {
  int state = kPrinted;
  if (f.since(OdDb::k2000)) {
    state = f.int16();
  } else {
    // The older versions store the four lowest bits singly, lowest first, so the same constants
    // apply.
    for (int i = 0; i < 4; ++i) state |= f.bit() << i;
  }
  // For example, state 9 (frozen and locked) becomes 1 + 4 = 5.
  f.constant(70, (state & kStoredFrozen ? kFrozen : 0) | (state & kStoredFrozenInNew ? kFrozenInNew : 0) |
                     (state & kStoredLocked ? kLocked : 0));
  const size_t color = f.source.groups.items.size();
  f.color(62);
  // Taken after color() has added its groups, the first of which has to be the index. The
  // reference must not be used after further groups are added, as the list may move.
  int64_t& index = f.source.groups.items[color].integer;
  // DXF marks a layer that is off by a negative colour: 7 becomes -7.
  if (state & kStoredOff) index = -std::abs(index);
  if (!f.since(OdDb::k2000)) return;
  // The lineweight is in bits 5 to 9: state 112 is 16 + 3 * 32, so the layer is printed and has
  // the stored lineweight 3.
  f.constant(290, (state & kPrinted) != 0), f.constant(370, hundredthsOfLineWeight(state >> 5 & 31));
  f.hardPointer(390);
}

void dwg::layerState(DwgWriter& f) {
  DwgObject& object = f.object;
  const int64_t flags = f.wholeOf(70, 0), color = f.wholeOf(62, 7);
  // The reverse of the reader: flags 5 with colour -7 give 1 + 8 + 2 = 11.
  int64_t state = (flags & kFrozen ? kStoredFrozen : 0) | (color < 0 ? kStoredOff : 0) |
                  (flags & kFrozenInNew ? kStoredFrozenInNew : 0) | (flags & kLocked ? kStoredLocked : 0);
  if (!f.since(OdDb::k2000)) {
    for (int i = 0; i < 4; ++i) object.data.bit(state >> i & 1);
    return object.color(std::abs(color));
  }
  // A layer without group 290 counts as printed.
  if (f.wholeOf(290, true)) state |= kPrinted;
  object.data.shortInt16(state | dwgLineWeight(f.wholeOf(370, -3)) << 5);
  // The sign is already stored as kStoredOff, so the colour itself is written as positive.
  object.color(std::abs(color), f.wholeOf(420, -1), f.textAt(430));
  const uint64_t plotStyle = object.from.reference(390);
  // A layer without a plot style gets the one of the drawing.
  object.reference(kHardPointer, plotStyle ? plotStyle : object.drawing.plotStyle);
}

namespace {

enum DashKind { kIsText = 2, kIsShape = 4 };

// The fields are in the order in which they are stored, since the reader fills them with one
// braced list. Reordering them would mix up the values.
struct Dash {
  double length = 0;
  int shape = 0;  // shape number, or offset of the text
  double x = 0, y = 0, scale = 1, rotation = 0;
  int kind = 0;
  uint64_t style = 0;
};

// In bytes. The area has a fixed size, whatever the length of the texts.
size_t sizeOfTexts(const auto& f) { return f.since(OdDb::k2007) ? 512 : 256; }

// Collects the dashes from the DXF groups. Appends their encoded texts to `texts`.
std::vector<Dash> dashesOf(const DwgObject& object, std::string& texts) {
  std::vector<Dash> dashes;
  for (const DxfItem& item : object.from.items) {
    // Extended data begins at group 1000 and can't contain dashes.
    if (item.group >= 1000) break;
    // Group 49 starts a dash, and the groups after it belong to that dash. Groups before the first
    // 49 describe the whole linetype and are skipped.
    if (item.group == 49) dashes.push_back({item.real[0]});
    if (dashes.empty()) continue;
    Dash& dash = dashes.back();
    if (item.group == 74) dash.kind = int(item.integer) & 7;  // other flags are unsupported
    if (item.group == 75) dash.shape = int(item.integer);
    if (item.group == 340) dash.style = uint64_t(item.integer);
    if (item.group == 46) dash.scale = item.real[0];
    if (item.group == 50) dash.rotation = item.real[0];
    if (item.group == 44) dash.x = item.real[0];
    if (item.group == 45) dash.y = item.real[0];
    if (item.group == 9) {
      dash.shape = int(texts.size());
      texts += object.drawing.encoded(textOf(item));
      texts.append(object.drawing.since(OdDb::k2007) ? 2 : 1, '\0');
    }
  }
  return dashes;
}

// `texts`: the stream with the texts of all dashes.
void addText(DwgSource& source, const Dash& dash, const BitInput& texts, size_t end) {
  const size_t letter = source.since(OdDb::k2007) ? 2 : 1, begin = texts.at() + 8 * letter * size_t(dash.shape);
  // A negative offset, or one behind the area, adds no text. This has to be checked before begin
  // is used.
  if (dash.shape < 0 || begin >= end) return;
  BitInput text = texts;
  text.goTo(begin);
  // A second copy runs ahead to the final zero or the end of the area, while text stays at the
  // first letter for decoding.
  BitInput next = text;
  size_t length = 0;
  while (next.at() < end && next.number(int(letter))) ++length;
  source.groups.text(9, letter == 2 ? source.wideText(text, length) : source.plainText(text, length));
}

}  // namespace

void dwg::dashes(DwgWriter& f) {
  DwgObject& object = f.object;
  BitOutput& data = object.data;
  std::string texts;
  const std::vector<Dash> dashes = dashesOf(object, texts);
  data.byte(unsigned(dashes.size()));
  for (const Dash& dash : dashes) {
    data.shortReal(dash.length);
    data.shortInt16(dash.shape);
    data.real(dash.x);
    data.real(dash.y);
    data.shortReal(dash.scale);
    data.shortReal(dash.rotation);
    data.shortInt16(dash.kind);
    object.reference(kHardPointer, dash.style);
  }
  const bool hasTexts = std::ranges::any_of(dashes, [](const Dash& dash) { return dash.kind & kIsText; });
  // Since 2007, the area is left out if no dash has a text; before, it is always there. The reader
  // decides in the same way.
  if (f.since(OdDb::k2007) && !hasTexts) return;
  // Fills up with zeros or cuts off what is too long.
  texts.resize(sizeOfTexts(f));
  data.bytes(texts);
}

void dwg::dashes(DwgReader& f) {
  BitInput& data = f.source.data;
  GroupList& groups = f.source.groups;
  std::vector<Dash> dashes(data.byte());
  bool hasTexts = !f.since(OdDb::k2007);
  for (Dash& dash : dashes) {
    // Values in braces are evaluated from left to right, so they are read in the order of the
    // stream. Arguments of a function would have no such guarantee.
    dash = {data.shortReal(), data.shortInt16(), data.real(),       data.real(),
            data.shortReal(), data.shortReal(),  data.shortInt16(), f.source.reference()};
    hasTexts |= (dash.kind & kIsText) != 0;
  }
  // A copy that stays at the start of the texts while data moves on behind them. addText() gets
  // both positions, as start and end.
  const BitInput texts = data;
  if (hasTexts) data.skip(8 * sizeOfTexts(f));
  f.constant(73, int64_t(dashes.size()));
  for (const Dash& dash : dashes) {
    groups.real(49, dash.length);
    groups.integer(74, dash.kind);
    // A plain dash has just its length and kind.
    if (!(dash.kind & (kIsText | kIsShape))) continue;
    // For a text, shape holds an offset that matters only in .dwg files, so DXF gets 0.
    groups.integer(75, dash.kind & kIsText ? 0 : dash.shape);
    groups.handle(340, dash.style);
    for (auto [group, value] : {std::pair(46, dash.scale), {50, dash.rotation}, {44, dash.x}, {45, dash.y}})
      groups.real(group, value);
    if (dash.kind & kIsText) addText(f.source, dash, texts, data.at());
  }
}

void dwg::widthOfView(DwgReader& f, double height) {
  const double width = f.real();
  // A width of 30 and a height of 20 give 1.5. A height of 0 has no ratio, so the group is left
  // out.
  if (height != 0) f.source.groups.real(41, width / height);
}

// Without group 41, the view becomes a square.
void dwg::widthOfView(DwgWriter& f, double height) { f.object.data.shortReal(height * f.realOf(41, 1)); }
