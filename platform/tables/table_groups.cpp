// The stored forms of a table: its grid, as all programs read it, and its contents with all that the grid can't hold.
#include <map>

#include "database/database.h"
#include "database/dictionary.h"
#include "database/filer.h"
#include "database/proxy.h"
#include "entities/mtext.h"
#include "tables/field_objects.h"
#include "tables/other_forms.h"
#include "tables/table.h"

namespace {

constexpr wchar_t moreMarker[] = L"TableCells", breaksMarker[] = L"TableBreaks",
                  checksumKey[] = L"ACAD_ROUNDTRIP_2008_CELL_CHECKSUM", fieldKey[] = L"FIELD";
constexpr double tiny = 1e-6;
constexpr int kNoFill = 257;

// What a cell of the grid may say itself: the bits of colour, weight and visibility of an edge, and their groups.
constexpr struct {
  CellEdge edge;
  int color, weight, visible;
} gridEdges[] = {
    {kTopEdge, 69, 279, 289}, {kRightEdge, 65, 275, 285}, {kBottomEdge, 66, 276, 286}, {kLeftEdge, 68, 278, 288}};

constexpr std::pair<int, const wchar_t*> styleIds[] = {
    {1, OdDbTableStyle::kTitle}, {2, OdDbTableStyle::kHeader}, {3, OdDbTableStyle::kData}};

// A value that shows a text with format codes is stored as that text.
OdValue storedValue(const TableContent& content) {
  return content.type == TableContent::kField && content.value.dataType() == OdValue::kString ? OdValue(content.shown)
                                                                                              : content.value;
}

}  // namespace

// ---- The grid ----

OdResult OdDbTable::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbBlockReference::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbTable");
  if (style_) filer.wrObjectId(342, style_);
  filer.wrObjectId(343, blockTableRecord());
  const OdGeVector3d along(std::cos(rotation()), std::sin(rotation()), 0);
  filer.wrVector3d(11, OdGeMatrix3d::planeToWorld(normal()) * along);
  auto style = open<OdDbTableStyle>(style_);
  const OdDbTableStyle usual;
  const OdDbTableStyle& looks = style ? *style : usual;
  const bool hasTitle = numRows() && equalNoCase(cellStyle(0, -1), OdDbTableStyle::kTitle);
  const bool hasHeader = numRows() > hasTitle && equalNoCase(cellStyle(hasTitle, -1), OdDbTableStyle::kHeader);
  const int said =
      (hasTitle != looks.hasTitle() ? 1 : 0) | (hasHeader != looks.hasHeader() ? 2 : 0) | (ownFlow_ ? 4 : 0);
  OdResBufList head{{90, 22}, {91, numRows()}, {92, numColumns()}, {93, said}, {94, 0}, {95, 0}, {96, 0}};
  if (said & 1) head.emplace_back(280, !hasTitle);
  if (said & 2) head.emplace_back(281, !hasHeader);
  if (said & 4) head.emplace_back(70, int(*ownFlow_));
  filer.wrResBufs(head);
  for (double height : heights_) filer.wrDouble(141, height);
  for (double width : widths_) filer.wrDouble(142, width);

  const bool isOld = filer.dwgVersion() < OdDb::k2007;
  const CellFormat implied[] = {looks.format(OdDbTableStyle::kTitle), looks.format(OdDbTableStyle::kHeader),
                                looks.format(OdDbTableStyle::kData)};
  for (int row = 0; row < numRows(); ++row) {
    const bool isHeader = row == hasTitle && hasHeader;
    const CellFormat& rowLook = implied[row < hasTitle ? 0 : isHeader ? 1 : 2];
    const wchar_t* rowStyle = row < hasTitle ? OdDbTableStyle::kTitle
                              : isHeader     ? OdDbTableStyle::kHeader
                                             : OdDbTableStyle::kData;
    for (int column = 0; column < numColumns(); ++column) {
      const Cell& one = cell(row, column);
      const TableContent* content = one.contents.empty() ? nullptr : &one.contents.front();
      const bool isBlock = content && content->type == TableContent::kBlock;
      OdResBufList groups{
          {171, isBlock ? 2 : 1}, {172, 0},       {173, isCovered(row, column)}, {174, isBlock && content->fitsCell},
          {175, one.columns},     {176, one.rows}};
      int bits = 0;
      OdResBufList values;
      const auto say = [&](bool isOwn, int bit, int group, const OdResBuf::Value& value) {
        if (isOwn) bits |= bit, values.emplace_back(group, value);
      };
      const bool isOfRow = equalNoCase(cellStyleInForce(row, column), rowStyle);
      double turn = 0;
      if (one.own || !isOfRow || (content && content->own)) {
        const CellFormat look = format(row, column, 0);
        turn = look.rotation;
        say(look.alignment != rowLook.alignment, 1, 170, int64_t(look.alignment));
        if (look.background != rowLook.background) {
          say(true, 2, 283, int64_t(!look.background.isNone()));
          bits |= 4;
          addColor(values, 63, look.background);
        }
        if (look.color != rowLook.color) bits |= 8, addColor(values, 64, look.color);
        say(look.textStyle != rowLook.textStyle, 0x10, 7, nameOfObject(look.textStyle));
        say(look.textHeight != rowLook.textHeight, 0x20, 140, look.textHeight);
        OdResBufList weights, visible;
        int bit = 0x40;
        for (const auto& [edge, colorGroup, weightGroup, visibleGroup] : gridEdges) {
          const GridLine line = gridLine(row, column, edge), &usually = rowLook.line(edge);
          if (line.color != usually.color) bits |= bit, addColor(values, colorGroup, line.color);
          if (line.lineWeight != usually.lineWeight)
            bits |= bit << 4, weights.emplace_back(weightGroup, line.lineWeight);
          if (line.isVisible != usually.isVisible) bits |= bit << 8, visible.emplace_back(visibleGroup, line.isVisible);
          bit <<= 1;
        }
        values.insert(values.end(), weights.begin(), weights.end());
        values.insert(values.end(), visible.begin(), visible.end());
      }
      groups.insert(groups.end(), {{isOld ? 177 : 91, bits}, {178, 0}, {145, isBlock ? content->rotation : turn}});
      if (isBlock) {
        groups.push_back(groupOf(340, content->block));
        groups.emplace_back(144, content->scale);
        groups.emplace_back(179, int64_t(content->attributes.size()));
        for (const auto& [definition, text] : content->attributes) {
          groups.push_back(groupOf(331, definition));
          groups.emplace_back(300, text);
        }
      } else if (content && content->type == TableContent::kField && filer.filerType() == OdDb::kDxfFileFiler) {
        const OdDbObjectId field = getField(fieldKey + columnLetters(column) + std::to_wstring(row + 1));
        if (field) groups.push_back(groupOf(344, field));
      }
      const OdString shown = content && !isBlock ? content->shown : OdString();
      if (isOld && !isBlock) addChunks(groups, shown, 2, 1);
      groups.insert(groups.end(), values.begin(), values.end());
      if (!isOld) {
        groups.insert(groups.end(), {{92, 0}, {301, L"CELL_VALUE"}});
        (content && !isBlock ? storedValue(*content) : OdValue(OdString())).write(groups, &shown);
      }
      filer.wrResBufs(groups);
    }
  }
  if (filer.filerType() != OdDb::kDxfFileFiler && needsContents()) {
    filer.wrSubclassMarker(moreMarker);
    filer.wrResBufs(contentGroups(false));
    filer.wrSubclassMarker(breaksMarker);
    filer.wrResBufs(breaks_.groups(0, 0));
  }
  return eOk;
}

// True when the grid can't hold it all.
bool OdDbTable::needsContents() const {
  if (!links_.empty() || breaks_ != TableBreaks()) return true;
  if (std::any_of(columnStyles_.begin(), columnStyles_.end(), [](const OdString& name) { return !name.empty(); }))
    return true;
  bool wasData = false;
  for (int row = 0; row < numRows(); ++row) {
    if (rowStyles_[size_t(row)].empty()) continue;
    const OdString style = cellStyle(row, -1);
    const bool isData = equalNoCase(style, OdDbTableStyle::kData), isTitle = equalNoCase(style, OdDbTableStyle::kTitle);
    const bool isHeader = equalNoCase(style, OdDbTableStyle::kHeader);
    const bool canBe = isData || (isTitle && row == 0) ||
                       (isHeader && (row == 0 || (row == 1 && equalNoCase(cellStyle(0, -1), OdDbTableStyle::kTitle))));
    if (!canBe || (wasData && !isData)) return true;
    wasData |= isData;
  }
  constexpr int inGrid = CellFormat::kAlignment | CellFormat::kColor | CellFormat::kTextStyle |
                         CellFormat::kTextHeight | CellFormat::kBackground;
  constexpr int lineInGrid = GridLine::kColor | GridLine::kWeight | GridLine::kVisibility;
  return std::any_of(cells_.begin(), cells_.end(), [&](const Cell& one) {
    if (one.state || !one.style.empty() || one.contents.size() > 1) return true;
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
  style_ = {}, ownFlow_.reset(), breaks_ = {};
  heights_.clear(), widths_.clear(), links_.clear(), rowEnds_.clear();
  OdResBufList head;
  std::vector<OdResBufList> all;
  while (int group = filer.nextItem()) {
    if (group == 171) all.emplace_back();
    if (!all.empty()) {
      if (group == 7) {  // a name in files
        const OdDbObjectId style = filer.rdName(NameOf::kTextStyle);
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
      if (along.length() > tiny) setRotation(std::atan2(along.y, along.x));
    } else if (group != 343) {
      filer.rdResBufs(head);
    }
  }
  readGrid(head, all);
  if (filer.filerType() != OdDb::kDxfFileFiler && filer.atSubclassData(moreMarker)) {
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

void OdDbTable::readGrid(const OdResBufList& head, const std::vector<OdResBufList>& all) {
  if (widths_.empty()) widths_.push_back(1);
  // A damaged file has fewer cells than its sizes say.
  heights_.resize(std::min(heights_.size(), (all.size() + widths_.size() - 1) / widths_.size()));
  if (heights_.empty()) heights_.push_back(1);
  rowStyles_.assign(heights_.size(), {}), columnStyles_.assign(widths_.size(), {});
  cells_.assign(heights_.size() * widths_.size(), {});

  // What the table says for all its titles, heads and data, in the order of the bits of group 93.
  CellFormat ofKind[3];
  std::optional<bool> noTitle, noHeader;
  int64_t said = 0;
  size_t next = 0;
  for (; next < head.size() && head[next].type != 96; ++next) {
    if (head[next].type == 93) said = head[next].integer();
  }
  ++next;
  const auto take = [&](int bit, int group) -> const OdResBuf* {
    if (!(said & bit) || next >= head.size() || head[next].type != group) return nullptr;
    return &head[next++];
  };
  if (auto* value = take(1, 280)) noTitle = value->integer() != 0;
  if (auto* value = take(2, 281)) noHeader = value->integer() != 0;
  if (auto* value = take(4, 70)) ownFlow_ = value->integer() == 1;
  const OdResBuf* across = take(8, 40);
  const OdResBuf* down = take(0x10, 41);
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
  int bit = 0x20;
  for (int group : {64, 283, 63, 170, 7, 140}) {
    for (int kind : {0, 1, 2}) {
      const OdResBuf* value = take(bit, group);
      if (value) takeGridValue(*value, ofKind[kind]);
      while (value && (group == 63 || group == 64) && next < head.size() && head[next].type > 400)
        takeGridValue(head[next++], ofKind[kind]);
      bit <<= 1;
    }
  }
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
    const int kind = rowStyles_[size_t(row)] == OdDbTableStyle::kTitle    ? 0
                     : rowStyles_[size_t(row)] == OdDbTableStyle::kHeader ? 1
                     : rowStyles_[size_t(row)].empty() && row < 2         ? row
                                                                          : 2;
    cells_[i] = readGridCell(all[i], ofKind[kind], rows, columns);
    rows = std::clamp(rows, 1, numRows() - row), columns = std::clamp(columns, 1, numColumns() - column);
    const CellRange range{row, column, row + rows - 1, column + columns - 1};
    const bool isFree =
        std::none_of(merged.begin(), merged.end(), [&](const CellRange& other) { return other.meets(range); });
    if (!range.isOne() && isFree) merged.push_back(range);
  }
  merge(merged);
}

void OdDbTable::takeGridValue(const OdResBuf& group, CellFormat& own) {
  const auto take = [&](int bit, auto& field, auto value) { own.own |= bit, field = value; };
  if (group.type == 170) take(CellFormat::kAlignment, own.alignment, int(std::clamp<int64_t>(group.integer(), 1, 9)));
  if (group.type == 283 && !group.integer())
    take(CellFormat::kBackground, own.background, OdCmColor(OdCmEntityColor::fromIndex(kNoFill)));
  if (group.type == 7) take(CellFormat::kTextStyle, own.textStyle, idOf(group));
  if (group.type == 140 && group.real() > 0) take(CellFormat::kTextHeight, own.textHeight, group.real());
  if (readColor(group, 63, own.background)) own.own |= CellFormat::kBackground;
  if (readColor(group, 64, own.color)) own.own |= CellFormat::kColor;
  for (const auto& [edge, color, weight, visible] : gridEdges) {
    GridLine& line = own.line(edge);
    if (readColor(group, color, line.color)) line.own |= GridLine::kColor;
    if (group.type == weight) line.own |= GridLine::kWeight, line.lineWeight = int(group.integer());
    if (group.type == visible) line.own |= GridLine::kVisibility, line.isVisible = group.integer() != 0;
  }
}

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
        text += group.text();
        break;
      case 283:
        isFilled = group.integer() != 0;
        [[fallthrough]];
      default:
        if ((group.type == 63 || group.type == 421 || group.type == 431) && !isFilled) break;
        takeGridValue(group, own);
        break;
      case 301:
        content.value = OdValue::read(groups, ++at, &shown);
        --at;
        break;
    }
  }
  if (isBlock) {
    content.type = TableContent::kBlock;
    content.rotation = turn;
    content.value = {};
    if (content.block) one.contents.push_back(std::move(content));
  } else {
    if (turn != 0) own.own |= CellFormat::kRotation, own.rotation = turn;
    if (!content.value.isValid()) content.value = OdValue(text);
    if (field) content.type = TableContent::kField, content.block = field;  // until the field has been read as well
    content.shown = content.value.dataType() == OdValue::kString ? content.value.text()
                    : shown.empty()                              ? content.value.format()
                                                                 : shown;
    if (!content.value.isEmpty() || field) one.contents.push_back(std::move(content));
  }
  if (own.saysAnything()) one.own = std::make_shared<const CellFormat>(own);
  return one;
}

// ---- The contents ----

OdResBufList OdDbTable::contentGroups(bool withMarkers) const {
  OdResBufList groups;
  auto style = open<OdDbTableStyle>(style_);
  const auto mark = [&](const wchar_t* name) {
    if (withMarkers) groups.emplace_back(100, name);
  };
  const auto addStyle = [&](const OdString& name) {
    const TableCellStyle* known = style && !name.empty() ? style->cellStyle(name) : nullptr;
    int id = known ? known->id : 0;
    for (const auto& [usual, builtIn] : styleIds) {
      if (equalNoCase(builtIn, name)) id = usual;
    }
    groups.emplace_back(90, id);
    if (!withMarkers) groups.emplace_back(300, name);
  };
  const auto begin = [&](const wchar_t* what) { groups.emplace_back(1, OdString(what) + L"_BEGIN"); };
  const auto end = [&](const wchar_t* what) { groups.emplace_back(309, OdString(what) + L"_END"); };
  const auto addMap = [&](const std::vector<std::pair<OdString, OdValue>>& entries) {
    groups.insert(groups.end(), {{91, 0}, {301, L"CUSTOMDATA"}});
    begin(L"DATAMAP");
    groups.emplace_back(90, int64_t(entries.size()));
    for (const auto& [key, value] : entries) {
      groups.insert(groups.end(), {{300, key}, {301, L"DATAMAP_VALUE"}});
      value.write(groups);
    }
    end(L"DATAMAP");
  };
  mark(L"AcDbLinkedData");
  groups.insert(groups.end(), {{1, kContentMark}, {300, L""}});
  mark(L"AcDbLinkedTableData");
  groups.emplace_back(90, numColumns());
  for (int column = 0; column < numColumns(); ++column) {
    groups.emplace_back(300, L"COLUMN");
    begin(L"LINKEDTABLEDATACOLUMN");
    groups.emplace_back(300, L"");
    addMap({});
    end(L"LINKEDTABLEDATACOLUMN");
    begin(L"FORMATTEDTABLEDATACOLUMN");
    groups.emplace_back(300, L"COLUMNTABLEFORMAT");
    CellFormat().write(groups, 3);
    end(L"FORMATTEDTABLEDATACOLUMN");
    begin(L"TABLECOLUMN");
    addStyle(cellStyle(-1, column));
    groups.emplace_back(40, columnWidth(column));
    end(L"TABLECOLUMN");
  }
  groups.emplace_back(91, numRows());
  std::vector<CellRange> merged;
  for (int row = 0; row < numRows(); ++row) {
    groups.emplace_back(301, L"ROW");
    begin(L"LINKEDTABLEDATAROW");
    groups.emplace_back(90, numColumns());
    for (int column = 0; column < numColumns(); ++column) {
      const Cell& one = cell(row, column);
      const CellRange range = mergedRange(row, column), linked = getDataLinkRange(row, column);
      if (!range.isOne() && !isCovered(row, column)) merged.push_back(range);
      groups.emplace_back(300, L"CELL");
      begin(L"LINKEDTABLEDATACELL");
      groups.emplace_back(90, one.state | (linked.isGiven() ? 4 : 0));
      groups.emplace_back(300, L"");
      std::vector<std::pair<OdString, OdValue>> map{{checksumKey, OdValue(checksum(textString(row, column)))}};
      for (size_t k = 0; k < one.contents.size(); ++k) {
        const FieldText& field = one.contents[k].field;
        if (field.isEmpty()) continue;
        map.push_back({fieldKey + std::to_wstring(k), OdValue(field.code)});
        for (OdDbObjectId id : field.objects) map.push_back({L"OBJECT" + std::to_wstring(k), OdValue(id)});
      }
      addMap(map);
      groups.emplace_back(92, linked.isGiven() ? 1 : 0);
      if (linked.isGiven()) {
        groups.push_back(groupOf(340, getDataLink(row, column)));
        groups.insert(groups.end(), {{93, linked.bottom - linked.top + 1},
                                     {94, linked.right - linked.left + 1},
                                     {96, linked.top == row && linked.left == column}});
      }
      groups.emplace_back(95, int64_t(one.contents.size()));
      for (const TableContent& content : one.contents) {
        const bool isBlock = content.type == TableContent::kBlock;
        groups.emplace_back(302, L"CONTENT");
        begin(L"CELLCONTENT");
        groups.emplace_back(90, isBlock ? 4 : 1);
        if (isBlock) {
          groups.push_back(groupOf(340, content.block));
        } else {
          groups.emplace_back(300, L"VALUE");
          storedValue(content).write(groups, &content.shown);
        }
        groups.emplace_back(91, int64_t(content.attributes.size()));
        for (size_t i = 0; i < content.attributes.size(); ++i) {
          groups.push_back(groupOf(330, content.attributes[i].first));
          groups.insert(groups.end(), {{301, content.attributes[i].second}, {92, int64_t(i)}});
        }
        end(L"CELLCONTENT");
        begin(L"FORMATTEDCELLCONTENT");
        groups.emplace_back(170, int(isBlock || content.own));
        if (isBlock) {
          CellFormat own;
          own.fitsBlock = content.fitsCell, own.rotation = content.rotation, own.blockScale = content.scale;
          own.writeContent(groups, CellFormat::kRotation | CellFormat::kBlockScale | CellFormat::kFitsBlock);
        } else if (content.own) {
          content.own->writeContent(groups, content.own->own);
        }
        end(L"FORMATTEDCELLCONTENT");
      }
      end(L"LINKEDTABLEDATACELL");
      begin(L"FORMATTEDTABLEDATACELL");
      groups.emplace_back(300, L"CELLTABLEFORMAT");
      (one.own ? *one.own : CellFormat()).write(groups, 1);
      end(L"FORMATTEDTABLEDATACELL");
      begin(L"TABLECELL");
      addStyle(one.style);
      groups.emplace_back(91, 0);
      end(L"TABLECELL");
    }
    addMap({});
    end(L"LINKEDTABLEDATAROW");
    begin(L"FORMATTEDTABLEDATAROW");
    groups.emplace_back(300, L"ROWTABLEFORMAT");
    CellFormat().write(groups, 2);
    end(L"FORMATTEDTABLEDATAROW");
    begin(L"TABLEROW");
    addStyle(cellStyle(row, -1));
    groups.emplace_back(40, rowHeight(row));
    end(L"TABLEROW");
  }
  groups.emplace_back(92, 0);
  mark(L"AcDbFormattedTableData");
  groups.emplace_back(300, L"TABLEFORMAT");
  CellFormat().write(groups, 4);
  groups.emplace_back(90, int64_t(merged.size()));
  for (const CellRange& range : merged) {
    groups.insert(groups.end(), {{91, range.top}, {92, range.left}, {93, range.bottom}, {94, range.right}});
  }
  mark(L"AcDbTableContent");
  groups.push_back(groupOf(340, style_));
  return groups;
}

bool OdDbTable::readContents(const OdResBufList& groups) {
  std::vector<double> heights, widths;
  std::vector<OdString> rowStyles, columnStyles;
  std::vector<Cell> cells, rowCells;
  std::vector<Link> links;
  std::vector<CellRange> merged;
  CellFormat ofTable, ofRow;
  std::vector<CellFormat> ofColumns;
  Cell one;
  OdDbObjectId link;
  int linkRows = 0, linkColumns = 0;
  bool startsLink = false, isInCell = false;
  auto style = open<OdDbTableStyle>(style_);
  size_t at = 0;

  // The groups of a part up to its end, without what lies in parts within it.
  const auto readPart = [&](const wchar_t* name, auto&& take) {
    const OdString last = OdString(name) + L"_END";
    for (++at; at < groups.size() && !(groups[at].type == 309 && groups[at].text() == last); ++at) take(groups[at]);
  };
  const auto styleOf = [&](int64_t id) -> OdString {
    for (const auto& [usual, name] : styleIds) {
      if (usual == id) return name;
    }
    for (const TableCellStyle& known : style ? style->cellStyles() : std::vector<TableCellStyle>()) {
      if (known.id == id && id) return known.name;
    }
    return {};
  };
  const auto readSize = [&](const wchar_t* part, OdString& name, double& size) {
    readPart(part, [&](const OdResBuf& group) {
      if (group.type == 90 && name.empty()) name = styleOf(group.integer());
      if (group.type == 300 && !group.text().empty()) name = group.text();
      if (group.type == 40) size = std::max(group.real(), tiny);
    });
  };
  std::vector<std::pair<OdString, OdValue>> map;
  bool isLast = false;
  for (; at < groups.size(); ++at) {
    const OdResBuf& group = groups[at];
    if (group.type == 1) {
      const OdString mark = group.text();
      if (mark == L"TABLEFORMAT_BEGIN") {
        enum Kind { kCell = 1, kRow, kColumn, kTable };
        const int64_t kind = at + 1 < groups.size() ? groups[at + 1].integer() : 0;
        const CellFormat format = CellFormat::read(groups, at);
        --at;
        if (kind == kCell && format.saysAnything()) one.own = std::make_shared<const CellFormat>(format);
        if (kind == kRow) ofRow = format;
        if (kind == kColumn) ofColumns.push_back(format);
        if (kind == kTable) ofTable = format, isLast = true;
      } else if (mark == L"TABLECOLUMN_BEGIN") {
        OdString name;
        double width = 1;
        readSize(L"TABLECOLUMN", name, width);
        widths.push_back(width), columnStyles.push_back(name);
      } else if (mark == L"LINKEDTABLEDATACELL_BEGIN") {
        one = {}, link = {}, linkRows = linkColumns = 0, startsLink = false, isInCell = true, map.clear();
        if (at + 1 < groups.size() && groups[at + 1].type == 90) one.state = int(groups[++at].integer()) & 0x33;
      } else if (mark == L"DATAMAP_BEGIN") {
        OdString key;
        for (++at; at < groups.size() && groups[at].type != 309; ++at) {
          if (groups[at].type == 300) key = groups[at].text();
          if (groups[at].type != 301) continue;
          map.push_back({key, OdValue::read(groups, ++at)});
          --at;
        }
      } else if (mark == L"CELLCONTENT_BEGIN") {
        TableContent content;
        for (++at; at < groups.size() && groups[at].type != 309; ++at) {
          const OdResBuf& item = groups[at];
          if (item.type == 90) content.type = TableContent::Type(item.integer());
          if (item.type == 340) content.block = idOf(item);
          if (item.type == 330) content.attributes.push_back({idOf(item), {}});
          if (item.type == 301 && !content.attributes.empty()) content.attributes.back().second = item.text();
          if (item.type != 300) continue;
          content.value = OdValue::read(groups, ++at, &content.shown);
          --at;
        }
        if (content.value.dataType() == OdValue::kString) content.shown = content.value.text();
        one.contents.push_back(std::move(content));
      } else if (mark == L"CONTENTFORMAT_BEGIN" && !one.contents.empty()) {
        TableContent& content = one.contents.back();
        CellFormat own;
        readPart(L"CONTENTFORMAT", [&](const OdResBuf& item) { own.readContent(item); });
        if (content.type == TableContent::kBlock) {
          content.fitsCell = own.fitsBlock, content.rotation = own.rotation, content.scale = own.blockScale;
        } else if (own.own &= CellFormat::kOfText) {
          content.own = std::make_shared<const CellFormat>(own);
        }
      } else if (mark == L"TABLECELL_BEGIN") {
        double none = 0;
        readSize(L"TABLECELL", one.style, none);
        for (const auto& [key, value] : map) {
          const bool isField = key.starts_with(fieldKey), isObject = key.starts_with(L"OBJECT");
          const size_t k = isField || isObject ? size_t(std::wcstoul(key.c_str() + (isField ? 5 : 6), nullptr, 10))
                                               : one.contents.size();
          if (k >= one.contents.size()) continue;
          if (isField) one.contents[k].type = TableContent::kField, one.contents[k].field.code = value.text();
          if (isObject) one.contents[k].field.objects.push_back(value.id());
        }
        const int row = int(heights.size()), column = int(rowCells.size());
        if (link && startsLink) links.push_back({{row, column, row + linkRows - 1, column + linkColumns - 1}, link});
        rowCells.push_back(std::move(one));
        one = {}, isInCell = false;
      } else if (mark == L"TABLEROW_BEGIN") {
        OdString name;
        double height = 1;
        readSize(L"TABLEROW", name, height);
        heights.push_back(height), rowStyles.push_back(name);
        if (rowCells.size() != widths.size()) return false;
        for (size_t i = 0; i < rowCells.size(); ++i) {
          CellFormat own = ofTable;
          if (i < ofColumns.size()) own.take(ofColumns[i]);
          own.take(ofRow);
          if (rowCells[i].own) own.take(*rowCells[i].own);
          if (own.saysAnything()) rowCells[i].own = std::make_shared<const CellFormat>(own);
          cells.push_back(std::move(rowCells[i]));
        }
        rowCells.clear(), ofRow = {};
      }
      continue;
    }
    if (isInCell) {
      if (group.type == 340) link = idOf(group);
      if (group.type == 93) linkRows = int(std::clamp<int64_t>(group.integer(), 1, 1 << 20));
      if (group.type == 94) linkColumns = int(std::clamp<int64_t>(group.integer(), 1, 1 << 20));
      if (group.type == 96) startsLink = group.integer() != 0;
    } else if (isLast) {
      if (group.type == 91) merged.push_back({int(group.integer()), 0, 0, 0});
      if (merged.empty()) continue;
      if (group.type == 92) merged.back().left = int(group.integer());
      if (group.type == 93) merged.back().bottom = int(group.integer());
      if (group.type == 94) merged.back().right = int(group.integer());
    }
  }
  if (heights.empty() || widths.empty() || cells.size() != heights.size() * widths.size()) return false;
  if (!groups.empty() && groups.back().type == 340 && !style_) style_ = idOf(groups.back());
  heights_ = std::move(heights), widths_ = std::move(widths), rowEnds_.clear();
  rowStyles_ = std::move(rowStyles), columnStyles_ = std::move(columnStyles);
  cells_ = std::move(cells), links_.clear();
  for (const Link& known : links) {
    if (known.range.isGiven() && has(known.range.bottom, known.range.right)) links_.push_back(known);
  }
  std::vector<CellRange> good;
  for (const CellRange& range : merged) {
    const bool isFree =
        std::none_of(good.begin(), good.end(), [&](const CellRange& other) { return other.meets(range); });
    if (range.isGiven() && has(range.bottom, range.right) && isFree) good.push_back(range);
  }
  merge(good);
  return true;
}

// ---- The forms that other programs keep beside ----

namespace {

// The field as a text with one part, as long as it has but one.
OdDbObjectId storeCellField(OdDbTable& table, const OdString& name, const TableContent& content) {
  const OdString& code = content.field.code;
  const size_t first = code.find(L"%<"), last = code.rfind(L">%");
  if (first == code.npos || last == code.npos || last < first) return {};
  return storeField(table, name,
                    {{{}, code.substr(0, first), {}, {}},
                     {code.substr(first, last + 2 - first), content.shown, content.value, content.problem},
                     {{}, code.substr(last + 2), {}, {}}},
                    content.field.objects);
}

}  // namespace

void OdDbTable::takeOtherForms() {
  breaks_ = TableBreaks::fromGroups(breakGroupsOf(*this));
  if (const ProxyContent* contents = contentsEntryOf(*this)) {
    OdDbTable other;
    other.style_ = style_;
    if (other.readContents(contents->groups) && other.numRows() == numRows() && other.numColumns() == numColumns()) {
      for (size_t i = 0; i < cells_.size(); ++i) {
        // Where the two differ the grid counts: somebody changed it who doesn't know the other form.
        const auto& mine = cells_[i].contents;
        auto& theirs = other.cells_[i].contents;
        const bool isSame = theirs.size() > 1 ||
                            (!mine.empty() && !theirs.empty() &&
                             (mine.front().type != TableContent::kValue || mine.front().shown == theirs.front().shown));
        if (!isSame) theirs = mine;
        for (size_t k = 0; k < theirs.size() && k < mine.size(); ++k) {
          if (mine[k].type == TableContent::kField && theirs[k].field.isEmpty()) theirs[k] = mine[k];
        }
      }
      cells_ = std::move(other.cells_), links_ = std::move(other.links_);
      rowStyles_ = std::move(other.rowStyles_), columnStyles_ = std::move(other.columnStyles_);
    }
  }
  for (Cell& one : cells_) {
    for (TableContent& content : one.contents) {
      if (content.type != TableContent::kField || !content.field.isEmpty()) continue;
      content.field = storedField(content.block);
      content.block = {};
      if (content.field.isEmpty()) content.type = TableContent::kValue;
    }
  }
}

void OdDbTable::makeOtherForms() {
  const bool isNeeded = needsContents();
  OdResBufList groups = isNeeded ? contentGroups(true) : OdResBufList();
  if (const ProxyContent* present = contentsEntryOf(*this)) {
    // Undo may have brought back the table as it was before an earlier file.
    const bool isBrokenAlike = TableBreaks::fromGroups(breakGroupsOf(*this)) == breaks_;
    if (!present->isDerived || (present->groups == groups && isBrokenAlike)) return;
    dropOtherForms();
  }
  if (!isNeeded) return;
  for (int row = 0; row < numRows(); ++row) {
    for (int column = 0; column < numColumns(); ++column) {
      const auto& all = contents(row, column);
      if (all.empty() || all.front().type != TableContent::kField) continue;
      storeCellField(*this, fieldKey + columnLetters(column) + std::to_wstring(row + 1), TableContent(all.front()));
    }
  }
  OdResBufList breaks = breaks_ != TableBreaks() ? breaks_.groups(labels(false), labels(true)) : OdResBufList();
  if (!breaks.empty()) {
    const std::vector<Piece> pieces = this->pieces();
    breaks.emplace_back(90, int64_t(pieces.size()));
    for (const Piece& piece : pieces) {
      const int first = piece.rows[size_t(&piece != &pieces.front() && breaks_.repeatsTopLabels ? labels(false) : 0)];
      breaks.insert(breaks.end(), {{10, piece.place.asPoint()}, {90, first}, {90, piece.rows.back()}});
    }
    breaks.emplace_back(90, 0);
  }
  storeContents(*this, std::move(groups), numRows(), numColumns(), breaks);
}

void OdDbTable::dropOtherForms() {
  if (!database() || !extensionDictionary()) return;
  eraseEntry(*this, L"ACAD_XREC_ROUNDTRIP");
  eraseEntry(*this, L"ACAD_FIELD");
}
