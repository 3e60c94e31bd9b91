#include "tables/cell_format.h"

#include <bit>

#include "core/units.h"
#include "core/value_format.h"

namespace {

// Bits of the edges in files, which count them clockwise.
constexpr std::pair<int, CellEdge> fileEdges[] = {{1, kTopEdge},  {2, kRightEdge},       {4, kBottomEdge},
                                                  {8, kLeftEdge}, {16, kInsideVertical}, {32, kInsideHorizontal}};
constexpr int kLeast = 1, kMost = 9;

template <class T>
void takeIf(bool isOwn, T& value, const T& other) {
  if (isOwn) value = other;
}

}  // namespace

OdResBuf groupOf(int number, OdDbObjectId id) { return {number, ads_name{{id.asOldId(), 0}}}; }

void addColor(OdResBufList& groups, int number, const OdCmColor& color) {
  groups.emplace_back(number, color.isNone() ? 257 : color.colorIndex());
  if (color.isByColor()) groups.emplace_back(number + 358, int64_t(color.rgb()));
  if (color.hasBookName()) groups.emplace_back(number + 368, color.getDictionaryKey());
}

bool readColor(const OdResBuf& group, int number, OdCmColor& color) {
  if (group.type == number) {
    color = OdCmEntityColor::fromIndex(int(std::clamp<int64_t>(group.integer(), 0, 257)));
  } else if (group.type == number + 358) {
    const auto rgb = uint32_t(group.integer());
    color = OdCmEntityColor(uint8_t(rgb >> 16), uint8_t(rgb >> 8), uint8_t(rgb));
  } else if (group.type == number + 368) {
    color.setNamesFromDictionaryKey(group.text());
  } else {
    return false;
  }
  return true;
}

void GridLine::take(const GridLine& other) {
  takeIf(other.own & kStyle, isDouble, other.isDouble);
  takeIf(other.own & kWeight, lineWeight, other.lineWeight);
  takeIf(other.own & kLinetype, linetype, other.linetype);
  takeIf(other.own & kColor, color, other.color);
  takeIf(other.own & kVisibility, isVisible, other.isVisible);
  takeIf(other.own & kSpacing, spacing, other.spacing);
  own |= other.own;
}

GridLine& CellFormat::line(CellEdge edge) { return lines[size_t(std::countr_zero(unsigned(edge))) % lines.size()]; }

void CellFormat::take(const CellFormat& other) {
  const auto has = [&](int bit) { return (other.own & bit) != 0; };
  takeIf(has(kDataType), dataType, other.dataType);
  takeIf(has(kDataType), unitType, other.unitType);
  takeIf(has(kFormat), format, other.format);
  takeIf(has(kRotation), rotation, other.rotation);
  takeIf(has(kBlockScale), blockScale, other.blockScale);
  takeIf(has(kAlignment), alignment, other.alignment);
  takeIf(has(kColor), color, other.color);
  takeIf(has(kTextStyle), textStyle, other.textStyle);
  takeIf(has(kTextHeight), textHeight, other.textHeight);
  takeIf(has(kFitsBlock), fitsBlock, other.fitsBlock);
  takeIf(has(kBackground), background, other.background);
  takeIf(has(kLayout), layout, other.layout);
  takeIf(has(kMergesRow), mergesRow, other.mergesRow);
  constexpr int bits[] = {kTopMargin, kLeftMargin, kBottomMargin, kRightMargin, kHorizontalSpacing, kVerticalSpacing};
  for (size_t i = 0; i < margins.size(); ++i) takeIf(has(bits[i]), margins[i], other.margins[i]);
  for (size_t i = 0; i < lines.size(); ++i) lines[i].take(other.lines[i]);
  own |= other.own;
}

void CellFormat::keepCommon(const CellFormat& other) {
  const auto only = [](CellFormat all, int bit) {
    CellFormat one;
    all.own &= bit;
    all.lines = {};
    one.take(all);
    return one;
  };
  CellFormat common;
  for (int bit = 1; bit <= kAll; bit *= 2)
    if (own & bit && only(*this, bit) == only(other, bit)) common.take(only(*this, bit));
  *this = common;
}

bool CellFormat::hasValues() const {
  return own || std::any_of(lines.begin(), lines.end(), [](const GridLine& line) { return line.own != 0; });
}

OdString CellFormat::formatOf(const OdValue& value) const {
  ValueFormat whole(format);
  if (dataType != OdValue::kLong || value.dataType() != OdValue::kDouble || whole.linearUnits) return format;
  whole.linearUnits = kDecimal;
  whole.precision = 0;
  return whole.format();
}

void CellFormat::writeContent(OdResBufList& groups, int said) const {
  groups.insert(groups.end(), {{300, L"CONTENTFORMAT"},
                               {1, L"CONTENTFORMAT_BEGIN"},
                               {90, said},
                               {91, fitsBlock ? 0x100 : 0},
                               {92, int(dataType)},
                               {93, int(unitType)},
                               {300, format},
                               {40, rotation},
                               {140, blockScale},
                               {94, alignment}});
  addColor(groups, 62, color);
  groups.push_back(groupOf(340, textStyle));
  groups.insert(groups.end(), {{144, textHeight}, {309, L"CONTENTFORMAT_END"}});
}

void CellFormat::readContent(const OdResBuf& group) {
  const int64_t number = group.integer();
  if (group.type == 90) own |= int(number) & 0x1FF;
  if (group.type == 91) fitsBlock = (number & 0x100) != 0;
  if (group.type == 92) dataType = OdValue::DataType(number);
  if (group.type == 93) unitType = OdValue::UnitType(number);
  constexpr size_t longest = 511;  // limit, since every cell that inherits the format repeats it
  if (group.type == 300 && group.text().size() <= longest) format = group.text();
  if (group.type == 40) rotation = group.real();
  if (group.type == 140 && group.real() > 0) blockScale = group.real();
  if (group.type == 94) alignment = int(std::clamp<int64_t>(number, kLeast, kMost));
  if (group.type == 340) textStyle = idOf(group);
  if (group.type == 144 && group.real() > 0) textHeight = group.real();
  readColor(group, 62, color);
}

void CellFormat::write(OdResBufList& groups, int kind) const {
  groups.insert(groups.end(), {{1, L"TABLEFORMAT_BEGIN"}, {90, kind}});
  constexpr int cellStyle = 5;
  if (!hasValues() && kind != cellStyle) {
    groups.insert(groups.end(), {{170, 0}, {309, L"TABLEFORMAT_END"}});
    return;
  }
  const int said = kind == cellStyle ? 0 : own;
  groups.insert(groups.end(), {{170, 1}, {91, said}, {92, mergesRow ? 0x8000 : 0}});
  addColor(groups, 62, background);
  groups.emplace_back(93, layout);
  writeContent(groups, said);
  groups.insert(groups.end(), {{171, 1}, {301, L"MARGIN"}, {1, L"CELLMARGIN_BEGIN"}});
  for (double margin : margins) groups.emplace_back(40, margin);
  groups.emplace_back(309, L"CELLMARGIN_END");
  const auto isWritten = [&](CellEdge edge) { return kind == cellStyle || line(edge).own; };
  groups.emplace_back(94, std::count_if(std::begin(fileEdges), std::end(fileEdges),
                                        [&](const auto& edge) { return isWritten(edge.second); }));
  for (const auto& [number, edge] : fileEdges) {
    if (!isWritten(edge)) continue;
    const GridLine& drawn = line(edge);
    groups.insert(groups.end(), {{95, number},
                                 {302, L"GRIDFORMAT"},
                                 {1, L"GRIDFORMAT_BEGIN"},
                                 {90, kind == cellStyle ? 0 : drawn.own},
                                 {91, drawn.isDouble ? 2 : 1}});
    addColor(groups, 62, drawn.color);
    groups.emplace_back(92, drawn.lineWeight);
    groups.push_back(groupOf(340, drawn.linetype));
    groups.insert(groups.end(), {{93, !drawn.isVisible}, {40, drawn.spacing}, {309, L"GRIDFORMAT_END"}});
  }
  groups.emplace_back(309, L"TABLEFORMAT_END");
}

CellFormat CellFormat::read(const OdResBufList& groups, size_t& at) {
  CellFormat format;
  enum Part { kCell, kContent, kMargins, kLine } part = kCell;
  GridLine* drawn = nullptr;
  size_t margin = 0;
  for (; at < groups.size(); ++at) {
    const OdResBuf& group = groups[at];
    const int64_t number = group.integer();
    if (group.type == 1) {
      const OdString mark = group.text();
      part = mark == L"CONTENTFORMAT_BEGIN" ? kContent
             : mark == L"CELLMARGIN_BEGIN"  ? kMargins
             : mark == L"GRIDFORMAT_BEGIN"  ? kLine
                                            : kCell;
      continue;
    }
    if (group.type == 309) {
      if (group.text() == L"TABLEFORMAT_END") {
        ++at;
        return format;
      }
      part = kCell;
      drawn = nullptr;
      continue;
    }
    if (part == kCell) {
      if (group.type == 91) format.own |= int(number) & kAll;
      if (group.type == 92) format.mergesRow = (number & 0x8000) != 0;
      if (group.type == 93) format.layout = int(number);
      readColor(group, 62, format.background);
      if (group.type != 95) continue;
      for (const auto& [file, edge] : fileEdges) {
        if (file == number) drawn = &format.line(edge);
      }
    } else if (part == kMargins) {
      if (group.type == 40 && margin < format.margins.size()) format.margins[margin++] = std::max(group.real(), 0.0);
    } else if (part == kLine) {
      if (!drawn) continue;
      if (group.type == 90) drawn->own = int(number) & GridLine::kAll;
      if (group.type == 91) drawn->isDouble = number == 2;
      if (group.type == 92) drawn->lineWeight = int(number);
      if (group.type == 93) drawn->isVisible = number == 0;
      if (group.type == 40) drawn->spacing = group.real();
      if (group.type == 340) drawn->linetype = idOf(group);
      readColor(group, 62, drawn->color);
    } else {
      format.readContent(group);
    }
  }
  return format;
}
