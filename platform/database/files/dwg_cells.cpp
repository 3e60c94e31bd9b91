// Tables, table styles and fields. Since version 2010 their parts follow each other as in DXF, which adds names for
// each of them. Before, a table was a grid of cells, and its contents were a second object.
#include "database/files/dwg_class_layouts.h"
#include "database/files/dwg_source.h"

namespace {

using Items = std::span<const DxfItem>;

// A value of any type: of a cell, a field or data of applications.
class CellValue {
 public:
  // From its first group on; the others belong to it as far as the end mark. Before 2007 there was none, and a value
  // had only its kind and data.
  explicit CellValue(Items items) : items_(items) {
    const auto end = std::ranges::find_if(items, [](const DxfItem& item) {
      return item.group < 10 ? item.group > 5 : item.group == 301 || item.group == 304;
    });
    size_ = size_t(end - items.begin()) + (end != items.end() && end->group == 304);
  }
  size_t size() const { return size_; }

  void write(DwgObject& object) const {
    constexpr int64_t isEmpty = 1;
    const Items own = items_.first(size_);
    const auto kind = std::ranges::find(own, 90, &DxfItem::group);
    const int64_t flags = own.empty() ? int64_t(isEmpty) : own.front().group == 93 ? own.front().integer & isEmpty : 0;
    object.data.shortInt32(flags);
    writeFields(object, "90:BL", own);
    const auto unit = std::ranges::find(own, 94, &DxfItem::group);
    if (!flags && kind != own.end()) writeData(object, kind->integer, {kind + 1, std::max(kind + 1, unit)});
    writeFields(object, "94:BL 300:T 302:T", {unit, own.end()});
  }

 private:
  static void writeData(DwgObject& object, int64_t kind, Items data) {
    enum { kUnknown, kWhole, kReal, kText = 4, kDate = 8, kPoint = 16, kPoint3d = 32, kObject = 64, kGeneral = 512 };
    BitOutput& out = object.data;
    if (kind == kUnknown || kind == kWhole) return writeFields(object, "91:BL", data);
    if (kind == kReal) return writeFields(object, "140:BD", data);
    if (kind == kObject) return writeFields(object, "330:H4", data);
    if (kind == kPoint || kind == kPoint3d) {
      const double none[3] = {}, *axes = none;
      for (const DxfItem& item : data) axes = item.kind == DxfItem::kPoint ? item.real : axes;
      const int count = kind == kPoint ? 2 : 3;
      out.shortInt32(count * 8);
      for (int i = 0; i < count; ++i) out.real(axes[i]);
      return;
    }
    std::string bytes;
    for (const DxfItem& item : data) bytes += textOf(item);
    const size_t unit = object.drawing.since(OdDb::k2007) ? 2 : 1;  // bytes of a character
    if (kind == kText || kind == kGeneral) bytes = object.drawing.encoded(bytes) + std::string(unit, '\0');
    if (kind != kText && kind != kGeneral && kind != kDate) return;
    out.shortInt32(int64_t(bytes.size()));
    out.bytes(bytes);
  }

  Items items_;
  size_t size_ = 0;
};

bool beginsPart(const DxfItem& item) { return item.group == 1 && textOf(item).ends_with("_BEGIN"); }

void writeParts(DwgObject& object, Items items) {
  for (size_t i = 0; i < items.size(); ++i) {
    const DxfItem& item = items[i];
    const bool isLast = i + 1 == items.size();
    const bool namesValue = !isLast && items[i + 1].group == 93 && (item.group == 300 || item.group == 301) &&
                            (textOf(item) == "VALUE" || textOf(item) == "DATAMAP_VALUE");
    if (namesValue) {
      const CellValue value(items.subspan(i + 1));
      value.write(object);
      i += value.size();
      continue;
    }
    const bool namesPart = !isLast && item.group >= 300 && item.group <= 302 && beginsPart(items[i + 1]);
    if (item.group != 100 && item.group != 309 && !beginsPart(item) && !namesPart)
      writeInOrder(object, items.subspan(i, !isLast && items[i + 1].group == item.group + exactColorGroup ? 2 : 1));
  }
}

Items withoutData(Items items) {
  const auto isData = [](const DxfItem& item) { return item.group >= 1000; };
  return {items.begin(), std::ranges::find_if(items, isData)};
}

Items from(Items items, std::string_view marker) {
  const auto begin =
      std::ranges::find_if(items, [&](const DxfItem& item) { return item.group == 100 && textOf(item) == marker; });
  return withoutData({begin, items.end()});
}

// A cell style that DXF describes as one of the three kinds of rows.
struct RowStyle {
  int64_t id;
  std::string_view name;
};

void writeRowStyle(DwgObject& object, const RowStyle& style, Items row) {
  enum { kCellStyle = 5, kMerged = 0x8000, kLabel = 1, kData = 2, kTitle = 1 };
  constexpr int none = 257;
  const auto whole = [&](int group, int64_t usual) {
    const auto at = std::ranges::find(row, group, &DxfItem::group);
    return at == row.end() ? usual : at->integer;
  };
  BitOutput& data = object.data;
  const bool isTitle = style.id == kTitle;
  for (int64_t value : {int64_t(kCellStyle), int64_t(1)}) value == 1 ? data.shortInt16(1) : data.shortInt32(value);
  data.shortInt32(0);
  data.shortInt32(isTitle ? kMerged : 0);
  object.color(whole(283, 0) ? whole(63, none) : none, whole(283, 0) ? whole(421, -1) : -1);
  data.shortInt32(1);
  writeFields(object, ":BL :BL 90:BL 91:BL 1:T :BD :BD=1 170:BL=2 62:CMC 7:H5 140:BD", row);
  const double across = object.from.real(40), along = object.from.real(41);
  data.shortInt16(1);  // the margins, and the distances of several contents
  for (double margin : {along, across, along, across, 3 * across, 3 * across}) data.shortReal(margin);
  constexpr int edges[] = {1, 32, 4, 8, 16, 2};  // in the order of their groups
  data.shortInt32(int64_t(std::size(edges)));
  for (int edge = 1; edge <= 32; edge *= 2) {
    const int number = int(std::ranges::find(edges, edge) - edges);
    for (int value : {edge, 0, 1}) data.shortInt32(value);
    object.color(whole(64 + number, 0), whole(422 + number, -1));
    data.shortInt32(whole(274 + number, -2));
    object.reference(5, 0);
    data.shortInt32(!whole(284 + number, 1));
    data.shortReal(0.75 * across);
  }
  data.shortInt32(style.id);
  data.shortInt32(style.id < 3 ? kLabel : kData);
  object.text(style.name);
}

}  // namespace

// The text of a value, which doesn't lie with the others.
void readDwgLetters(DwgSource& source) {
  const size_t size = size_t(std::max(source.data.shortInt32(), 0));
  BitInput text = source.data;
  source.data.skip(8 * std::min(size, source.data.left()));
  source.groups.text(1, source.since(OdDb::k2007) ? source.wideText(text, size / 2) : source.plainText(text, size));
}

namespace {

enum CellKind { kTextCell = 1, kBlockCell };

// What a cell of the grid overrides, each with its bit.
constexpr std::pair<int, std::string_view> overrides[] = {
    {1, "170:RS"},     {2, "283:B"},       {4, "63:CMC"},      {8, "64:CMC"},      {0x10, "7:HN"},
    {0x20, "140:BD"},  {0x40, "69:CMC"},   {0x400, "279:BS"},  {0x4000, "289:BS"}, {0x80, "65:CMC"},
    {0x800, "275:BS"}, {0x8000, "285:BS"}, {0x100, "66:CMC"},  {0x1000, "276:BS"}, {0x10000, "286:BS"},
    {0x200, "68:CMC"}, {0x2000, "278:BS"}, {0x20000, "288:BS"}};

// Texts of the attributes of a block in a cell.
void writeCellAttributes(DwgObject& object, Items cell) {
  const int64_t count = std::ranges::count(cell, 331, &DxfItem::group);
  object.data.bit(count > 0);
  if (!count) return;
  object.data.shortInt16(count);
  int number = 0;
  for (size_t i = 0; i < cell.size(); ++i) {
    if (cell[i].group != 331) continue;
    object.reference(4, uint64_t(cell[i].integer));
    object.data.shortInt16(++number);
    writeFields(object, "300:T", cell.subspan(i));
  }
}

void writeGridCell(DwgObject& object, Items cell) {
  const bool isOlder = !object.drawing.since(OdDb::k2007);
  const auto at = [&](int group) { return std::ranges::find(cell, group, &DxfItem::group); };
  const auto whole = [&](int group) { return at(group) == cell.end() ? 0 : at(group)->integer; };
  const auto value = at(301);
  const Items own{cell.begin(), value};
  writeFields(object, "171:BS 172:RC 173:B 174:B 175:BL=1 176:BL=1 145:BD", own);
  if (whole(171) == kBlockCell) {
    writeFields(object, "340:H5 144:BD=1", own);
    writeCellAttributes(object, own);
  } else {
    writeFields(object, "344:H5", own);
    std::string text;  // all parts but the last are in group 2
    for (const DxfItem& item : own) text += item.group == 1 || item.group == 2 ? textOf(item) : std::string_view();
    if (isOlder && whole(171) == kTextCell) object.text(text);
  }
  const int64_t overridden = whole(isOlder ? 177 : 91);
  object.data.bit(overridden != 0);
  if (overridden) {
    object.data.shortInt32(overridden);
    writeFields(object, "178:RC", own);
    for (const auto& [bit, field] : overrides) {
      if (overridden & bit) writeFields(object, field, own);
    }
  }
  if (isOlder) return;
  writeFields(object, "92:BL", own);
  CellValue(value == cell.end() ? Items() : Items(value + 1, cell.end())).write(object);
}

void writeGrid(DwgObject& object) {
  const Items items = from(object.from.items, "AcDbTable");
  const auto isCell = [](const DxfItem& item) { return item.group == 171; };
  const auto first = std::ranges::find_if(items, isCell);
  const Items head{items.begin(), first};
  writeFields(object, "@AcDbTable 342:H5 90:BS=22 11:3BD 92:BL 91:BL");
  for (int group : {142, 141}) {
    for (const DxfItem& item : head) {
      if (item.group == group) object.data.shortReal(item.real[0]);
    }
  }
  for (auto at = first; at != items.end();) {
    const auto end = std::find_if(at + 1, items.end(), isCell);
    writeGridCell(object, {at, end});
    at = end;
  }
  enum { kNoTitle = 1, kNoHeader = 2, kFlow = 4 };
  const int64_t overridden = object.from.integer(93, 0, "AcDbTable");
  object.data.bit(overridden != 0);
  if (overridden) writeFields(object, "@AcDbTable 93:BL");
  if (overridden & kNoTitle) writeFields(object, "280:B", head);
  if (overridden & kNoHeader) writeFields(object, "281:B", head);
  if (overridden & kFlow) writeFields(object, "70:BS", head);
  for (int i = 0; i < 3; ++i) object.data.bit(false);  // no colours, lineweights and visibilities of the whole table
}

void writeContents(DwgObject& object, const BufferedObject& contents) {
  writeParts(object, from(contents.items, "AcDbLinkedData"));
}

// How the table is broken into pieces, and the rows of each. Older versions have a record with these groups.
void writeBreaks(DwgObject& object) {
  enum { kForm = 70, kBroken = 1, kGeometry = 361 };
  const BufferedObject none, *record = object.drawing.addition(object.from.handle, "XRECORD");
  const Items items = (record ? *record : none).items;
  const auto form = std::ranges::find(items, kForm, &DxfItem::group);
  const auto end = std::find_if(form, items.end(), [](const DxfItem& item) { return item.group == kGeometry; });
  const bool isBroken = end - form > 2 && form->integer == kBroken;
  object.data.shortInt32(isBroken);
  if (isBroken) return writeInOrder(object, {form + 1, end - 1});  // without the zero at the end
  writeFields(object, ":BL=1 :BD :BD :BD :BL");
  object.data.shortInt32(object.from.integer(91, 1, "AcDbTable") - 1);
}

// `isNumbered`: each style is preceded by its number.
void writeCellStyles(DwgObject& object, const BufferedObject& map, bool isNumbered) {
  const Items styles = withoutData(map.items);
  const auto isName = [](const DxfItem& item) { return item.group == 300 && textOf(item) == "CELLSTYLE"; };
  object.data.shortInt32(std::ranges::count_if(styles, isName));
  for (auto at = std::ranges::find_if(styles, isName); at != styles.end();) {
    const auto end = std::find_if(at + 1, styles.end(), isName);
    const auto own =
        std::find_if(at, end, [](const DxfItem& item) { return item.group == 1 && textOf(item) == "CELLSTYLE_BEGIN"; });
    if (isNumbered) writeFields(object, "90:BL", {own, end});
    writeParts(object, {at, end});
    at = end;
  }
}

}  // namespace

void writeDwgCells(DwgObject& object) {
  writeDwgPlacement(object);
  writeFields(object, ":B 2:H5");
  if (!object.drawing.since(OdDb::k2010)) return writeGrid(object);
  writeFields(object, ":RC :H4 :BL");
  object.drawing.since(OdDb::k2013) ? object.data.shortInt32(0) : object.data.bit(true);
  const BufferedObject none, *contents = object.drawing.addition(object.from.handle, "TABLECONTENT");
  writeContents(object, contents ? *contents : none);
  writeFields(object, "@AcDbTable :BS=6 11:3BD");
  writeBreaks(object);
}

void writeDwgContents(DwgObject& object) { writeContents(object, object.from); }
void writeDwgCellStyles(DwgObject& object) { writeCellStyles(object, object.from, false); }

void writeDwgTableStyle(DwgObject& object) {
  BitOutput& data = object.data;
  std::vector<Items> rows;
  const Items items = from(object.from.items, "AcDbTableStyle");
  for (size_t i = 0; i < items.size(); ++i) {
    if (items[i].group == 7) rows.push_back(items.subspan(i));
  }
  for (size_t i = 0; i + 1 < rows.size(); ++i) rows[i] = rows[i].first(rows[i].size() - rows[i + 1].size());
  rows.resize(3);  // of the data, title and header
  if (!object.drawing.since(OdDb::k2010)) {
    writeFields(object, "3:T 70:BS 71:BS 40:BD 41:BD 280:B 281:B");
    for (Items row : rows) {
      writeFields(object,
                  "7:H5 140:BD 170:BS=2 62:CMC 63:CMC=257 283:B 274:BS=-2 284:B=1 64:CMC 275:BS=-2 285:B=1 65:CMC "
                  "276:BS=-2 286:B=1 66:CMC 277:BS=-2 287:B=1 67:CMC 278:BS=-2 288:B=1 68:CMC 279:BS=-2 289:B=1 69:CMC "
                  "2007+( 90:BL 91:BL 1:T )",
                  row);
    }
    return;
  }
  writeFields(object, ":RC 3:T :BL :BL :H3");
  writeRowStyle(object, {4, "Table"}, rows[0]);
  if (const BufferedObject* map = object.drawing.addition(object.from.handle, "CELLSTYLEMAP"))
    return writeCellStyles(object, *map, true);
  constexpr std::pair<RowStyle, int> styles[] = {{{1, "_TITLE"}, 1}, {{2, "_HEADER"}, 2}, {{3, "_DATA"}, 0}};
  data.shortInt32(int64_t(std::size(styles)));
  for (const auto& [style, row] : styles) {
    data.shortInt32(style.id);
    writeRowStyle(object, style, rows[size_t(row)]);
  }
}

void writeDwgField(DwgObject& object) {
  const Items items = from(object.from.items, "AcDbField");
  const auto key = [&](int group) { return std::ranges::find(items, group, &DxfItem::group); };
  std::string code;
  for (const DxfItem& item : Items(items.begin(), key(90))) {
    if (item.group == 2 || item.group == 3) code += textOf(item);
  }
  writeFields(object, "1:T");
  object.text(code);
  writeFields(object, "90:BL 97:BL 91:BL 92:BL 94:BL 95:BL 96:BL 300:T");
  const auto own = key(7);  // the values of its parts lie before
  const Items value = own == items.end() ? Items() : Items(own + 1, items.end());
  CellValue(value).write(object);
  writeFields(object, "301:T 98:BL", value);
  const auto isPart = [](const DxfItem& item) { return item.group == 6; };
  object.data.shortInt32(std::count_if(items.begin(), own, isPart));
  for (auto at = std::find_if(items.begin(), own, isPart); at != own; at = std::find_if(at + 1, own, isPart)) {
    writeFields(object, "6:T", {at, own});
    CellValue({at + 1, own}).write(object);
  }
  for (const DxfItem* part : object.from.all(360)) object.reference(3, uint64_t(part->integer));
  for (const DxfItem* followed : object.from.all(331)) object.reference(4, uint64_t(followed->integer));
}
