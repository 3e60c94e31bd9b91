#include "tables/table.h"

#include <numeric>

#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/filer.h"
#include "database/id_mapping.h"
#include "entities/line.h"
#include "entities/mtext.h"
#include "geometry/plane.h"

ODRX_DEFINE(OdDbTable, OdDbBlockReference, L"ACAD_TABLE", L"ObjectDBX Classes", 1025)

namespace {

constexpr double tiny = 1e-6;
constexpr int kValueBegin = 301, kValueEnd = 304, kStyle = 342;

const OdResBuf* find(const OdResBufList& groups, int number) {
  // What lies in the value counts its own groups.
  for (const OdResBuf& group : groups) {
    if (group.type == number) return &group;
    if (group.type == kValueBegin) break;
  }
  return nullptr;
}

int64_t integer(const OdResBufList& groups, int number, int64_t fallback) {
  const OdResBuf* found = find(groups, number);
  return found ? found->integer(fallback) : fallback;
}

void setInteger(OdResBufList& groups, int number, int64_t value) {
  for (OdResBuf& group : groups) {
    if (group.type == number) return void(group = OdResBuf(number, value));
  }
}

void addValue(OdResBufList& groups, const OdString& text) {
  constexpr size_t longest = 250;
  groups.insert(groups.end(), {{kValueBegin, L"CELL_VALUE"}, {93, 2}, {90, 4}});
  size_t at = 0;
  for (; text.size() - at > longest; at += longest) groups.emplace_back(2, OdString(text.substr(at, longest)));
  groups.emplace_back(1, OdString(text.substr(at)));
  groups.insert(groups.end(), {{94, 0}, {300, L""}, {302, text}, {kValueEnd, L"ACVALUE_END"}});
}

OdResBufList emptyCell() {
  OdResBufList groups{{171, 1}, {172, 0}, {173, 0}, {174, 0},   {175, 1},
                      {176, 1}, {91, 0},  {178, 0}, {145, 0.0}, {92, 0}};
  addValue(groups, {});
  return groups;
}

// Contents of blocks change whatever layer they are on.
template <class T>
Opened<T> openForWrite(OdDbObjectId id) {
  return open<T>(id, OdDb::kForWrite, kOpenOnLockedLayer);
}

OdDbObjectIdArray contentsOf(const OdDbBlockTableRecord& block) {
  OdDbObjectIdArray ids;
  for (OdDbObjectId id : block.newIterator()) ids.append(id);
  return ids;
}

Opened<OdDbBlockTableRecord> newBlock(OdDbDatabase& drawing) {
  auto record = std::make_unique<OdDbBlockTableRecord>();
  record->setName(L"*T");
  return drawing.getBlockTable(OdDb::kForWrite)->add(std::move(record));
}

void addEdge(OdDbBlockTableRecord& block, double x1, double y1, double x2, double y2) {
  auto edge = std::make_unique<OdDbLine>(OdGePoint3d(x1, y1, 0), OdGePoint3d(x2, y2, 0));
  edge->setDatabaseDefaults(block.database());
  edge->setLayer(block.database()->getLayerZeroId());
  edge->setColorIndex(0);
  block.appendOdDbEntity(std::move(edge));
}

struct Margins {
  double across = 1.5, down = 1.5;
};
Margins marginsOf(const OdDbTable& table) {
  auto style = open<OdDbTableStyle>(table.tableStyle());
  return style ? Margins{style->horizontalMargin(), style->verticalMargin()} : Margins{};
}

}  // namespace

// ---- The grid ----

OdResult OdDbTable::setGrid(std::vector<double> heights, std::vector<double> widths) {
  if (blockTableRecord()) return eNotApplicable;
  if (heights.empty() || widths.empty()) return eInvalidInput;
  assertWriteEnabled();
  heights_ = std::move(heights);
  widths_ = std::move(widths);
  cells_.assign(heights_.size() * widths_.size(), emptyCell());
  head_ = {{90, 22}, {91, numRows()}, {92, numColumns()}, {93, 0}, {94, 0}, {95, 0}, {96, 0}};
  return eOk;
}

OdResult OdDbTable::mergeCells(int top, int left, int bottom, int right) {
  if (top < 0 || left < 0 || bottom < top || right < left || bottom >= numRows() || right >= numColumns()) {
    return eInvalidInput;
  }
  if (!canBeDrawnAnew()) return eNotApplicable;
  assertWriteEnabled();
  std::vector<Merged> areas = takeMerged();
  std::erase_if(areas, [&](const Merged& area) {
    return area.top <= bottom && area.bottom >= top && area.left <= right && area.right >= left;
  });
  areas.push_back({top, left, bottom, right});
  sizeChanged(areas);
  return eOk;
}

std::vector<OdDbTable::Merged> OdDbTable::takeMerged() {
  std::vector<Merged> areas;
  for (int row = 0; row < numRows(); ++row) {
    for (int column = 0; column < numColumns(); ++column) {
      const Merged area{row, column, row + rowsOf(row, column) - 1, column + columnsOf(row, column) - 1};
      if (area.bottom > row || area.right > column) areas.push_back(area);
      setInteger(cell(row, column), 173, 0);
      setInteger(cell(row, column), 175, 1);
      setInteger(cell(row, column), 176, 1);
    }
  }
  return areas;
}

void OdDbTable::merge(const std::vector<Merged>& areas) {
  for (const Merged& area : areas) {
    for (int row = area.top; row <= area.bottom; ++row) {
      for (int column = area.left; column <= area.right; ++column) {
        setInteger(cell(row, column), 173, row > area.top || column > area.left);
      }
    }
    setInteger(cell(area.top, area.left), 175, area.right - area.left + 1);
    setInteger(cell(area.top, area.left), 176, area.bottom - area.top + 1);
  }
}

void OdDbTable::sizeChanged(const std::vector<Merged>& areas) {
  merge(areas);
  setInteger(head_, 91, numRows());
  setInteger(head_, 92, numColumns());
  dropOtherForms();
  followStyle();
}

namespace {

void makeRoom(int& first, int& last, int at, int count) {
  if (first >= at) first += count;
  if (last >= at) last += count;
}

// False: nothing is left between them.
bool takeOut(int& first, int& last, int at, int count) {
  if (first >= at) first = std::max(at, first - count);
  if (last >= at) last = std::max(at - 1, last - count);
  return last >= first;
}

// A cell with the look of another one.
OdResBufList withoutText(const OdResBufList& like) {
  if (integer(like, 171, 1) != 1 || !find(like, 92)) return emptyCell();
  OdResBufList groups;
  for (const OdResBuf& group : like) {
    if (group.type == kValueBegin) break;
    if (group.type != 344) groups.push_back(group);
  }
  addValue(groups, {});
  return groups;
}

}  // namespace

OdResult OdDbTable::insertRows(int at, int count, int like) {
  if (at < 0 || at > numRows() || count < 1 || like < 0 || like >= numRows()) return eInvalidInput;
  if (!canBeDrawnAnew()) return eNotApplicable;
  assertWriteEnabled();
  std::vector<Merged> areas = takeMerged();
  for (Merged& area : areas) makeRoom(area.top, area.bottom, at, count);
  const size_t width = widths_.size();
  std::vector<Cell> row;
  for (int column = 0; column < numColumns(); ++column) row.push_back(withoutText(cell(like, column)));
  for (int i = 0; i < count; ++i) cells_.insert(cells_.begin() + ptrdiff_t(size_t(at) * width), row.begin(), row.end());
  const double height = rowHeight(like);
  heights_.insert(heights_.begin() + at, size_t(count), height);
  sizeChanged(areas);
  return eOk;
}

OdResult OdDbTable::insertColumns(int at, int count, int like) {
  if (at < 0 || at > numColumns() || count < 1 || like < 0 || like >= numColumns()) return eInvalidInput;
  if (!canBeDrawnAnew()) return eNotApplicable;
  assertWriteEnabled();
  std::vector<Merged> areas = takeMerged();
  for (Merged& area : areas) makeRoom(area.left, area.right, at, count);
  for (int row = numRows(); row--;) {
    const Cell added = withoutText(cell(row, like));
    cells_.insert(cells_.begin() + ptrdiff_t(size_t(row) * widths_.size()) + at, size_t(count), added);
  }
  const double width = columnWidth(like);
  widths_.insert(widths_.begin() + at, size_t(count), width);
  sizeChanged(areas);
  return eOk;
}

OdResult OdDbTable::deleteRows(int first, int count) {
  if (first < 0 || count < 1 || first + count > numRows() || count == numRows()) return eInvalidInput;
  if (!canBeDrawnAnew()) return eNotApplicable;
  assertWriteEnabled();
  std::vector<Merged> areas = takeMerged();
  std::erase_if(areas, [&](Merged& area) { return !takeOut(area.top, area.bottom, first, count); });
  const auto begin = cells_.begin() + ptrdiff_t(size_t(first) * widths_.size());
  cells_.erase(begin, begin + ptrdiff_t(size_t(count) * widths_.size()));
  heights_.erase(heights_.begin() + first, heights_.begin() + first + count);
  sizeChanged(areas);
  return eOk;
}

OdResult OdDbTable::deleteColumns(int first, int count) {
  if (first < 0 || count < 1 || first + count > numColumns() || count == numColumns()) return eInvalidInput;
  if (!canBeDrawnAnew()) return eNotApplicable;
  assertWriteEnabled();
  std::vector<Merged> areas = takeMerged();
  std::erase_if(areas, [&](Merged& area) { return !takeOut(area.left, area.right, first, count); });
  for (int row = numRows(); row--;) {
    const auto begin = cells_.begin() + ptrdiff_t(size_t(row) * widths_.size()) + first;
    cells_.erase(begin, begin + count);
  }
  widths_.erase(widths_.begin() + first, widths_.begin() + first + count);
  sizeChanged(areas);
  return eOk;
}

OdDbObjectId OdDbTable::tableStyle() const {
  const OdResBuf* style = find(head_, kStyle);
  OdDbObjectId id;
  return style && !style->name().isNull() ? id.setFromOldId(style->name().word[0]) : id;
}

OdResult OdDbTable::setTableStyle(OdDbObjectId style) {
  assertWriteEnabled();
  std::erase_if(head_, [](const OdResBuf& group) { return group.type == kStyle; });
  if (style) head_.insert(head_.begin(), OdResBuf(kStyle, ads_name{{style.asOldId(), 0}}));
  return eOk;
}

const OdDbTable::Cell* OdDbTable::cell(int row, int column) const {
  const bool exists = row >= 0 && column >= 0 && row < numRows() && column < numColumns();
  const size_t at = size_t(row) * widths_.size() + size_t(column);
  return exists && at < cells_.size() ? &cells_[at] : nullptr;
}

int OdDbTable::rowsOf(int row, int column) const {
  const Cell* groups = cell(row, column);
  return groups ? int(std::clamp<int64_t>(integer(*groups, 176, 1), 1, numRows() - row)) : 1;
}

int OdDbTable::columnsOf(int row, int column) const {
  const Cell* groups = cell(row, column);
  return groups ? int(std::clamp<int64_t>(integer(*groups, 175, 1), 1, numColumns() - column)) : 1;
}

bool OdDbTable::flowsUp() const {
  if (integer(head_, 93, 0) & 4) return integer(head_, 70, 0) == 1;
  auto style = open<OdDbTableStyle>(tableStyle());
  return style && style->flowsUp();
}

double OdDbTable::rowEdge(int row) const {
  const double height = std::accumulate(heights_.begin(), heights_.begin() + row, 0.0);
  return flowsUp() ? height : -height;
}

OdDbTable::Area OdDbTable::area(int row, int column) const {
  const int rows = rowsOf(row, column);
  const int columns = columnsOf(row, column);
  const double left = std::accumulate(widths_.begin(), widths_.begin() + column, 0.0);
  const double right = std::accumulate(widths_.begin() + column, widths_.begin() + column + columns, left);
  const double first = rowEdge(row), last = rowEdge(row + rows);
  return {left, std::max(first, last), right, std::min(first, last)};
}

OdGePoint3d OdDbTable::inBlock(const OdGePoint3d& world) const { return blockTransform().inverse() * world; }

bool OdDbTable::cellIn(const OdGePoint3d& point, int& row, int& column) const {
  for (row = 0; row < numRows(); ++row) {
    for (column = 0; column < numColumns(); ++column) {
      const Cell* groups = cell(row, column);
      if (groups && !integer(*groups, 173, 0) && area(row, column).holds(point)) return true;
    }
  }
  return false;
}

bool OdDbTable::cellAt(const OdGePoint3d& point, int& row, int& column) const {
  const OdGePoint3d local = inBlock(point);
  return std::abs(local.z) < tiny && cellIn(local, row, column);
}

// ---- Texts ----

bool OdDbTable::isBlockCell(int row, int column) const {
  const Cell* groups = cell(row, column);
  return groups && integer(*groups, 171, 1) == 2;
}

OdString OdDbTable::blockNameOf(int row, int column) const {
  const OdResBuf* block = isBlockCell(row, column) ? find(*cell(row, column), 340) : nullptr;
  OdDbObjectId id;
  return block ? nameOfObject(id.setFromOldId(block->name().word[0])) : OdString();
}

OdString OdDbTable::textString(int row, int column) const {
  const Cell* groups = cell(row, column);
  if (!groups || isBlockCell(row, column)) return {};
  OdString text, shown;
  for (const OdResBuf& group : *groups) {
    if (group.type == 1 || group.type == 2) text += group.text();
    if (group.type == 302) shown = group.text();
  }
  return text.empty() ? shown : text;
}

void OdDbTable::placeText(OdDbMText& text, int row, int column) const {
  const Area box = area(row, column);
  const Margins margin = marginsOf(*this);
  const int across = (text.attachment() - 1) % 3, down = (text.attachment() - 1) / 3;
  const double xs[] = {box.left + margin.across, (box.left + box.right) / 2, box.right - margin.across};
  const double ys[] = {box.top - margin.down, (box.top + box.bottom) / 2, box.bottom + margin.down};
  text.setLocation({xs[across], ys[down], 0});
}

std::unique_ptr<OdDbMText> OdDbTable::cellText(int row, int column) const {
  if (!cell(row, column)) return nullptr;
  const TableRowLook how = look(row, column);
  const Area box = area(row, column);
  auto text = std::make_unique<OdDbMText>();
  text->setDatabaseDefaults(tableStyle() ? tableStyle().database() : database());
  text->setColorIndex(how.color);
  text->setAttachment(OdDbMText::AttachmentPoint(how.alignment));
  text->setTextHeight(how.textHeight);
  if (how.textStyle) text->setTextStyle(how.textStyle);
  text->setWidth(std::max(box.right - box.left - 2 * marginsOf(*this).across, tiny));
  text->setContents(textString(row, column));
  placeText(*text, row, column);
  return text;
}

// ---- Looks ----

OdDbTableStyle::RowKind OdDbTable::kindOf(int row) const {
  auto style = open<OdDbTableStyle>(tableStyle());
  const int64_t own = integer(head_, 93, 0);
  const auto has = [&](int bit, int group, bool usual) {
    if (!(own & bit)) return usual;
    auto found = std::find_if(head_.rbegin(), head_.rend(), [&](auto& item) { return item.type == group; });
    return found == head_.rend() || !found->integer();
  };
  const int titles = has(1, 280, !style || style->hasTitle());
  const int headers = has(2, 281, !style || style->hasHeader());
  if (row < titles) return OdDbTableStyle::kTitle;
  return row < titles + headers ? OdDbTableStyle::kHeader : OdDbTableStyle::kData;
}

static TableRowLook usualLook(const OdDbTable& table, int row) {
  auto style = open<OdDbTableStyle>(table.tableStyle());
  return style ? style->look(table.kindOf(row)) : OdDbTableStyle({}, false).look(table.kindOf(row));
}

static OdDbObjectId textStyleNamed(const OdDbObjectId& near, const OdString& name) {
  const OdDbDatabase* drawing = near.database();
  return drawing ? drawing->getSymbolTable(drawing->getTextStyleTableId())->getAt(name) : OdDbObjectId();
}

TableRowLook OdDbTable::look(int row, int column) const {
  TableRowLook look = usualLook(*this, row);
  const Cell* groups = cell(row, column);
  if (!groups) return look;
  look.alignment = int(std::clamp<int64_t>(integer(*groups, 170, look.alignment), 1, 9));
  look.color = int(std::clamp<int64_t>(integer(*groups, 64, look.color), 0, 256));
  if (const OdResBuf* height = find(*groups, 140); height && height->real() > 0) look.textHeight = height->real();
  if (const OdResBuf* style = find(*groups, 7)) {
    if (const OdDbObjectId found = textStyleNamed(blockTableRecord(), style->text())) look.textStyle = found;
  }
  return look;
}

OdResult OdDbTable::setLook(int row, int column, const TableRowLook& look) {
  if (!std::as_const(*this).cell(row, column)) return eInvalidInput;
  assertWriteEnabled();
  Cell& groups = cell(row, column);
  const TableRowLook usual = usualLook(*this, row);
  const struct {
    int bit, group;
    bool isOwn;
    OdResBuf::Value value;
  } values[] = {{1, 170, look.alignment != usual.alignment, int64_t(look.alignment)},
                {8, 64, look.color != usual.color, int64_t(look.color)},
                {0x10, 7, look.textStyle != usual.textStyle, nameOfObject(look.textStyle)},
                {0x20, 140, look.textHeight != usual.textHeight, look.textHeight}};
  const int flags = find(groups, 177) ? 177 : 91;  // by the version of the file
  int64_t bits = integer(groups, flags, 0);
  for (const auto& value : values) {
    std::erase_if(groups, [&](const OdResBuf& group) { return group.type == value.group; });
    bits = value.isOwn ? bits | value.bit : bits & ~int64_t(value.bit);
    if (!value.isOwn) continue;
    // They stand in the order of their bits, before what the cell holds.
    constexpr int order[] = {170, 283, 63,  64,  7,  140, 69,  279, 289, 65, 275,
                             285, 66,  276, 286, 68, 278, 288, 92,  301, 2,  1};
    const auto rank = [&](int group) {
      return std::find(std::begin(order), std::end(order), group) - std::begin(order);
    };
    const auto at = std::find_if(groups.begin(), groups.end(), [&](const OdResBuf& group) {
      return rank(group.type) < std::ssize(order) && rank(group.type) > rank(value.group);
    });
    groups.insert(at, OdResBuf(value.group, value.value));
  }
  setInteger(groups, flags, bits);
  dropOtherForms();
  refreshText(row, column);
  return eOk;
}

// Puts a text in the place of the one that the block shows for this cell.
void OdDbTable::refreshText(int row, int column) {
  if (!blockTableRecord() || isBlockCell(row, column) || textString(row, column).empty()) return;
  auto block = openForWrite<OdDbBlockTableRecord>(ownBlock());
  if (!block) return;
  for (OdDbObjectId id : contentsOf(*block)) {
    auto old = openForWrite<OdDbMText>(id);
    if (old && area(row, column).holds(old->location())) old->erase();
  }
  block->appendOdDbEntity(cellText(row, column));
}

OdResult OdDbTable::unmergeCells(int row, int column) {
  const Cell* first = std::as_const(*this).cell(row, column);
  if (!first || integer(*first, 173, 0)) return eInvalidInput;
  if (cells_.size() != heights_.size() * widths_.size()) return eNotApplicable;  // of a damaged file
  const int bottom = row + rowsOf(row, column) - 1;
  const int right = column + columnsOf(row, column) - 1;
  if (bottom == row && right == column) return eOk;
  assertWriteEnabled();
  const Area all = area(row, column);
  for (int r = row; r <= bottom; ++r) {
    for (int c = column; c <= right; ++c) {
      setInteger(cell(r, c), 173, 0);
      setInteger(cell(r, c), 175, 1);
      setInteger(cell(r, c), 176, 1);
    }
  }
  dropOtherForms();
  auto block = openForWrite<OdDbBlockTableRecord>(ownBlock());
  if (!block) return eOk;
  for (OdDbObjectId id : contentsOf(*block)) {
    auto text = openForWrite<OdDbMText>(id);
    if (text && all.holds(text->location())) text->erase();
  }
  for (int r = row; r <= bottom; ++r) {
    for (int c = column; c <= right; ++c) {
      const Area box = area(r, c);
      if (r < bottom) addEdge(*block, box.left, rowEdge(r + 1), box.right, rowEdge(r + 1));
      if (c < right) addEdge(*block, box.right, box.top, box.right, box.bottom);
    }
  }
  if (!textString(row, column).empty()) block->appendOdDbEntity(cellText(row, column));
  return eOk;
}

OdResult OdDbTable::setTextString(int row, int column, const OdString& text) {
  if (!std::as_const(*this).cell(row, column) || isBlockCell(row, column)) return eInvalidInput;
  assertWriteEnabled();
  Cell& groups = cell(row, column);
  const auto value = std::find_if(groups.begin(), groups.end(), [](auto& group) { return group.type == kValueBegin; });
  const bool hasValue = value != groups.end();
  groups.erase(value, groups.end());
  std::erase_if(groups, [](const OdResBuf& group) { return group.type == 1 || group.type == 2 || group.type == 344; });
  if (!hasValue && !find(groups, 92)) groups.emplace_back(92, 0);
  addValue(groups, text);
  dropOtherForms();
  if (!blockTableRecord()) return eOk;

  auto block = openForWrite<OdDbBlockTableRecord>(ownBlock());
  if (!block) return block.status();
  Opened<OdDbMText> shown;
  for (OdDbObjectId id : contentsOf(*block)) {
    auto old = openForWrite<OdDbMText>(id);
    if (old && area(row, column).holds(old->location())) {
      shown = std::move(old);
      break;
    }
  }
  if (shown) {
    shown->setContents(text);
  } else if (!text.empty()) {
    shown = block->appendOdDbEntity(cellText(row, column));
  }
  if (!shown) return eOk;
  if (text.empty()) return shown->erase();
  const Area box = area(row, column);
  const double missing = shown->actualHeight() + 2 * marginsOf(*this).down - (box.top - box.bottom);
  shown = {};
  if (missing > tiny) {
    const int rows = rowsOf(row, column);
    growRow(*block, row + rows - 1, missing);
  }
  return eOk;
}

// ---- The block ----

OdResult OdDbTable::makeBlock(OdDbDatabase& drawing) {
  if (blockTableRecord() || cells_.empty()) return eNotApplicable;
  auto block = newBlock(drawing);
  if (!block) return block.status();
  draw(*block);
  return setBlockTableRecord(block->objectId());
}

void OdDbTable::draw(OdDbBlockTableRecord& block) const {
  // Each cell brings its lower and right edge; the outline has the others.
  for (int row = 0; row < numRows(); ++row) {
    for (int column = 0; column < numColumns(); ++column) {
      if (integer(*cell(row, column), 173, 0)) continue;
      const Area box = area(row, column);
      addEdge(block, box.left, box.bottom, box.right, box.bottom);
      addEdge(block, box.right, box.top, box.right, box.bottom);
      if (!textString(row, column).empty()) block.appendOdDbEntity(cellText(row, column));
    }
  }
  const double width = std::accumulate(widths_.begin(), widths_.end(), 0.0);
  addEdge(block, 0, 0, width, 0);
  addEdge(block, 0, 0, 0, rowEdge(numRows()));
}

bool OdDbTable::canBeDrawnAnew() const {
  if (cells_.size() != heights_.size() * widths_.size()) return false;  // of a damaged file
  auto block = open<OdDbBlockTableRecord>(blockTableRecord());
  if (!block) return true;
  const OdDbObjectIdArray contents = contentsOf(*block);
  return std::all_of(contents.begin(), contents.end(), [](OdDbObjectId id) {
    return id.objectClass() == OdDbLine::desc() || id.objectClass() == OdDbMText::desc();
  });
}

// A block with more than lines and texts comes from elsewhere: only its texts are made anew.
void OdDbTable::followStyle() {
  if (!blockTableRecord()) return;
  assertWriteEnabled();
  const bool isOwn = canBeDrawnAnew();
  auto block = openForWrite<OdDbBlockTableRecord>(ownBlock());
  if (!block) return;
  const OdDbObjectIdArray old = contentsOf(*block);
  if (isOwn) {
    for (OdDbObjectId id : old) openForWrite<OdDbEntity>(id)->erase();
    for (int row = 0; row < numRows(); ++row) {
      for (int column = 0; column < numColumns(); ++column) {
        if (rowsOf(row, column) > 1 || textString(row, column).empty()) continue;
        double& height = heights_[size_t(row)];
        height = std::max(height, cellText(row, column)->actualHeight() + 2 * marginsOf(*this).down);
      }
    }
    return draw(*block);
  }
  block.close();
  for (int row = 0; row < numRows(); ++row) {
    for (int column = 0; column < numColumns(); ++column) refreshText(row, column);
  }
}

// Copies of a table show the same block until one of them changes.
OdDbObjectId OdDbTable::ownBlock() {
  OdDbObjectIdArray contents;
  OdGePoint3d origin;
  {
    auto block = open<OdDbBlockTableRecord>(blockTableRecord());
    if (!block || block->getBlockReferenceIds().length() < 2) return blockTableRecord();
    contents = contentsOf(*block);
    origin = block->origin();
  }
  OdDbObjectId copy;
  {
    auto block = newBlock(*blockTableRecord().database());
    if (!block) return {};
    block->setOrigin(origin);
    copy = block->objectId();
  }
  OdDbIdMapping mapping;
  if (!contents.isEmpty() && copy.database()->deepCloneObjects(contents, copy, mapping) != eOk) return {};
  setBlockTableRecord(copy);
  return copy;
}

void OdDbTable::growRow(OdDbBlockTableRecord& block, int row, double by) {
  const double edge = rowEdge(row + 1), shift = flowsUp() ? by : -by;
  const auto isBehind = [&](double y) { return flowsUp() ? y > edge - tiny : y < edge + tiny; };
  const OdGeVector3d move(0, shift, 0);
  std::vector<std::pair<OdDbObjectId, std::pair<int, int>>> texts;
  for (OdDbObjectId id : contentsOf(block)) {
    auto entity = openForWrite<OdDbEntity>(id);
    if (auto* line = castTo<OdDbLine>(entity.get())) {
      const OdGePoint3d start = line->startPoint(), end = line->endPoint();
      if (isBehind(start.y)) line->setStartPoint(start + move);
      if (isBehind(end.y)) line->setEndPoint(end + move);
    } else if (auto* text = castTo<OdDbMText>(entity.get())) {
      int textRow, column;
      if (cellIn(text->location(), textRow, column)) texts.push_back({id, {textRow, column}});
    } else if (OdGeExtents3d box; entity && !entity->getGeomExtents(box)) {
      if (isBehind(flowsUp() ? box.minPoint.y : box.maxPoint.y)) entity->transformBy(OdGeMatrix3d::translation(move));
    }
  }
  heights_[size_t(row)] += by;
  for (const auto& [id, place] : texts) placeText(*openForWrite<OdDbMText>(id), place.first, place.second);
}

// Other programs keep the contents a second time, and trust that more than the cells.
void OdDbTable::dropOtherForms() {
  auto dictionary = open<OdDbDictionary>(extensionDictionary(), OdDb::kForWrite);
  if (!dictionary) return;
  const OdDbObjectId other = dictionary->getAt(L"ACAD_XREC_ROUNDTRIP");
  if (auto record = open<OdDbObject>(other, OdDb::kForWrite)) record->erase();
  if (other) dictionary->remove(other);
}

// A mirrored table takes the mirrored place, but its texts can still be read.
OdResult OdDbTable::subTransformBy(const OdGeMatrix3d& matrix) {
  if (OdResult result = OdDbBlockReference::subTransformBy(matrix)) return result;
  if (scaleFactors().sx * scaleFactors().sy >= 0) return eOk;
  const double width = std::accumulate(widths_.begin(), widths_.end(), 0.0);
  return setBlockTransform(blockTransform() *
                           OdGeMatrix3d::mirroring(OdGePlane({width / 2, 0, 0}, OdGeVector3d::kXAxis)));
}

// ---- Groups ----

OdResult OdDbTable::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbBlockReference::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbTable");
  bool isPlaced = false;
  for (const OdResBuf& group : head_) {
    if (group.type == 90 && !isPlaced) {
      filer.wrObjectId(343, blockTableRecord());
      const OdGeVector3d along(std::cos(rotation()), std::sin(rotation()), 0);
      filer.wrVector3d(11, OdGeMatrix3d::planeToWorld(normal()) * along);
      isPlaced = true;
    }
    filer.wrResBuf(group);
  }
  for (double height : heights_) filer.wrDouble(141, height);
  for (double width : widths_) filer.wrDouble(142, width);
  for (const Cell& groups : cells_) filer.wrResBufs(groups);
  return eOk;
}

OdResult OdDbTable::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbBlockReference::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbTable")) return eBadDxfSequence;
  head_.clear();
  heights_.clear();
  widths_.clear();
  cells_.clear();
  while (int group = filer.nextItem()) {
    if (group == 171) cells_.emplace_back();
    if (!cells_.empty()) {
      filer.rdResBufs(cells_.back());
    } else if (group == 141) {
      heights_.push_back(filer.rdDouble());
    } else if (group == 142) {
      widths_.push_back(filer.rdDouble());
    } else if (group == 11) {
      const OdGeVector3d along = OdGeMatrix3d::worldToPlane(normal()) * filer.rdVector3d();
      if (along.length() > tiny) setRotation(std::atan2(along.y, along.x));
    } else if (group != 343) {
      filer.rdResBufs(head_);
    }
  }
  return eOk;
}
