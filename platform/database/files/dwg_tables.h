// Tables, table styles, fields and data links in .dwg files (dwg_classes.h). Since version 2010 the parts of a table
// have the same order as in DXF, which also encloses each part in markers. Older versions store a grid of simple cells,
// and the full contents in a second object.
#pragma once
#include "database/files/dwg_entities.h"

namespace dwg {

// ---- Values ----

// Texts of values are stored among the data, not in the stream for texts.
void textOfValue(DwgReader&), textOfValue(DwgWriter&);

void dataOfValue(auto& f, int kind) {
  enum { kWhole = 1, kReal, kText = 4, kDate = 8, kFlatPoint = 16, kPoint = 32, kObject = 64, kAny = 512 };
  constexpr int axis = 8;  // bytes of a coordinate
  switch (kind == kAny ? int(kText) : kind % kAny) {
    case 0:
    case kWhole:
      return void(f.int32(91));
    case kReal:
      return void(f.real(140));
    case kText:
      return textOfValue(f);
    case kDate:
      return f.bytes(310, f.int32(92));
    case kFlatPoint:
      return f.int32(0, 2 * axis), f.point2d(11);
    case kPoint:
      return f.int32(0, 3 * axis), f.plainPoint(11);
    case kObject:
      return f.softPointer(330, kWithNull);
    default:
      return;
  }
}

// A value of any type, for cells, fields and custom data.
void value(auto& f) {
  constexpr int isEmpty = 1, hasNoText = 12;
  const bool isNew = f.since(OdDb::k2007);
  const int state = isNew ? f.int32(93) : 0, kind = f.int32(90);
  if (!(state & isEmpty)) dataOfValue(f, kind);
  if (!isNew) return;
  const int unit = f.int32(94);
  f.text(300);
  if (unit != hasNoText) f.text(302);
  f.constant(304, "ACVALUE_END");
}

// ---- Contents ----

void namedPart(auto& f, std::string_view begin, std::string_view end, auto fields) {
  f.constant(1, begin), fields(), f.constant(309, end);
}

void formatOfContent(auto& f) {
  f.constant(300, "CONTENTFORMAT");
  namedPart(f, "CONTENTFORMAT_BEGIN", "CONTENTFORMAT_END", [&] {
    f.int32(90), f.int32(91), f.int32(92), f.int32(93), f.text(300), f.real(40), f.real(140), f.int32(94);
    f.newColor(62), f.hardPointer(340, kWithNull), f.real(144);
  });
}

void margins(auto& f) {
  f.constant(301, "MARGIN");
  namedPart(f, "CELLMARGIN_BEGIN", "CELLMARGIN_END", [&] {
    for (int margin = 0; margin < 6; ++margin) f.real(40);
  });
}

void gridLine(auto& f) {
  if (!f.int32(95)) return;
  f.constant(302, "GRIDFORMAT");
  namedPart(f, "GRIDFORMAT_BEGIN", "GRIDFORMAT_END", [&] {
    f.int32(90), f.int32(91), f.newColor(62), f.int32(92), f.hardPointer(340, kWithNull), f.int32(93), f.real(40);
  });
}

void formatOfCells(auto& f) {
  namedPart(f, "TABLEFORMAT_BEGIN", "TABLEFORMAT_END", [&] {
    f.int32(90);
    if (!f.int16(170)) return;
    f.int32(91), f.int32(92), f.newColor(62), f.int32(93), formatOfContent(f);
    if (f.int16(171)) margins(f);
    for (int lines = f.count(94); f.more(lines);) gridLine(f);
  });
}

void cellStyle(auto& f) {
  f.constant(300, "CELLSTYLE"), formatOfCells(f);
  namedPart(f, "CELLSTYLE_BEGIN", "CELLSTYLE_END", [&] { f.int32(90), f.int32(91), f.text(300); });
}

void dataOfApplications(auto& f) {
  f.int32(91), f.constant(301, "CUSTOMDATA");
  namedPart(f, "DATAMAP_BEGIN", "DATAMAP_END", [&] {
    for (int entries = f.count(90); f.more(entries);) f.text(300), f.constant(301, "DATAMAP_VALUE"), value(f);
  });
}

void contentOfCell(auto& f) {
  enum { kValue = 1, kField = 2, kBlock = 4 };
  f.constant(302, "CONTENT");
  namedPart(f, "CELLCONTENT_BEGIN", "CELLCONTENT_END", [&] {
    const int kind = f.int32(90);
    if (kind == kValue) f.constant(300, "VALUE"), value(f);
    if (kind == kField || kind == kBlock) f.hardPointer(340, kWithNull);
    for (int attributes = f.count(91); f.more(attributes);) f.softPointer(330, kWithNull), f.text(301), f.int32(92);
  });
  namedPart(f, "FORMATTEDCELLCONTENT_BEGIN", "FORMATTEDCELLCONTENT_END", [&] {
    if (f.int16(170)) formatOfContent(f);
  });
}

// Position and size of a content within its cell.
void placeOfContent(auto& f) { f.point(10), f.point(11), f.real(43), f.real(44), f.real(45), f.real(46), f.int32(95); }

void cell(auto& f) {
  f.constant(300, "CELL");
  namedPart(f, "LINKEDTABLEDATACELL_BEGIN", "LINKEDTABLEDATACELL_END", [&] {
    f.int32(90), f.text(300), dataOfApplications(f);
    if (f.int32(92)) f.hardPointer(340, kWithNull), f.int32(93), f.int32(94), f.int32(96);
    for (int contents = f.count(95); f.more(contents);) contentOfCell(f);
  });
  namedPart(f, "FORMATTEDTABLEDATACELL_BEGIN", "FORMATTEDTABLEDATACELL_END",
            [&] { f.constant(300, "CELLTABLEFORMAT"), formatOfCells(f); });
  namedPart(f, "TABLECELL_BEGIN", "TABLECELL_END", [&] {
    f.int32(90);
    if (!f.int32(91)) return;
    f.int32(91), f.real(40), f.real(41);
    int places = f.count(94);
    f.softPointer();
    while (f.more(places)) placeOfContent(f);
  });
}

void column(auto& f) {
  f.constant(300, "COLUMN");
  namedPart(f, "LINKEDTABLEDATACOLUMN_BEGIN", "LINKEDTABLEDATACOLUMN_END", [&] { f.text(300), dataOfApplications(f); });
  namedPart(f, "FORMATTEDTABLEDATACOLUMN_BEGIN", "FORMATTEDTABLEDATACOLUMN_END",
            [&] { f.constant(300, "COLUMNTABLEFORMAT"), formatOfCells(f); });
  namedPart(f, "TABLECOLUMN_BEGIN", "TABLECOLUMN_END", [&] { f.int32(90), f.real(40); });
}

void row(auto& f) {
  f.constant(301, "ROW");
  namedPart(f, "LINKEDTABLEDATAROW_BEGIN", "LINKEDTABLEDATAROW_END", [&] {
    for (int cells = f.count(90); f.more(cells);) cell(f);
    dataOfApplications(f);
  });
  namedPart(f, "FORMATTEDTABLEDATAROW_BEGIN", "FORMATTEDTABLEDATAROW_END",
            [&] { f.constant(300, "ROWTABLEFORMAT"), formatOfCells(f); });
  namedPart(f, "TABLEROW_BEGIN", "TABLEROW_END", [&] { f.int32(90), f.real(40); });
}

void rowsAndColumns(auto& f) {
  for (int columns = f.count(90); f.more(columns);) column(f);
  for (int rows = f.count(91); f.more(rows);) row(f);
  for (int fields = f.count(92); f.more(fields);) f.hardOwner(360, kWithNull);
}

void formatAndMerges(auto& f) {
  f.constant(300, "TABLEFORMAT"), formatOfCells(f);
  for (int merged = f.count(90); f.more(merged);) f.int32(91), f.int32(92), f.int32(93), f.int32(94);
}

void tableContent(auto& f) {
  f.inOrder(), f.subclass("AcDbLinkedData"), f.text(1), f.text(300);
  f.subclass("AcDbLinkedTableData"), rowsAndColumns(f);
  f.subclass("AcDbFormattedTableData"), formatAndMerges(f);
  f.subclass("AcDbTableContent"), f.hardPointer(340);
}

void tableGeometry(auto& f) {
  f.int32(90), f.int32(91);
  for (int cells = f.count(92); f.more(cells);) {
    f.int32(93), f.real(40), f.real(41), f.softPointer(330, kWithNull);
    for (int contents = f.count(94); f.more(contents);) placeOfContent(f);
  }
}

// ---- Tables ----

// Attribute values of a block in a cell.
void attributesInCell(auto& f) {
  int attributes = f.isSet(179) ? f.shortCount(179) : 0;
  for (int number = 1; f.more(attributes); ++number) f.softPointer(331, kWithNull), f.int16(0, number), f.text(300);
}

// Format overrides of a cell. Each has a bit in the first value.
void ownLooksOfCell(auto& f) {
  const int group = f.since(OdDb::k2007) ? 91 : 177, own = f.isSet(group) ? f.int32(group) : 0;
  if (!own) return;
  f.byte(178);
  if (own & 1) f.plainInt16(170);
  if (own & 2) f.bit(283);
  if (own & 4) f.newColor(63);
  if (own & 8) f.newColor(64);
  if (own & 0x10) f.hardPointer(7);
  if (own & 0x20) f.real(140);
  int bit = 0x40;  // the top, right, bottom and left edge
  for (int edge : {9, 5, 6, 8}) {
    if (own & bit) f.newColor(60 + edge);
    if (own & bit << 4) f.int16(270 + edge);
    if (own & bit << 8) f.int16(280 + edge);
    bit <<= 1;
  }
}

void cellOfGrid(auto& f) {
  enum { kTextCell = 1, kBlockCell };
  f.part(171);
  const int kind = f.int16(171);
  f.byte(172), f.bit(173), f.bit(174), f.int32(175, 1), f.int32(176, 1), f.real(145);
  f.hardPointer(kind == kTextCell ? 344 : 340);
  if (kind == kTextCell && !f.since(OdDb::k2007)) f.longText(1, 2);
  if (kind == kBlockCell) f.real(144, 1), attributesInCell(f);
  ownLooksOfCell(f);
  if (f.since(OdDb::k2007)) f.int32(92), f.inOrder(), f.constant(301, "CELL_VALUE"), value(f);
}

// Overrides for one property of the grid lines of title, header and data rows. Each has a bit in the first value.
void ownLinesOfTable(auto& f, auto field) {
  constexpr int end = 1 << 18;
  const int own = f.bit(onlyInDwg) ? f.int32(onlyInDwg) : 0;
  for (int bit = 1; bit < end; bit *= 2)
    if (own & bit) field();
}

// Format overrides of the table for its title, header and data rows. Each has a bit in the first value.
void ownLooksOfTable(auto& f) {
  const int own = f.isSet(93) ? f.int32(93) : 0;
  for (int group : {94, 95, 96}) f.constant(group, 0);
  if (own & 1) f.bit(280);
  if (own & 2) f.bit(281);
  if (own & 4) f.int16(70);
  if (own & 8) f.real(40);
  if (own & 0x10) f.real(41);
  const auto ofRows = [&](int first, auto field) {
    for (int bit = first; bit < 8 * first; bit *= 2)
      if (own & bit) field();
  };
  ofRows(0x20, [&] { f.newColor(64); });
  ofRows(0x100, [&] { f.bit(283); });
  ofRows(0x800, [&] { f.newColor(63); });
  ofRows(0x4000, [&] { f.int16(170); });
  ofRows(0x20000, [&] { f.hardPointer(7); });
  ofRows(0x100000, [&] { f.real(140); });
  ownLinesOfTable(f, [&] { f.newColor(onlyInDwg); });
  ownLinesOfTable(f, [&] { f.int16(onlyInDwg); });  // lineweights
  ownLinesOfTable(f, [&] { f.int16(onlyInDwg); });  // visibility
}

void grid(auto& f) {
  f.hardPointer(342), f.int16(90, 22), f.point(11);
  const int columns = f.count(92), rows = f.count(91);
  f.later([&] {
    for (int left = columns; f.more(left);) f.real(142);
    for (int left = rows; f.more(left);) f.real(141);
    for (int row = rows; f.more(row);) {
      for (int column = columns; f.more(column);) cellOfGrid(f);
    }
  });
  ownLooksOfTable(f);
}

void breaksOfTable(auto& f) {
  f.int32(90), f.int32(90), f.real(40), f.int32(90), f.int32(90);
  for (int pieces = f.count(90); f.more(pieces);) f.point(10), f.real(40), f.int32(90);
}

// In DXF, contents and breaks are separate objects.
void contentsOfTable(DwgReader&), contentsOfTable(DwgWriter&);
void piecesOfTable(DwgReader&), piecesOfTable(DwgWriter&);

void table(auto& f) {
  f.subclass("AcDbBlockReference"), placement(f);
  int attributes = !f.bit() ? 0 : f.since(OdDb::k2004) ? f.int32() + 1 : 3;  // includes SEQEND
  f.hardPointer(2);
  while (f.more(attributes)) f.hardOwner();
  f.subclass("AcDbTable");
  if (!f.since(OdDb::k2010)) return grid(f);
  f.byte(), f.softPointer(), f.int32();
  if (f.since(OdDb::k2013)) {
    f.int32();
  } else {
    f.bit(0, true);
  }
  contentsOfTable(f), f.int16(0, 6), f.point(11), piecesOfTable(f), f.hardPointer(342);
}

// ---- Styles ----

void cellStyles(auto& f) {
  f.inOrder();
  for (int styles = f.count(90); f.more(styles);) cellStyle(f);
}

void styleOfRow(auto& f) {
  f.part(7), f.hardPointer(7, kWithNull), f.real(140), f.int16(170, 2), f.newColor(62), f.newColor(63, 257), f.bit(283);
  f.later([&] {
    for (int edge = 0; edge < 6; ++edge) f.int16(274 + edge, -2), f.bit(284 + edge, true), f.newColor(64 + edge);
  });
  if (f.since(OdDb::k2007)) f.int32(90), f.int32(91), f.text(1);
  f.held();
}

// Since version 2010, a table style can have any number of cell styles.
inline void numberOfNextStyle(DwgReader& f) { f.int32(); }
void numberOfNextStyle(DwgWriter&);
void cellStylesOfTable(DwgReader&), cellStylesOfTable(DwgWriter&);

void tableStyle(auto& f) {
  if (f.since(OdDb::k2010))
    return f.byte(), f.text(3), f.int32(), numberOfNextStyle(f), f.hardOwner(), cellStylesOfTable(f);
  f.text(3), f.int16(70), f.int16(71), f.real(40), f.real(41), f.bit(280), f.bit(281);
  for (int row = 0; row < 3; ++row) styleOfRow(f);
}

// ---- Fields and links ----

void field(auto& f) {
  f.text(1), f.longText(2, 3);
  int parts = f.count(90), objects = 0;
  f.later([&] { objects = f.count(97); });
  f.later(
      [&] {
        if (!f.since(OdDb::k2007)) f.text(4);
        f.int32(91), f.int32(92), f.int32(94), f.int32(95), f.int32(96), f.text(300);
      },
      1);
  f.later([&] { f.part(7), f.inOrder(), f.constant(7, "ACFD_FIELD_VALUE"), value(f), f.longText(301, 9), f.int32(98); },
          2);
  f.later(
      [&] {
        for (int values = f.count(93); f.more(values);) f.part(6), f.inOrder(), f.text(6), value(f);
      },
      1);
  while (f.more(parts)) f.hardOwner(360, kWithNull);
  f.later([&] {
    while (f.more(objects)) f.softPointer(331, kWithNull);
  });
}

void fieldList(auto& f) {
  f.subclass("AcDbIdSet");
  f.later([&] {  // some files have these groups in the next subclass
    int fields = f.countOf(330, 90);
    f.bit(0, true);
    while (f.more(fields)) f.softPointer(330, kWithNull);
  });
  f.held(), f.subclass("AcDbFieldList");
}

void dataLink(auto& f) {
  f.text(1), f.text(300), f.text(301), f.text(302), f.int32(90), f.int32(91), f.int32(92);
  for (int group = 170; group < 178; ++group) f.int16(group);
  f.int32(93), f.text(304);
  for (int links = f.count(94); f.more(links);) f.hardOwner(360, kWithNull), f.text(304);
  f.hardOwner(360, kWithNull), f.constant(305, "CUSTOMDATA");
  namedPart(f, "DATAMAP_BEGIN", "DATAMAP_END", [&] { f.constant(90, 0); });
}

}
