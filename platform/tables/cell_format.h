// Format of table cells. Cell styles define all of it; cells only what differs from their style.
#pragma once
#include <array>

#include "core/color.h"
#include "database/entity_lists.h"
#include "tables/value.h"

enum CellEdge {
  kTopEdge = 1,
  kInsideHorizontal = 2,
  kBottomEdge = 4,
  kLeftEdge = 8,
  kInsideVertical = 16,
  kRightEdge = 32
};
constexpr int kOuterEdges = kTopEdge | kBottomEdge | kLeftEdge | kRightEdge, kAllEdges = 63;

// One border line.
struct GridLine {
  enum Own { kStyle = 1, kWeight = 2, kLinetype = 4, kColor = 8, kVisibility = 0x10, kSpacing = 0x20, kAll = 0x3F };
  int own = 0;  // bits of the values that are set here; the others are inherited
  bool isDouble = false, isVisible = true;
  int lineWeight = OdDb::kLnWtByBlock;
  double spacing = 0.045;  // between the two lines of a double line
  OdDbObjectId linetype;   // null: ByBlock
  OdCmColor color = OdCmEntityColor::fromIndex(0);
  void take(const GridLine& other);  // copies the values that are set in `other`
  bool operator==(const GridLine&) const = default;
};

struct CellFormat {
  enum Own {  // bits as in files
    kDataType = 1,
    kFormat = 2,
    kRotation = 4,
    kBlockScale = 8,
    kAlignment = 0x10,
    kColor = 0x20,
    kTextStyle = 0x40,
    kTextHeight = 0x80,
    kFitsBlock = 0x100,
    kBackground = 0x200,
    kLeftMargin = 0x400,
    kTopMargin = 0x800,
    kRightMargin = 0x1000,
    kBottomMargin = 0x2000,
    kLayout = 0x4000,
    kMergesRow = 0x8000,
    kHorizontalSpacing = 0x20000,
    kVerticalSpacing = 0x40000,
    kAll = 0x6FFFF,
    kOfText = kRotation | kColor | kTextStyle | kTextHeight
  };
  // kAcross and kDown are the distances between several contents.
  enum Margin { kTop, kLeft, kBottom, kRight, kAcross, kDown };
  enum Layout { kFlow = 1, kSideBySide = 2, kStacked = 4 };  // arrangement of several contents

  int own = 0;
  OdValue::DataType dataType = OdValue::kGeneral;
  OdValue::UnitType unitType = OdValue::kUnitless;
  OdString format;
  double rotation = 0, blockScale = 1, textHeight = 4.5;
  int alignment = 5;  // as for MText: 1 top left … 9 bottom right
  int layout = kFlow;
  bool fitsBlock = true, mergesRow = false;
  OdDbObjectId textStyle;
  OdCmColor color = OdCmEntityColor::fromIndex(0);
  OdCmColor background = OdCmEntityColor::fromIndex(257);  // 257: none
  std::array<double, 6> margins{1.5, 1.5, 1.5, 1.5, 1.5, 1.5};
  std::array<GridLine, 6> lines;  // indexed in the order of CellEdge

  GridLine& line(CellEdge edge);
  const GridLine& line(CellEdge edge) const { return const_cast<CellFormat*>(this)->line(edge); }
  void take(const CellFormat& other);        // copies the values that are set in `other`
  void keepCommon(const CellFormat& other);  // resets borders, and the values that `other` doesn't set likewise
  bool hasValues() const;
  OdString formatOf(const OdValue& value) const;  // `format`, without decimals in a cell for whole numbers
  bool operator==(const CellFormat&) const = default;

  // Writes the groups from TABLEFORMAT_BEGIN to its end. `kind`: 1 cell, 2 row, 3 column, 4 table, 5 cell style.
  void write(OdResBufList& groups, int kind) const;
  // Writes the part that applies to a single content. For a text, `said` is limited to kOfText.
  void writeContent(OdResBufList& groups, int said) const;
  void readContent(const OdResBuf& group);
  static CellFormat read(const OdResBufList& groups, size_t& at);
};

OdResBuf groupOf(int number, OdDbObjectId id);
void addColor(OdResBufList& groups, int number, const OdCmColor& color);
// Reads a group that belongs to a colour: its index (with this group code), true colour or name. Returns false for
// other groups.
bool readColor(const OdResBuf& group, int number, OdCmColor& color);
