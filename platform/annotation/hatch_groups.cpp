// Serialisation of hatches.
#include <array>

#include "annotation/hatch_data.h"
#include "annotation/hatch_edges.h"
#include "database/stored_values.h"
#include "entities/plane_image.h"

template <class Family, class Row>
static void storedFamily(Family& family, const Row& row) {
  row(53, family.angle, angle);
  row(43, family.base.x);
  row(44, family.base.y);
  row(45, family.offset.x);
  row(46, family.offset.y);
  row.derived(79, int(family.dashes.size()));
  row(49, family.dashes);
}

template <class Gradient, class Row>
static void storedGradient(Gradient& gradient, const Row& row) {
  row.derived(451, 0);
  row(460, gradient.angle);
  row(461, gradient.shift);  // in radians, unlike other angles
  row(452, gradient.isOneColor);
  row(462, gradient.tint);
  row.derived(453, int(gradient.colors.size()));
  row.each(463, gradient.colors, [](auto& color, const Row& row) {
    row(463, color.first);
    row(63, color.second);
  });
  row(470, gradient.name);
}

void OdDbHatch::writePattern(OdDbDxfFiler& filer) const {
  filer.wrAngle(52, patternAngle_);
  filer.wrDouble(41, patternType_ == kUserDefined ? patternSpace_ : patternScale_);
  filer.wrInt16(77, patternDouble_);
  if (filer.refersToShared()) return writeShared(filer);
  const bool isTold = families_ && filer.hasRoomToRepeat(sharedPattern(), patternSize());
  filer.wrInt32(78, isTold ? int32_t(families_->size()) : 0);
  if (!isTold) return;
  for (const HatchFamily& family : families()) storedFamily(family, WriteRow{filer});
}

// Thousands of hatches may share the same pattern lines, each with its own transformation.
void OdDbHatch::writeShared(OdDbDxfFiler& filer) const {
  if (!families_) return;
  for (int row : {0, 1})
    for (int column : {0, 1, 3}) filer.wrDouble(48, familiesToPlane_[row][column]);
  if (!filer.wrShared(95, families_)) return;
  filer.wrInt32(96, int(families_->size()));
  for (const HatchFamily& family : *families_) storedFamily(family, WriteRow{filer});
}

void OdDbHatch::readShared(OdDbDxfFiler& filer) {
  const int64_t number = filer.rdInt64();
  if (filer.peekItem() != 96) {
    if (auto shared = filer.rdShared<std::vector<HatchFamily>>()) families_ = std::move(shared);
    return;
  }
  filer.nextItem();
  readPattern(filer, filer.rdInt32());
  if (families_) filer.keepShared(number, families_);
}

OdResult OdDbHatch::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbHatch");
  filer.wrPoint3d(10, {0, 0, elevation_});
  filer.wrVector3d(210, normal_);
  filer.wrString(2, patternName_);
  filer.wrInt16(70, solid_);
  filer.wrInt16(71, associative_);
  filer.wrInt32(91, numLoops());
  for (const Loop& loop : loops_) {
    filer.wrInt32(92, loop.type);
    if (loop.edges.empty()) {
      const bool hasArcs = std::ranges::any_of(loop.bulges, [](double bulge) { return bulge != 0; });
      filer.wrInt16(72, hasArcs);
      filer.wrInt16(73, !(loop.type & kNotClosed));
      filer.wrInt32(93, loop.points.length());
      for (size_t i = 0; i < loop.points.size(); ++i) {
        filer.wrPoint2d(10, loop.points[i]);
        if (hasArcs) filer.wrDouble(42, loop.bulges[i]);
      }
    } else {
      filer.wrInt32(93, int(loop.edges.size()));
      for (const auto& edge : loop.edges) writeEdge(filer, *edge);
    }
    filer.wrInt32(97, loop.boundaries.length());
    for (OdDbObjectId id : loop.boundaries) filer.wrObjectId(330, id);
  }
  filer.wrInt16(75, style_);
  filer.wrInt16(76, patternType_);
  if (!solid_) writePattern(filer);
  filer.wrInt32(98, numSeedPoints());
  for (OdGePoint2d seed : seeds_) filer.wrPoint2d(10, seed);
  const bool isOld = filer.dwgVersion() < OdDb::k2004;  // such programs don't know the groups
  const auto& gradient = gradient_ || isOld ? gradient_ : unusedGradient_;
  if (!gradient) return eOk;
  filer.wrInt32(450, gradient == gradient_);
  storedGradient(*gradient, WriteRow{filer});
  return eOk;
}

void OdDbHatch::readLoop(OdDbDxfFiler& filer, GroupHash& edges) {
  Loop loop;
  loop.type = filer.rdInt32();
  const DxfItem* const begin = filer.place() - 1;  // includes the loop type, as equal edges may form different loops
  bool isDone = false;
  while (int group = isDone ? 0 : filer.nextItem()) {
    if (loop.type & kPolyline) {
      switch (group) {
        case 72:
        case 73:
        case 93:
          break;
        case 10:
          loop.points.push_back(filer.rdPoint2d());
          loop.bulges.push_back(0);
          break;
        case 42:
          if (!loop.bulges.empty()) loop.bulges.last() = filer.rdDouble();
          break;
        default:
          isDone = true;
      }
    } else if (group == 72) {
      if (auto edge = readEdge(filer, filer.rdInt16())) loop.edges.push_back(std::move(edge));
    } else {
      isDone = group != 93;
    }
    if (isDone) filer.pushBackItem();
  }
  putHeadToTail(loop.edges);
  if (!loop.edges.empty()) edges.add(filer.itemsSince(begin));
  if (filer.peekItem() == 97) {
    filer.nextItem();
    while (filer.peekItem() == 330) {
      filer.nextItem();
      loop.boundaries.push_back(filer.rdObjectId());
    }
  }
  if (!loop.edges.empty() || loop.points.size() > 1) loops_.push_back(std::move(loop));
}

void OdDbHatch::readPattern(OdDbDxfFiler& filer, int count) {
  auto families = std::make_shared<std::vector<HatchFamily>>();
  while (int group = filer.nextItem()) {
    const bool isNew = group == 53 && int(families->size()) < count;
    if (isNew) families->emplace_back();
    if (families->empty() || !std::ranges::count(std::array{53, 43, 44, 45, 46, 79, 49}, group)) {
      filer.pushBackItem();
      break;
    }
    if (isNew || group != 53) storedFamily(families->back(), ReadRow{filer, group});
  }
  // Lines without a distance between them can't be drawn.
  std::erase_if(*families, [](const HatchFamily& family) {
    return std::abs(family.offset.dotProduct({-std::sin(family.angle), std::cos(family.angle)})) < 1e-12;
  });
  if (!families->empty()) {
    families_ = std::move(families);
    familiesToPlane_ = {};
  }
}

OdResult OdDbHatch::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(storedClass())) return eBadDxfSequence;
  loops_.clear();
  seeds_.clear();
  families_.reset();
  gradient_.reset();
  unusedGradient_.reset();
  forgetResults();
  bool hasElevation = false, isGradient = false;
  double size = 1;
  std::vector<double> toPlane;
  Gradient gradient;
  const DxfItem* gradientBegin = nullptr;
  GroupHash edges, gradientGroups;
  while (int group = filer.nextItem()) {
    if (readOwn(filer, group)) continue;
    switch (group) {
      case 10:
        if (hasElevation) {
          seeds_.push_back(filer.rdPoint2d());
        } else {
          elevation_ = filer.rdPoint3d().z;
          hasElevation = true;
        }
        break;
      case 210:
        unitNormal(filer.rdVector3d(), normal_);
        break;
      case 2:
        patternName_ = filer.rdString();
        break;
      case 70:
        solid_ = filer.rdBool();
        break;
      case 71:
        associative_ = filer.rdBool();
        break;
      case 91:  // number of loops, not needed
        filer.rdInt32();
        break;
      case 92:
        readLoop(filer, edges);
        break;
      case 75:
        style_ = Style(std::clamp(filer.rdInt16(), 0, 2));
        break;
      case 76:
        patternType_ = PatternType(std::clamp(filer.rdInt16(), 0, 2));
        break;
      case 52:
        patternAngle_ = reduceAngle(filer.rdAngle());
        break;
      case 41:
        size = std::abs(filer.rdDouble());
        break;
      case 77:
        patternDouble_ = filer.rdBool();
        break;
      case 78:
        readPattern(filer, filer.rdInt32());
        break;
      case 48:
        toPlane.push_back(filer.rdDouble());
        break;
      case 95:
        readShared(filer);
        break;
      case 450:
        gradientBegin = filer.place() - 1;
        isGradient = filer.rdInt32() == 1;
        break;
    }
    storedGradient(gradient, ReadRow{filer, group});
  }
  if (toPlane.size() == 6) {
    familiesToPlane_ = {};
    for (int i = 0; i < 6; ++i) familiesToPlane_[i / 3][std::array{0, 1, 3}[size_t(i % 3)]] = toPlane[size_t(i)];
  }
  if (size > 0) (patternType_ == kUserDefined ? patternSpace_ : patternScale_) = size;
  // Gradients have two colours. More would only waste memory in each copy.
  if (auto& colors = gradient.colors; colors.size() > 2) colors.erase(colors.begin() + 1, colors.end() - 1);
  if (isGradient) {
    gradient_ = std::make_shared<Gradient>(std::move(gradient));
  } else if (!gradient.name.empty() && gradientBegin) {  // many files have the same one in all hatches
    gradientGroups.add(filer.itemsSince(gradientBegin));
    unusedGradient_ = filer.rdOnce(gradientGroups, std::make_shared<const Gradient>(std::move(gradient)));
  }
  // A copy without some of its boundaries isn't associative.
  if (std::ranges::any_of(loops_, [](const Loop& loop) { return loop.boundaries.contains(OdDbObjectId()); })) {
    associative_ = false;
    for (Loop& loop : loops_) loop.boundaries.clear();
  }
  // Shares the edges of all loops together, since thousands of small loops need as much memory as a large one.
  std::vector<std::vector<std::shared_ptr<const OdGeCurve2d>>> all;
  for (Loop& loop : loops_)
    if (!loop.edges.empty()) all.push_back(std::move(loop.edges));
  if (all.empty()) return eOk;
  const auto shared = filer.rdOnce(edges, std::make_shared<const decltype(all)>(std::move(all)));
  auto next = shared->begin();
  for (Loop& loop : loops_)
    if (loop.points.empty()) loop.edges = *next++;
  return eOk;
}
