/*
 * Holds the looks of table cells as named styles, together with an optional starting table kept as
 * raw groups, and converts both to and from DXF groups. The list begins with the data, title and
 * header styles in that order. Reading depends on these positions, and renaming and deleting
 * refuse these three. Basic groups can't express further styles, separate margins or the starting
 * table, so these travel in a second section or, for files, in two extra entries of the object.
 * Methods that change styles or the starting table drop those entries first, because the entries
 * repeat the same data.
 */
#include "tables/table_style.h"

#include "core/at_start.h"
#include "core/short_name.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/external_references.h"
#include "database/filer.h"
#include "database/named_tables.h"
#include "database/objects_of_class.h"
#include "database/symbol_tables.h"
#include "tables/compatibility_data.h"
#include "tables/table.h"

ODRX_DEFINE(OdDbTableStyle, OdDbObject, L"TABLESTYLE", L"ObjectDBX Classes", 4095)

namespace {

constexpr wchar_t mapKey[] = L"ACAD_ROUNDTRIP_2008_TABLESTYLE_CELLSTYLEMAP", startKey[] = L"STARTING_TABLE";
constexpr wchar_t moreMarker[] = L"TableCellStyles";
constexpr int firstOwnId = 101;

// Built-in cell styles with their ids, in the order in which they are stored.
constexpr std::pair<const wchar_t*, int> builtIn[] = {
    {OdDbTableStyle::kData, 3}, {OdDbTableStyle::kTitle, 1}, {OdDbTableStyle::kHeader, 2}};

std::vector<TableCellStyle> usualStyles(OdDbObjectId textStyle, bool inInches) {
  std::vector<TableCellStyle> styles;
  for (const auto& [name, id] : builtIn) {
    // Compares pointers, not text, which works because the table above holds these very constants.
    const bool isData = name == OdDbTableStyle::kData, isTitle = name == OdDbTableStyle::kTitle;
    CellFormat format;
    format.textStyle = textStyle;
    // Sizes depend on the units of the drawing: a title is 0.25 inches or 6 mm high, other text
    // 0.18 inches or 4.5 mm.
    format.textHeight = isTitle ? (inInches ? 0.25 : 6.0) : (inInches ? 0.18 : 4.5);
    format.alignment = isData ? 2 : 5;
    format.mergesRow = isTitle;
    format.margins.fill(inInches ? 0.06 : 1.5);
    for (GridLine& line : format.lines) line.spacing = inInches ? 0.045 : 1.125;
    styles.push_back({name, isData ? TableCellStyle::kData : TableCellStyle::kLabel, format, id});
  }
  return styles;
}

// Without a drawing the answer is false, so metric sizes are used.
bool isInInches(const OdDbDatabase* drawing) { return drawing && drawing->measurement() == 0; }

void addStandard(OdDbDatabase* drawing) {
  auto styles = open<OdDbDictionary>(drawing->getTableStyleDictionaryId(true), OdDb::kForWrite);
  if (!styles) return;
  OdDbObjectId id = styles->getAt(L"Standard");
  if (!id) {
    auto style = std::make_unique<OdDbTableStyle>(standardTextStyle(drawing), isInInches(drawing));
    id = styles->setAt(L"Standard", std::move(style))->objectId();
  }
  // Leftover style of a preview in a dialog of another program: removed if unused.
  constexpr const wchar_t* ofSamples = L"t6empasdafda";
  if (const OdDbObjectId left = styles->getAt(ofSamples)) {
    const auto tables = objectsOfClass(*drawing, OdDbTable::desc());
    // One table that uses the style is enough to keep it, since erasing it would leave that table
    // with a dangling reference.
    if (std::ranges::none_of(tables, [&](OdDbObjectId table) { return open<OdDbTable>(table)->tableStyle() == left; }))
      styles->eraseAt(ofSamples);
  }
  // A current style that is already set stays; only a missing one is replaced by Standard.
  if (!drawing->tablestyle().isResident()) drawing->setTablestyle(id);
}
const AtStart isAdded([] { addDefaultContents(addStandard); });

}  // namespace

OdDbTableStyle::OdDbTableStyle() : OdDbTableStyle({}, false) {}

OdDbTableStyle::OdDbTableStyle(OdDbObjectId textStyle, bool inInches)
    : description_(L"Standard"), styles_(usualStyles(textStyle, inInches)) {}

bool OdDbTableStyle::isBuiltIn(std::wstring_view name) {
  return std::any_of(std::begin(builtIn), std::end(builtIn), [&](auto& item) { return equalNoCase(item.first, name); });
}

// ---- Cell styles ----

const TableCellStyle* OdDbTableStyle::cellStyle(std::wstring_view name) const {
  // Names match in any case. The returned pointer leads into the vector, so adding or deleting a
  // style can invalidate it.
  const auto found =
      std::find_if(styles_.begin(), styles_.end(), [&](auto& style) { return equalNoCase(style.name, name); });
  return found != styles_.end() ? &*found : nullptr;
}

CellFormat OdDbTableStyle::format(std::wstring_view name) const {
  const TableCellStyle* style = cellStyle(name);
  // An unknown name gets the look of the data style, which is first in the list, so callers always
  // receive a usable format.
  return style ? style->format : styles_.front().format;
}

OdResult OdDbTableStyle::setCellStyle(TableCellStyle style) {
  // The negated comparison rejects zero and negative heights and also NaN, for which every
  // comparison is false.
  if (style.name.empty() || !(style.format.textHeight > 0)) return eInvalidInput;
  assertWriteEnabled();
  dropOtherForms();
  style.format.own = 0;  // it is complete, so nothing is inherited
  for (GridLine& line : style.format.lines) line.own = 0;
  if (const TableCellStyle* present = cellStyle(style.name)) {
    // A replaced style keeps its stored spelling and id, so what refers to it by either still
    // finds it.
    style.name = present->name;
    style.id = present->id;
    const_cast<TableCellStyle&>(*present) = std::move(style);
    return eOk;
  }
  style.id = firstOwnId;
  // The new id is one above the highest present, but at least 101: with just ids 3, 1 and 2 it is
  // 101, and with 104 as the highest it is 105.
  for (const TableCellStyle& other : styles_) style.id = std::max(style.id, other.id + 1);
  styles_.push_back(std::move(style));
  return eOk;
}

OdResult OdDbTableStyle::renameCellStyle(std::wstring_view name, const OdString& newName) {
  const TableCellStyle* style = cellStyle(name);
  if (!style) return eKeyNotFound;
  const TableCellStyle* other = cellStyle(newName);
  // A match with the style itself is allowed, so that a new name may differ from the old one in
  // case alone.
  if (isBuiltIn(name) || newName.empty() || (other && other != style)) return eInvalidInput;
  assertWriteEnabled();
  dropOtherForms();
  const_cast<TableCellStyle*>(style)->name = newName;
  return eOk;
}

OdResult OdDbTableStyle::deleteCellStyle(std::wstring_view name) {
  if (isBuiltIn(name)) return eInvalidInput;
  if (!cellStyle(name)) return eKeyNotFound;
  assertWriteEnabled();
  dropOtherForms();
  std::erase_if(styles_, [&](const TableCellStyle& style) { return equalNoCase(style.name, name); });
  return eOk;
}

OdResult OdDbTableStyle::takeFrom(const OdDbTableStyle& other) {
  assertWriteEnabled();
  // The entries describe the contents that are about to be replaced, so they go before the copy.
  dropOtherForms();
  return copyFrom(&other);
}

OdResult OdDbTableStyle::setFlowsUp(bool up) {
  // The extra entries don't contain the direction, so they needn't be dropped here.
  change(flowsUp_, up);
  return eOk;
}

const wchar_t* OdDbTableStyle::usualStyleOfRow(int row) const {
  // The flags count as 0 or 1, with rows counted from 0. With both set, row 0 is the title, row 1
  // the header and row 2 the first data row; without a title, row 0 is the header.
  if (row < hasTitle_) return kTitle;
  return row < hasTitle_ + hasHeader_ ? kHeader : kData;
}

double OdDbTableStyle::rowHeight(std::wstring_view cellStyle, int lines) const {
  const CellFormat look = format(cellStyle);
  // Each line takes 4/3 of the text height, and the top margin is counted twice, for above and
  // below. One line of 0.18 with margins of 0.06 gives 0.24 + 0.12 = 0.36. As the height is a
  // double, the division by 3 doesn't truncate.
  return look.textHeight * 4 * lines / 3 + 2 * look.margins[CellFormat::kTop];
}

// ---- Starting table ----

std::unique_ptr<OdDbTable> OdDbTableStyle::startingTable() const {
  // Each call builds a new table that the caller owns; changes to it reach the style only through
  // setStartingTable. Null means that there is none or that its groups can't be read.
  if (start_.empty()) return nullptr;
  auto table = std::make_unique<OdDbTable>();
  return table->readContents(start_) ? std::move(table) : nullptr;
}

OdResult OdDbTableStyle::setStartingTable(const OdDbTable* table) {
  assertWriteEnabled();
  dropOtherForms();
  start_ = table ? table->contentGroups(false) : OdResBufList();
  return eOk;
}

// Styles of external references aren't used for new tables: their starting table needn't be saved with this drawing.
void OdDbTableStyle::copiedFrom(const OdDbObject&) {
  if (hasStartingTable() && isDefinedByReference(*this)) setStartingTable(nullptr);
}

// ---- Groups ----

namespace {
// The position of an edge here is the offset of its group codes: the bottom edge is at 2, so it
// uses 276, 286 and 66. Reading and writing share this order, so a change breaks existing files.
constexpr CellEdge storedEdges[] = {kTopEdge, kInsideHorizontal, kBottomEdge, kLeftEdge, kInsideVertical, kRightEdge};
}

OdResult OdDbTableStyle::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbTableStyle");
  // The basic groups have room for one pair of margins, and those of the data style stand for all.
  const CellFormat& data = styles_.front().format;
  filer.wrString(3, description_);
  filer.wrInt16(70, flowsUp_);
  filer.wrInt16(71, 0);
  filer.wrDouble(40, data.margins[CellFormat::kLeft]);
  filer.wrDouble(41, data.margins[CellFormat::kTop]);
  // These two flags mean that the row is suppressed, hence the negation here and in dxfInFields.
  filer.wrInt8(280, !hasTitle_);
  filer.wrInt8(281, !hasHeader_);
  for (const auto& [name, id] : builtIn) {
    const CellFormat& look = cellStyle(name)->format;
    // Group 7 has to come first for each style, because the reader moves on to the next style when
    // it meets one.
    filer.wrName(7, look.textStyle);
    OdResBufList groups{{140, look.textHeight}, {170, look.alignment}};
    addColor(groups, 62, look.color);
    addColor(groups, 63, look.background);
    groups.insert(
        groups.end(),
        {{283, !look.background.isNone()}, {90, int(look.dataType)}, {91, int(look.unitType)}, {1, look.format}});
    for (int i = 0; i < 6; ++i) {
      const GridLine& line = look.line(storedEdges[i]);
      groups.insert(groups.end(), {{274 + i, line.lineWeight}, {284 + i, line.isVisible}});
      addColor(groups, 64 + i, line.color);
    }
    filer.wrResBufs(groups);
  }
  // A DXF file gets the basic groups alone; the rest reaches it through the entries made by
  // writeCompatibilityData.
  if (filer.filerType() != OdDb::kDxfFileFiler) {
    filer.wrSubclassMarker(moreMarker);
    filer.wrResBufs(moreGroups());
  }
  return eOk;
}

OdResult OdDbTableStyle::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbTableStyle")) return eBadDxfSequence;
  styles_ = usualStyles({}, isInInches(filer.database()));  // files may omit all sizes
  hasTitle_ = hasHeader_ = true;
  double across = styles_[0].format.margins[CellFormat::kLeft], down = across;
  // Index of the style being read: -1 until the first group 7, then 0 to 2 for data, title and
  // header. Groups after a fourth group 7 are ignored.
  int at = -1;
  bool isFilled = true;
  while (int group = filer.nextItem()) {
    if (group == 7) {
      if (++at < 3) {
        styles_[size_t(at)].format.textStyle = filer.rdName(NameOf::kTextStyle);
        isFilled = true;
      }
      continue;
    }
    if (at < 0) {
      // The last occurrence counts: some files begin with a version that has the group code of another value.
      if (group == 3) description_ = filer.rdString();
      if (group == 70) flowsUp_ = filer.rdInt16() == 1;
      if (group == 40) across = std::max(filer.rdDouble(), 0.0);
      if (group == 41) down = std::max(filer.rdDouble(), 0.0);
      if (group == 280) hasTitle_ = !filer.rdBool();
      if (group == 281) hasHeader_ = !filer.rdBool();
      continue;
    }
    if (at > 2) continue;
    CellFormat& look = styles_[size_t(at)].format;
    const OdResBuf item = filer.rdResBuf();
    if (group == 140 && item.real() > 0) look.textHeight = item.real();
    if (group == 170) look.alignment = int(std::clamp<int64_t>(item.integer(), 1, 9));
    if (group == 90) look.dataType = OdValue::DataType(item.integer());
    if (group == 91) look.unitType = OdValue::UnitType(item.integer());
    if (group == 1) look.format = item.text();
    readColor(item, 62, look.color);
    readColor(item, 63, look.background);
    if (group == 283) isFilled = item.integer() != 0;
    // Repeated for each group, so a background color that comes after a 283 of 0 is cleared as
    // well.
    if (!isFilled) look.background = OdCmEntityColor::fromIndex(257);
    for (int i = 0; i < 6; ++i) {
      GridLine& line = look.line(storedEdges[i]);
      if (group == 274 + i) line.lineWeight = int(item.integer());
      if (group == 284 + i) line.isVisible = item.integer() != 0;
      readColor(item, 64 + i, line.color);
    }
  }
  for (TableCellStyle& style : styles_) {
    // One horizontal and one vertical margin serve all three styles. This has to precede the
    // second section, whose complete formats may bring separate margins.
    style.format.margins = {down, across, down, across, across, down};
    if (!style.format.textStyle) style.format.textStyle = standardTextStyle(filer.database());
  }
  if (filer.atSubclassData(moreMarker)) {
    OdResBufList more;
    while (filer.nextItem()) filer.rdResBufs(more);
    readMore(more);
  }
  return eOk;
}

// ---- Groups for data that the ones above can't represent ----

OdResBufList OdDbTableStyle::moreGroups() const {
  // Writes the number of styles, then each style as its format followed by a block with id, class
  // and name, and finally the groups of the starting table. The table must stay last: readMore
  // takes everything from its mark onward, and writeCompatibilityData cuts it off the end.
  OdResBufList groups{{90, int64_t(styles_.size())}};
  const auto add = [&](const TableCellStyle& style) {
    groups.emplace_back(300, L"CELLSTYLE");
    style.format.write(groups, 5);
    groups.insert(
        groups.end(),
        {{1, L"CELLSTYLE_BEGIN"}, {90, style.id}, {91, style.cellClass}, {300, style.name}, {309, L"CELLSTYLE_END"}});
  };
  for (const wchar_t* name : {kTitle, kHeader, kData}) add(*cellStyle(name));
  for (const TableCellStyle& style : styles_) {
    if (!isBuiltIn(style.name)) add(style);
  }
  groups.insert(groups.end(), start_.begin(), start_.end());
  return groups;
}

void OdDbTableStyle::readMore(const OdResBufList& groups) {
  size_t at = 0;
  const auto startsTable = [&] { return groups[at].type == 1 && groups[at].text() == OdDbTable::kContentMark; };
  while (at < groups.size() && !startsTable()) {
    if (groups[at].type != 1 || groups[at].text() != L"TABLEFORMAT_BEGIN") {
      ++at;
      continue;
    }
    TableCellStyle style;
    style.format = CellFormat::read(groups, at);
    for (; at < groups.size() && groups[at].type != 309; ++at) {
      if (groups[at].type == 90) style.id = int(groups[at].integer());
      if (groups[at].type == 91) style.cellClass = int(groups[at].integer());
      if (groups[at].type == 300) style.name = shortName(groups[at].text());
    }
    if (style.name.empty()) continue;
    // A known style is replaced in place, which keeps the built-in ones at their positions; an
    // unknown one is appended.
    if (const TableCellStyle* present = cellStyle(style.name)) {
      const_cast<TableCellStyle&>(*present) = std::move(style);
    } else {
      styles_.push_back(std::move(style));
    }
  }
  // Without a content mark the index has reached the end, so this empties the starting table.
  start_.assign(groups.begin() + ptrdiff_t(at), groups.end());
}

void OdDbTableStyle::dropOtherForms() {
  // Has to run before styles or starting table change. A map entry left behind could make
  // writeCompatibilityData return early and keep the old contents.
  eraseEntry(*this, mapKey);
  eraseEntry(*this, startKey);
}

void OdDbTableStyle::readCompatibilityData() {
  // The map comes first, because readMore also resets the starting table, which would undo the
  // assignment below.
  if (const ProxyContent* map = entryOf(*this, mapKey)) readMore(map->groups);
  if (const ProxyContent* start = entryOf(*this, startKey)) {
    start_ = start->groups;
    // Subclass markers are left out because moreGroups writes these groups within a section of its
    // own.
    std::erase_if(start_, [](const OdResBuf& group) { return group.type == 100; });
  }
}

void OdDbTableStyle::writeCompatibilityData(bool isDwg) {
  const ProxyContent* const present = entryOf(*this, mapKey);
  // A map that isn't marked as derived stays as it is, and so does the starting table's entry.
  if (present && !present->isDerived) return;
  // Brings one entry up to date: equal groups leave it alone, different ones replace it, and empty
  // ones remove it.
  const auto store = [&](const wchar_t* key, const wchar_t* dxfName, const wchar_t* className, OdResBufList groups) {
    const ProxyContent* const old = entryOf(*this, key);
    if (old && old->groups == groups) return;
    if (old) eraseEntry(*this, key);
    if (!groups.empty()) storeEntry(*this, key, dxfName, className, std::move(groups));
  };
  OdResBufList map;
  // With just the three built-in styles and no starting table the map stays empty, so store
  // removes a derived entry that is no longer needed.
  if (styles_.size() > 3 || !start_.empty()) {
    map = moreGroups();
    // Cuts off the starting table, which gets its own entry: of 90 groups with 40 for the table,
    // the first 50 remain.
    map.resize(map.size() - start_.size());
    map.insert(map.begin(), {100, L"AcDbCellStyleMap"});
  }
  store(mapKey, L"CELLSTYLEMAP", L"AcDbCellStyleMap", std::move(map));
  const auto table = startingTable();
  // .dwg files since 2010 have contents only in tables, so the starting table gets a class of its own there.
  const OdResBufList start = table ? table->contentGroups(true) : OdResBufList();
  if (isDwg)
    store(startKey, L"STARTINGTABLE", L"StartingTable", start);
  else
    store(startKey, L"TABLECONTENT", L"AcDbTableContent", start);
}
