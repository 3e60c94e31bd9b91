/*
 * Divides the rows of a long table into pieces, and converts the settings for this to and from
 * group lists. pieces() decides which rows a piece shows and where it is placed; it computes this
 * anew at each call, and shiftOf finds a row's place in its result. setBreaks also calls it, with
 * the old settings still in force, to get starting values for individual positions. groups() and
 * fromGroups() depend on the same order of groups, since reading goes by position and type.
 */
#include "tables/table_breaks.h"

#include "tables/table.h"

namespace {

// Tolerance for heights: rows that add up exactly to the maximum still fit despite rounding.
constexpr double tiny = 1e-6;
enum Flag { kOn = 1, kTopLabels = 2, kBottomLabels = 4, kOwnPlaces = 8, kOwnHeights = 16 };

}  // namespace

// The flags are a sum of bits: breaks that are on and repeat the top labels give 1 + 2 = 3.
OdResBufList TableBreaks::groups(int topLabels, int bottomLabels) const {
  const int flags = kOn * isOn + kTopLabels * repeatsTopLabels + kBottomLabels * repeatsBottomLabels +
                    kOwnPlaces * hasOwnPlaces + kOwnHeights * hasOwnHeights;
  // At least one entry is written even without individual values, because the common height has no
  // group of its own and fromGroups takes it from the first entry.
  const size_t count = std::max<size_t>(own.size(), 1);
  OdResBufList groups{{90, flags},     {90, direction},    {40, spacing},
                      {90, topLabels}, {90, bottomLabels}, {90, int64_t(count)}};
  for (size_t i = 0; i < count; ++i) {
    const OdGeVector3d place = i < own.size() ? own[i].place : OdGeVector3d();
    groups.insert(groups.end(), {{10, place.asPoint()}, {40, heightOf(i)}, {90, hasOwnHeights ? 2 : 1}});
  }
  return groups;
}

TableBreaks TableBreaks::fromGroups(const OdResBufList& groups, size_t first) {
  TableBreaks breaks;
  size_t at = first;
  // Moves on only if the type matches, so a missing group yields 0 and the ones after it can still
  // be read.
  const auto next = [&](int type) { return at < groups.size() && groups[at].type == type ? &groups[at++] : nullptr; };
  const auto whole = [&] {
    const OdResBuf* group = next(90);
    return group ? group->integer() : 0;
  };
  const auto real = [&] {
    const OdResBuf* group = next(40);
    return group ? std::clamp(group->real(), 0.0, 1e100) : 0.0;
  };
  const int64_t flags = whole(), direction = whole();
  breaks.isOn = flags & kOn;
  breaks.repeatsTopLabels = flags & kTopLabels;
  breaks.repeatsBottomLabels = flags & kBottomLabels;
  breaks.hasOwnPlaces = flags & kOwnPlaces;
  breaks.hasOwnHeights = flags & kOwnHeights;
  if (direction == kDown || direction == kLeft) breaks.direction = int(direction);
  breaks.spacing = real();
  whole();
  whole();
  // The count comes from the file; the loop also ends at the first missing position, so a count
  // that is too large does no harm.
  for (int64_t count = whole(); count > 0; --count) {
    const OdResBuf* place = next(10);
    if (!place) break;
    breaks.own.push_back({place->point().asVector(), real()});
    whole();
  }
  // Must come before the entries are cleared, since the first one carries the common height.
  if (!breaks.own.empty()) breaks.height = breaks.own.front().height;
  if (!breaks.hasOwnPlaces && !breaks.hasOwnHeights) breaks.own.clear();
  return breaks;
}

// ---- Tables in pieces ----

// Number of title and header rows at the start, or at the end, of the table.
int OdDbTable::labels(bool atEnd) const {
  int count = 0;
  for (; count < numRows(); ++count) {
    const OdString style = cellStyle(atEnd ? numRows() - 1 - count : count, -1);
    if (!equalNoCase(style, OdDbTableStyle::kTitle) && !equalNoCase(style, OdDbTableStyle::kHeader)) break;
  }
  return count;
}

// Example with six rows of height 10, row 0 a repeated title and a maximum of 30: the pieces get
// the rows 0 1 2, then 0 3 4, then 0 5.
std::vector<OdDbTable::Piece> OdDbTable::pieces() const {
  Piece whole;
  for (int row = 0; row < numRows(); ++row) whole.rows.push_back(row);
  const int top = breaks_.isOn ? labels(false) : 0, bottom = breaks_.isOn ? labels(true) : 0;
  if (!breaks_.isOn || !(breaks_.height > tiny) || top == numRows()) return {whole};

  const auto isCut = [&](int row) {  // whether a break before this row would cut through merged cells
    for (int column = 0; column < numColumns(); ++column) {
      if (mergedRange(row, column).top < row) return true;
    }
    return false;
  };
  const int end = numRows() - (breaks_.repeatsBottomLabels ? bottom : 0);
  std::vector<Piece> pieces;
  double height = 0;
  const auto add = [&](int row) {
    pieces.back().rows.push_back(row);
    height += rowHeight(row);
  };
  OdGeVector3d place;
  for (int row = 0; row < end;) {
    pieces.push_back({{}, place});
    height = 0;
    // The first piece starts at row 0 and has the top labels among its ordinary rows.
    for (int label = 0; row && breaks_.repeatsTopLabels && label < top; ++label) add(label);
    double room = breaks_.heightOf(pieces.size() - 1) + tiny;
    for (int label = end; label < numRows(); ++label) room -= rowHeight(label);
    // Each piece has at least one row besides the repeated ones, and merged cells aren't split.
    int next = std::max(row, top) + 1;
    double filled = height;
    for (int i = row; i < next; ++i) filled += rowHeight(i);
    while (next < end && isCut(next)) filled += rowHeight(next++);
    // `last` looks ahead through merged rows, while `next` advances only to rows where a break is
    // allowed. Merged rows that don't fit as a whole thus move to the next piece.
    for (int last = next; last < end;) {
      filled += rowHeight(last++);
      if (filled > room) break;
      if (last == end || !isCut(last)) next = last;
    }
    for (; row < next; ++row) add(row);
    for (int label = end; label < numRows(); ++label) add(label);
    // The size is already the index of the next piece. The first one stays at the table's corner.
    if (breaks_.hasOwnPlaces && pieces.size() < breaks_.own.size()) {
      place = breaks_.own[pieces.size()].place;
    } else if (breaks_.direction == TableBreaks::kDown) {
      place.y += (flowsUp() ? 1 : -1) * (height + breaks_.spacing);
    } else {
      place.x += (breaks_.direction == TableBreaks::kLeft ? -1 : 1) * (width() + breaks_.spacing);
    }
  }
  return pieces;
}

double OdDbTable::heightOf(const Piece& piece) const {
  double height = 0;
  for (int row : piece.rows) height += rowHeight(row);
  return height;
}

// Offset of a row from its position in an unbroken table. For repeated rows, that of their first occurrence.
OdGeVector3d OdDbTable::shiftOf(int row) const {
  if (!breaks_.isOn) return {};
  for (const Piece& piece : pieces()) {
    double above = 0;
    for (int one : piece.rows) {
      if (one == row) return piece.place + OdGeVector3d(0, (flowsUp() ? above : -above) - rowEdge(row), 0);
      above += rowHeight(one);
    }
  }
  return {};
}

OdResult OdDbTable::setBreaks(TableBreaks breaks) {
  // Written as negations so that NaN is rejected like a negative number.
  if (!(breaks.height >= 0) || !(breaks.spacing >= 0)) return eOutOfRange;
  if (breaks.direction != TableBreaks::kDown && breaks.direction != TableBreaks::kLeft)
    breaks.direction = TableBreaks::kRight;
  // When breaks are switched on first, the table stays in one piece until the user reduces the height.
  if (breaks.isOn && !breaks.height) breaks.height = height();
  if (breaks.isOn && !breaks_.isOn && !breaks.spacing) breaks.spacing = rowHeight(0);
  // Individual positions and heights start with the current ones.
  if ((breaks.hasOwnPlaces && !breaks_.hasOwnPlaces) || (breaks.hasOwnHeights && !breaks_.hasOwnHeights)) {
    // Uses the old settings, so the pieces stay where the user sees them now.
    const std::vector<Piece> now = pieces();
    if (breaks.own.size() < now.size()) breaks.own.resize(now.size(), {{}, breaks.height});
    for (size_t i = 0; i < now.size(); ++i) {
      if (!breaks_.hasOwnPlaces) breaks.own[i].place = now[i].place;
      if (!breaks_.hasOwnHeights) breaks.own[i].height = breaks.height;
    }
  }
  // A new common height replaces the individual ones, which heightOf would otherwise still prefer.
  if (breaks_.hasOwnHeights && breaks.height != breaks_.height) {
    for (TableBreaks::Piece& piece : breaks.own) piece.height = breaks.height;
  }
  // Compared before write access is needed, so equal settings leave the table unmodified.
  if (breaks == breaks_) return eOk;
  assertWriteEnabled();
  breaks_ = std::move(breaks);
  changed(false);
  return eOk;
}
