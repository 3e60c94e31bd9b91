// Layout of the cell contents, and the block with the graphics of a table.
#include <map>
#include <numeric>
#include <set>

#include "blocks/attribute.h"
#include "blocks/block_contents.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/external_references.h"
#include "database/id_mapping.h"
#include "database/styles/layer_record.h"
#include "entities/facts.h"
#include "entities/line.h"
#include "entities/mtext.h"
#include "entities/solid.h"
#include "graphics/draw.h"
#include "graphics/text_layout.h"
#include "tables/table.h"

namespace {

// Tolerance for lengths and z values. It is also the lower limit for the room inside a cell, which
// keeps widths and scale factors above zero when the margins are larger than the cell.
constexpr double tiny = 1e-6;

// Objects in the block may change even if their layer is locked.
template <class T>
Opened<T> openForWrite(OdDbObjectId id) {
  return open<T>(id, OdDb::kForWrite, kOpenOnLockedLayer);
}

// Collects the ids first, so that updateBlock() can append and erase objects, and ownBlock() can
// close the block, without an iterator still running over it.
OdDbObjectIdArray contentsOf(const OdDbBlockTableRecord& block) {
  OdDbObjectIdArray ids;
  for (OdDbObjectId id : block.newIterator()) ids.append(id);
  return ids;
}

Opened<OdDbBlockTableRecord> newBlock(OdDbDatabase& drawing) {
  auto record = std::make_unique<OdDbBlockTableRecord>();
  // The asterisk makes the block anonymous. makeBlock() and subErase() test isAnonymous() to tell
  // a table's own graphics from a named block.
  record->setName(L"*T");
  return drawing.getBlockTable(OdDb::kForWrite)->add(std::move(record));
}

// Objects in the block take layer and colour from the table, unless they have their own.
template <class T>
std::unique_ptr<T> inBlock(std::unique_ptr<T> entity, OdDbDatabase* drawing, const OdCmColor& color) {
  // Must come first, because it fills in the current settings of the drawing, which the next lines
  // replace. Layer 0 with line weight and linetype by layer makes the object follow the layer of
  // the table. Without a drawing, layer and linetype are left alone.
  entity->setDatabaseDefaults(drawing);
  if (drawing) entity->setLayer(drawing->getLayerZeroId());
  entity->setColor(color);
  entity->setLinetypeScale(1);
  entity->setLineWeight(OdDb::kLnWtByLayer);
  if (drawing) entity->setLinetype(drawing->getLinetypeByLayerId());
  return entity;
}

// Decides whether updateBlock() may leave an object untouched. The classes are compared first,
// since the static casts below rely on both objects having the same one. Types other than lines,
// solids and multiline text count as different.
bool looksSame(const OdDbEntity& a, const OdDbEntity& b) {
  if (a.isA() != b.isA() || a.color() != b.color() || a.layerId() != b.layerId()) return false;
  if (auto* line = castTo<OdDbLine>(static_cast<const OdRxObject*>(&a))) {
    const auto& other = static_cast<const OdDbLine&>(b);
    return line->startPoint().isEqualTo(other.startPoint()) && line->endPoint().isEqualTo(other.endPoint()) &&
           a.lineWeight() == b.lineWeight() && a.linetypeId() == b.linetypeId();
  }
  if (auto* fill = castTo<OdDbSolid>(static_cast<const OdRxObject*>(&a))) {
    bool isSame = true;
    for (int i = 0; i < 4; ++i) {
      OdGePoint3d p, q;
      fill->getPointAt(i, p);
      static_cast<const OdDbSolid&>(b).getPointAt(i, q);
      isSame &= p.isEqualTo(q);
    }
    return isSame;
  }
  auto* text = castTo<OdDbMText>(static_cast<const OdRxObject*>(&a));
  if (!text) return false;
  const auto& other = static_cast<const OdDbMText&>(b);
  // Points are compared with a tolerance but sizes exactly. A tiny difference in size merely
  // causes one more copy of the text.
  return text->contents() == other.contents() && text->location().isEqualTo(other.location()) &&
         text->width() == other.width() && text->textHeight() == other.textHeight() &&
         text->textStyle() == other.textStyle() && text->attachment() == other.attachment() &&
         text->rotation() == other.rotation();
}

}  // namespace

// ---- Places ----

double OdDbTable::rowEdge(int row) const {
  // The running sums are rebuilt only if the number of rows differs. Code that changes a height
  // but not the number of rows must therefore clear rowEnds_, or the old edges stay in use.
  if (rowEnds_.size() != heights_.size()) {
    rowEnds_.resize(heights_.size());
    std::partial_sum(heights_.begin(), heights_.end(), rowEnds_.begin());
  }
  // Edge number `row` lies above that row, and numRows() gives the far end of the table. With
  // heights 5, 3 and 4 the sums are 5, 8 and 12, so edge 2 is at -8 in a table that flows down.
  const double height = row ? rowEnds_[size_t(row) - 1] : 0;
  return flowsUp() ? height : -height;
}

// Rectangle of a cell, or of the whole merged range it belongs to, in table coordinates and as if
// the table weren't broken into pieces. Callers add the shift of the piece themselves.
OdDbTable::Area OdDbTable::area(int row, int column) const {
  const CellRange range = mergedRange(row, column);
  const double left = std::accumulate(widths_.begin(), widths_.begin() + range.left, 0.0);
  // Starts the sum at `left`: with widths 10, 20 and 30 and a range over the last two columns,
  // left is 10 and right is 60.
  const double right = std::accumulate(widths_.begin() + range.left, widths_.begin() + range.right + 1, left);
  const double first = rowEdge(range.top), last = rowEdge(range.bottom + 1);
  // The larger y becomes the top whichever way the table flows, so margins and alignment need no
  // special case.
  return {left, std::max(first, last), right, std::min(first, last)};
}

// Expects a point in table coordinates and ignores its z. For a merged range it returns the top
// left cell. Row and column stay unchanged if nothing is hit.
bool OdDbTable::cellIn(const OdGePoint3d& point, int& row, int& column) const {
  const auto find = [](int count, auto&& size, double at) {
    for (int i = 0; at >= 0 && i < count; ++i) {
      // A point on an edge belongs to the cell before it. With widths 10 and 20, 10 gives column
      // 0, while 15 leaves 5 after the first column and gives column 1. Negative distances find
      // nothing.
      if (at <= size(i)) return i;
      at -= size(i);
    }
    return -1;
  };
  for (const Piece& piece : pieces()) {
    const OdGePoint3d local = point - piece.place;
    const int c = find(
        numColumns(), [&](int i) { return columnWidth(i); }, local.x);
    const int r = find(
        int(piece.rows.size()), [&](int i) { return rowHeight(piece.rows[size_t(i)]); },
        flowsUp() ? local.y : -local.y);
    if (r < 0 || c < 0) continue;
    // `r` counts within the piece and has to be translated to a row of the table first.
    const CellRange range = mergedRange(piece.rows[size_t(r)], c);
    row = range.top;
    column = range.left;
    return true;
  }
  return false;
}

// Finds the cell seen at a point: the point is moved along the line of sight until it meets the
// plane of the table, so it may lie in front of the table or behind it.
bool OdDbTable::cellAt(const OdGePoint3d& point, const OdGeVector3d& sight, int& row, int& column) const {
  const OdGeMatrix3d toTable = blockTransform().inverse();
  const OdGePoint3d local = toTable * point;
  const OdGeVector3d along = toTable * sight;
  if (std::abs(local.z) < tiny) return cellIn(local, row, column);
  if (std::abs(along.z) < tiny) return false;  // seen edge-on
  // Makes z zero. From (1, 2, 6) with direction (0.5, 0, -2) the quotient is -3, and the result is
  // (2.5, 2, 0).
  return cellIn(local - along * (local.z / along.z), row, column);
}

static bool isVisible(const OdDbEntity& entity) {
  const auto layer = open<OdDbLayerTableRecord>(entity.layerId());
  // An object whose layer can't be opened counts as visible.
  return entity.visibility() == OdDb::kVisible && (!layer || (!layer->isOff() && !layer->isFrozen()));
}

bool tableCellAt(OdDbObjectId space, const OdGePoint3d& point, const OdGeVector3d& sight, OdDbObjectId& table, int& row,
                 int& column) {
  // The search goes on after a hit, so where tables overlap, the last one in the block wins. The
  // output arguments are written only on a hit.
  bool isFound = false;
  auto block = open<OdDbBlockTableRecord>(space);
  if (!block) return false;
  for (OdDbObjectId id : block->newIterator()) {
    int r, c;
    // Compares the class exactly and before opening, which saves opening the other objects in the
    // block.
    if (id.objectClass() != OdDbTable::desc()) continue;
    const auto each = open<OdDbTable>(id);
    if (isVisible(*each) && each->cellAt(point, sight, r, c)) {
      table = id;
      row = r;
      column = c;
      isFound = true;
    }
  }
  return isFound;
}

// Appends the corners in world coordinates, row by row: top left, top right, bottom left, bottom
// right. This isn't the order of an outline. Points already in the array are kept.
OdResult OdDbTable::getCellExtents(int row, int column, OdGePoint3dArray& corners) const {
  if (!has(row, column)) return eInvalidInput;
  const Area box = area(row, column);
  // area() ignores breaks, so the shift of the range's top row is applied before the
  // transformation of the table.
  const OdGeMatrix3d toWorld = blockTransform() * OdGeMatrix3d::translation(shiftOf(mergedRange(row, column).top));
  for (double y : {box.top, box.bottom}) {
    for (double x : {box.left, box.right}) corners.append(toWorld * OdGePoint3d(x, y, 0));
  }
  return eOk;
}

// ---- Contents ----

struct OdDbTable::Placed {
  std::unique_ptr<OdDbEntity> entity;
  // Measured extents, used to arrange several contents. They remain 0 for a single text, which
  // place() returns without measuring it.
  double width = 0, height = 0;
  OdGePoint3d corner;  // its top left corner before it is moved into place
};

// Builds the text of content k at its final place in an unbroken table, in table coordinates.
// Returns null for a cell outside the table. place() overrides the position if the cell has
// several contents.
std::unique_ptr<OdDbMText> OdDbTable::cellText(int row, int column, int k) const {
  if (!has(row, column)) return nullptr;
  const CellFormat look = format(row, column, k);
  const Area box = area(row, column);
  OdDbDatabase* drawing = style_ ? style_.database() : database();
  auto text = inBlock(std::make_unique<OdDbMText>(), drawing, look.color);
  text->setAttachment(OdDbMText::AttachmentPoint(look.alignment));
  text->setTextHeight(look.textHeight);
  if (look.textStyle) text->setTextStyle(look.textStyle);
  const double across = box.right - box.left - look.margins[CellFormat::kLeft] - look.margins[CellFormat::kRight];
  // The width of a text limits its lines along their own direction. If they run more up than
  // across, the width of the cell is the wrong limit and none is set.
  const bool isUpright = std::abs(std::sin(look.rotation)) > std::abs(std::cos(look.rotation));
  // A width of 0 would turn off line wrapping, so a cell narrower than its margins gets a tiny
  // width instead.
  if (!isUpright) text->setWidth(std::max(across, tiny));
  text->setContents(textString(row, column, k));
  if (look.rotation != 0) text->setRotation(look.rotation);
  const double xs[] = {box.left + look.margins[CellFormat::kLeft], 0, box.right - look.margins[CellFormat::kRight]};
  const double ys[] = {box.top - look.margins[CellFormat::kTop], 0, box.bottom + look.margins[CellFormat::kBottom]};
  // Alignments count from 1 to 9, row by row from the top left. Alignment 6 gives i = 2 and j = 1:
  // right edge, middle height. The zeros in the middle of xs and ys are never read, because
  // centred text uses the middle of the cell without margins.
  const int i = (look.alignment - 1) % 3, j = (look.alignment - 1) / 3;
  text->setLocation({i == 1 ? (box.left + box.right) / 2 : xs[i], j == 1 ? (box.top + box.bottom) / 2 : ys[j], 0});
  return text;
}

// Unlike cellText(), returns the text in world coordinates, with the shift of its piece applied.
// The index -1 stands for no particular content.
std::unique_ptr<OdDbMText> OdDbTable::emptyText(int row, int column) const {
  constexpr int none = -1;
  auto text = cellText(row, column, none);
  if (text) text->transformBy(blockTransform() * OdGeMatrix3d::translation(shiftOf(mergedRange(row, column).top)));
  return text;
}

static std::unique_ptr<OdDbBlockReference> blockIn(const TableContent& content, double across, double down,
                                                   OdDbDatabase* drawing, OdDbObjectId picture) {
  const auto block = openToShow(content.block, picture);
  if (!block) return nullptr;
  // Builds the whole reference for a given scale. It is a function because fitting needs two
  // passes, one to measure and one with the final scale, and the attributes take their place from
  // the transformation of the reference at the moment they are created.
  const auto scaled = [&](double scale) {
    auto reference = inBlock(std::make_unique<OdDbBlockReference>(OdGePoint3d(), content.block), drawing,
                             OdCmEntityColor::fromIndex(0));
    // Set before measuring, so that a rotated block is fitted by the extents it really has in the
    // cell.
    reference->setRotation(content.rotation);
    reference->setScaleFactors({scale, scale, scale});
    for (OdDbObjectId id : block->newIterator()) {
      auto definition = open<OdDbAttributeDefinition>(id);
      // Constant attributes are drawn as part of the block itself and get no attribute of their
      // own.
      if (!definition || definition->isConstant()) continue;
      auto attribute = std::make_unique<OdDbAttribute>();
      attribute->setAttributeFromBlock(definition.get(), reference->blockTransform());
      for (const auto& [known, text] : content.attributes) {
        if (known == id) attribute->setTextString(text);
      }
      reference->appendAttribute(std::move(attribute));
    }
    return reference;
  };
  // A block that fits its cell is measured at scale 1, whatever scale is stored. Scales of zero or
  // less count as 1, too.
  auto reference = scaled(content.fitsCell || content.scale <= 0 ? 1 : content.scale);
  OdGeExtents3d box;
  // A result other than eOk means that there are no extents, as in an empty block. The reference
  // then stays at scale 1.
  if (!content.fitsCell || reference->getGeomExtents(box)) return reference;
  const OdGeVector3d size = box.maxPoint - box.minPoint;
  if (size.x <= tiny && size.y <= tiny) return reference;
  // The smaller ratio keeps the block inside in both directions: 60 by 40 in a room of 30 by 10
  // gives 0.5 and 0.25, so 0.25 is used. A flat block, such as one horizontal line, takes the
  // ratio of its other direction, which avoids a division by zero.
  return scaled(
      std::min(size.x > tiny ? across / size.x : down / size.y, size.y > tiny ? down / size.y : across / size.x));
}

// Several contents are arranged in lines: one below another, side by side, or as many per line as fit.
std::vector<OdDbTable::Placed> OdDbTable::place(int row, int column) const {
  // Works in two steps: each content is created near the origin and measured, then the results are
  // grouped into lines and moved into the cell. Contents without graphics are dropped and take no
  // room.
  std::vector<Placed> placed;
  const auto& all = contents(row, column);
  if (all.empty()) return placed;
  const CellFormat look = format(row, column);
  const Area box = area(row, column);
  const double across =
      std::max(box.right - box.left - look.margins[CellFormat::kLeft] - look.margins[CellFormat::kRight], tiny);
  const double down =
      std::max(box.top - box.bottom - look.margins[CellFormat::kTop] - look.margins[CellFormat::kBottom], tiny);
  OdDbDatabase* drawing = style_ ? style_.database() : database();
  for (size_t k = 0; k < all.size(); ++k) {
    Placed one;
    if (all[k].type == TableContent::kBlock) {
      // A copy, because a rotation set for the cell replaces the rotation of the block here
      // without changing the stored content.
      TableContent block = all[k];
      if (look.own & CellFormat::kRotation) block.rotation = look.rotation;
      // Blocks that fit the cell share the room in the direction they are arranged in: three
      // stacked blocks in 30 units of height get 10 each. In flow layout each may use the full
      // room.
      one.entity =
          blockIn(block, across / (look.layout == CellFormat::kSideBySide ? double(all.size()) : 1),
                  down / (look.layout == CellFormat::kStacked ? double(all.size()) : 1), drawing, blockTableRecord());
    } else if (!all[k].shown.empty()) {
      auto text = cellText(row, column, int(k));
      if (all.size() > 1) {
        // With several contents the alignment applies to the group, so each text starts at the
        // origin and is moved later by its measured corner.
        text->setAttachment(OdDbMText::kTopLeft);
        text->setLocation({});
      }
      one.entity = std::move(text);
    }
    OdGeExtents3d size;
    if (!one.entity) continue;
    // cellText() has already aligned a single text, so it skips the arrangement below. A single
    // block goes through it as a line of one.
    if (one.entity->isA() == OdDbMText::desc() && all.size() == 1) {  // positioned by its insertion point
      placed.push_back(std::move(one));
      return placed;
    }
    if (one.entity->getGeomExtents(size)) continue;
    one.width = size.maxPoint.x - size.minPoint.x;
    one.height = size.maxPoint.y - size.minPoint.y;
    one.corner = {size.minPoint.x, size.maxPoint.y, 0};
    placed.push_back(std::move(one));
  }
  struct Line {
    // A line is a run of neighbouring entries in `placed`, given by the index of the first and
    // their number.
    size_t first, count;
    double width, height;
  };
  std::vector<Line> lines;
  for (size_t i = 0; i < placed.size(); ++i) {
    const double gap = look.margins[CellFormat::kAcross];
    const bool goesOn =
        !lines.empty() &&
        (look.layout == CellFormat::kSideBySide ||
         (look.layout == CellFormat::kFlow && lines.back().width + gap + placed[i].width <= across + tiny));
    // Starting at -gap cancels the gap added for the first entry. Widths 10 and 20 with gap 2 give
    // -2 + 12 + 22 = 32, one gap for two entries. The total height below uses the same trick.
    if (!goesOn) lines.push_back({i, 0, -gap, 0});
    ++lines.back().count;
    lines.back().width += gap + placed[i].width;
    lines.back().height = std::max(lines.back().height, placed[i].height);
  }
  double total = -look.margins[CellFormat::kDown];
  for (const Line& line : lines) total += look.margins[CellFormat::kDown] + line.height;
  const int i = (look.alignment - 1) % 3, j = (look.alignment - 1) / 3;
  // Top of the first line. For middle alignment in a cell from 0 to -20 with a total of 10 this is
  // -5, so the group ends at -15.
  double y = j == 0   ? box.top - look.margins[CellFormat::kTop]
             : j == 1 ? (box.top + box.bottom + total) / 2
                      : box.bottom + look.margins[CellFormat::kBottom] + total;
  for (const Line& line : lines) {
    // Computed for each line on its own, so short lines are centred or moved right independently
    // of longer ones.
    double x = i == 0   ? box.left + look.margins[CellFormat::kLeft]
               : i == 1 ? (box.left + box.right - line.width) / 2
                        : box.right - look.margins[CellFormat::kRight] - line.width;
    for (size_t k = line.first; k < line.first + line.count; ++k) {
      // Moves the measured corner to (x, y). Entries in one line are therefore aligned at their
      // tops.
      placed[k].entity->transformBy(OdGeMatrix3d::translation(OdGePoint3d(x, y, 0) - placed[k].corner));
      x += placed[k].width + look.margins[CellFormat::kAcross];
    }
    y -= line.height + look.margins[CellFormat::kDown];
  }
  return placed;
}

// Height the contents need including margins, or 0 if they make no demand. It depends on the
// column widths, since these decide where text wraps.
double OdDbTable::neededHeight(int row, int column) const {
  const auto& all = contents(row, column);
  if (all.empty()) return 0;
  const CellFormat look = format(row, column);
  double needed = 0;
  // Such a block adapts to the cell, so its size can't be a reason to make the row higher.
  if (all.size() == 1 && all.front().type == TableContent::kBlock && all.front().fitsCell) return 0;
  const std::vector<Placed> placed = place(row, column);
  if (placed.empty()) return 0;
  // A single horizontal text uses its own height plus a third of the letter height: 3 + 1 = 4 for
  // one line of height 3. Everything else is measured by common extents, which include the gaps
  // between lines.
  if (placed.size() == 1 && placed.front().entity->isA() == OdDbMText::desc() && format(row, column, 0).rotation == 0) {
    constexpr double belowLine = 1 / 3.0;  // room for descenders, as in empty rows
    const auto& text = static_cast<const OdDbMText&>(*placed.front().entity);
    needed = text.actualHeight() + text.textHeight() * belowLine;
  } else {
    OdGeExtents3d both;
    for (const Placed& one : placed) {
      OdGeExtents3d size;
      if (!one.entity->getGeomExtents(size)) both.addExt(size);
    }
    if (both.isValid()) needed = both.maxPoint.y - both.minPoint.y;
  }
  return needed + look.margins[CellFormat::kTop] + look.margins[CellFormat::kBottom];
}

// Makes rows high enough for their contents. It first takes back the growth of the previous run,
// so that rows shrink again when contents get smaller, then measures and grows from the top down.
void OdDbTable::generateLayout() {
  growths_.resize(heights_.size());
  for (size_t row = 0; row < heights_.size(); ++row) {
    // If a row grew from 5 to 8 and is still 8, it returns to 5. If someone has set it to 10
    // since, 10 is kept as the new wanted height.
    const bool isAsGrown = std::abs(heights_[row] - growths_[row].to) <= 1e-9 * heights_[row];
    if (growths_[row].from > 0 && isAsGrown) heights_[row] = growths_[row].from;  // unless the height was changed since
  }
  rowEnds_.clear();
  const std::vector<double> wanted = heights_;
  for (int row = 0; row < numRows(); ++row) {
    for (int column = 0; column < numColumns(); ++column) {
      if (isCovered(row, column) || contents(row, column).empty()) continue;
      Cell& one = cell(row, column);
      // A negative value means not measured yet. The measured need is kept, so unchanged cells
      // cost nothing in the next run.
      if (one.needs < 0) one.needs = neededHeight(row, column);
      double missing = one.needs;
      // A merged cell counts the heights of all its rows, and its last row takes what is missing:
      // a need of 12 over rows of 4 and 5 makes the last one 8. Growth from earlier cells is
      // already included.
      for (int i = 0; i < one.rows; ++i) missing -= rowHeight(row + i);
      if (missing > tiny) {
        heights_[size_t(row + one.rows - 1)] += missing;
        // place() finds cell positions through rowEdge(), which would otherwise go on using the
        // sums from before the growth.
        rowEnds_.clear();
      }
    }
  }
  for (size_t row = 0; row < heights_.size(); ++row)
    growths_[row] = heights_[row] > wanted[row] ? Growth{wanted[row], heights_[row]} : Growth();
}

// ---- The picture ----

void OdDbTable::addLines(Entities& entities, const Piece& piece) const {
  OdDbDatabase* drawing = style_ ? style_.database() : database();
  const auto add = [&](const GridLine& how, OdGePoint3d from, OdGePoint3d to, const OdGeVector3d& aside) {
    if (!how.isVisible) return;
    // A double line is drawn half the spacing to each side of the edge. A single line ignores the
    // shift and leaves after the first round.
    for (double shift : {-0.5, 0.5}) {
      const OdGeVector3d by = how.isDouble ? aside * (shift * how.spacing) : OdGeVector3d();
      auto line = inBlock(std::make_unique<OdDbLine>(from + by, to + by), drawing, how.color);
      // By block means that no weight was chosen, so the one from inBlock() stays.
      if (how.lineWeight != OdDb::kLnWtByBlock) line->setLineWeight(OdDb::LineWeight(how.lineWeight));
      if (how.linetype) line->setLinetype(how.linetype);
      entities.push_back(std::move(line));
      if (!how.isDouble) return;
    }
  };
  // Coordinates of the edges, one more than there are columns or rows. They follow the rows of
  // this piece, which needn't be neighbours in the table.
  std::vector<double> xs{piece.place.x}, ys{piece.place.y};
  for (double width : widths_) xs.push_back(xs.back() + width);
  for (int row : piece.rows) ys.push_back(ys.back() + (flowsUp() ? 1 : -1) * rowHeight(row));
  const int count = int(piece.rows.size());
  // Gives -1 beyond the first and last row of the piece, so a merged range cut by a break still
  // gets a line at the cut.
  const auto rowAt = [&](int i) { return i >= 0 && i < count ? piece.rows[size_t(i)] : -1; };
  // Both cells belong to the same merged range, so no line may run between them.
  const auto isInside = [&](int row, int column, int nextRow, int nextColumn) {
    return has(row, column) && has(nextRow, nextColumn) && mergedRange(row, column) == mergedRange(nextRow, nextColumn);
  };
  // Merges adjacent segments of the same look into one line.
  const auto run = [&](int count, const std::function<std::optional<GridLine>(int)>& at,
                       const std::function<void(int, int, const GridLine&)>& draw) {
    std::optional<GridLine> now;
    int start = 0;
    for (int i = 0; i <= count; ++i) {
      // The extra round at the end has no line and thereby draws the last run. Segments A, A, B,
      // none give A from 0 to 2 and B from 2 to 3.
      const std::optional<GridLine> next = i < count ? at(i) : std::nullopt;
      if (i && next == now) continue;
      if (now) draw(start, i, *now);
      now = next;
      start = i;
    }
  };
  for (int i = 0; i <= count; ++i) {
    const int above = rowAt(i - 1), row = rowAt(i);
    run(
        numColumns(),
        [&](int column) -> std::optional<GridLine> {
          if (isInside(above, column, row, column)) return std::nullopt;
          // An edge is asked for as the top of the row below it. The last edge has no such row and
          // is asked for as the bottom of the row above. The vertical lines do the same with left
          // and right.
          return i < count ? lineBetween(row, column, kTopEdge) : lineBetween(above, column, kBottomEdge);
        },
        [&](int first, int last, const GridLine& how) {
          add(how, {xs[size_t(first)], ys[size_t(i)], 0}, {xs[size_t(last)], ys[size_t(i)], 0}, OdGeVector3d::kYAxis);
        });
  }
  for (int column = 0; column <= numColumns(); ++column) {
    run(
        count,
        [&](int i) -> std::optional<GridLine> {
          const int row = rowAt(i);
          if (isInside(row, column - 1, row, column)) return std::nullopt;
          return column < numColumns() ? lineBetween(row, column, kLeftEdge) : lineBetween(row, column - 1, kRightEdge);
        },
        [&](int first, int last, const GridLine& how) {
          add(how, {xs[size_t(column)], ys[size_t(first)], 0}, {xs[size_t(column)], ys[size_t(last)], 0},
              OdGeVector3d::kXAxis);
        });
  }
}

OdDbTable::Entities OdDbTable::picture() const {
  // Objects are added in drawing order: fills, then lines, then contents, so that fills don't hide
  // anything. They are in table coordinates, and the callers apply the transformation of the
  // table.
  Entities entities;
  OdDbDatabase* drawing = style_ ? style_.database() : database();
  const std::vector<Piece> pieces = this->pieces();
  // Also passes the offset from the cell's position in an unbroken table.
  const auto forEachCell = [&](auto&& what) {
    for (const Piece& piece : pieces) {
      double above = 0;
      for (int row : piece.rows) {
        // Removes the position in the unbroken table and adds the one in the piece. If a piece
        // starts with a row whose edge is at -15, its cells move up by 15 and then to the place of
        // the piece. A row listed in several pieces is drawn in each.
        const OdGeVector3d shift = piece.place + OdGeVector3d(0, (flowsUp() ? above : -above) - rowEdge(row), 0);
        above += rowHeight(row);
        for (int column = 0; column < numColumns(); ++column) {
          if (!isCovered(row, column)) what(row, column, shift);
        }
      }
    }
  };
  forEachCell([&](int row, int column, const OdGeVector3d& shift) {
    const OdCmColor fill = format(row, column).background;
    if (fill.isNone()) return;
    const Area box = area(row, column);
    // A solid takes its corners in zigzag order, the lower left before the lower right. In outline
    // order it would look like a bow tie.
    entities.push_back(inBlock(std::make_unique<OdDbSolid>(OdGePoint3d(box.left, box.top, 0) + shift,
                                                           OdGePoint3d(box.right, box.top, 0) + shift,
                                                           OdGePoint3d(box.left, box.bottom, 0) + shift,
                                                           OdGePoint3d(box.right, box.bottom, 0) + shift),
                               drawing, fill));
  });
  for (const Piece& piece : pieces) addLines(entities, piece);
  forEachCell([&](int row, int column, const OdGeVector3d& shift) {
    for (Placed& one : place(row, column)) {
      if (breaks_.isOn) one.entity->transformBy(OdGeMatrix3d::translation(shift));
      entities.push_back(std::move(one.entity));
    }
  });
  return entities;
}

void OdDbTable::describe(Facts& facts) const {
  const auto style = open<OdDbObject>(tableStyle());
  // A style is named by its key in the dictionary that owns it. If either can't be opened, the
  // fact is left out.
  const auto styles = style ? open<OdDbDictionary>(style->ownerId()) : Opened<OdDbDictionary>();
  facts.append({L"at point", pointText(position())});
  facts.append({L"rotation angle", kvdbAngToS(rotation())});
  if (styles) facts.append({L"style", styles->nameAt(tableStyle())});
  facts.append({L"rows", formatText(L"%d", numRows())});
  facts.append({L"columns", formatText(L"%d", numColumns())});
  // The absolute value keeps the size positive for a mirrored table.
  facts.append({L"width", kvdbRToS(width() * std::abs(scaleFactors().sx))});
  facts.append({L"height", kvdbRToS(height() * std::abs(scaleFactors().sy))});
}

bool OdDbTable::subWorldDraw(OdGiWorldDraw* draw) const {
  const bool isPreview = isStale_ && !objectId();  // the block still shows the table in the drawing
  if (blockTableRecord() && !isPreview) return OdDbBlockReference::subWorldDraw(draw);
  // picture() is in table coordinates, so the transformation is pushed for the drawing and must be
  // popped again, or later objects would be displaced.
  draw->geometry().pushModelTransform(blockTransform());
  for (const auto& entity : picture()) draw->geometry().draw(entity.get());
  draw->geometry().popModelTransform();
  return true;
}

// With a block, the base class does the work. Without one, the objects are made on the spot and,
// unlike in drawing, transformed one by one, because they leave the table.
OdResult OdDbTable::subExplode(OdDbEntityArray& pieces) const {
  if (blockTableRecord()) return OdDbBlockReference::subExplode(pieces);
  for (auto& entity : picture()) {
    entity->transformBy(blockTransform());
    pieces.append(std::move(entity));
  }
  return eOk;
}

OdResult OdDbTable::getGeomExtents(OdGeExtents3d& extents) const {
  if (blockTableRecord()) return OdDbBlockReference::getGeomExtents(extents);
  const OdGeMatrix3d toWorld = blockTransform();
  for (const Piece& piece : pieces()) {
    const double last = (flowsUp() ? 1 : -1) * heightOf(piece);
    // Takes all four corners of each piece, since in a rotated table any of them can be the
    // outermost.
    for (double x : {0.0, width()}) {
      for (double y : {0.0, last}) extents.addPoint(toWorld * (OdGePoint3d(x, y, 0) + piece.place));
    }
  }
  return eOk;
}

// ---- Grips: position, corners that resize the table, edges between columns, pieces with their own position ----

OdResult OdDbTable::getGripPoints(OdGePoint3dArray& points) const {
  const OdGeMatrix3d toWorld = blockTransform();
  const std::vector<Piece> pieces = this->pieces();
  // The corner grips belong to the first piece. The order of the points is fixed: four corners,
  // the edges between columns, then the pieces after the first. moveGripPointsAt() derives the
  // meaning of a grip from its index.
  const double right = width(), last = (flowsUp() ? 1 : -1) * heightOf(pieces.front());
  for (OdGePoint3d p :
       {OdGePoint3d(), OdGePoint3d(right, 0, 0), OdGePoint3d(0, last, 0), OdGePoint3d(right, last, 0)}) {
    points.append(toWorld * p);
  }
  double x = 0;
  for (int column = 0; column + 1 < numColumns(); ++column)
    points.append(toWorld * OdGePoint3d(x += columnWidth(column), 0, 0));
  for (size_t i = 1; i < pieces.size() && breaks_.hasOwnPlaces; ++i)
    points.append(toWorld * (OdGePoint3d() + pieces[i].place));
  return eOk;
}

OdResult OdDbTable::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  enum Grip { kPlace, kWidth, kHeight, kBoth, kFirstColumn };
  // Moving the position moves the whole table, so other grips selected with it are ignored.
  if (indices.contains(kPlace)) return transformBy(OdGeMatrix3d::translation(offset));
  // The drag is given in world coordinates but widths and heights in table coordinates, so
  // rotation and scale have to be undone first.
  const OdGeVector3d local = blockTransform().inverse() * offset;
  const double down = flowsUp() ? local.y : -local.y;
  constexpr double least = 0.01;  // minimum scale factor
  assertWriteEnabled();
  for (int grip : indices) {
    if (grip == kWidth || grip == kBoth) {
      // Scales the columns in proportion: dragging by 10 in a table 40 wide gives 1.25. The
      // minimum keeps widths positive when the grip is dragged past the left side.
      const double factor = std::max(1 + local.x / width(), least);
      for (double& one : widths_) one *= factor;
    }
    if ((grip == kHeight || grip == kBoth) && breaks_.isOn) {
      // In a broken table the grip changes where the table breaks, not the row heights. A piece
      // can't become lower than the first row.
      breaks_.height = std::max(heightOf(pieces().front()) + down, rowHeight(0));
      if (breaks_.hasOwnHeights && !breaks_.own.empty()) breaks_.own.front().height = breaks_.height;
    } else if (grip == kHeight || grip == kBoth) {
      const double factor = std::max(1 + down / height(), least);
      for (double& one : heights_) one *= factor;
      // The number of rows is unchanged, so rowEdge() wouldn't notice the new heights by itself.
      rowEnds_.clear();
    }
    const size_t column = size_t(std::max(grip - kFirstColumn, 0));
    if (grip >= kFirstColumn && column + 1 < widths_.size()) {
      const double both = widths_[column] + widths_[column + 1];
      // Moves the edge between two columns and keeps their sum: 10 and 20 dragged by 5 become 15
      // and 15. The limits leave each at least a hundredth of the sum, here 0.3.
      widths_[column] = std::clamp(widths_[column] + local.x, both * least, both * (1 - least));
      widths_[column + 1] = both - widths_[column];
    }
    // Piece grips follow the numColumns() - 1 column grips. With 3 columns these are 4 and 5, and
    // grip 6 gives 6 - 4 - 3 + 2 = piece 1. Lower grips give 0, which is skipped.
    const size_t piece = size_t(std::max(grip - kFirstColumn - numColumns() + 2, 0));
    if (piece && breaks_.hasOwnPlaces && piece < breaks_.own.size()) breaks_.own[piece].place += local;
  }
  changed(true);
  if (!objectId()) generateLayout();  // a preview isn't updated when it is closed
  return eOk;
}

// ---- The block ----

OdResult OdDbTable::makeBlock(OdDbDatabase& drawing) {
  const auto present = open<OdDbBlockTableRecord>(blockTableRecord());
  // Nothing to do if the table already has an anonymous block, or has neither block nor cells. A
  // table that refers to a named block gets a new one.
  if (present ? present->isAnonymous() : cells_.empty()) return eNotApplicable;
  const auto around = open<OdDbBlockTableRecord>(ownerId());
  if (around && belongsToReference(*around)) return eNotApplicable;  // part of the graphics of another block reference
  {
    // The inner scope closes the new block before update() runs, because the block is opened again
    // to be filled.
    auto block = newBlock(drawing);
    if (!block) return block.status();
    if (OdResult result = setBlockTableRecord(block->objectId())) return result;
  }
  update();
  return eOk;
}

// Updates only the objects that differ, so that changing one cell is fast.
void OdDbTable::updateBlock() {
  // ownBlock() comes first, so that the changes don't appear in other tables that share the block.
  auto block = openForWrite<OdDbBlockTableRecord>(ownBlock());
  if (!block) return;
  Entities wanted = picture();
  // Present and wanted objects are matched by class and by order within the class: the third line
  // in the block is compared with the third line of the picture.
  std::map<const OdRxClass*, std::vector<OdDbObjectId>> present;
  for (OdDbObjectId id : contentsOf(*block)) present[id.objectClass()].push_back(id);
  // Fills must be below everything else: if they change, all objects are recreated.
  const auto& fills = present[OdDbSolid::desc()];
  const size_t count =
      size_t(std::count_if(wanted.begin(), wanted.end(), [](auto& one) { return one->isA() == OdDbSolid::desc(); }));
  // The fills must agree in number, order and looks. Otherwise nothing is reused below: the whole
  // picture is appended and, as `used` stays 0, the old objects are erased at the end.
  bool isSame = fills.size() == count;
  for (size_t i = 0; i < count && isSame; ++i) isSame = looksSame(*open<OdDbEntity>(fills[i]), *wanted[i]);
  std::map<const OdRxClass*, size_t> used;
  for (auto& entity : wanted) {
    const auto& known = present[entity->isA()];
    size_t& next = used[entity->isA()];
    // Block references are always made anew, since looksSame() can't compare them or their
    // attributes.
    const bool canBeKept = isSame && entity->isA() != OdDbBlockReference::desc();
    if (!canBeKept || next >= known.size()) {
      block->appendOdDbEntity(std::move(entity));
      continue;
    }
    const OdDbObjectId id = known[next++];
    // Opens an object for writing only if it differs. Copying into it keeps its id and its place
    // in the block.
    if (!looksSame(*open<OdDbEntity>(id), *entity)) openForWrite<OdDbEntity>(id)->copyFrom(entity.get());
  }
  for (const auto& [type, ids] : present) {
    // Erases what the new picture no longer needs: with 5 lines present and 3 used, the last 2 go.
    // Classes missing from the picture start at 0 and go completely.
    for (size_t i = used[type]; i < ids.size(); ++i) openForWrite<OdDbEntity>(ids[i])->erase();
  }
}

// Erases the block together with the table, unless copies use it, too.
void OdDbTable::subErase(bool erasing) {
  OdDbBlockReference::subErase(erasing);
  // Also opens an erased block, because the same method brings the block back when the erasing of
  // the table is undone. Named blocks are left alone.
  const auto block = open<OdDbBlockTableRecord>(blockTableRecord(), OdDb::kForWrite, kOpenErased);
  if (block && block->isAnonymous() && !(erasing && block->getBlockReferenceIds().length())) block->erase(erasing);
}

// Copies of a table share a block until one of them is changed.
OdDbObjectId OdDbTable::ownBlock() {
  OdDbObjectIdArray contents;
  OdGePoint3d origin;
  {
    auto block = open<OdDbBlockTableRecord>(blockTableRecord());
    if (!block || block->getBlockReferenceIds().length() < 2) return blockTableRecord();
    contents = contentsOf(*block);
    // The origin is part of the transformation of a reference, so without it the table would move
    // when it gets its copy.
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
  // Comes last, so the table keeps the shared block if cloning fails.
  setBlockTableRecord(copy);
  return copy;
}
