/*
 * Turns the elements of a design file into entities of a new drawing. The elements form a flat
 * list: convertElement converts the one at an index and returns the index where the work goes on,
 * and the functions for groups call it again for their parts, with the block and the end of the
 * group. Stored points pass through placed() and lengths are multiplied by scale_. Finished
 * entities go through append(), which sets their layer, colour, linetype and lineweight and puts
 * them into the block. Elements that give no curve are counted in leftOut.
 */
#include "dgn/convert.h"

#include <cmath>

#include "blocks/block_reference.h"
#include "core/long_work.h"
#include "core/user_break.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/insertion_units.h"
#include "database/named_tables.h"
#include "database/styles/linetype_file.h"
#include "database/symbol_tables.h"
#include "dgn/mapping.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/ellipse.h"
#include "entities/line.h"
#include "entities/mtext.h"
#include "entities/point.h"
#include "entities/polyline.h"
#include "entities/polyline3d.h"
#include "entities/spline.h"
#include "entities/text.h"
#include "geometry/tolerances.h"
#include "graphics/text_layout.h"

namespace {

constexpr double degree = OdaPI / 180;

// Dash patterns of the eight line styles, in hundredths of the pattern length: positive dashes, negative gaps, 0 for a
// dot.
const std::vector<double> stylePatterns[8] = {
    {}, {0, -1}, {3, -1}, {6, -2}, {5, -1, 0, -1}, {1.5, -1}, {5, -1, 0, -1, 0, -1}, {5, -1, 2, -1}};

// Default colours for files without a colour table.
OdCmColor usualColor(int number) {
  constexpr int first[] = {7, 5, 3, 1, 2, 6, 30, 4};  // white, blue, green, red, yellow, magenta, orange, cyan
  // Negative numbers are treated as 0.
  if (number < 8) return OdCmEntityColor::fromIndex(first[std::max(number, 0)]);
  constexpr uint8_t next[][3] = {{64, 64, 64},  {192, 192, 192}, {254, 0, 96},    {160, 224, 0},
                                 {0, 254, 160}, {128, 0, 160},   {176, 176, 176}, {0, 240, 240}};
  OdCmColor color;
  if (number < 16) {
    const auto& [red, green, blue] = next[number - 8];
    color.setRGB(red, green, blue);
  } else {  // repeats the first eight colours, darker each time
    // Number 35 gives 35 / 16 = 2, so full is 255 - 30 = 225, and 35 % 8 = 3 picks red: (225, 0,
    // 0). The limit of 16 keeps full at 15 or more, so that it cannot wrap around.
    const uint8_t full = uint8_t(255 - 15 * std::min(number / 16, 16)), half = uint8_t(full / 2);
    const uint8_t reds[] = {full, 0, 0, full, full, full, full, 0}, greens[] = {full, 0, full, 0, full, 0, half, full},
                  blues[] = {full, full, 0, 0, 0, full, 0, full};
    color.setRGB(reds[number % 8], greens[number % 8], blues[number % 8]);
  }
  return color;
}

// Serves one conversion, because convert() gives the drawing away. File, options and mapping are
// not copied and must outlive the converter. The mapping may be null.
class Converter {
 public:
  Converter(const DesignFile& file, const DgnImportOptions& options, const MappingSetup* mapping);
  std::unique_ptr<OdDbDatabase> convert();
  DgnLeftOut leftOut;

 private:
  // The result is greater than `at` in each case, which is what lets the loops over parts come to
  // an end.
  size_t convertElement(size_t at, size_t end, OdDbObjectId block);  // `end` is the end of the enclosing group
  size_t convertCell(size_t at, size_t end, OdDbObjectId block);
  size_t convertTextNode(size_t at, size_t end, OdDbObjectId block);
  size_t convertChain(size_t at, size_t end, OdDbObjectId block);
  size_t convertSpline(size_t at, OdDbObjectId block);
  size_t endOfParts(size_t at, size_t end) const;

  OdGePoint3d placed(const OdGePoint3d& stored) const { return OdGePoint3d() + (stored - file_.origin) * scale_; }
  OdGePoint3dArray pointsOf(const DgnElement& element) const;
  std::unique_ptr<OdDbEntity> curveOf(const DgnElement& element) const;
  std::unique_ptr<OdDbEntity> pathThrough(const OdGePoint3dArray& points, bool closed) const;
  std::unique_ptr<OdDbEntity> smoothCurve(const OdGePoint3dArray& points) const;
  std::unique_ptr<OdDbEntity> ellipseOf(const DgnElement& element) const;
  std::unique_ptr<OdDbText> textOf(const DgnElement& element) const;
  // Rotation of an element: an angle around Z in 2D files, a quaternion in 3D files.
  OdGeMatrix3d turned(const DgnElement& element, size_t offset) const;

  void append(std::unique_ptr<OdDbEntity> entity, const DgnElement& element, OdDbObjectId block);
  void give(OdDbEntity& entity, const DgnElement& element);
  OdDbObjectId layerOf(int level);
  OdDbObjectId linetypeOf(int style);
  OdCmColor colorOf(int number) const;
  OdDb::LineWeight weightOf(int weight) const;

  const DesignFile& file_;
  const DgnImportOptions& options_;
  const MappingSetup* mapping_;
  // Drawing units per stored unit. With 10 stored units per sub unit and 1000 sub units per master
  // unit, 25000 stored units become 2.5 in master units or 2500 in sub units.
  const double scale_;
  std::map<OdString, int> copies_;  // number of further cells with the same name
  LongWork work_;
  std::unique_ptr<OdDbDatabase> drawing_ = std::make_unique<OdDbDatabase>(true, true);
};

Converter::Converter(const DesignFile& file, const DgnImportOptions& options, const MappingSetup* mapping)
    : file_(file),
      options_(options),
      mapping_(mapping),
      scale_(1 / (file.unitsPerSub * (options.masterUnits ? file.subsPerMaster : 1))) {}

std::unique_ptr<OdDbDatabase> Converter::convert() {
  // A result of 0 leaves the units of the new drawing as they are.
  if (const int unit = dgnUnit(options_.masterUnits ? file_.masterUnit : file_.subUnit)) {
    drawing_->setInsunits(OdDb::UnitsValue(unit));
  }
  const OdDbObjectId model = drawing_->getModelSpaceId();
  const size_t end = file_.elements.size();
  for (size_t at = 0; at < end;) at = convertElement(at, end, model);
  // A member is not moved by a plain return, and a unique_ptr cannot be copied.
  return std::move(drawing_);
}

// Returns the end of an element group. The header stores the size of its parts in words. If that is 0, all following
// elements that are marked as parts belong to the group, or to the enclosing group if the header is a part itself.
size_t Converter::endOfParts(size_t at, size_t end) const {
  const DgnElement& header = file_.elements[at];
  // The size counts from behind the word at 36, thus from byte 38. A header at byte 1000 with 50
  // words ends at 1000 + 38 + 100 = 1138, and parts that start before that belong to it. The cast
  // keeps sizes above 32767 positive.
  const size_t words = uint16_t(file_.shortAt(header, 36)), behind = header.start + 38 + 2 * words;
  // Without a size, the parts of an inner header cannot be told from its neighbours. It counts as
  // empty, and the elements behind it are converted as parts of the enclosing group.
  if (!words && header.isPart) return at + 1;
  for (++at; at < end && file_.elements[at].isPart; ++at)
    if (words && file_.elements[at].start >= behind) break;
  return at;
}

size_t Converter::convertElement(size_t at, size_t end, OdDbObjectId block) {
  // Returning the end of the group stops its loop, and the enclosing loops stop in the same way at
  // their next call.
  if (work_.isCancelled()) return end;
  const DgnElement& element = file_.elements[at];
  switch (element.type) {
    case DgnElement::kSettings:
      leftOut.references += element.level == DgnElement::kReferenceLevel;
      return at + 1;
    // These are passed over without being counted as left out.
    case DgnElement::kDesignSettings:
    case 8:
    case 10:
      return at + 1;
    case DgnElement::kCell:
      return convertCell(at, end, block);
    case DgnElement::kTextNode:
      return convertTextNode(at, end, block);
    case DgnElement::kComplexChain:
    case DgnElement::kComplexShape:
      return convertChain(at, end, block);
    case DgnElement::kSpline:
      return convertSpline(at, block);
    case DgnElement::kText:
      append(textOf(element), element, block);
      return at + 1;
  }
  // Null means an unknown type or a shape that cannot be drawn, such as an ellipse with a radius
  // of zero.
  if (auto curve = curveOf(element))
    append(std::move(curve), element, block);
  else
    ++leftOut.elements;
  return at + 1;
}

// ---- Element groups ----

// Cell names are stored in Radix-50: three characters per 16-bit word.
OdString cellName(const DesignFile& file, const DgnElement& cell) {
  OdString name;
  for (size_t i = 0; i < 2; ++i) {
    const int packed = uint16_t(file.shortAt(cell, 38 + 2 * i));
    // The word 1683 splits into 1, 2 and 3, thus "ABC": 1 * 1600 + 2 * 40 + 3. The digits 0 and 29
    // add nothing, so the blanks that pad short names disappear. Two words hold at most six
    // characters.
    for (int digit : {packed / 1600, packed / 40 % 40, packed % 40}) {
      if (digit >= 1 && digit <= 26) name += wchar_t(L'A' + digit - 1);
      if (digit == 27) name += L'$';
      if (digit == 28) name += L'.';
      if (digit >= 30) name += wchar_t(L'0' + digit - 30);
    }
  }
  return name;
}

// Each cell gets a block of its own and one reference to it, even if several cells have the same
// name, since their contents may differ.
size_t Converter::convertCell(size_t at, size_t around, OdDbObjectId block) {
  const DgnElement& cell = file_.elements[at];
  const size_t end = endOfParts(at, around);
  OdString name = cellName(file_, cell);
  const OdGePoint3d place = placed(file_.pointAt(cell, file_.is3d ? 112 : 84));
  auto record = std::make_unique<OdDbBlockTableRecord>();
  if (name.empty()) name = L"Cell";
  const OdString base = name;
  // Three cells named BOLT become BOLT, BOLT_2 and BOLT_3. The counter is kept for each base name,
  // so that the search does not begin at _2 again for every further cell. The loop also steps over
  // names that another cell already has.
  for (int& copies = copies_[base]; drawing_->getBlockTable()->has(name);)
    name = formatText(L"%s_%d", base, ++copies + 1);
  record->setName(name);
  // The parts are stored at their final place in the design. With the same point as origin of the
  // block and position of the reference they stay there, without a rotation or scale.
  record->setOrigin(place);
  // The block must be in the drawing before its parts are converted, because append() opens it by
  // its id.
  const auto stored = drawing_->getBlockTable(OdDb::kForWrite)->add(std::move(record));
  if (!stored) return end;
  const OdDbObjectId id = stored->objectId();
  for (size_t part = at + 1; part < end;) part = convertElement(part, end, id);
  auto reference = std::make_unique<OdDbBlockReference>();
  reference->setBlockTableRecord(id);
  reference->setPosition(place);
  append(std::move(reference), cell, block);
  return end;
}

size_t Converter::convertTextNode(size_t at, size_t around, OdDbObjectId block) {
  const DgnElement& node = file_.elements[at];
  const size_t end = endOfParts(at, around);
  std::vector<std::unique_ptr<OdDbText>> lines;
  for (size_t part = at + 1; part < end; ++part)
    if (file_.elements[part].type == DgnElement::kText) lines.push_back(textOf(file_.elements[part]));
  if (lines.empty()) return end;
  // Exists, since at least one text was found among the parts. Its layer, colour and the like are
  // used for the whole node.
  const DgnElement& first = file_.elements[at + 1];
  if (options_.explodeTextNodes || lines.size() == 1) {
    for (auto& line : lines) append(std::move(line), first, block);
    return end;
  }
  OdString contents;
  // The texts may contain characters that are format codes in an MText, hence the escaping. \P
  // starts a new paragraph.
  for (const auto& line : lines) contents += (contents.empty() ? L"" : L"\\P") + escapeFormatCodes(line->textString());
  auto text = std::make_unique<OdDbMText>();
  text->setDatabaseDefaults(drawing_.get());
  // The first line sets height and angle for the whole MText.
  const double height = lines[0]->height(), angle = lines[0]->rotation();
  text->setTextHeight(height);
  text->setRotation(angle);
  text->setContents(contents);
  // A single line text stands on its position, while an MText hangs from its top left corner. The
  // place therefore moves up by one text height, at right angles to the line: at angle 0 and
  // height 2.5, y = 10 becomes 12.5.
  text->setLocation(lines[0]->position() + OdGeVector3d(-std::sin(angle), std::cos(angle), 0) * height);
  append(std::move(text), node.type == DgnElement::kTextNode ? first : node, block);
  return end;
}

// Joins chains that only consist of lines and line strings into one polyline. Other chains are converted element by
// element.
size_t Converter::convertChain(size_t at, size_t around, OdDbObjectId block) {
  const DgnElement& chain = file_.elements[at];
  const size_t end = endOfParts(at, around);
  const std::span parts(file_.elements.begin() + ptrdiff_t(at) + 1, file_.elements.begin() + ptrdiff_t(end));
  const bool isPlain = std::ranges::all_of(parts, [](const DgnElement& part) {
    return part.type == DgnElement::kLine || part.type == DgnElement::kLineString;
  });
  OdGePoint3dArray path;
  // A chain with other parts leaves the path empty and so ends up in the element by element branch
  // below.
  for (const DgnElement& part : isPlain ? parts : std::span<const DgnElement>()) {
    // The end of one part is usually the start of the next and is taken once: (0,0)-(5,0) and
    // (5,0)-(5,3) give three vertices.
    for (const OdGePoint3d& point : pointsOf(part))
      if (path.empty() || !isSamePlace(path.back(), point)) path.push_back(point);
  }
  // If the points coincide there is no polyline, but the parts may still give something, such as a
  // point for a line without length.
  if (path.size() > 1) {
    append(pathThrough(path, chain.type == DgnElement::kComplexShape), file_.elements[at + 1], block);
  } else {
    for (size_t part = at + 1; part < end;) part = convertElement(part, end, block);
  }
  return end;
}

// The elements after the header contain poles, knots and weights. Skips closed and rational splines.
size_t Converter::convertSpline(size_t at, OdDbObjectId block) {
  const DgnElement& spline = file_.elements[at];
  const int flags = file_.shortAt(spline, 40);
  // The low four bits hold the order less two: 2 means order 4, a cubic curve.
  const size_t order = size_t(flags & 15) + 2;
  constexpr int weighted = 64, closed = 128;
  OdGePoint3dArray poles;
  std::vector<double> inner;
  // Runs over the elements by their type, not by the size of a group, and stops at the first one
  // that is not data of the spline.
  for (++at; at < file_.elements.size(); ++at) {
    const DgnElement& part = file_.elements[at];
    if (part.type == DgnElement::kSplinePoles) {
      for (const OdGePoint3d& pole : pointsOf(part)) poles.push_back(pole);
    } else if (part.type == DgnElement::kSplineKnots) {
      // Knots are integers from 0 to INT32_MAX for the range 0 to 1.
      for (size_t i = 36; i + 4 <= part.size; i += 4) inner.push_back(double(file_.longAt(part, i)) / INT32_MAX);
    } else if (part.type != DgnElement::kSplineWeights) {
      break;
    }
  }
  // `at` is already behind the data, so poles and knots are not counted again as elements of their
  // own.
  if ((flags & (weighted | closed)) || poles.size() < order) {
    ++leftOut.elements;
    return at;
  }
  // The curve starts at its first pole and ends at its last, so 0 and 1 each appear `order` times
  // and the file supplies just the knots between. 7 poles of order 4 need 3 inner knots, 4 + 3 + 4
  // = 11 in total.
  const size_t count = poles.size() - order;
  inner.resize(std::min(inner.size(), count));  // ignore extra values
  // Knots that are missing, unsorted or not strictly between 0 and 1 are replaced by even ones; 3
  // of them become 0.25, 0.5 and 0.75.
  const bool isGood = inner.size() == count && std::ranges::is_sorted(inner) &&
                      (inner.empty() || (inner.front() > 0 && inner.back() < 1));
  OdGeDoubleArray knots(order, 0.0);
  for (size_t i = 0; i < count; ++i) knots.push_back(isGood ? inner[i] : double(i + 1) / double(count + 1));
  knots.insert(knots.end(), order, 1.0);
  append(std::make_unique<OdDbSpline>(int(order) - 1, false, false, false, poles, knots), spline, block);
  return at;
}

// ---- Single elements ----

OdGePoint3dArray Converter::pointsOf(const DgnElement& element) const {
  OdGePoint3dArray points;
  // A line has no count of points: its two ends begin at byte 36, where other elements store the
  // count.
  if (element.type == DgnElement::kLine) {
    for (size_t i = 0; i < 2; ++i) points.push_back(placed(file_.pointAt(element, 36 + i * file_.pointSize())));
    return points;
  }
  const size_t count = size_t(std::max(0, file_.shortAt(element, 36)));
  // Stops at the end of the element even if the count promises more, so that no bytes of the next
  // element are taken for points.
  for (size_t i = 0; i < count && 38 + (i + 1) * file_.pointSize() <= element.size; ++i)
    points.push_back(placed(file_.pointAt(element, 38 + i * file_.pointSize())));
  return points;
}

std::unique_ptr<OdDbEntity> Converter::curveOf(const DgnElement& element) const {
  switch (element.type) {
    case DgnElement::kLine: {
      const OdGePoint3dArray ends = pointsOf(element);
      // A line without length is how a point is stored.
      if (ends[0] == ends[1]) return std::make_unique<OdDbPoint>(ends[0]);
      return std::make_unique<OdDbLine>(ends[0], ends[1]);
    }
    case DgnElement::kLineString:
    case DgnElement::kShape:
      return pathThrough(pointsOf(element), element.type == DgnElement::kShape);
    case DgnElement::kCurve:
      return smoothCurve(pointsOf(element));
    case DgnElement::kEllipse:
    case DgnElement::kArc:
      return ellipseOf(element);
  }
  return nullptr;
}

std::unique_ptr<OdDbEntity> Converter::pathThrough(const OdGePoint3dArray& given, bool closed) const {
  OdGePoint3dArray points = given;
  // The closed flag draws the last side itself, so a repeated first point would add a side of
  // length zero.
  if (closed && points.size() > 2 && points.front() == points.back()) points.pop_back();
  if (points.size() < 2) return nullptr;
  // OdDbPolyline has a single elevation, so one differing height requires a 3D polyline.
  const bool isFlat = std::ranges::all_of(points, [&](const OdGePoint3d& p) { return p.z == points[0].z; });
  if (!isFlat) return std::make_unique<OdDb3dPolyline>(OdDb::k3dSimplePoly, points, closed);
  auto path = std::make_unique<OdDbPolyline>(int(points.size()));
  for (size_t i = 0; i < points.size(); ++i) path->addVertexAt(int(i), points[i].convert2d());
  path->setElevation(points[0].z);
  path->setClosed(closed);
  return path;
}

// The first and last two points only define the tangents at the ends.
std::unique_ptr<OdDbEntity> Converter::smoothCurve(const OdGePoint3dArray& p) const {
  const size_t n = p.size();
  // Two points at each end for the tangents and two to draw between make six.
  if (n < 6) return pathThrough(p, false);
  // Direction from point i to the next as a unit vector, or zero where both points coincide.
  const auto slope = [&](size_t i) {
    const double length = p[i].distanceTo(p[i + 1]);
    return length > 0 ? (p[i + 1] - p[i]) / length : OdGeVector3d();
  };
  // Mean of the slopes a and b on both sides of a point, each weighted by how much the slope
  // changes on the other side. Slopes 0, 0, 1, 3 give 0, so a straight run stays straight up to
  // its last point. Without a change on either side it is the plain mean.
  const auto part = [](double before, double a, double b, double after) {
    const double right = std::abs(after - b), left = std::abs(a - before);
    return right + left > 0 ? (a * right + b * left) / (right + left) : (a + b) / 2;
  };
  const auto tangent = [&](size_t k) {
    // Uses the points k - 2 to k + 2. The loop below also asks for the tangent at k + 1, which is
    // why it ends at k + 3 < n.
    const OdGeVector3d m0 = slope(k - 2), m1 = slope(k - 1), m2 = slope(k), m3 = slope(k + 1);
    return OdGeVector3d(part(m0.x, m1.x, m2.x, m3.x), part(m0.y, m1.y, m2.y, m3.y), part(m0.z, m1.z, m2.z, m3.z));
  };
  // Each pair of points adds a cubic piece with three more poles and a triple knot. Six points
  // give one piece, from p[2] to p[3], with 4 poles and 8 knots; the number of knots must remain
  // that of the poles plus 4.
  OdGePoint3dArray controls{p[2]};
  OdGeDoubleArray knots{0, 0, 0, 0};
  double along = 0;
  for (size_t k = 2; k + 3 < n; ++k) {
    const double length = p[k].distanceTo(p[k + 1]);
    // A piece without length would repeat the same knot more than three times.
    if (length <= 0) continue;
    // The inner poles lie a third of the distance along the tangents, so that neighbouring pieces
    // meet in the same direction.
    controls.push_back(p[k] + tangent(k) * (length / 3));
    controls.push_back(p[k + 1] - tangent(k + 1) * (length / 3));
    controls.push_back(p[k + 1]);
    along += length;
    for (int i = 0; i < 3; ++i) knots.push_back(along);
  }
  knots.push_back(along);
  // Happens if all the points to draw coincide.
  if (controls.size() < 4) return nullptr;
  return std::make_unique<OdDbSpline>(3, false, false, false, controls, knots);
}

OdGeMatrix3d Converter::turned(const DgnElement& element, size_t offset) const {
  // 2D angles count 360000 to the degree: 16200000 is 45 degrees.
  if (!file_.is3d)
    return OdGeMatrix3d::rotation(double(file_.longAt(element, offset)) / 360000 * degree, OdGeVector3d::kZAxis);
  double q[4];
  for (size_t i = 0; i < 4; ++i)  // the file stores the scalar part first
    q[(i + 3) % 4] = double(file_.longAt(element, offset + 4 * i)) / 2147483648.0;
  // x and y are the rows, not the columns, of the usual rotation matrix, so the stored quaternion
  // is applied in reverse. With q[2] and q[3] both 0.7071, x becomes (0, -1, 0), a quarter turn
  // clockwise. Other signs would turn 3D elements the wrong way.
  const OdGeVector3d x(q[0] * q[0] - q[1] * q[1] - q[2] * q[2] + q[3] * q[3], 2 * (q[0] * q[1] - q[2] * q[3]),
                       2 * (q[0] * q[2] + q[1] * q[3]));
  const OdGeVector3d y(2 * (q[0] * q[1] + q[2] * q[3]), -q[0] * q[0] + q[1] * q[1] - q[2] * q[2] + q[3] * q[3],
                       2 * (q[1] * q[2] - q[0] * q[3]));
  // Both lengths equal the squared length of the quaternion, 1 for a proper one. Zeros or damaged
  // values would give no usable axes.
  if (x.length() < 0.5 || y.length() < 0.5) return OdGeMatrix3d::kIdentity;
  OdGeMatrix3d matrix;
  matrix.setCoordSystem({}, x, y, x.crossProduct(y));
  return matrix;
}

std::unique_ptr<OdDbEntity> Converter::ellipseOf(const DgnElement& element) const {
  const bool isArc = element.type == DgnElement::kArc;
  // An arc stores start and sweep in the 8 bytes from 36 on, which moves everything behind them by
  // 8.
  const size_t axes = isArc ? 44 : 36, turn = axes + 16, center = turn + (file_.is3d ? 16 : 4);
  double major = file_.doubleAt(element, axes) * scale_, minor = file_.doubleAt(element, axes + 8) * scale_;
  OdGePoint3d middle(file_.doubleAt(element, center), file_.doubleAt(element, center + 8),
                     file_.is3d ? file_.doubleAt(element, center + 16) : 0);
  middle = placed(middle);
  const OdGeMatrix3d turning = turned(element, turn);
  const OdGeVector3d x = turning * OdGeVector3d::kXAxis, normal = turning * OdGeVector3d::kZAxis;
  // Written as a negation so that NaN is turned away too.
  if (!(major > 0 && minor > 0)) return nullptr;
  double start = 0, sweep = Oda2PI;
  if (isArc) {
    const uint32_t stored = uint32_t(file_.longAt(element, 40));
    start = double(file_.longAt(element, 36)) / 360000 * degree;
    // The sweep is not in two's complement: the top bit gives the direction and the other 31 bits
    // the size. The top bit with 32400000 means -90 degrees.
    sweep = double(stored & 0x7FFFFFFF) / 360000 * degree * (stored >> 31 ? -1 : 1);
    // A stored sweep of 0 means the full turn.
    if (sweep == 0) sweep = Oda2PI;
    // Arcs run counterclockwise here. Start 90 with sweep -90 becomes start 0 with sweep 90.
    if (sweep < 0) {
      start += sweep;
      sweep = -sweep;
    }
  }
  const bool isWhole = sweep >= Oda2PI - 1e-9;
  if (std::abs(major - minor) < 1e-9 * major) {
    if (isWhole) return std::make_unique<OdDbCircle>(middle, normal, major);
    // The stored start counts from the arc's own x axis, while OdDbArc counts from the x axis that
    // belongs to the normal, so the angle between the two is added.
    const double from = ecsAngle(x, normal) + start;
    return std::make_unique<OdDbArc>(middle, normal, major, from, from + sweep);
  }
  OdGeVector3d axis = x * major;
  double ratio = minor / major;
  // With radii 2 along x and 5 along y, the y axis becomes the major one and the ratio 0.4. Angles
  // then count from y, so what was at 90 degrees is now at 0.
  if (ratio > 1) {  // the major axis must be the longer one
    axis = (turning * OdGeVector3d::kYAxis) * minor;
    ratio = 1 / ratio;
    start -= OdaPI / 2;
  }
  auto ellipse = std::make_unique<OdDbEllipse>();
  ellipse->setParametric(middle, normal, axis, ratio, isWhole ? 0 : start, isWhole ? Oda2PI : start + sweep);
  return ellipse;
}

std::unique_ptr<OdDbText> Converter::textOf(const DgnElement& element) const {
  // Rotation, position, a byte with the length and, two bytes after that one, the characters
  // follow each other. Their offsets depend on whether the file is 3D.
  const size_t turn = 46, place = turn + (file_.is3d ? 16 : 4), length = place + file_.pointSize();
  // Text sizes are stored in steps of 6/1000 of a stored unit: 1000 means 6 units before scaling.
  const double width = double(file_.longAt(element, 38)) * 6 / 1000 * scale_;
  const double height = double(file_.longAt(element, 42)) * 6 / 1000 * scale_;
  const OdGeMatrix3d turning = turned(element, turn);
  const OdGeVector3d normal = turning * OdGeVector3d::kZAxis;
  auto text = std::make_unique<OdDbText>();
  text->setDatabaseDefaults(drawing_.get());
  text->setTextString(file_.textAt(element, length + 2, file_.byteAt(element, length)));
  text->setHeight(height > 0 ? height : 1);
  // The width is relative to the height, so it is used only if the file gives a real height and
  // not the substitute of 1.
  if (height > 0 && width != 0) text->setWidthFactor(width / height);
  text->setNormal(normal);
  text->setRotation(ecsAngle(turning * OdGeVector3d::kXAxis, normal));
  text->setPosition(placed(file_.pointAt(element, place)));
  return text;
}

// ---- Layers, colours, linetypes ----

void Converter::append(std::unique_ptr<OdDbEntity> entity, const DgnElement& element, OdDbObjectId block) {
  // Lets callers pass on the result of a conversion that may have failed.
  if (!entity) return;
  give(*entity, element);
  if (auto record = open<OdDbBlockTableRecord>(block, OdDb::kForWrite)) record->appendOdDbEntity(std::move(entity));
}

void Converter::give(OdDbEntity& entity, const DgnElement& element) {
  entity.setLayer(layerOf(element.level));
  entity.setColor(colorOf(element.color));
  entity.setLinetype(linetypeOf(element.lineStyle));
  entity.setLineWeight(weightOf(element.weight));
}

OdDbObjectId Converter::layerOf(int level) {
  OdString name = dgnLevelName(level);
  const MappingSetup::Entry* mapped = mapping_ ? mapping_->find(MappingSetup::kLayers, name) : nullptr;
  // An entry in the mapping with an empty name leaves the name of the level.
  if (mapped && !mapped->dwg.empty()) name = mapped->dwg;
  const OdDbObjectId layer = namedObject(*drawing_, NameOf::kLayer, name, true);
  // An entity needs a layer, so layer zero stands in if none is found or made.
  return layer ? layer : drawing_->getLayerZeroId();
}

OdDbObjectId Converter::linetypeOf(int style) {
  const OdString number = formatText(L"%d", style);
  const MappingSetup::Entry* mapped = mapping_ ? mapping_->find(MappingSetup::kLinetypes, number) : nullptr;
  OdString name = mapped && !mapped->dwg.empty() ? mapped->dwg : defaultLinetypeForLineStyle(number);
  // Linetypes from a linetype file have priority over the dashes of the line style.
  if (const OdDbObjectId known = linetypeNamed(*drawing_, name)) return known;
  const auto linetypes = drawing_->getSymbolTable(drawing_->getLinetypeTableId(), OdDb::kForWrite);
  auto linetype = std::make_unique<OdDbLinetypeTableRecord>();
  linetype->setName(name);
  // The mask keeps the index within the eight patterns, whatever the style number is.
  const std::vector<double>& dashes = stylePatterns[style & 7];
  linetype->setNumDashes(int(dashes.size()));
  double total = 0;
  for (size_t i = 0; i < dashes.size(); ++i) {
    linetype->setDashLengthAt(int(i), dashes[i]);
    total += std::abs(dashes[i]);
  }
  // The pattern length is the sum of dashes and gaps without their signs: {6, -2} gives 8.
  linetype->setPatternLength(total);
  const auto stored = linetypes->add(std::move(linetype));
  // If the new linetype cannot be stored, the entity is drawn with a continuous line.
  return stored ? stored->objectId() : linetypes->getAt(L"Continuous");
}

OdCmColor Converter::colorOf(int number) const {
  const MappingSetup::Entry* mapped =
      mapping_ ? mapping_->find(MappingSetup::kColors, formatText(L"%d", number)) : nullptr;
  // The mapping goes first, then the colour table of the file, then the usual colours.
  if (const auto color = mapped ? mappedColor(mapped->dwg) : std::nullopt) return *color;
  OdCmColor color;
  // A negative number becomes a huge size_t and so falls through to the usual colours.
  if (size_t(number) < file_.colors.size()) {
    constexpr std::array<uint8_t, 3> black{}, white{255, 255, 255};
    const auto& own = file_.colors[size_t(number)];
    // The colour opposite to the ground, black on white and white on any other, must not be fixed,
    // or it could vanish on a different background.
    if (own == (file_.colors[DesignFile::kGround] == white ? black : white))
      return usualColor(0);  // colour 7 adapts to the background
    color.setRGB(own[0], own[1], own[2]);
    return color;
  }
  return usualColor(number);
}

OdDb::LineWeight Converter::weightOf(int weight) const {
  const MappingSetup::Entry* mapped =
      mapping_ ? mapping_->find(MappingSetup::kLineweights, formatText(L"%d", weight)) : nullptr;
  const auto chosen = mapped ? mappedLineweight(mapped->dwg) : std::nullopt;
  // Negative values are settings such as ByLayer and must stay as they are. Others are hundredths
  // of a millimetre: weight 2 without a mapping gives 26, and the nearest lineweight is 0.25 mm.
  return chosen && *chosen < 0 ? OdDb::LineWeight(*chosen) : OdDb::nearestLineWeight(chosen.value_or(weight * 13));
}

}  // namespace

// Returns null and leaves leftOut untouched if the file cannot be read.
std::unique_ptr<OdDbDatabase> drawingFromDgn(const OdString& path, const DgnImportOptions& options,
                                             const MappingSetup* mapping, DgnLeftOut& leftOut) {
  DesignFile file;
  return file.read(path) == DesignFile::kRead ? drawingFromDgn(file, options, mapping, leftOut) : nullptr;
}

std::unique_ptr<OdDbDatabase> drawingFromDgn(const DesignFile& file, const DgnImportOptions& options,
                                             const MappingSetup* mapping, DgnLeftOut& leftOut) {
  Converter converter(file, options, mapping);
  auto drawing = converter.convert();
  // Set even after a cancelled run, when the result is null and the numbers cover just the part
  // that was reached.
  leftOut = converter.leftOut;
  leftOut.isCutOff = file.isCutOff;
  return isEscTyped() ? nullptr : std::move(drawing);
}
