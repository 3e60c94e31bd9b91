/*
 * Translates the DXF groups of one object into the values of a DWG object: its methods look up a
 * group by code, fall back on a usual value if it is missing, and write the result in the encoding
 * that the field needs. Lookups go through next(), which searches from begin_ to end_. subclass(),
 * part(), embeddedObject() and enter() move these limits and clear after_, which holds a separate
 * position for each code, so repeated codes are read in sequence. With inOrder(), begin_ itself
 * advances instead. Many methods return the value, so that the caller can decide which fields
 * follow.
 */
#include "database/files/dwg_writer.h"

DwgWriter::DwgWriter(DwgObject& object) : object(object) { subclass({}); }

// Without a chosen subclass, every marker counts except AcDbEntity, which keeps the groups common
// to all entities out of the search.
bool DwgWriter::isOwn(const DxfItem& marker) const {
  return subclass_.empty() ? textOf(marker) != "AcDbEntity" : textOf(marker) == subclass_;
}

// Keeps only a view of the name, so its text must stay alive while it is in use. begin_ stops at
// the marker itself. If no marker fits, it reaches end_, and lookups find nothing.
void DwgWriter::subclass(std::string_view name) {
  const std::span<const DxfItem> items = object.from.items;
  subclass_ = name;
  begin_ = 0;
  end_ = uint32_t(items.size());
  after_.fill(0);
  while (begin_ < end_ && (items[begin_].group != 100 || !isOwn(items[begin_]))) ++begin_;
  partEnd_ = begin_;
}

// Selects the next repeated section, from one group with the code `first` to the following one.
// With such groups at 10 and 20 of 30, successive calls give 10 to 20, 20 to 30 and then an empty
// range.
void DwgWriter::part(int first) {
  const std::span<const DxfItem> items = object.from.items;
  const auto find = [&](uint32_t from) {
    while (from < items.size() && items[from].group != first) ++from;
    // After the last section, find(begin_ + 1) starts one past the size, which this limits.
    return std::min(from, uint32_t(items.size()));
  };
  begin_ = find(partEnd_);
  end_ = partEnd_ = find(begin_ + 1);
  after_.fill(0);
}

void DwgWriter::embeddedObject() {
  const std::span<const DxfItem> items = object.from.items;
  // Without a group 101, this is one more than the size and thus beyond end_, so next() finds
  // nothing.
  begin_ = uint32_t(std::ranges::find(items, 101, &DxfItem::group) - items.begin()) + 1;
  after_.fill(0);
}

// Restricts the search to the groups between a text and the closing brace.
void DwgWriter::enter(int group) {
  const std::span<const DxfItem> items = object.from.items;
  const DxfItem* mark = next(group);
  // Without the opening text, the range is empty. Without the closing brace, it keeps its old end.
  begin_ = mark ? uint32_t(mark - items.data()) + 1 : end_;
  const auto isEnd = [&](const DxfItem& item) { return item.group == group + 1 && textOf(item) == "}"; };
  end_ = uint32_t(std::find_if(items.begin() + begin_, items.begin() + end_, isEnd) - items.begin());
  after_.fill(0);
}

// In lists with the order of the file, a group that doesn't come next is missing.
const DxfItem* DwgWriter::nextInOrder(int group) {
  const std::span<const DxfItem> items = object.from.items;
  while (begin_ < end_ && items[begin_].group == 100) ++begin_;
  // A mismatch leaves begin_ in place for the next field. If 40 comes next, asking for 10 gives
  // null, and 40 can still be read afterwards.
  return begin_ < end_ && items[begin_].group == group ? &items[begin_++] : nullptr;
}

const DxfItem* DwgWriter::next(int group) {
  // Code 0 is the default of many methods: the field has no group, so its usual value is written.
  if (!group) return nullptr;
  if (isInOrder_) return nextInOrder(group);
  constexpr int embeddedObject = 101;  // its groups don't belong to this object
  const std::span<const DxfItem> items = object.from.items;
  // The code is the index, so it must be below 512.
  uint32_t& after = after_[size_t(group)];
  // True from the start, since a search may resume behind the marker, in the middle of the
  // subclass.
  bool isInside = true;
  for (uint32_t i = std::max(begin_, after); i < end_; ++i) {
    const DxfItem& item = items[i];
    // Codes from 1000 on are extended data, which follows the object's own groups.
    if (item.group >= 1000 || item.group == embeddedObject) break;
    if (item.group == 100) {
      isInside = isOwn(item);
    } else if (isInside && item.group == group) {
      after = i + 1;
      return &item;
    }
  }
  // Remembers the failure, so that further calls for this code end at once.
  after = end_;
  return nullptr;
}

int64_t DwgWriter::wholeOf(int group, int64_t usual) {
  const DxfItem* item = next(group);
  // A real loses its fraction: 2.9 gives 2.
  return !item ? usual : item->kind == DxfItem::kReal ? int64_t(item->real[0]) : item->integer;
}

double DwgWriter::realOf(int group, double usual) {
  const DxfItem* item = next(group);
  return !item ? usual : item->kind == DxfItem::kInteger ? double(item->integer) : item->real[0];
}

std::array<double, 3> DwgWriter::pointOf(int group) {
  constexpr int normal = 210;
  const DxfItem* item = next(group);
  // A missing normal means the Z axis, as usual in DXF, and any other missing point the origin.
  if (!item) return {0, 0, group == normal ? 1.0 : 0};
  // Data of unsupported classes may store each axis as a group of its own.
  return {item->real[0], item->kind == DxfItem::kReal ? realOf(group + 10, 0) : item->real[1], item->real[2]};
}

std::string_view DwgWriter::textAt(int group) {
  const DxfItem* item = next(group);
  return item ? textOf(*item) : std::string_view();
}

bool DwgWriter::bit(int group, bool usual) {
  const bool value = wholeOf(group, usual) != 0;
  object.data.bit(value);
  return value;
}

int DwgWriter::twoBits(int group, int usual) {
  const int64_t value = wholeOf(group, usual);
  object.data.bits(unsigned(value) & 3, 2);
  return int(value);
}

int DwgWriter::byte(int group, int usual) {
  const int64_t value = wholeOf(group, usual);
  object.data.byte(unsigned(value));
  // The caller gets an unsigned byte, so -1 comes back as 255.
  return int(value & 0xFF);
}

int DwgWriter::int16(int group, int usual) {
  const int64_t value = wholeOf(group, usual);
  object.data.shortInt16(value);
  return int(value);
}

int DwgWriter::int32(int group, int usual) {
  const int64_t value = wholeOf(group, usual);
  object.data.shortInt32(value);
  return int(value);
}

int DwgWriter::plainInt16(int group, int usual) {
  const int64_t value = wholeOf(group, usual);
  object.data.int16(value);
  return int(value);
}

// In lists with the order of the file, continues after the text.
void DwgWriter::constant(int group, std::string_view text) {
  if (!isInOrder_) return void(next(group));
  const std::span<const DxfItem> items = object.from.items;
  const auto mark = std::find_if(items.begin() + begin_, items.begin() + end_,
                                 [&](const DxfItem& item) { return item.group == group; });
  // Compares only the first group with this code. If its text differs, begin_ stays, so no groups
  // are skipped.
  if (mark != items.begin() + end_ && textOf(*mark) == text) begin_ = uint32_t(mark - items.begin()) + 1;
}

// Stays at the group, since it contains several flags.
bool DwgWriter::flag(int group, int bit, bool isNot) {
  const uint32_t after = after_[size_t(group)];
  const bool isSet = wholeOf(group, 0) & bit;
  after_[size_t(group)] = after;
  // `isNot` inverts the written bit but not the result. For value 5 and bit 4, it writes 0 and
  // returns true.
  object.data.bit(isSet != isNot);
  return isSet;
}

bool DwgWriter::isSet(int group) {
  const uint32_t after = after_[size_t(group)];
  const bool isSet = wholeOf(group, 0) != 0;
  after_[size_t(group)] = after;
  object.data.bit(isSet);
  return isSet;
}

double DwgWriter::real(int group, double usual) {
  const double value = realOf(group, usual);
  object.data.shortReal(value);
  return value;
}

double DwgWriter::plainReal(int group, double usual) {
  const double value = realOf(group, usual);
  object.data.real(value);
  return value;
}

// DXF has degrees, but radians are written. The caller still gets degrees: 180 is written as pi
// and returned as 180.
double DwgWriter::angle(int group) {
  const double value = realOf(group, 0);
  object.data.shortReal(value * (OdaPI / 180));
  return value;
}

// Version R14 lacks the short encodings of default values.
void DwgWriter::thickness(int group) {
  const double value = realOf(group, 0);
  if (since(OdDb::k2000))
    object.data.thickness(value);
  else
    object.data.shortReal(value);
}

void DwgWriter::direction(int group) {
  const std::array<double, 3> axes = pointOf(group);
  if (since(OdDb::k2000))
    object.data.direction(axes.data());
  else
    object.data.shortPoint(axes.data());
}

void DwgWriter::point2d(int group) {
  const std::array<double, 3> axes = pointOf(group);
  for (int i = 0; i < 2; ++i) object.data.real(axes[size_t(i)]);
}

void DwgWriter::plainPoint(int group) {
  for (double axis : pointOf(group)) object.data.real(axis);
}

// Z is written ahead of X and Y, so the position is put back for the call that writes the point
// itself.
double DwgWriter::height(int group) {
  const uint32_t after = after_[size_t(group)];
  const double height = pointOf(group)[2];
  after_[size_t(group)] = after;
  object.data.shortReal(height);
  return height;
}

// The exact colour and the name of a book colour directly follow the colour index.
void DwgWriter::color(int group, int usual) {
  const DxfItem* const first = next(group);
  if (!first) return object.color(usual);
  const DxfItem *last = first, *const end = object.from.items.data() + object.from.items.size();
  // Checks only the group right behind the last one taken and steps onto it if it fits. The exact
  // colour must therefore be asked for before the name. Either may be missing.
  const auto follows = [&](int distance) {
    const bool does = last + 1 < end && last[1].group == group + distance;
    last += does;
    return does;
  };
  const int64_t exact = follows(exactColorGroup) ? last->integer : -1;
  object.color(first->integer, exact, follows(colorNameGroup) ? textOf(*last) : std::string_view());
  // next() went past the colour index only, so the groups taken by follows() are skipped here.
  if (isInOrder_) begin_ = uint32_t(last - object.from.items.data()) + 1;
}

void DwgWriter::dimensionColor(int group) {
  const DxfItem* exact = since(OdDb::k2004) ? next(group + exactDimensionColorGroup) : nullptr;
  if (exact)
    object.newColor(OdCmEntityColor(uint32_t(exact->integer)));
  else
    color(group);
}

void DwgWriter::newColor(int group, int usual) {
  if (since(OdDb::k2004)) return color(group, usual);
  const int64_t index = wholeOf(group, usual);
  // The index is read in a statement of its own, because C++ leaves the evaluation order of
  // arguments open and lists in file order depend on it.
  object.newColor(index, wholeOf(group + exactColorGroup, -1));
}

void DwgWriter::colorValue(int group, int usual) {
  const int32_t value = int32_t(wholeOf(group, usual));
  if (since(OdDb::k2004)) return object.newColor(OdCmEntityColor(uint32_t(value)));
  object.data.shortInt16(OdCmEntityColor::fromEither(value).colorIndex());
}

// Pieces "ab" and "cd" with the code `first` and "ef" with the code `last` give "abcdef". A short
// text has only the last group.
std::string DwgWriter::longTextOf(int last, int first) {
  std::string text;
  while (const DxfItem* piece = next(first)) text += textOf(*piece);
  return text += textAt(last);
}

void DwgWriter::bytes(int group, int count) {
  std::string bytes(textAt(group));
  // Cuts the data or pads it with zero bytes to exactly `count`. A negative count gives no bytes.
  bytes.resize(size_t(std::max(count, 0)));
  object.data.bytes(bytes);
}

// Readers number anonymous blocks and layouts themselves.
static std::string_view withoutNumber(std::string_view name) {
  // "*U12" becomes "*U". The asterisk is no digit, so at least that character remains.
  const bool isNumbered = name.starts_with('*') && !name.starts_with("*Active");
  return isNumbered ? name.substr(0, name.find_last_not_of("0123456789") + 1) : name;
}

void DwgWriter::name(int group) {
  const std::string_view name = textAt(group);
  // "Plan|Walls" belongs to the external reference Plan, so it gets 256 and a pointer to the block
  // record Plan. Other names get 0 for both.
  const size_t bar = name.find('|');
  const bool isDependent = bar != name.npos;  // belongs to an external reference
  object.text(object.from.type == "BLOCK_RECORD" ? withoutNumber(name) : name);
  const bool isOlder = !since(OdDb::k2007);
  if (isOlder) object.data.bit(true);
  object.data.shortInt16(isDependent ? 256 : 0);
  if (isOlder) object.data.bit(isDependent);
  object.reference(kHardPointer, isDependent ? object.drawing.record("BLOCK_RECORD", name.substr(0, bar)) : 0);
}

// DXF gives a name where DWG needs a reference, so the group code selects the table in which the
// name is looked up.
void DwgWriter::nameOfRecord(int group) {
  constexpr int view = 6, style = 7;
  const std::string_view table = group == view ? "VIEW" : group == style ? "STYLE" : "BLOCK_RECORD";
  object.reference(kHardPointer, object.drawing.record(table, textAt(group)));
}

void DwgWriter::reference(DwgReference kind, int group) {
  const DxfItem* item = next(group);
  // A missing group, or one that is no handle, still writes a reference with 0, which keeps later
  // references in their places.
  object.reference(kind, item && item->kind == DxfItem::kHandle ? uint64_t(item->integer) : 0);
}

// Limited, since DXF files may be damaged.
int DwgWriter::storedCount(int group) {
  // In an object with 40 groups, a count of 5000 becomes 40 and a negative one 0.
  return int(std::clamp<int64_t>(wholeOf(group, 0), 0, int64_t(object.from.items.size())));
}

// Counts the groups that are present and then skips the stored count, whose value has no
// influence. The position is put back first, so that the caller can read the counted items.
int DwgWriter::countItems(int item, int group) {
  const uint32_t after = after_[size_t(item)];
  int count = 0;
  while (next(item)) ++count;
  after_[size_t(item)] = after;
  next(group);
  return count;
}

bool DwgWriter::has(int item) {
  const uint32_t after = after_[size_t(item)];
  const bool has = next(item);
  after_[size_t(item)] = after;
  object.data.bit(has);
  return has;
}
