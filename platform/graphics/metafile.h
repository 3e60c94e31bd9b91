// Reads Windows metafiles as enhanced (EMF) records. The older 16-bit format (WMF) is converted.
//
//   const auto file = Metafile::readEnhanced(bytes);
//   MetafileState state;
//   for (const MetafileRecord& record : file->records()) {
//   if (record.type == EMR_POLYLINE) draw(record.figures(), state.pen.color);
//   state.play(record);
//   }
#pragma once
#include <optional>

#include "core/text.h"
#include "core/wintypes.h"

enum MetafileRecordType : int {
  EMR_HEADER = 1,
  EMR_POLYBEZIER = 2,
  EMR_POLYGON = 3,
  EMR_POLYLINE = 4,
  EMR_POLYBEZIERTO = 5,  // these two continue from the current point
  EMR_POLYLINETO = 6,
  EMR_POLYPOLYLINE = 7,
  EMR_POLYPOLYGON = 8,
  EMR_SETWINDOWEXTEX = 9,
  EMR_SETWINDOWORGEX = 10,
  EMR_SETVIEWPORTEXTEX = 11,
  EMR_SETVIEWPORTORGEX = 12,
  EMR_EOF = 14,
  EMR_SETMAPMODE = 17,
  EMR_SETBKMODE = 18,
  EMR_SETPOLYFILLMODE = 19,
  EMR_SETTEXTALIGN = 22,
  EMR_SETTEXTCOLOR = 24,
  EMR_MOVETOEX = 27,
  EMR_SCALEVIEWPORTEXTEX = 31,
  EMR_SCALEWINDOWEXTEX = 32,
  EMR_SAVEDC = 33,
  EMR_RESTOREDC = 34,
  EMR_SETWORLDTRANSFORM = 35,
  EMR_MODIFYWORLDTRANSFORM = 36,
  EMR_SELECTOBJECT = 37,
  EMR_CREATEPEN = 38,
  EMR_CREATEBRUSHINDIRECT = 39,
  EMR_DELETEOBJECT = 40,
  EMR_ANGLEARC = 41,
  EMR_ELLIPSE = 42,
  EMR_RECTANGLE = 43,
  EMR_ROUNDRECT = 44,
  EMR_ARC = 45,
  EMR_CHORD = 46,
  EMR_PIE = 47,
  EMR_LINETO = 54,
  EMR_ARCTO = 55,
  EMR_SETARCDIRECTION = 57,
  EMR_BEGINPATH = 59,
  EMR_ENDPATH = 60,
  EMR_CLOSEFIGURE = 61,
  EMR_FILLPATH = 62,
  EMR_STROKEANDFILLPATH = 63,
  EMR_STROKEPATH = 64,
  EMR_SELECTCLIPPATH = 67,
  EMR_ABORTPATH = 68,
  EMR_STRETCHDIBITS = 81,
  EMR_EXTCREATEFONTINDIRECTW = 82,
  EMR_EXTTEXTOUTA = 83,
  EMR_EXTTEXTOUTW = 84,
  EMR_POLYBEZIER16 = 85,
  EMR_POLYGON16 = 86,
  EMR_POLYLINE16 = 87,
  EMR_POLYBEZIERTO16 = 88,
  EMR_POLYLINETO16 = 89,
  EMR_POLYPOLYLINE16 = 90,
  EMR_POLYPOLYGON16 = 91,
  EMR_EXTCREATEPEN = 95,
  EMR_SMALLTEXTOUT = 108,
};

// Character set of a font in 16-bit files, and the corresponding code page.
struct MetafileCharset {
  int charset, page;
};
constexpr MetafileCharset metafileCharsets[] = {{0, 1252},   {238, 1250}, {204, 1251}, {161, 1253}, {162, 1254},
                                                {186, 1257}, {134, 936},  {136, 950},  {128, 932},  {129, 949}};

// One record. Points are in logical coordinates, as stored in the file.
struct MetafileRecord {
  int type = 0;
  std::string bytes;  // the complete record, starting with type and size

  // The points of each polyline, polygon or Bézier curve.
  std::vector<std::vector<CPoint>> figures() const;
  bool isClosed() const;  // true for polygons
  CPoint point() const;   // of a move, line or text; for extents and origins x and y
  OdString text() const;
  std::array<float, 6> transform() const;  // m11 m12 m21 m22 dx dy

  int32_t number(size_t offset) const;  // 0 if beyond the end
  int16_t shortNumber(size_t offset) const;
};

class Metafile {
 public:
  // These return null if the data have another format. Reading stops at the first damaged record.
  static std::unique_ptr<Metafile> readEnhanced(std::string_view file);
  static std::unique_ptr<Metafile> readPlaceable(std::string_view file);  // 16-bit format with a placeable header
  static std::unique_ptr<Metafile> readClipboard(std::string_view file);  // the metafile within a clipboard file
  static bool isClipboard(std::string_view file);
  const std::vector<MetafileRecord>& records() const { return records_; }
  bool isCutOff() const { return isCutOff_; }  // the last record is missing, perhaps also others

 private:
  static std::unique_ptr<Metafile> translate(std::string_view bits, CSize extent);
  std::vector<MetafileRecord> records_;
  bool isCutOff_ = true;
};

struct MetafilePen {
  int style = 0, width = 1;  // style 5 is invisible
  COLORREF color = 0;
  bool isNull() const { return (style & 0xF) == 5; }
};
struct MetafileBrush {
  int style = 0;  // style 1 is invisible
  COLORREF color = 0xFFFFFF;
  bool isNull() const { return style == 1; }
};
struct MetafileFont {
  int height = -12, weight = 400;
  bool italic = false, underline = false;
  int orientation = 0;  // in tenths of a degree
  int charset = 0, pitchAndFamily = 0;
  OdString face = L"System";
};

// Converts logical coordinates to device coordinates.
struct MetafileMapping {
  std::array<double, 6> transform{1, 0, 0, 1, 0, 0};
  CPoint windowOrigin, windowExtent, viewportOrigin, viewportExtent;  // no extent: that of the whole picture
  bool isIsotropic = false;                                           // uniform scale, whatever the extents are
};

// The device context: selected pen, brush, font etc. while the records are processed.
class MetafileState {
 public:
  MetafilePen pen;
  MetafileBrush brush;
  MetafileFont font;
  COLORREF textColor = 0;
  MetafileMapping mapping;

  void play(const MetafileRecord& record);  // updates the state; ignores drawing records

 private:
  struct Selected {
    MetafilePen pen;
    MetafileBrush brush;
    MetafileFont font;
    COLORREF textColor;
    MetafileMapping mapping;
  };
  using Object = std::variant<MetafilePen, MetafileBrush, MetafileFont>;
  void select(const Object& object);
  void selectStock(int index);
  void transform(const MetafileRecord& record);
  std::map<int, Object> objects_;
  std::vector<Selected> saved_;
};
