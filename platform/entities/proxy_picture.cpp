/*
 * Turns the cached graphics of entities into drawing calls, and entities into such graphics. A
 * picture is a row of sized parts: forEachPart cuts it up, Values reads the numbers of one part,
 * and Picture makes geometry and trait calls of them, so that a trait or matrix applies to the
 * parts after it. Layers and linetypes are stored as table positions; recordsOfPicture turns these
 * into ids, and remapRecords writes positions back in the same order. PictureWriter goes the other
 * way and builds a picture from the simpler pieces of an entity.
 */
#include "entities/proxy_picture.h"

#include "database/database.h"
#include "database/files/drawing_writer.h"
#include "database/symbol_tables.h"
#include "database/upcalls.h"
#include "entities/bit_polyline.h"
#include "entities/curve.h"
#include "entities/plane_image.h"
#include "entities/solid.h"
#include "entities/text.h"
#include "geometry/curve3d.h"
#include "graphics/draw.h"
#include "graphics/text_style.h"

namespace {

// These numbers are stored in the pictures, so they must not change. A part that isn't listed is
// passed over, as its size is known.
enum Part : uint32_t {
  kCircle = 2,
  kCircleBy3Points = 3,
  kArc = 4,
  kArcBy3Points = 5,
  kPolyline = 6,
  kPolygon = 7,
  kMesh = 8,
  kShell = 9,
  kText = 10,
  kStyledText = 11,
  kXline = 12,
  kRay = 13,
  kColor = 14,
  kLayer = 16,
  kLinetype = 18,
  kFill = 20,
  kTrueColor = 22,
  kLineWeight = 23,
  kLinetypeScale = 24,
  kThickness = 25,
  kPushMatrix = 29,
  kPushMatrixAgain = 30,
  kPopMatrix = 31,
  kPolylineWithNormal = 32,
  kPolylineOfArcs = 33,
  kWideText = 36,
  kStyledWideText = 38
};

// Special values in place of a linetype index.
constexpr uint32_t kByBlock = 32766, kByLayer = 32767;

// The size of a part includes its own head of eight bytes: a colour part has size 12 and hands on
// 4 bytes. Byte may be const or not, so the same walk serves reading and changing in place.
template <class Byte>
void forEachPart(std::span<Byte> picture, const auto& take) {
  struct Head {
    uint32_t size, part;
  };
  if (picture.size() < sizeof(Head)) return;
  picture = picture.subspan(sizeof(Head));  // skip the total size and the number of parts
  while (picture.size() >= sizeof(Head)) {
    Head head;
    std::memcpy(&head, picture.data(), sizeof head);
    // A size of zero would loop forever, and one beyond the rest would read past the end. Either
    // ends the walk; the parts before it have been taken already.
    if (head.size < sizeof head || head.size > picture.size()) return;
    take(head.part, picture.subspan(sizeof head, head.size - sizeof head));
    picture = picture.subspan(head.size);
  }
}

// Calls `take` with each layer or linetype index, and writes changed ones back.
void forEachNumber(std::span<uint8_t> picture, const std::function<void(bool isLayer, uint32_t& number)>& take) {
  forEachPart(picture, [&](uint32_t part, std::span<uint8_t> values) {
    // Starts with a value that is skipped below, so other parts, and layer or linetype parts that
    // are too short, don't reach take.
    uint32_t number = kByLayer;
    if ((part == kLayer || part == kLinetype) && values.size() >= sizeof number)
      std::memcpy(&number, values.data(), sizeof number);
    if (number >= kByBlock) return;
    take(part == kLayer, number);
    std::memcpy(values.data(), &number, sizeof number);
  });
}

// The index in the result is the number that pictures use, because Picture::record counts through
// the same iterator.
std::vector<OdDbObjectId> recordsIn(OdDbObjectId table) {
  std::vector<OdDbObjectId> records;
  for (OdDbObjectId id : open<OdDbSymbolTable>(table)->newIterator()) records.push_back(id);
  return records;
}

// Reads the values of one record in file order. Returns zeros after the end.
class Values {
 public:
  explicit Values(std::span<const uint8_t> bytes) : bytes_(bytes) {}
  template <class T>
  T next() {
    T value{};
    // A failed read takes nothing but makes isWhole false for good, so callers can read a whole
    // record and check once before they draw.
    if (bytes_.size() < sizeof(T)) {
      isWhole_ = false;
      return value;
    }
    std::memcpy(&value, bytes_.data(), sizeof(T));
    bytes_ = bytes_.subspan(sizeof(T));
    return value;
  }
  double real() {
    const double value = next<double>();
    constexpr double farthest = 1e100;
    // Written as a negation so that NaN fails too.
    if (!(std::abs(value) < farthest)) {
      isWhole_ = false;
      return 0;
    }
    return value;
  }
  OdGePoint3d point() {
    const double x = real(), y = real();
    return {x, y, real()};
  }
  OdGeVector3d vector() { return point().asVector(); }
  OdGePoint3dArray points(size_t count) {
    OdGePoint3dArray all;
    // Division can't overflow as a multiplication could, and a false count is refused before the
    // loop starts: 50 bytes hold at most 2 points of 24 bytes.
    if (count > bytes_.size() / sizeof(double[3])) {
      isWhole_ = false;
      return all;
    }
    for (size_t i = 0; i < count; ++i) all.append(point());
    return all;
  }
  // Strings are zero-terminated and padded to a multiple of four bytes.
  OdString text(bool isWide) {
    OdString text;
    size_t taken = 0;
    while (isWhole_) {
      const unsigned letter = isWide ? next<uint16_t>() : next<uint8_t>();
      taken += isWide ? 2 : 1;
      if (!letter) break;
      text += wchar_t(letter);
    }
    // The terminator counts too: two wide letters and the zero take 6 bytes, so 2 more are
    // skipped.
    for (; taken % 4; ++taken) next<uint8_t>();
    return text;
  }
  bool isWhole() const { return isWhole_; }
  std::span<const uint8_t> left() const { return bytes_; }

 private:
  std::span<const uint8_t> bytes_;
  bool isWhole_ = true;
};

// Serves one picture. matrices_ counts the transforms that the picture has pushed and not popped;
// the destructor pops the rest, or they would move whatever is drawn next.
class Picture {
 public:
  Picture(const OdDbDatabase* drawing, OdGiWorldDraw& draw) : drawing_(drawing), draw_(draw) {}
  ~Picture() {
    for (; matrices_; --matrices_) draw_.geometry().popModelTransform();
  }
  void show(uint32_t part, Values values);

 private:
  void setTrait(uint32_t part, Values& values);
  void arc(uint32_t part, Values& values);
  void faces(uint32_t part, Values& values);
  void looksOf(std::span<const int> list, Values& values, OdGiEdgeData& edges, OdGiFaceData& faces);
  void text(uint32_t part, Values& values);
  OdDbObjectId record(OdDbObjectId table, uint32_t number) const;

  const OdDbDatabase* drawing_;
  OdGiWorldDraw& draw_;
  int matrices_ = 0;
};

// Cached graphics refer to layers and linetypes by their index in the symbol table.
OdDbObjectId Picture::record(OdDbObjectId table, uint32_t number) const {
  const auto records = open<OdDbSymbolTable>(table);
  if (!records) return {};
  for (OdDbObjectId id : records->newIterator()) {
    // Counts down, so 2 gives the third record. A number past the end gives a null id.
    if (!number--) return id;
  }
  return {};
}

void Picture::setTrait(uint32_t part, Values& values) {
  OdGiSubEntityTraits& traits = draw_.subEntityTraits();
  // These two hold a real, so they must be read before the 32-bit value that the others start
  // with.
  if (part == kLinetypeScale) return traits.setLineTypeScale(values.real());
  if (part == kThickness) return traits.setThickness(values.real());
  const auto value = values.next<uint32_t>();
  if (!values.isWhole()) return;
  switch (part) {
    case kColor:
      return traits.setColor(value <= 256 ? int(value) : 256);
    case kTrueColor:
      enum Kind { kByLayer = 0xC0, kByBlock = 0xC1, kRgb = 0xC2, kIndex = 0xC3 };
      // The top byte tells the kind: 0xC2FF8000 is red 255, green 128, blue 0, and 0xC3000005 is
      // colour index 5. Unknown kinds become 256, by layer.
      if (value >> 24 == kRgb) {
        return traits.setTrueColor(OdCmEntityColor(uint8_t(value >> 16), uint8_t(value >> 8), uint8_t(value)));
      }
      return traits.setColor(value >> 24 == kByBlock ? 0 : value >> 24 == kIndex ? int(value & 255) : 256);
    case kLayer:
      if (const OdDbObjectId layer = drawing_ ? record(drawing_->getLayerTableId(), value) : OdDbObjectId()) {
        traits.setLayer(layer);
      }
      return;
    case kLinetype:
      if (drawing_) {
        const OdDbObjectId type = value == kByBlock   ? drawing_->getLinetypeByBlockId()
                                  : value >= kByLayer ? drawing_->getLinetypeByLayerId()
                                                      : record(drawing_->getLinetypeTableId(), value);
        if (type) traits.setLineType(type);
      }
      return;
    case kFill:
      return traits.setFillType(value ? kOdGiFillAlways : kOdGiFillNever);
    case kLineWeight:
      // Signed again, as the weights by layer, by block and default are negative.
      return traits.setLineWeight(OdDb::LineWeight(int32_t(value)));
  }
}

void Picture::arc(uint32_t part, Values& values) {
  OdGiGeometry& geometry = draw_.geometry();
  if (part == kCircle || part == kArc) {
    const OdGePoint3d center = values.point();
    const double radius = values.real();
    const OdGeVector3d normal = values.vector();
    const OdGeVector3d start = part == kArc ? values.vector() : OdGeVector3d();
    const double sweep = part == kArc ? values.real() : 0;
    if (!values.isWhole() || radius <= 0 || normal.isZeroLength()) return;
    if (part == kCircle) return geometry.circle(center, radius, normal);
    if (!start.isZeroLength()) geometry.circularArc(center, radius, normal, start, sweep);
    return;
  }
  const OdGePoint3d a = values.point(), b = values.point(), c = values.point();
  const OdGeVector3d toB = b - a, toC = c - a, normal = toB.crossProduct(toC);
  // Points on one line, or equal ones, have no circle, and their zero normal would be the divisor
  // below.
  if (!values.isWhole() || normal.isZeroLength()) return;
  // The way from a to the centre of the circle through all three. For a (0,0), b (2,0) and c (0,2)
  // the normal is (0,0,4), and (32,32,0) / 32 gives (1,1,0).
  const OdGeVector3d toCenter =
      (toC.lengthSqrd() * normal.crossProduct(toB) + toB.lengthSqrd() * toC.crossProduct(normal)) /
      (2 * normal.lengthSqrd());
  const OdGePoint3d center = a + toCenter;
  if (part == kCircleBy3Points) return geometry.circle(center, toCenter.length(), normal.normal());
  double sweep = (a - center).angleTo(c - center, normal);
  // Seen against the normal, a, b and c follow counterclockwise, so a positive sweep passes
  // through b. In the example above it runs from 225 degrees to 135, which makes 270.
  if (sweep <= 0) sweep += 2 * OdaPI;
  geometry.circularArc(center, toCenter.length(), normal.normal(), a - center, sweep);
}

// Reads the properties that follow the face list: those of the edges, then those of the faces.
void Picture::looksOf(std::span<const int> list, Values& values, OdGiEdgeData& edges, OdGiFaceData& faces) {
  enum { kColors = 1, kLayers = 2, kLinetypes = 4, kMarkers = 32, kVisible = 64 };
  size_t faceCount = 0, edgeCount = 0;
  // A face is a count and its corners, with one edge per corner; a negative count, a hole, is
  // counted as well. The list 4 0 1 2 3 -3 4 5 6 has 2 faces and 7 edges. The caller must have
  // checked the counts.
  for (size_t i = 0; i < list.size(); i += size_t(std::abs(list[i])) + 1) {
    ++faceCount;
    edgeCount += size_t(std::abs(list[i]));
  }
  const auto take = [&](size_t count) {
    std::vector<uint32_t> all;
    while (values.isWhole() && all.size() < count) all.push_back(values.next<uint32_t>());
    return all;
  };
  const auto ofEdges = values.next<uint32_t>();
  for (uint32_t what : {kColors, kLayers, kLinetypes, kMarkers, kVisible}) {
    // The lists follow in the order of these bits. Those that aren't shown must be read as well,
    // or the visibility would be taken from the wrong place.
    const std::vector<uint32_t> all = take(ofEdges & what ? edgeCount : 0);
    if (what == kVisible) edges.visible.assign(all.begin(), all.end());
  }
  const auto ofFaces = values.next<uint32_t>();
  for (uint32_t color : take(ofFaces & kColors ? faceCount : 0)) {
    faces.colors.emplace_back().setColorIndex(color <= 256 ? int(color) : 256);
  }
  // Incomplete looks are dropped, and the shell is drawn without them, as its shape was read whole
  // before.
  if (!values.isWhole()) {
    edges.visible.clear();
    faces.colors.clear();
  }
}

void Picture::faces(uint32_t part, Values& values) {
  if (part == kMesh) {
    const auto rows = values.next<uint32_t>(), columns = values.next<uint32_t>();
    constexpr uint32_t most = 1 << 15;
    if (rows < 2 || columns < 2 || rows > most || columns > most) return;
    const OdGePoint3dArray points = values.points(size_t(rows) * columns);
    if (values.isWhole()) draw_.geometry().mesh(int(rows), int(columns), {points.begin(), points.end()});
    return;
  }
  const OdGePoint3dArray points = values.points(values.next<uint32_t>());
  std::vector<int> list;
  for (auto left = values.next<uint32_t>(); left && values.isWhole(); --left) list.push_back(values.next<int32_t>());
  if (!values.isWhole()) return;
  for (size_t i = 0; i < list.size();) {
    // Widened first, as the absolute value of the smallest int doesn't fit into an int.
    const size_t corners = size_t(std::abs(int64_t(list[i])));
    // The count itself takes an entry too, so 4 corners need at least 5 entries from i on.
    if (corners < 3 || corners >= list.size() - i) return;
    for (size_t end = i++ + corners; i <= end; ++i) {
      if (list[i] < 0 || size_t(list[i]) >= points.size()) return;
    }
  }
  OdGiEdgeData edges;
  OdGiFaceData looks;
  looksOf(list, values, edges, looks);
  draw_.geometry().shell({points.begin(), points.end()}, list, edges.visible.empty() ? nullptr : &edges,
                         looks.colors.empty() ? nullptr : &looks);
}

void Picture::text(uint32_t part, Values& values) {
  const bool isWide = part == kWideText || part == kStyledWideText;
  const bool isStyled = part == kStyledText || part == kStyledWideText;
  const OdGePoint3d position = values.point();
  const OdGeVector3d normal = values.vector(), direction = values.vector();
  OdString text;
  bool isRaw = false;
  // Styled text has its string before the sizes, plain text after them.
  if (isStyled) {
    text = values.text(isWide);
    values.next<int32_t>();
    isRaw = values.next<int32_t>();
  }
  const double height = values.real(), width = values.real(), slant = values.real();
  if (!isStyled) text = values.text(isWide);
  if (!values.isWhole() || height <= 0 || normal.isZeroLength() || direction.isZeroLength()) return;
  if (!isStyled) return draw_.geometry().text(position, normal, direction, height, width > 0 ? width : 1, slant, text);
  OdGiTextStyle style;
  style.textSize = height;
  style.xScale = width > 0 ? width : 1;
  style.obliquingAngle = slant;
  // From here on isWhole isn't checked: if the style is cut short, the missing values read as
  // zeros and empty strings, and the text is still drawn.
  const double tracking = values.real();
  if (tracking > 0) style.trackingPercent = tracking;
  for (bool OdGiTextStyle::*flag :
       {&OdGiTextStyle::isBackward, &OdGiTextStyle::isUpsideDown, &OdGiTextStyle::isVertical,
        &OdGiTextStyle::isUnderlined, &OdGiTextStyle::isOverlined}) {
    style.*flag = values.next<uint32_t>();
  }
  if (isWide) {
    const bool isBold = values.next<uint32_t>(), isItalic = values.next<uint32_t>();
    const auto charset = values.next<int32_t>(), pitch = values.next<int32_t>();
    style.setFont(values.text(isWide), isBold, isItalic, charset, pitch);
  }
  const OdString file = values.text(isWide), bigFont = values.text(isWide);
  if (!file.empty()) style.fileName = file;
  style.bigFontFileName = bigFont;
  draw_.geometry().text(position, normal, direction, text, isRaw, style);
}

// Values that a part holds beyond those read here are ignored, since forEachPart moves on by the
// stored size.
void Picture::show(uint32_t part, Values values) {
  OdGiGeometry& geometry = draw_.geometry();
  switch (part) {
    case kCircle:
    case kCircleBy3Points:
    case kArc:
    case kArcBy3Points:
      return arc(part, values);
    case kPolyline:
    case kPolygon:
    case kPolylineWithNormal: {
      const OdGePoint3dArray points = values.points(values.next<uint32_t>());
      if (!values.isWhole() || points.isEmpty()) return;
      const std::span<const OdGePoint3d> all(points.begin(), points.end());
      return part == kPolygon ? geometry.polygon(all) : geometry.polyline(all);
    }
    case kPolylineOfArcs: {
      const size_t size = values.next<uint32_t>();
      if (size > values.left().size()) return;
      if (const auto polyline = polylineOfBits(values.left().first(size))) geometry.pline(*polyline);
      return;
    }
    case kMesh:
    case kShell:
      return faces(part, values);
    case kText:
    case kStyledText:
    case kWideText:
    case kStyledWideText:
      return text(part, values);
    case kXline:
    case kRay: {
      const OdGePoint3d a = values.point(), b = values.point();
      if (!values.isWhole() || a == b) return;
      return part == kRay ? geometry.ray(a, b) : geometry.xline(a, b);
    }
    case kPushMatrix:
    case kPushMatrixAgain: {
      OdGeMatrix3d matrix;
      for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column) matrix[row][column] = values.real();
      }
      // A broken matrix is still pushed, as identity, so that the pop belonging to it doesn't
      // remove an outer one.
      if (!values.isWhole()) matrix = OdGeMatrix3d();
      geometry.pushModelTransform(matrix);
      return void(++matrices_);
    }
    case kPopMatrix:
      // A surplus pop would take away a transform of the caller, such as that of a surrounding
      // block.
      if (matrices_) {
        geometry.popModelTransform();
        --matrices_;
      }
      return;
    default:
      return setTrait(part, values);
  }
}

}  // namespace

void drawProxyPicture(std::span<const uint8_t> picture, const OdDbDatabase* drawing, OdGiWorldDraw& draw) {
  Picture shown(drawing, draw);
  forEachPart(picture, [&](uint32_t part, std::span<const uint8_t> values) { shown.show(part, Values(values)); });
}

// Gives one id per stored position, in the order of the picture, with duplicates, and null for a
// position outside the table. remapRecords relies on this, as it pairs ids and positions by order.
std::vector<OdDbObjectId> recordsOfPicture(std::span<uint8_t> picture, const OdDbDatabase& drawing) {
  std::vector<OdDbObjectId> records, layers, linetypes;
  forEachNumber(picture, [&](bool isLayer, uint32_t& number) {
    if (layers.empty()) {
      layers = recordsIn(drawing.getLayerTableId());
      linetypes = recordsIn(drawing.getLinetypeTableId());
    }
    const auto& table = isLayer ? layers : linetypes;
    records.push_back(number < table.size() ? table[number] : OdDbObjectId());
  });
  return records;
}

// The picture must have the same layer and linetype parts as when the ids were collected, or the
// pairs shift. A layer stored as 3 whose record now stands at index 5 becomes 5.
void remapRecords(std::span<const OdDbObjectId> records, std::span<uint8_t> picture, const OdDbDatabase& drawing) {
  const std::vector<OdDbObjectId> layers = recordsIn(drawing.getLayerTableId()),
                                  linetypes = recordsIn(drawing.getLinetypeTableId());
  size_t next = 0;
  forEachNumber(picture, [&](bool isLayer, uint32_t& number) {
    const auto& table = isLayer ? layers : linetypes;
    const auto at = next < records.size() ? std::ranges::find(table, records[next++]) : table.end();
    // A record that isn't in the table, or an id that is missing, becomes by layer, which
    // forEachNumber passes over from then on.
    number = at == table.end() ? kByLayer : uint32_t(at - table.begin());
  });
}

namespace {

// Call add for the pieces, then finish, which puts the head in front. No colours, layers or
// linetypes are written, just shapes, fill and text.
class PictureWriter {
 public:
  explicit PictureWriter(bool isWide) : isWide_(isWide) {}

  void add(const OdDbObject& piece) {
    if (const auto* text = castTo<OdDbText>(&piece)) return addText(*text);
    if (const auto* area = castTo<OdDbSolid>(&piece)) return addArea(*area);
    const auto* curve = castTo<OdDbCurve>(&piece);
    const auto shape = curve ? curve->getGeCurve() : nullptr;
    OdGeExtents3d box;
    // Pieces that are no text, solid or curve, and curves without extents, are left out.
    if (!shape || curve->getGeomExtents(box) != eOk) return;
    // Curves become polylines, with a tolerance relative to the diagonal of their box: for a
    // diagonal of 500 it is 0.5.
    constexpr double accuracy = 1e-3;  // of the size
    OdGePoint3dArray points;
    const OdGeInterval range = shape->getInterval();
    shape->getSamplePoints(range.lowerBound(), range.upperBound(), (box.maxPoint - box.minPoint).length() * accuracy,
                           points);
    addPoints(kPolyline, points);
  }

  std::vector<uint8_t> finish() {
    std::string picture;
    // The total includes the two numbers of this head, which forEachPart skips.
    put(picture, uint32_t(parts_.size() + 2 * sizeof(uint32_t)));
    put(picture, count_);
    picture += parts_;
    return {picture.begin(), picture.end()};
  }

 private:
  static void put(std::string& out, const auto& value) {
    out.append(reinterpret_cast<const char*>(&value), sizeof value);
  }
  static void putPoint(std::string& out, const auto& point) {
    for (double axis : {point.x, point.y, point.z}) put(out, axis);
  }

  void addPart(Part part, const std::string& values) {
    put(parts_, uint32_t(values.size() + 2 * sizeof(uint32_t)));
    put(parts_, uint32_t(part));
    parts_ += values;
    ++count_;
  }

  void addPoints(Part part, const OdGePoint3dArray& points) {
    std::string values;
    put(values, uint32_t(points.length()));
    for (const OdGePoint3d& point : points) putPoint(values, point);
    addPart(part, values);
  }

  void addArea(const OdDbSolid& area) {
    OdGePoint3dArray corners;
    for (int corner : {0, 1, 3, 2}) {  // as the last two are stored across
      OdGePoint3d point;
      area.getPointAt(corner, point);
      // A triangle that repeats its third corner as the fourth becomes a polygon of 3 points.
      if (corners.isEmpty() || !(point == corners.last())) corners.append(point);
    }
    std::string isFilled;
    put(isFilled, uint32_t(1));
    // Must come before the polygon, as a trait applies to what follows it.
    addPart(kFill, isFilled);
    addPoints(kPolygon, corners);
  }

  void addText(const OdDbText& text) {
    std::string values;
    putPoint(values, text.position());
    putPoint(values, text.normal());
    putPoint(values, ecsDirection(text.rotation(), text.normal()));
    for (double value : {text.height(), text.widthFactor(), text.oblique()}) put(values, value);
    for (wchar_t letter : text.textString()) {
      // Narrow text keeps plain ASCII; wide text keeps what lies below 0xD800, where the
      // surrogates start. Any other letter becomes one question mark.
      const bool isPlain = letter < (isWide_ ? 0xD800 : 0x80);
      isWide_ ? put(values, uint16_t(isPlain ? letter : L'?')) : put(values, uint8_t(isPlain ? letter : L'?'));
    }
    values.append(isWide_ ? 2 : 1, '\0');
    // The 12 reals in front take 96 bytes, so rounding up the whole length pads the string as
    // Values::text expects: four narrow letters and the zero make 101 bytes, padded to 104.
    values.resize((values.size() + 3) / 4 * 4);
    addPart(isWide_ ? kWideText : kText, values);
  }

  const bool isWide_;
  std::string parts_;
  uint32_t count_ = 0;
};

}  // namespace

// If no piece can be written, the result is a head alone, with size 8 and no parts.
std::vector<uint8_t> pictureForOthers(const OdDbObject& entity, bool isWide) {
  PictureWriter picture(isWide);
  for (const auto& piece : olderForm(entity, isInOldestVersion)) picture.add(*piece);
  return picture.finish();
}
