// DXF input and output of tables. There are two forms: the grid, which all programs read, and the contents, which also
// hold what the grid can't.
#include <map>

#include "core/memory_budget.h"
#include "core/short_name.h"
#include "core/value_format.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/filer.h"
#include "database/proxy.h"
#include "entities/mtext.h"
#include "tables/cell_address.h"
#include "tables/compatibility_data.h"
#include "tables/field_evaluation.h"
#include "tables/field_objects.h"
#include "tables/table.h"

namespace {

// The keys FIELD, WHOLE, TIMES, CODES and SHOWN have five letters each. endCell relies on this
// when it reads the number that follows them.
constexpr wchar_t moreMarker[] = L"TableCells", breaksMarker[] = L"TableBreaks",
                  checksumKey[] = L"ACAD_ROUNDTRIP_2008_CELL_CHECKSUM", fieldKey[] = L"FIELD", wholeKey[] = L"WHOLE",
                  momentsKey[] = L"TIMES", codeKey[] = L"CODES", lastKey[] = L"SHOWN",
                  linkChecksumKey[] = L"LINKCHECKSUM";
// Lower limit for row heights and column widths that are read, so that none is zero or negative.
constexpr double tiny = 1e-6;
// Colour index that stands for a background without fill when group 283 is 0.
constexpr int kNoFill = 257;

// Group codes in the grid for the colour, lineweight and visibility that a cell sets for its edges.
constexpr struct {
  // The order of the edges determines their bits in ownGridGroups: the first gets the lowest bit,
  // and each further one the next.
  CellEdge edge;
  int color, weight, visible;
} gridEdges[] = {
    {kTopEdge, 69, 279, 289}, {kRightEdge, 65, 275, 285}, {kBottomEdge, 66, 276, 286}, {kLeftEdge, 68, 278, 288}};

// Numbers that stand for the built-in styles in the contents. Writer and reader share this list.
constexpr std::pair<int, const wchar_t*> styleIds[] = {
    {1, OdDbTableStyle::kTitle}, {2, OdDbTableStyle::kHeader}, {3, OdDbTableStyle::kData}};

// A field whose result is a text is stored with the text that it shows, including format codes.
OdValue storedValue(const TableContent& content) {
  return content.type == TableContent::kField && content.value.dataType() == OdValue::kString ? OdValue(content.shown)
                                                                                              : content.value;
}

// Other programs may have changed a text without updating the stored version before line breaks.
OdString withoutBreaks(OdString text) {
  // With this, a text stored as A\PB still matches a cell that now shows AB.
  text.replace(L"\\P", L"");
  return text;
}

}  // namespace

// ---- The grid ----

OdResult OdDbTable::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbBlockReference::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbTable");
  if (style_) filer.wrObjectId(342, style_);
  filer.wrObjectId(343, blockTableRecord());
  // The direction of the rows, first in the plane of the table, then turned into world
  // coordinates. Without rotation it is the plane's X axis.
  const OdGeVector3d along(std::cos(rotation()), std::sin(rotation()), 0);
  filer.wrVector3d(11, OdGeMatrix3d::planeToWorld(normal()) * along);
  auto style = open<OdDbTableStyle>(style_);
  // Stands in for the style if that can't be opened, so that the rest still has something to
  // compare with.
  const OdDbTableStyle usual;
  const OdDbTableStyle& looks = style ? *style : usual;
  const bool hasTitle = numRows() && equalNoCase(cellStyle(0, -1), OdDbTableStyle::kTitle);
  // `hasTitle` also serves as a row number: the header is looked for in row 1 below a title,
  // otherwise in row 0.
  const bool hasHeader = numRows() > hasTitle && equalNoCase(cellStyle(hasTitle, -1), OdDbTableStyle::kHeader);
  const int said =
      (hasTitle != looks.hasTitle() ? 1 : 0) | (hasHeader != looks.hasHeader() ? 2 : 0) | (ownFlow_ ? 4 : 0);
  // Group 96 must come last here, because readGrid takes what follows it as overrides. These then
  // come in the order of their bits in group 93. A table without title whose style has one sets
  // bit 1 and adds group 280 with 1.
  OdResBufList head{{90, 22}, {91, numRows()}, {92, numColumns()}, {93, said}, {94, 0}, {95, 0}, {96, 0}};
  if (said & 1) head.emplace_back(280, !hasTitle);
  if (said & 2) head.emplace_back(281, !hasHeader);
  if (said & 4) head.emplace_back(70, int(*ownFlow_));
  filer.wrResBufs(head);
  for (double height : heights_) filer.wrDouble(141, height);
  for (double width : widths_) filer.wrDouble(142, width);

  for (int row = 0; row < numRows(); ++row) {
    // The grid knows just one title row and one header row at the start. Cells of rows with other
    // styles are written with overrides instead.
    const wchar_t* rowStyle = row < hasTitle                 ? OdDbTableStyle::kTitle
                              : row == hasTitle && hasHeader ? OdDbTableStyle::kHeader
                                                             : OdDbTableStyle::kData;
    const CellFormat ofRow = looks.format(rowStyle);
    for (int column = 0; column < numColumns(); ++column) writeGridCell(filer, row, column, rowStyle, ofRow);
  }
  // DXF files don't get this part; writeCompatibilityData stores their contents separately. For
  // other filers it carries what the grid can't hold.
  if (filer.filerType() != OdDb::kDxfFileFiler && needsContents()) {
    filer.wrSubclassMarker(moreMarker);
    writeContents(filer);
    filer.wrSubclassMarker(breaksMarker);
    // The numbers of labels can be 0, since fromGroups skips them and pieces() counts the labels
    // itself.
    filer.wrResBufs(breaks_.groups(0, 0));
  }
  return eOk;
}

// The cell's own values are written last; bits say which ones are set.
void OdDbTable::writeGridCell(OdDbDxfFiler& filer, int row, int column, const wchar_t* rowStyle,
                              const CellFormat& ofRow) const {
  const bool isOld = filer.dwgVersion() < OdDb::k2007;
  const Cell& one = cell(row, column);
  const TableContent* content = one.contents.empty() ? nullptr : &one.contents.front();
  const bool isBlock = content && content->type == TableContent::kBlock;
  int bits = 0;
  double turn = 0;
  OdResBufList own;
  // The format in force is worked out only if something can set it apart from the row: overrides
  // of the cell, another style or overrides of the content.
  if (one.own || !equalNoCase(cellStyleInForce(row, column), rowStyle) || (content && content->own)) {
    turn = format(row, column, 0).rotation;
    own = ownGridGroups(row, column, ofRow, bits);
  }
  // Group 171 must be first, as dxfInFields starts a new cell at each one. The rotation in group
  // 145 is that of the block or of the text, depending on the kind of content.
  OdResBufList groups{{171, isBlock ? 2 : 1},
                      {172, 0},
                      {173, isCovered(row, column)},
                      {174, isBlock && content->fitsCell},
                      {175, one.columns},
                      {176, one.rows},
                      {isOld ? 177 : 91, bits},
                      {178, 0},
                      {145, isBlock ? content->rotation : turn}};
  if (isBlock) {
    groups.insert(groups.end(),
                  {groupOf(340, content->block), {144, content->scale}, {179, int64_t(content->attributes.size())}});
    // Each text directly follows its definition. The reader assigns a text to the definition it
    // read last.
    for (const auto& [definition, text] : content->attributes) {
      groups.push_back(groupOf(331, definition));
      groups.emplace_back(300, text);
    }
  } else if (content && content->type == TableContent::kField && filer.filerType() == OdDb::kDxfFileFiler) {
    // The name is made from the cell's address, for example FIELDA1 for row 0 and column 0.
    // storeCellField stores the field under the same name.
    const OdDbObjectId field = getField(fieldKey + columnLetters(column) + std::to_wstring(row + 1));
    if (field) groups.push_back(groupOf(344, field));
  }
  const OdString shown = content && !isBlock ? content->shown : OdString();
  // Before the 2007 format, the text itself is written in pieces. Later formats have the value
  // together with the shown text instead.
  if (isOld && !isBlock) addChunks(groups, shown, 2, 1);
  groups.insert(groups.end(), own.begin(), own.end());
  if (!isOld) {
    groups.insert(groups.end(), {{92, 0}, {301, L"CELL_VALUE"}});
    (content && !isBlock ? storedValue(*content) : OdValue(OdString())).write(groups, &shown);
  }
  filer.wrResBufs(groups);
}

// Returns the values in which the cell differs from the format of its row, and sets their bits in
// `bits`. The reader goes by the group codes, other programs may go by the bits, so both must
// agree.
OdResBufList OdDbTable::ownGridGroups(int row, int column, const CellFormat& ofRow, int& bits) const {
  // Edges are handled one by one, but all their colours come before all weights, and these before
  // the visibilities. Hence three lists that are joined at the end.
  OdResBufList values, weights, visible;
  const auto say = [&](bool isOwn, int bit, int group, const OdResBuf::Value& value) {
    if (isOwn) {
      bits |= bit;
      values.emplace_back(group, value);
    }
  };
  const CellFormat look = format(row, column, 0);
  say(look.alignment != ofRow.alignment, 1, 170, int64_t(look.alignment));
  // Group 283 says whether there is a fill and must precede the colour: the reader ignores group
  // 63 after a 0 here.
  if (look.background != ofRow.background) {
    say(true, 2, 283, int64_t(!look.background.isNone()));
    bits |= 4;
    addColor(values, 63, look.background);
  }
  if (look.color != ofRow.color) {
    bits |= 8;
    addColor(values, 64, look.color);
  }
  say(look.textStyle != ofRow.textStyle, 0x10, 7, nameOfObject(look.textStyle));
  say(look.textHeight != ofRow.textHeight, 0x20, 140, look.textHeight);
  // Each edge has three bits, for colour, weight and visibility, four places apart. The bottom
  // edge is third in the list, so its bits are 0x100, 0x1000 and 0x10000.
  int bit = 0x40;
  for (const auto& [edge, colorGroup, weightGroup, visibleGroup] : gridEdges) {
    const GridLine line = gridLine(row, column, edge), &usually = ofRow.line(edge);
    if (line.color != usually.color) {
      bits |= bit;
      addColor(values, colorGroup, line.color);
    }
    if (line.lineWeight != usually.lineWeight) {
      bits |= bit << 4;
      weights.emplace_back(weightGroup, line.lineWeight);
    }
    if (line.isVisible != usually.isVisible) {
      bits |= bit << 8;
      visible.emplace_back(visibleGroup, line.isVisible);
    }
    bit <<= 1;
  }
  values.insert(values.end(), weights.begin(), weights.end());
  values.insert(values.end(), visible.begin(), visible.end());
  return values;
}

// True if the grid can't represent the table.
bool OdDbTable::needsContents() const {
  if (!links_.empty() || breaks_ != TableBreaks()) return true;
  if (std::any_of(columnStyles_.begin(), columnStyles_.end(), [](const OdString& name) { return !name.empty(); }))
    return true;
  // The grid expects at most a title in row 0, then a header in row 0 or directly below the title,
  // then data. A label after a data row, or a header in row 2, needs the contents.
  bool wasData = false;
  for (int row = 0; row < numRows(); ++row) {
    // Rows without a style of their own follow the default and need no check.
    if (rowStyles_[size_t(row)].empty()) continue;
    const OdString style = cellStyle(row, -1);
    const bool isData = equalNoCase(style, OdDbTableStyle::kData), isTitle = equalNoCase(style, OdDbTableStyle::kTitle);
    const bool isHeader = equalNoCase(style, OdDbTableStyle::kHeader);
    const bool canBe = isData || (isTitle && row == 0) ||
                       (isHeader && (row == 0 || (row == 1 && equalNoCase(cellStyle(0, -1), OdDbTableStyle::kTitle))));
    if (!canBe || (wasData && !isData)) return true;
    wasData |= isData;
  }
  // The overrides that the grid has groups for. Any other bit, such as one for a margin of a
  // single cell, needs the contents.
  constexpr int inGrid = CellFormat::kAlignment | CellFormat::kColor | CellFormat::kTextStyle |
                         CellFormat::kTextHeight | CellFormat::kBackground;
  constexpr int lineInGrid = GridLine::kColor | GridLine::kWeight | GridLine::kVisibility;
  return std::any_of(cells_.begin(), cells_.end(), [&](const Cell& one) {
    if (one.state || !one.style.empty() || one.contents.size() > 1) return true;
    // The grid holds just the result of a field, not its code.
    if (!one.contents.empty() && (one.contents.front().type == TableContent::kField || one.contents.front().own))
      return true;
    if (!one.own) return false;
    return (one.own->own & ~inGrid) || std::any_of(one.own->lines.begin(), one.own->lines.end(),
                                                   [&](const GridLine& line) { return line.own & ~lineInGrid; });
  });
}

OdResult OdDbTable::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbBlockReference::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbTable")) return eBadDxfSequence;
  // Reset first, since these may be absent from the input and a table that is read again would
  // keep its old values.
  style_ = {};
  ownFlow_.reset();
  breaks_ = {};
  heights_.clear();
  widths_.clear();
  links_.clear();
  rowEnds_.clear();
  growths_.clear();
  OdResBufList head;
  std::vector<OdResBufList> all;
  while (int group = filer.nextItem()) {
    // Group 171 starts a cell. Everything before the first one describes the whole table,
    // everything after it belongs to the latest cell.
    if (group == 171) all.emplace_back();
    if (!all.empty()) {
      if (group == 7) {  // stored by name
        const OdDbObjectId style = filer.rdName(NameOf::kTextStyle);
        // A name that isn't found is dropped, so the cell keeps the text style of its row.
        if (style) all.back().push_back(groupOf(group, style));
      } else {
        filer.rdResBufs(all.back());
      }
    } else if (group == 141) {
      heights_.push_back(std::max(filer.rdDouble(), tiny));
    } else if (group == 142) {
      widths_.push_back(std::max(filer.rdDouble(), tiny));
    } else if (group == 342) {
      style_ = filer.rdObjectId();
    } else if (group == 11) {
      const OdGeVector3d along = OdGeMatrix3d::worldToPlane(normal()) * filer.rdVector3d();
      const OdGeVector3d asTurned(std::cos(rotation()), std::sin(rotation()), 0);
      // The rotation is set only if the direction really differs from the one that the base class
      // has read, so rounding in the file doesn't alter it.
      if (along.length() > tiny && !along.isCodirectionalTo(asTurned)) setRotation(std::atan2(along.y, along.x));
    } else if (group != 343) {
      filer.rdResBufs(head);
    }
  }
  // The grid comes first: if the contents that follow are incomplete, readContents leaves the
  // table as it is, and the grid remains.
  readGrid(head, all);
  if (filer.atSubclassData(moreMarker)) {
    OdResBufList more;
    while (filer.nextItem()) filer.rdResBufs(more);
    readContents(more);
    OdResBufList breaks;
    if (filer.atSubclassData(breaksMarker)) {
      while (filer.nextItem()) filer.rdResBufs(breaks);
    }
    breaks_ = TableBreaks::fromGroups(breaks);
  }
  return eOk;
}

// Builds rows, columns and cells from the grid. `head` has the groups before the first cell, `all`
// has one list per cell, row by row.
void OdDbTable::readGrid(const OdResBufList& head, const std::vector<OdResBufList>& all) {
  // At least one column, as the next step divides by their number. Seven cells in three columns
  // give (7 + 2) / 3 = 3 rows, of which the last is filled up with empty cells.
  if (widths_.empty()) widths_.push_back(1);
  // A damaged file may have fewer cells than rows and columns.
  heights_.resize(std::min(heights_.size(), (all.size() + widths_.size() - 1) / widths_.size()));
  if (heights_.empty()) heights_.push_back(1);
  rowStyles_.assign(heights_.size(), {});
  columnStyles_.assign(widths_.size(), {});
  cells_.assign(heights_.size() * widths_.size(), {});

  // Overrides of the table for all its title, header and data cells, in the order of the bits of group 93.
  CellFormat ofKind[3];
  std::optional<bool> noTitle, noHeader;
  int64_t said = 0;
  size_t next = 0;
  // Looks for the end of the fixed part. Without group 96, `next` ends up behind the list, and
  // there are no overrides.
  for (; next < head.size() && head[next].type != 96; ++next) {
    if (head[next].type == 93) said = head[next].integer();
  }
  ++next;
  // Takes the next group if its bit is set and its type is the expected one. Otherwise `next`
  // stays, so a missing value doesn't shift those after it.
  const auto take = [&](int bit, int group) -> const OdResBuf* {
    if (!(said & bit) || next >= head.size() || head[next].type != group) return nullptr;
    return &head[next++];
  };
  if (auto* value = take(1, 280)) noTitle = value->integer() != 0;
  if (auto* value = take(2, 281)) noHeader = value->integer() != 0;
  if (auto* value = take(4, 70)) ownFlow_ = value->integer() == 1;
  const OdResBuf* across = take(8, 40);
  const OdResBuf* down = take(0x10, 41);
  // Margins can be given only once for the whole table, so they apply to titles, headers and data
  // alike.
  for (CellFormat& kind : ofKind) {
    if (across) {
      kind.own |= CellFormat::kLeftMargin | CellFormat::kRightMargin;
      kind.margins[CellFormat::kLeft] = kind.margins[CellFormat::kRight] = std::max(across->real(), 0.0);
    }
    if (down) {
      kind.own |= CellFormat::kTopMargin | CellFormat::kBottomMargin;
      kind.margins[CellFormat::kTop] = kind.margins[CellFormat::kBottom] = std::max(down->real(), 0.0);
    }
  }
  // Each property has three bits in a row, for title, header and data. The text colour has 0x20,
  // 0x40 and 0x80, the fill starts at 0x100. The bit must therefore advance even if a value is
  // missing.
  int bit = 0x20;
  for (int group : {64, 283, 63, 170, 7, 140}) {
    for (int kind : {0, 1, 2}) {
      const OdResBuf* value = take(bit, group);
      if (value) takeGridValue(*value, ofKind[kind]);
      // Further groups of the same colour follow it without a bit of their own.
      while (value && (group == 63 || group == 64) && next < head.size() && head[next].type > 400)
        takeGridValue(head[next++], ofKind[kind]);
      bit <<= 1;
    }
  }
  // If one of the two is given, the other counts as present. With `noTitle` alone, row 0 becomes
  // the header and the rest data.
  if (noTitle || noHeader) {
    const int titles = !noTitle.value_or(false), headers = !noHeader.value_or(false);
    for (int row = 0; row < numRows(); ++row) {
      rowStyles_[size_t(row)] = row < titles             ? OdDbTableStyle::kTitle
                                : row < titles + headers ? OdDbTableStyle::kHeader
                                                         : OdDbTableStyle::kData;
    }
  }

  std::vector<CellRange> merged;
  for (size_t i = 0; i < std::min(all.size(), cells_.size()); ++i) {
    const int row = int(i / widths_.size()), column = int(i % widths_.size());
    int rows = 1, columns = 1;
    // Rows without a style name use the overrides in the usual order: title for row 0, header for
    // row 1, data below.
    const int kind = rowStyles_[size_t(row)] == OdDbTableStyle::kTitle    ? 0
                     : rowStyles_[size_t(row)] == OdDbTableStyle::kHeader ? 1
                     : rowStyles_[size_t(row)].empty() && row < 2         ? row
                                                                          : 2;
    cells_[i] = readGridCell(all[i], ofKind[kind], rows, columns);
    // Limits merged cells to the rows and columns that exist: from row 3 of 5, at most 2 rows
    // remain.
    rows = std::clamp(rows, 1, numRows() - row);
    columns = std::clamp(columns, 1, numColumns() - column);
    const CellRange range{row, column, row + rows - 1, column + columns - 1};
    // A range that overlaps an earlier one is ignored, so a cell belongs to at most one merged
    // range.
    const bool isFree =
        std::none_of(merged.begin(), merged.end(), [&](const CellRange& other) { return other.meets(range); });
    if (!range.isOne() && isFree) merged.push_back(range);
  }
  merge(merged);
}

// Sets the property that the group stands for, together with the bit that marks it as an override.
// Groups that don't belong to a format change nothing, so callers may pass any group.
void OdDbTable::takeGridValue(const OdResBuf& group, CellFormat& own) {
  const auto take = [&](int bit, auto& field, auto value) {
    own.own |= bit;
    field = value;
  };
  if (group.type == 170) take(CellFormat::kAlignment, own.alignment, int(std::clamp<int64_t>(group.integer(), 1, 9)));
  // Only a 0 is an override by itself. With a fill, the colour in group 63 sets the background.
  if (group.type == 283 && !group.integer())
    take(CellFormat::kBackground, own.background, OdCmColor(OdCmEntityColor::fromIndex(kNoFill)));
  if (group.type == 7) take(CellFormat::kTextStyle, own.textStyle, idOf(group));
  if (group.type == 140 && group.real() > 0) take(CellFormat::kTextHeight, own.textHeight, group.real());
  if (readColor(group, 63, own.background)) own.own |= CellFormat::kBackground;
  if (readColor(group, 64, own.color)) own.own |= CellFormat::kColor;
  for (const auto& [edge, color, weight, visible] : gridEdges) {
    GridLine& line = own.line(edge);
    if (readColor(group, color, line.color)) line.own |= GridLine::kColor;
    if (group.type == weight) {
      line.own |= GridLine::kWeight;
      line.lineWeight = int(group.integer());
    }
    if (group.type == visible) {
      line.own |= GridLine::kVisibility;
      line.isVisible = group.integer() != 0;
    }
  }
}

// Reads one cell. `rows` and `columns` keep the caller's values if their groups are missing.
// Overrides for the kind of row come first and are replaced by those of the cell.
OdDbTable::Cell OdDbTable::readGridCell(const OdResBufList& groups, const CellFormat& ofKind, int& rows, int& columns) {
  Cell one;
  TableContent content;
  CellFormat own = ofKind;
  OdString text, shown;
  bool isBlock = false, isFilled = true;
  double turn = 0;
  OdDbObjectId field;
  for (size_t at = 0; at < groups.size(); ++at) {
    const OdResBuf& group = groups[at];
    switch (group.type) {
      case 171:
        isBlock = group.integer() == 2;
        break;
      case 174:
        content.fitsCell = group.integer() != 0;
        break;
      case 175:
        // The upper limit keeps a huge number from overflowing int; readGrid then limits it to the
        // table.
        columns = int(std::clamp<int64_t>(group.integer(), 1, 1 << 20));
        break;
      case 176:
        rows = int(std::clamp<int64_t>(group.integer(), 1, 1 << 20));
        break;
      case 145:
        turn = group.real();
        break;
      case 340:
        content.block = idOf(group);
        break;
      case 144:
        content.scale = group.real() > 0 ? group.real() : 1;
        break;
      case 331:
        content.attributes.push_back({idOf(group), {}});
        break;
      case 300:
        if (!content.attributes.empty()) content.attributes.back().second = group.text();
        break;
      case 344:
        field = idOf(group);
        break;
      case 1:
      case 2:
        // A long text is spread over several groups, which are joined in the order of the file.
        text += group.text();
        break;
      case 283:
        isFilled = group.integer() != 0;
        [[fallthrough]];
      default:
        // Without a fill, a background colour that follows is skipped, because it would replace
        // the index that means no fill.
        if ((group.type == 63 || group.type == 421 || group.type == 431) && !isFilled) break;
        takeGridValue(group, own);
        break;
      case 301:
        // Reading a value moves `at` behind it. One step back makes up for the step of the loop.
        content.value = OdValue::read(groups, ++at, &shown);
        --at;
        break;
    }
  }
  if (isBlock) {
    content.type = TableContent::kBlock;
    content.rotation = turn;
    content.value = {};
    // A block cell without a block counts as empty.
    if (content.block) one.contents.push_back(std::move(content));
  } else {
    if (turn != 0) {
      own.own |= CellFormat::kRotation;
      own.rotation = turn;
    }
    // Older formats have no value group, so the joined text becomes the value.
    if (!content.value.isValid()) content.value = OdValue(text);
    // `block` temporarily holds the id of the field until that is read as well.
    if (field) {
      content.type = TableContent::kField;
      content.block = field;
    }
    // A text is shown as its value says. For numbers, the stored text is preferred, as it has the
    // format that the writing program applied.
    const bool isText = content.value.dataType() == OdValue::kString;
    content.shown = isText || shown.empty() ? content.value.format() : shown;
    // A field is kept even if its value is empty, since its code is still to be read.
    if (!content.value.isEmpty() || field) one.contents.push_back(std::move(content));
  }
  if (own.hasValues()) one.own = std::make_shared<const CellFormat>(own);
  return one;
}

// ---- The contents ----

// Writes nested parts with begin and end marks.
class OdDbTable::ContentsWriter {
 public:
  // With `filer`, writes each row at once, since a cell has a hundred groups.
  ContentsWriter(const OdDbTable& table, bool withMarkers, OdDbDxfFiler* filer = nullptr)
      : table_(table), withMarkers_(withMarkers), filer_(filer) {}
  OdResBufList write();

 private:
  void addColumn(int column);
  void addRow(int row);
  void addCell(int row, int column);
  void addLink(int row, int column);
  void addContent(const TableContent& content);
  void addMap(const std::vector<std::pair<OdString, OdValue>>& entries);
  void addLooks(const OdString& part, const CellFormat& format, int kind, const OdString& style, const OdResBuf& last);
  void addStyle(const OdString& name);
  void mark(const wchar_t* name) {
    if (withMarkers_) groups_.emplace_back(100, name);
  }
  void begin(const OdString& part) { groups_.emplace_back(1, part + L"_BEGIN"); }
  void end(const OdString& part) { groups_.emplace_back(309, part + L"_END"); }
  void add(std::initializer_list<OdResBuf> groups) { groups_.insert(groups_.end(), groups); }

  const OdDbTable& table_;
  const bool withMarkers_;
  OdDbDxfFiler* const filer_;
  // Initialized from `table_`, so it must be declared after it. It stays open because addStyle
  // needs it for each column, row and cell.
  const Opened<OdDbTableStyle> style_ = open<OdDbTableStyle>(table_.style_);
  OdResBufList groups_;
  MemoryBudget wanted_{1};  // the output needs as much memory again
  size_t told_ = 0;         // number of groups counted so far
  // Collected by addCell while the rows are written, since the list of merged cells comes after
  // them.
  std::vector<CellRange> merged_;
};

OdResBufList OdDbTable::contentGroups(bool withMarkers) const { return ContentsWriter(*this, withMarkers).write(); }
void OdDbTable::writeContents(OdDbDxfFiler& filer) const {
  // The rows go out during write(). What it returns is the end of the output, which therefore
  // follows them in the right order.
  filer.wrResBufs(ContentsWriter(*this, false, &filer).write());
}

// Writes columns, rows, the format of the table, merged cells and the style, in this order. The
// reader depends on it: the format of the table tells it that merged cells follow, and it takes
// the style from the very last group.
OdResBufList OdDbTable::ContentsWriter::write() {
  mark(L"AcDbLinkedData");
  add({{1, kContentMark}, {300, L""}});
  mark(L"AcDbLinkedTableData");
  add({{90, table_.numColumns()}});
  for (int column = 0; column < table_.numColumns(); ++column) addColumn(column);
  add({{91, table_.numRows()}});
  for (int row = 0; row < table_.numRows(); ++row) addRow(row);
  add({{92, 0}});
  mark(L"AcDbFormattedTableData");
  add({{300, L"TABLEFORMAT"}});
  CellFormat().write(groups_, 4);
  add({{90, int64_t(merged_.size())}});
  // Group 91 must start each range, since the reader begins a new one there.
  for (const CellRange& range : merged_) {
    add({{91, range.top}, {92, range.left}, {93, range.bottom}, {94, range.right}});
  }
  mark(L"AcDbTableContent");
  add({groupOf(340, table_.style_)});
  return std::move(groups_);
}

void OdDbTable::ContentsWriter::addColumn(int column) {
  add({{300, L"COLUMN"}});
  begin(L"LINKEDTABLEDATACOLUMN");
  add({{300, L""}});
  addMap({});
  end(L"LINKEDTABLEDATACOLUMN");
  // The format is left empty, but the part must be there: the reader collects one format per
  // column and assigns them by index.
  addLooks(L"COLUMN", CellFormat(), 3, table_.cellStyle(-1, column), {40, table_.columnWidth(column)});
}

void OdDbTable::ContentsWriter::addRow(int row) {
  add({{301, L"ROW"}});
  begin(L"LINKEDTABLEDATAROW");
  add({{90, table_.numColumns()}});
  for (int column = 0; column < table_.numColumns(); ++column) addCell(row, column);
  addMap({});
  end(L"LINKEDTABLEDATAROW");
  addLooks(L"ROW", CellFormat(), 2, table_.cellStyle(row, -1), {40, table_.rowHeight(row)});
  // The row is handed over and the list starts empty again, so memory holds one row at a time.
  if (filer_) return filer_->wrResBufs(std::exchange(groups_, {}));
  // Counts just what was added since the last row: if 1000 groups were counted and there are 1400
  // now, 400 are added.
  wanted_.add((groups_.size() - std::exchange(told_, groups_.size())) * sizeof(OdResBuf));
}

void OdDbTable::ContentsWriter::addCell(int row, int column) {
  const Cell& one = table_.cell(row, column);
  const CellRange range = table_.mergedRange(row, column);
  // A merged range is noted at the one cell that isn't covered, so it appears once in the list.
  if (!range.isOne() && !table_.isCovered(row, column)) merged_.push_back(range);
  add({{300, L"CELL"}});
  begin(L"LINKEDTABLEDATACELL");
  // Bit 4 tells other programs that the cell is linked. The reader drops it and goes by the link
  // itself.
  add({{90, one.state | (table_.getDataLinkRange(row, column).isGiven() ? 4 : 0)}, {300, L""}});
  std::vector<std::pair<OdString, OdValue>> map{{checksumKey, OdValue(checksum(table_.textString(row, column)))}};
  // The keys end in the index of the content, so FIELD0 is the code of the first one. This keeps
  // apart several contents in the same cell.
  for (size_t k = 0; k < one.contents.size(); ++k) {
    const OdString& whole = one.contents[k].whole;
    if (!whole.empty()) map.push_back({wholeKey + std::to_wstring(k), OdValue(whole)});
    const FieldText& field = one.contents[k].field;
    if (field.isEmpty()) continue;
    map.push_back({fieldKey + std::to_wstring(k), OdValue(field.code)});
    // Left out if it is the default, which the reader then keeps.
    if (field.moments != kAnyMoment) map.push_back({momentsKey + std::to_wstring(k), OdValue(int64_t(field.moments))});
    for (const FieldPart& part : field.last) {
      // The code must precede its text, since the reader starts a new part at each code and gives
      // the text to the latest part. The same keys repeat for each part.
      map.push_back({codeKey + std::to_wstring(k), OdValue(part.code)});
      map.push_back({lastKey + std::to_wstring(k), OdValue(part.text)});
    }
    for (OdDbObjectId id : field.objects) map.push_back({L"OBJECT" + std::to_wstring(k), OdValue(id)});
  }
  const CellRange linked = table_.getDataLinkRange(row, column);
  // The checksum belongs to the whole linked range and is stored once, in its first cell.
  const bool startsLink = linked.top == row && linked.left == column;
  if (const OdString checksum = startsLink ? table_.linkChecksum(row, column) : OdString(); !checksum.empty())
    map.push_back({linkChecksumKey, OdValue(checksum)});
  addMap(map);
  addLink(row, column);
  add({{95, int64_t(one.contents.size())}});
  for (const TableContent& content : one.contents) addContent(content);
  end(L"LINKEDTABLEDATACELL");
  addLooks(L"CELL", one.own ? *one.own : CellFormat(), 1, one.style, {91, 0});
}

// Each cell of a linked range repeats the link and the size of the range. The last group marks the
// first cell, the one from which the reader creates the link.
void OdDbTable::ContentsWriter::addLink(int row, int column) {
  const CellRange linked = table_.getDataLinkRange(row, column);
  add({{92, linked.isGiven() ? 1 : 0}});
  if (!linked.isGiven()) return;
  add({groupOf(340, table_.getDataLink(row, column)),
       {93, linked.bottom - linked.top + 1},
       {94, linked.right - linked.left + 1},
       {96, linked.top == row && linked.left == column}});
}

void OdDbTable::ContentsWriter::addContent(const TableContent& content) {
  const bool isBlock = content.type == TableContent::kBlock;
  add({{302, L"CONTENT"}});
  begin(L"CELLCONTENT");
  // Fields are written as values too. The FIELD entry in the map turns them into fields again.
  add({{90, isBlock ? 4 : 1}});
  if (isBlock) {
    add({groupOf(340, content.block)});
  } else {
    add({{300, L"VALUE"}});
    storedValue(content).write(groups_, &content.shown);
  }
  add({{91, int64_t(content.attributes.size())}});
  for (size_t i = 0; i < content.attributes.size(); ++i) {
    add({groupOf(330, content.attributes[i].first), {301, content.attributes[i].second}, {92, int64_t(i)}});
  }
  end(L"CELLCONTENT");
  begin(L"FORMATTEDCELLCONTENT");
  add({{170, int(isBlock || content.own)}});
  if (isBlock) {
    // A block keeps these settings in the content itself. They are passed through a temporary
    // format, and readContentFormat takes them back.
    CellFormat own;
    own.fitsBlock = content.fitsCell;
    own.rotation = content.rotation;
    own.blockScale = content.scale;
    own.writeContent(groups_, CellFormat::kRotation | CellFormat::kBlockScale | CellFormat::kFitsBlock);
  } else if (content.own) {
    content.own->writeContent(groups_, content.own->own);
  }
  end(L"FORMATTEDCELLCONTENT");
}

// Each entry is a key in group 300, followed by a value after group 301. readMap relies on this
// order.
void OdDbTable::ContentsWriter::addMap(const std::vector<std::pair<OdString, OdValue>>& entries) {
  add({{91, 0}, {301, L"CUSTOMDATA"}});
  begin(L"DATAMAP");
  add({{90, int64_t(entries.size())}});
  for (const auto& [key, value] : entries) {
    add({{300, key}, {301, L"DATAMAP_VALUE"}});
    value.write(groups_);
  }
  end(L"DATAMAP");
}

// Columns, rows and cells end in the same way: format, style and one more value.
void OdDbTable::ContentsWriter::addLooks(const OdString& part, const CellFormat& format, int kind,
                                         const OdString& style, const OdResBuf& last) {
  // Writes two parts, for a cell FORMATTEDTABLEDATACELL and then TABLECELL. The second one makes
  // the reader complete the cell, so it must stay the last.
  begin(L"FORMATTEDTABLEDATA" + part);
  groups_.emplace_back(300, part + L"TABLEFORMAT");
  format.write(groups_, kind);
  end(L"FORMATTEDTABLEDATA" + part);
  begin(L"TABLE" + part);
  addStyle(style);
  groups_.push_back(last);
  end(L"TABLE" + part);
}

void OdDbTable::ContentsWriter::addStyle(const OdString& name) {
  const TableCellStyle* known = style_ && !name.empty() ? style_->cellStyle(name) : nullptr;
  // 0 means no style or an unknown one. The built-in styles keep their fixed numbers even if the
  // table's style gives them others.
  int id = known ? known->id : 0;
  for (const auto& [usual, builtIn] : styleIds) {
    if (equalNoCase(builtIn, name)) id = usual;
  }
  add({{90, id}});
  // The form for other programs has just the number. readCompatibilityData then looks up the name.
  if (!withMarkers_) add({{300, name}});
}

// Reads a new table. The existing one is only changed once everything is read.
class OdDbTable::ContentsReader {
 public:
  // Keeps a reference to the groups, so the list must outlive the reader.
  ContentsReader(OdDbTable& table, const OdResBufList& groups) : table_(table), groups_(groups) {}
  // To be called once, since take() moves the results into the table. Returns false and leaves the
  // table unchanged if the cells don't fill all rows and columns.
  bool read();

 private:
  void readPart(const OdString& mark);
  void beginCell();
  void readFormat();
  void readMap();
  void readContent();
  void readContentFormat();
  void endCell();
  void endRow();
  void readOther(const OdResBuf& group);
  // Calls `take` for the groups of a part up to its end, but not for those of nested parts.
  void eachOf(const wchar_t* part, const std::function<void(const OdResBuf&)>& take);
  struct Size {
    OdString style;
    double size = 1;
  };
  Size readSize(const wchar_t* part);
  OdString styleOf(int64_t id) const;
  void take();

  OdDbTable& table_;
  const OdResBufList& groups_;
  const Opened<OdDbTableStyle> style_ = open<OdDbTableStyle>(table_.style_);
  // Position in `groups_`. The methods that read a part leave it on the last group they used,
  // because the loop in read() adds one.
  size_t at_ = 0;
  std::vector<double> heights_, widths_;
  std::vector<OdString> rowStyles_, columnStyles_;
  std::vector<Cell> cells_, rowCells_;
  std::vector<Link> links_;
  std::vector<CellRange> merged_;
  // ofRow_ applies to the cells of the current row and is cleared at its end; ofTable_ starts out
  // empty.
  CellFormat ofTable_, ofRow_;
  std::vector<CellFormat> ofColumns_;
  bool fits_ = true;     // each row has one cell per column
  bool isLast_ = false;  // the remaining groups contain only merged cells

  // What is known so far of the current cell. The map and the link precede its contents, so they
  // wait here until endCell.
  struct Reading {
    bool isInCell = false;
    Cell cell{};
    OdDbObjectId link{};
    int linkRows = 0, linkColumns = 0;
    bool startsLink = false;
    std::vector<std::pair<OdString, OdValue>> map{};
  } now_;
};

bool OdDbTable::readContents(const OdResBufList& groups) { return ContentsReader(*this, groups).read(); }

bool OdDbTable::ContentsReader::read() {
  for (; at_ < groups_.size() && fits_; ++at_) {
    const OdResBuf& group = groups_[at_];
    if (group.type == 1)
      readPart(group.text());
    else
      readOther(group);
  }
  // Two rows and three columns need exactly six cells. Anything else is rejected before the table
  // is touched.
  if (!fits_ || heights_.empty() || widths_.empty() || cells_.size() != heights_.size() * widths_.size()) return false;
  take();
  return true;
}

// Calls the method for the part that begins here. Groups of parts that aren't listed go through
// readOther one by one.
void OdDbTable::ContentsReader::readPart(const OdString& mark) {
  if (mark == L"TABLEFORMAT_BEGIN") {
    readFormat();
  } else if (mark == L"TABLECOLUMN_BEGIN") {
    const Size column = readSize(L"TABLECOLUMN");
    widths_.push_back(column.size);
    columnStyles_.push_back(column.style);
  } else if (mark == L"LINKEDTABLEDATACELL_BEGIN") {
    beginCell();
  } else if (mark == L"DATAMAP_BEGIN") {
    readMap();
  } else if (mark == L"CELLCONTENT_BEGIN") {
    readContent();
  } else if (mark == L"CONTENTFORMAT_BEGIN" && !now_.cell.contents.empty()) {
    // The check for contents is needed because the format is added to the latest content.
    readContentFormat();
  } else if (mark == L"TABLECELL_BEGIN") {
    // TABLECELL is the last part of a cell, and TABLEROW that of a row, so reading them also
    // completes the cell or the row.
    endCell();
  } else if (mark == L"TABLEROW_BEGIN") {
    endRow();
  }
}

void OdDbTable::ContentsReader::readFormat() {
  enum Kind { kCell = 1, kRow, kColumn, kTable };
  // The group after the mark says what the format belongs to. It is looked at before reading,
  // which moves the position past the format.
  const int64_t kind = at_ + 1 < groups_.size() ? groups_[at_ + 1].integer() : 0;
  const CellFormat format = CellFormat::read(groups_, at_);
  --at_;
  // Formats of rows and columns are kept until endRow, which combines them with those of the
  // cells.
  if (kind == kCell && format.hasValues()) now_.cell.own = std::make_shared<const CellFormat>(format);
  if (kind == kRow) ofRow_ = format;
  if (kind == kColumn) ofColumns_.push_back(format);
  if (kind == kTable) {
    ofTable_ = format;
    // The rest of the list has no more cells, so readOther may now take the groups 91 to 94 as
    // merged ranges.
    isLast_ = true;
  }
}

void OdDbTable::ContentsReader::beginCell() {
  // Discards what the previous cell may have left, such as a link or an incomplete map.
  now_ = {.isInCell = true};
  constexpr int known = 0x33;
  // The mask 0x33 keeps the bits 1, 2, 0x10 and 0x20. It drops the 4 that addCell adds for links.
  if (at_ + 1 < groups_.size() && groups_[at_ + 1].type == 90) now_.cell.state = int(groups_[++at_].integer()) & known;
}

void OdDbTable::ContentsReader::readMap() {
  OdString key;
  for (++at_; at_ < groups_.size() && groups_[at_].type != 309; ++at_) {
    // The key is remembered until its value follows. An entry may have the same key as an earlier
    // one, so they are kept as a list.
    if (groups_[at_].type == 300) key = groups_[at_].text();
    if (groups_[at_].type != 301) continue;
    now_.map.push_back({key, OdValue::read(groups_, ++at_)});
    --at_;
  }
}

void OdDbTable::ContentsReader::readContent() {
  TableContent content;
  for (++at_; at_ < groups_.size() && groups_[at_].type != 309; ++at_) {
    const OdResBuf& item = groups_[at_];
    if (item.type == 90) content.type = TableContent::Type(item.integer());
    if (item.type == 340) content.block = idOf(item);
    if (item.type == 330) content.attributes.push_back({idOf(item), {}});
    // Texts belong to the attribute read last; one without an attribute is ignored.
    if (item.type == 301 && !content.attributes.empty()) content.attributes.back().second = item.text();
    if (item.type != 300) continue;
    // Group 300 announces the value, which starts at the next group. As in readMap, one step back
    // makes up for the step of the loop.
    content.value = OdValue::read(groups_, ++at_, &content.shown);
    --at_;
  }
  if (content.value.dataType() == OdValue::kString) content.shown = content.value.format();
  now_.cell.contents.push_back(std::move(content));
}

void OdDbTable::ContentsReader::readContentFormat() {
  TableContent& content = now_.cell.contents.back();
  CellFormat own;
  eachOf(L"CONTENTFORMAT", [&](const OdResBuf& item) { own.readContent(item); });
  if (content.type == TableContent::kBlock) {
    content.fitsCell = own.fitsBlock;
    content.rotation = own.rotation;
    content.scale = own.blockScale;
  } else if (own.own &= CellFormat::kOfText) {
    content.own = std::make_shared<const CellFormat>(own);
  }
}

// Completes a cell: assigns the entries of the map to its contents, creates its link and adds it
// to the current row.
void OdDbTable::ContentsReader::endCell() {
  auto& contents = now_.cell.contents;
  now_.cell.style = readSize(L"TABLECELL").style;
  // Possible only now, since the map comes before the contents that its entries refer to.
  for (const auto& [key, value] : now_.map) {
    const bool isField = key.starts_with(fieldKey), isObject = key.starts_with(L"OBJECT");
    const bool isWhole = key.starts_with(wholeKey), isMoments = key.starts_with(momentsKey),
               isCode = key.starts_with(codeKey), isLast = key.starts_with(lastKey);
    // The number starts after the five letters of the key, or six for OBJECT: FIELD12 belongs to
    // content 12. Other keys get an index past the end and are skipped.
    const size_t k = isField || isObject || isWhole || isMoments || isCode || isLast
                         ? size_t(std::wcstoul(key.c_str() + (isObject ? 6 : 5), nullptr, 10))
                         : contents.size();
    if (k >= contents.size()) continue;
    // The version before line breaks is used only if it still matches the shown text apart from
    // the breaks.
    if (isWhole && withoutBreaks(value.text()) == withoutBreaks(contents[k].shown)) contents[k].whole = value.text();
    if (isField) {
      contents[k].type = TableContent::kField;
      contents[k].field.code = value.text();
    }
    if (isMoments) contents[k].field.moments = int(value.integer());
    auto& last = contents[k].field.last;
    if (isCode) last.push_back({value.text(), {}});
    // Completes the part that the preceding code has started. Without a code, the text is ignored.
    if (isLast && !last.empty()) {
      last.back().text = value.text();
      last.back().value = value;
    }
    if (isObject) contents[k].field.objects.push_back(value.id());
  }
  // A row's height is added at its end, so the number of heights is the index of the current row.
  const int row = int(heights_.size()), column = int(rowCells_.size());
  if (now_.link && now_.startsLink) {
    const auto checksum = std::ranges::find(now_.map, linkChecksumKey, [](const auto& entry) { return entry.first; });
    // The range includes its last row and column: three rows from row 2 end at row 4.
    links_.push_back({{row, column, row + now_.linkRows - 1, column + now_.linkColumns - 1},
                      now_.link,
                      checksum == now_.map.end() ? OdString() : checksum->second.text()});
  }
  rowCells_.push_back(std::move(now_.cell));
  // Also ends the state of being in a cell, so that groups after it aren't taken for a link.
  now_ = {};
}

// Formats of the table, the column and the row become overrides of the cell.
void OdDbTable::ContentsReader::endRow() {
  const Size row = readSize(L"TABLEROW");
  heights_.push_back(row.size);
  rowStyles_.push_back(row.style);
  // A row with too few or too many cells ends the reading, and the table stays as it was.
  fits_ = rowCells_.size() == widths_.size();
  for (size_t i = 0; i < rowCells_.size(); ++i) {
    // Goes from the general to the specific: table, column, row, cell.
    CellFormat own = ofTable_;
    if (i < ofColumns_.size()) own.take(ofColumns_[i]);
    own.take(ofRow_);
    if (rowCells_[i].own) own.take(*rowCells_[i].own);
    if (own.hasValues()) rowCells_[i].own = std::make_shared<const CellFormat>(own);
    cells_.push_back(std::move(rowCells_[i]));
  }
  rowCells_.clear();
  // Otherwise a following row without a format would take over this one.
  ofRow_ = {};
}

// The same types have different meanings: group 93 is the number of linked rows within a cell, but
// the last row of a merged range after the format of the table.
void OdDbTable::ContentsReader::readOther(const OdResBuf& group) {
  constexpr int64_t most = 1 << 20;
  if (now_.isInCell) {
    if (group.type == 340) now_.link = idOf(group);
    if (group.type == 93) now_.linkRows = int(std::clamp<int64_t>(group.integer(), 1, most));
    if (group.type == 94) now_.linkColumns = int(std::clamp<int64_t>(group.integer(), 1, most));
    if (group.type == 96) now_.startsLink = group.integer() != 0;
  } else if (isLast_) {
    if (group.type == 91) merged_.push_back({int(group.integer()), 0, 0, 0});
    // Skips the number of ranges and anything else before the first one.
    if (merged_.empty()) return;
    if (group.type == 92) merged_.back().left = int(group.integer());
    if (group.type == 93) merged_.back().bottom = int(group.integer());
    if (group.type == 94) merged_.back().right = int(group.integer());
  }
}

void OdDbTable::ContentsReader::eachOf(const wchar_t* part, const std::function<void(const OdResBuf&)>& take) {
  const OdString last = OdString(part) + L"_END";
  // The text of the end mark is compared too, since all parts end with group 309. The position
  // stays on that mark.
  for (++at_; at_ < groups_.size() && !(groups_[at_].type == 309 && groups_[at_].text() == last); ++at_)
    take(groups_[at_]);
}

OdDbTable::ContentsReader::Size OdDbTable::ContentsReader::readSize(const wchar_t* part) {
  Size read;
  eachOf(part, [&](const OdResBuf& group) {
    // A name takes precedence over the number, whichever comes first: the number counts only while
    // there is no name, and a name replaces it.
    if (group.type == 90 && read.style.empty()) read.style = styleOf(group.integer());
    if (group.type == 300 && !group.text().empty()) read.style = shortName(group.text());
    if (group.type == 40) read.size = std::max(group.real(), tiny);
  });
  return read;
}

// Turns a number into a style name: built-in styles first, then none for 0, then the styles of the
// table's style.
OdString OdDbTable::ContentsReader::styleOf(int64_t id) const {
  for (const auto& [usual, name] : styleIds) {
    if (usual == id) return name;
  }
  if (!id) return {};
  if (style_) {
    for (const TableCellStyle& known : style_->cellStyles())
      if (known.id == id) return known.name;
  }
  return formatText(L"%d", id);  // .dwg files have the style after the table: readCompatibilityData finds the name
}

void OdDbTable::ContentsReader::take() {
  // The writer puts the style into the last group. It is used only if the table has none yet.
  if (groups_.back().type == 340 && !table_.style_) table_.style_ = idOf(groups_.back());
  table_.heights_ = std::move(heights_);
  table_.widths_ = std::move(widths_);
  table_.rowEnds_.clear();
  table_.rowStyles_ = std::move(rowStyles_);
  table_.columnStyles_ = std::move(columnStyles_);
  table_.cells_ = std::move(cells_);
  table_.links_.clear();
  // Links and merged ranges that reach beyond the last row or column are dropped.
  const auto isThere = [this](const CellRange& range) {
    return range.isGiven() && table_.has(range.bottom, range.right);
  };
  std::ranges::copy_if(links_, std::back_inserter(table_.links_), isThere, &Link::range);
  std::vector<CellRange> good;
  for (const CellRange& range : merged_) {
    // As in the grid, the first of two overlapping ranges is kept.
    const bool isFree = std::ranges::none_of(good, [&](const CellRange& other) { return other.meets(range); });
    if (isThere(range) && isFree) good.push_back(range);
  }
  table_.merge(good);
}

// ---- Second form for other programs (tables/compatibility_data.h) ----

namespace {

// Stores the field as a text with a single code if it has only one.
OdDbObjectId storeCellField(OdDbTable& table, int row, int column) {
  const TableContent content = table.contents(row, column).front();
  const OdString& code = content.field.code;
  // Takes everything from the first code to the end of the last one. For `A %<x>% B` that is
  // `%<x>%`, with `A ` before and ` B` after it.
  const size_t first = code.find(L"%<"), last = code.rfind(L">%");
  // Nothing is stored without a complete code, and the returned id is null.
  if (first == code.npos || last == code.npos || last < first) return {};
  OdString part(code.substr(first, last + 2 - first));
  // True only if the code uses shown numbers; `bare` is then the same code with stored numbers.
  if (OdString bare = part; bare.replace(asShown, L"")) {
    // Programs that use the stored numbers need a factor to get the shown result.
    const auto number = [&](const OdString& of) {
      return table.evaluate(row, column, {of, content.field.objects}).value.real();
    };
    ValueFormat format(content.value.getFormat());
    // If the stored numbers give 0.08 and the shown ones 8, the factor is 100. With a 0 on either
    // side no ratio can be found, and the format keeps its own factor.
    if (const double itself = number(bare), shown = number(part); itself != 0 && shown != 0)
      format.factor = shown / itself;
    part = withFormat(part, format.format());
  }
  return storeField(table, fieldKey + columnLetters(column) + std::to_wstring(row + 1),
                    {{{}, code.substr(0, first), {}, {}},
                     {part, content.shown, content.value, content.problem},
                     {{}, code.substr(last + 2), {}, {}}},
                    content.field.objects, content.field.moments);
}

}  // namespace

// Adds to a table read from the grid what its second form has beyond that, then loads its fields.
// `taken` is shared between calls, so that the same contents or field isn't used twice.
void OdDbTable::readCompatibilityData(std::unordered_set<const void*>& taken) {
  if (const OdResBufList breaks = breakGroupsOf(*this); !breaks.empty()) breaks_ = TableBreaks::fromGroups(breaks);
  if (const ProxyContent* contents = contentsEntryOf(*this); contents && taken.insert(contents).second) {
    // Read into a temporary table, so that this one stays intact if the contents are damaged or
    // have another size. It needs the style first, to find style names by number.
    OdDbTable other;
    other.style_ = style_;
    if (other.readContents(contents->groups) && other.numRows() == numRows() && other.numColumns() == numColumns()) {
      for (size_t i = 0; i < cells_.size(); ++i) {
        // Where the two differ, the grid takes precedence: a program that doesn't know the second form has changed it.
        const auto& mine = cells_[i].contents;
        auto& theirs = other.cells_[i].contents;
        // Several contents are accepted as they are, since the grid has at most one. Otherwise
        // both must have something, and plain values must show the same text.
        const bool isSame = theirs.size() > 1 ||
                            (!mine.empty() && !theirs.empty() &&
                             (mine.front().type != TableContent::kValue || mine.front().shown == theirs.front().shown));
        if (!isSame) theirs = mine;
        for (size_t k = 0; k < theirs.size() && k < mine.size(); ++k) {
          // The second form may lack the code of a field. The grid's content then replaces it,
          // because its `block` leads to the stored field.
          if (mine[k].type == TableContent::kField && theirs[k].field.isEmpty()) theirs[k] = mine[k];
        }
      }
      // Row heights and column widths aren't taken over, so those of the grid remain.
      cells_ = std::move(other.cells_);
      links_ = std::move(other.links_);
      rowStyles_ = std::move(other.rowStyles_);
      columnStyles_ = std::move(other.columnStyles_);
    }
  }
  const auto style = open<OdDbTableStyle>(style_);
  // Replaces a number that styleOf has left as text: a style named 12 gets the name of the one
  // with id 12. Names that the style knows stay.
  const auto findName = [&](OdString& name) {
    if (name.empty() || !style || style->cellStyle(name)) return;
    for (const TableCellStyle& known : style->cellStyles())
      if (name == formatText(L"%d", known.id)) name = known.name;
  };
  for (OdString& name : rowStyles_) findName(name);
  for (OdString& name : columnStyles_) findName(name);
  for (Cell& one : cells_) {
    findName(one.style);
    for (TableContent& content : one.contents) {
      if (content.type != TableContent::kField || !content.field.isEmpty()) continue;
      // Each stored field goes to the first cell that refers to it. Another cell with the same one
      // finds it taken and becomes a plain value below.
      if (taken.insert(content.block.stub()).second) content.field = storedField(content.block, content.shown);
      // The id of the field was there only until now; `block` must not be mistaken for a real
      // block later.
      content.block = {};
      if (content.field.isEmpty()) content.type = TableContent::kValue;
    }
  }
  std::ignore = makeBlock(*database());  // damaged files may refer to any block
}

// Brings the second form up to date. With `always` it is written even if the grid is sufficient.
void OdDbTable::writeCompatibilityData(bool always) {
  const bool isNeeded = always || needsContents();
  OdResBufList groups = isNeeded ? contentGroups(true) : OdResBufList();
  if (const ProxyContent* present = contentsEntryOf(*this)) {
    // Undo may have restored a table together with its older second form.
    const bool isBrokenAlike = TableBreaks::fromGroups(breakGroupsOf(*this)) == breaks_;
    // A second form that wasn't derived from this table's data is left alone, and so is one that
    // is already up to date.
    if (!present->isDerived || (present->groups == groups && isBrokenAlike)) return;
    dropOtherForms();
  }
  // Comes after the old form is dropped, so a table that no longer needs a second form doesn't
  // keep an outdated one.
  if (!isNeeded) return;
  for (int row = 0; row < numRows(); ++row) {
    for (int column = 0; column < numColumns(); ++column) {
      const auto& all = contents(row, column);
      if (all.empty() || all.front().type != TableContent::kField) continue;
      // writeGridCell later looks for the field under the name used here, so this has to be done
      // before the grid is written.
      storeCellField(*this, row, column);
    }
  }
  OdResBufList breaks = breaks_ != TableBreaks() ? breaks_.groups(labels(false), labels(true)) : OdResBufList();
  if (!breaks.empty()) {
    const std::vector<Piece> pieces = this->pieces();
    // The finished division follows for programs that don't compute it. fromGroups stops before
    // it, as it reads just the number of entries given earlier.
    breaks.emplace_back(90, int64_t(pieces.size()));
    for (const Piece& piece : pieces) {
      // Later pieces begin with the repeated top labels, so the first row of their own comes after
      // these. A piece with the rows 0 3 4 and one label starts at row 3.
      const int first = piece.rows[size_t(&piece != &pieces.front() && breaks_.repeatsTopLabels ? labels(false) : 0)];
      breaks.insert(breaks.end(), {{10, piece.place.asPoint()}, {90, first}, {90, piece.rows.back()}});
    }
    breaks.emplace_back(90, 0);
  }
  storeContents(*this, std::move(groups), numRows(), numColumns(), breaks);
}

// Removes the contents and the stored fields together, since both describe the same state of the
// table. Without a database or an extension dictionary there is nothing to remove.
void OdDbTable::dropOtherForms() {
  if (!database() || !extensionDictionary()) return;
  eraseEntry(*this, L"ACAD_XREC_ROUNDTRIP");
  eraseEntry(*this, L"ACAD_FIELD");
}
