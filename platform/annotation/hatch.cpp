#include "annotation/hatch.h"

#include <map>
#include <unordered_set>

#include "annotation/annotative.h"
#include "annotation/hatch_data.h"
#include "annotation/hatch_edges.h"
#include "annotation/text_boxes.h"
#include "annotation/upcalls.h"
#include "core/missing_files.h"
#include "core/result_cache.h"
#include "core/units.h"
#include "core/user_break.h"
#include "core/variables.h"
#include "database/database.h"
#include "database/extended_data.h"
#include "database/symbol_tables.h"
#include "entities/facts.h"
#include "entities/line.h"
#include "entities/match_properties.h"
#include "entities/plane_image.h"
#include "entities/point.h"
#include "entities/scale_representations.h"
#include "geometry/arc2d.h"
#include "geometry/bulge.h"
#include "geometry/ellipse3d.h"
#include "geometry/linear2d.h"
#include "geometry/linear3d.h"
#include "geometry/plane.h"
#include "graphics/context.h"

ODRX_DEFINE(OdDbHatch, OdDbEntity, L"HATCH")
ODRX_DEFINE_ABSTRACT(OdDbHatchWatcherPE, OdRxObject)
ODRX_DEFINE_ABSTRACT(OdDbEvalWatcherPE, OdDbHatchWatcherPE)

template <class T>
OdResult OdDbHatch::change(T& field, std::type_identity_t<T> value) {
  assertWriteEnabled();
  field = std::move(value);
  forgetResults();
  return eOk;
}

OdResult OdDbHatch::setNormal(const OdGeVector3d& normal) {
  return normal.isZeroLength() ? eInvalidInput : change(normal_, normal.normal());
}
OdResult OdDbHatch::setElevation(double elevation) { return change(elevation_, elevation); }
OdResult OdDbHatch::setHatchStyle(Style style) { return change(style_, style); }
OdResult OdDbHatch::setBackgroundColor(const OdCmColor& color) { return change(background_, color); }
OdResult OdDbHatch::setAssociative(bool on) { return change(associative_, on); }

OdGeMatrix3d OdDbHatch::planeToWorld() const {
  return OdGeMatrix3d::planeToWorld(normal_) * OdGeMatrix3d::translation({0, 0, elevation_});
}

// ---- Loops ----

OdResult OdDbHatch::insertLoopAt(int i, int type, Edges& edges, const OdArray<int>& edgeTypes) {
  if (i < 0 || i > numLoops()) return eInvalidIndex;
  if (edges.empty() || edgeTypes.size() != edges.size()) return eInvalidInput;
  for (size_t e = 0; e < edges.size(); ++e) {
    if (!edges[e] || edgeTypeOf(*edges[e]) != edgeTypes[e]) return eInvalidInput;
  }
  assertWriteEnabled();
  Loop loop;
  loop.type = type & ~kPolyline;
  for (auto& edge : edges) loop.edges.push_back(std::move(edge));
  edges.clear();
  loops_.insertAt(i, std::move(loop));
  forgetResults();
  return eOk;
}

OdResult OdDbHatch::insertLoopAt(int i, int type, const OdGePoint2dArray& points, const OdGeDoubleArray& bulges) {
  if (i < 0 || i > numLoops()) return eInvalidIndex;
  Loop loop;
  loop.type = type | kPolyline;
  loop.points = points;
  loop.bulges = bulges;
  if (points.size() > 1 && points.first() == points.last()) loop.points.pop_back();
  if (loop.points.size() < 2 || (!bulges.empty() && bulges.size() < loop.points.size())) return eInvalidInput;
  loop.bulges.resize(loop.points.size());
  assertWriteEnabled();
  loops_.insertAt(i, std::move(loop));
  forgetResults();
  return eOk;
}

OdResult OdDbHatch::getLoopAt(int i, int& type, OdArray<const OdGeCurve2d*>& edges, OdArray<int>& edgeTypes) const {
  if (i < 0 || i >= numLoops()) return eInvalidIndex;
  if (isPolyline(i)) return eNotApplicable;
  type = loops_[i].type;
  edges.clear();
  edgeTypes.clear();
  for (const auto& edge : loops_[i].edges) {
    edges.push_back(edge.get());
    edgeTypes.push_back(edgeTypeOf(*edge));
  }
  return eOk;
}
OdResult OdDbHatch::getLoopAt(int i, int& type, OdGePoint2dArray& points, OdGeDoubleArray& bulges) const {
  if (i < 0 || i >= numLoops()) return eInvalidIndex;
  if (!isPolyline(i)) return eNotApplicable;
  type = loops_[i].type;
  points = loops_[i].points;
  bulges = loops_[i].bulges;
  points.push_back(OdGePoint2d(points[0]));
  bulges.push_back(0);
  return eOk;
}
OdResult OdDbHatch::removeLoopAt(int i) {
  if (i < 0 || i >= numLoops()) return eInvalidIndex;
  assertWriteEnabled();
  loops_.removeAt(i);
  forgetResults();
  return eOk;
}

OdResult OdDbHatch::getSeedPointAt(int i, OdGePoint2d& point) const {
  if (i < 0 || i >= numSeedPoints()) return eInvalidIndex;
  point = seeds_[i];
  return eOk;
}
OdResult OdDbHatch::insertSeedPointAt(int i, OdGePoint2d point) {
  if (i < 0 || i > numSeedPoints()) return eInvalidIndex;
  assertWriteEnabled();
  seeds_.insertAt(i, point);
  return eOk;
}
OdResult OdDbHatch::removeSeedPointAt(int i) {
  if (i < 0 || i >= numSeedPoints()) return eInvalidIndex;
  assertWriteEnabled();
  seeds_.removeAt(i);
  return eOk;
}
OdResult OdDbHatch::getSeepPointIndex(int loop, int& seed) const {
  if (loop < 0 || loop >= numLoops()) return eInvalidIndex;
  if (!(loops_[loop].type & kDerived)) return eNotApplicable;
  seed = 0;
  for (int i = 0; i < loop; ++i) seed += (loops_[i].type & kDerived) != 0;
  return eOk;
}

// ---- Association ----

void OdDbHatch::getAssocObjIds(OdDbObjectIdArray& ids) const {
  std::unordered_set<OdDbObjectId> known(ids.begin(), ids.end());
  for (const Loop& loop : loops_) {
    for (OdDbObjectId id : loop.boundaries) {
      if (known.insert(id).second) ids.push_back(id);
    }
  }
}
OdResult OdDbHatch::getAssocObjIdsAt(int loop, OdDbObjectIdArray& ids) const {
  if (loop < 0 || loop >= numLoops()) return eInvalidIndex;
  ids.append(loops_[loop].boundaries);
  return eOk;
}
OdResult OdDbHatch::setAssocObjIdsAt(int loop, const OdDbObjectIdArray& ids) {
  if (loop < 0 || loop >= numLoops()) return eInvalidIndex;
  assertWriteEnabled();
  loops_[loop].boundaries = ids;
  // The hatch is registered as a reactor once it is in a drawing and the ids are set again.
  if (objectId().isNull()) return eOk;
  for (OdDbObjectId id : ids) {
    auto boundary = open<OdDbObject>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    if (boundary && !boundary->hasPersistentReactor(objectId())) boundary->addPersistentReactor(objectId());
  }
  return eOk;
}
OdResult OdDbHatch::removeAssocObjIds() {
  assertWriteEnabled();
  OdDbObjectIdArray ids;
  getAssocObjIds(ids);
  for (OdDbObjectId id : ids) {
    auto boundary = open<OdDbObject>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    if (boundary) boundary->removePersistentReactor(objectId());
  }
  for (Loop& loop : loops_) loop.boundaries.clear();
  return eOk;
}

void OdDbHatch::followText(OdDbObjectId text, const OdGeMatrix3d& transform) {
  assertWriteEnabled();
  const OdGeMatrix3d toWorld = planeToWorld(), map = toWorld.inverse() * transform * toWorld;
  for (Loop& loop : loops_) {
    if (!(loop.type & kTextbox) || !loop.boundaries.contains(text)) continue;
    for (auto& edge : loop.edges) edge = transformedEdge(*edge, map);
    for (OdGePoint2d& p : loop.points) p = (map * OdGePoint3d(p)).convert2d();
  }
  forgetResults();
}

void OdDbHatch::modified(const OdDbObject* boundary) {
  OdDbEntity::modified(boundary);
  if (OnlyThisScale::isOn()) return;  // the code that changes the scale updates the hatch itself
  auto* watcher = query<OdDbEvalWatcherPE>(this);
  if (watcher && associative_ && database()) watcher->modified(this, boundary);
}
void OdDbHatch::erased(const OdDbObject* boundary, bool erasing) {
  OdDbEntity::erased(boundary, erasing);
  auto* watcher = query<OdDbEvalWatcherPE>(this);
  if (watcher && erasing && associative_ && database()) watcher->modified(this, boundary);
}
constexpr wchar_t backgroundData[] = L"HATCHBACKGROUNDCOLOR";

OdResBufList OdDbHatch::xData(const OdString& application) const {
  OdResBufList data = OdDbEntity::xData(application);
  if (!background_.isNone() && (application.empty() || equalNoCase(application, backgroundData)))
    data.insert(data.end(), {{1001, backgroundData}, {1071, int32_t(background_.color())}});
  return data;
}

OdResult OdDbHatch::setXData(const OdResBufList& data) {
  assertWriteEnabled();
  OdResBufList others = data;
  const OdResBufList own = takeApplication(others, backgroundData);
  if (!own.empty())
    background_ = own.size() > 1 ? OdCmEntityColor(uint32_t(own[1].integer())) : OdCmEntityColor::fromIndex(257);
  return OdDbEntity::setXData(others);
}

void OdDbHatch::subClose() {
  OdDbEntity::subClose();
  // Some programs only store the name of the pattern.
  if (database() && !solid_ && !families_ && !gradient_) {
    static std::map<OdString, int> missing;  // each name is searched only once per round, however many hatches use it
    solid_ = equalNoCase(patternName_, L"SOLID");
    int& round = missing[patternName_];
    if (!solid_ && round != searchRound() && !layPattern(patternName_)) round = searchRound();
  }
  if (database() && !background_.isNone()) registerApplication(database(), backgroundData);
  auto* watcher = query<OdDbEvalWatcherPE>(this);
  if (watcher && associative_ && database() && !OnlyThisScale::isOn()) watcher->modifiedItself(this);
}

// ---- Results ----

bool OdDbHatch::hasSameLoopsAs(const OdDbHatch& other) const {
  const auto isSame = [](const Loop& a, const Loop& b) {
    return a.edges == b.edges && a.points == b.points && a.bulges == b.bulges;
  };
  return normal_ == other.normal_ && elevation_ == other.elevation_ && std::ranges::equal(loops_, other.loops_, isSame);
}

// Closes the outline of an open object with a line.
static void addGap(HatchLoop& outline, const OdGeCurve2d& edge, const OdGeCurve2d& next) {
  OdGePoint2d start, end, nextStart, nextEnd;
  edge.hasStartPoint(start);
  edge.hasEndPoint(end);
  next.hasStartPoint(nextStart);
  next.hasEndPoint(nextEnd);
  constexpr double rounding = 1e-6;
  const double size = std::max(start.distanceTo(end), nextStart.distanceTo(nextEnd));
  if (end.distanceTo(nextStart) > rounding * size) outline.addLine(end);
}

std::vector<HatchLoop> OdDbHatch::outlines() const {
  std::vector<HatchLoop> outlines;
  size_t seed = 0;
  for (const Loop& loop : loops_) {
    HatchLoop& outline = outlines.emplace_back();
    if (loop.type & kDerived && seed < seeds_.size()) outline.pick = seeds_.find(seeds_[seed++]) + 1;
    outline.isText = loop.type & kTextbox;
    outline.number = int(outlines.size()) - 1;
    for (size_t i = 0; i < loop.edges.size(); ++i) {
      addEdge(outline, *loop.edges[i]);
      addGap(outline, *loop.edges[i], *loop.edges[(i + 1) % loop.edges.size()]);
    }
    for (size_t i = 0; i < loop.points.size(); ++i) {
      outline.addBulge(loop.points[i], loop.points[(i + 1) % loop.points.size()], loop.bulges[i]);
    }
  }
  return outlines;
}

// Removes duplicate loops: a ring and an area within it that was picked later share one. If islands are
// ignored, all loops are needed.
std::vector<HatchLoop> OdDbHatch::fillLoops() const {
  if (style_ == kIgnore) return outlines();
  return hasSeveralAreas() ? edgesOfPickedAreas(outlines()) : withoutTwins(outlines());
}

// With several seed points, only the outermost part of each area is filled.
bool OdDbHatch::hasSeveralAreas() const {
  const auto isOther = [&](const OdGePoint2d& seed) { return seed != seeds_[0]; };
  return style_ == kOuter && std::ranges::any_of(seeds_, isOther);
}
HatchIslands OdDbHatch::islands() const { return hasSeveralAreas() ? HatchIslands::alternate : HatchIslands(style_); }
HatchIslands OdDbHatch::getFilledLoops(OdArray<int>& loops) const {
  for (const HatchLoop& loop : fillLoops()) loops.append(loop.number);
  return islands();
}

std::shared_ptr<const OdDbHatch::Lines> OdDbHatch::lines() const {
  if (lines_) return lines_;
  auto made = std::make_shared<Lines>();
  if (families_) {
    made->isTooDense =
        !fillWithLines(fillLoops(), islands(), families(), size_t(shortVariable(L"HPMAXLINES")), made->segments);
  }
  if (made->isTooDense) made->segments.clear();
  made->segments.shrink_to_fit();  // it may have reserved space for a million segments
  return cacheResult<Lines>(made, made->segments.size() * sizeof(HatchSegment), lines_);
}

OdResult OdDbHatch::getRegionArea(std::unique_ptr<OdDbRegion>& region) const { return regionOfHatch(*this, region); }

std::shared_ptr<const OdDbHatch::Filling> OdDbHatch::filling() const {
  if (filling_) return filling_;
  auto made = std::make_shared<Filling>();
  std::vector<OdArray<OdGeCurve2dPtr>> loops;
  if (edgesOfFilledHatch(*this, loops) == eOk) made->area = 0;
  for (const auto& loop : loops) {
    OdGePoint2d start;
    loop.first()->hasStartPoint(start);
    HatchLoop& bound = made->bounds.emplace_back();
    for (const auto& edge : loop) {
      *made->area += edge->sweptArea(start);
      addEdge(bound, *edge);
    }
  }
  if (!made->area && isEscTyped()) return made;  // interrupted: calculated again for the next redraw
  return cacheResult<Filling>(made, made->size(), filling_);
}

void OdDbHatch::regenerate() {
  lines_.reset();  // HPMAXLINES may have changed; the filled area only depends on the loops
  OdDbEntity::regenerate();
}

OdResult OdDbHatch::evaluateHatch(bool) {
  if (loops_.empty()) return eInvalidInput;
  lines_.reset();
  return lines()->isTooDense ? eHatchTooDense : eOk;
}

OdResult OdDbHatch::getHatchLinesData(OdGePoint2dArray& starts, OdGePoint2dArray& ends) const {
  if (solid_ || gradient_) return eNotApplicable;
  const auto lines = this->lines();
  if (lines->isTooDense) return eHatchTooDense;
  for (const HatchSegment& line : lines->segments) {
    starts.push_back(line.from);
    ends.push_back(line.to);
  }
  return eOk;
}

OdResult OdDbHatch::getArea(double& area) const {
  const auto filling = loops_.empty() ? nullptr : this->filling();
  if (!filling || !filling->area) return eInvalidInput;
  area = *filling->area;
  return eOk;
}

// The even-odd rule is sufficient for simple loops, and is the fallback if the filled area can't be determined.
std::vector<OdGePoint2dArray> OdDbHatch::filledPolygons(double deviation) const {
  const std::vector<HatchLoop> loops = fillLoops();
  const bool isSimple = loops.size() < 2 || islands() == HatchIslands::alternate;
  const auto filling = isSimple ? nullptr : this->filling();
  return filledArea(filling && filling->area ? filling->bounds : loops, deviation);
}

OdResult OdDbHatch::getGeomExtents(OdGeExtents3d& extents) const {
  if (loops_.empty()) return eInvalidInput;
  OdGeMatrix3d toWorld = planeToWorld();
  bool isFlat = normal_.isParallelTo(OdGeVector3d::kZAxis);
  for (const HatchLoop& loop : outlines()) {
    OdGeExtents2d box = loop.box();
    if (isFlat) {
      extents.addPoint(toWorld * OdGePoint3d(box.minPoint));
      extents.addPoint(toWorld * OdGePoint3d(box.maxPoint));
      continue;
    }
    double size = (box.maxPoint - box.minPoint).length();
    for (OdGePoint2d p : loop.points(size * 1e-4)) extents.addPoint(toWorld * OdGePoint3d(p));
  }
  return eOk;
}

OdResult OdDbHatch::getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const {
  plane.set(planeToWorld() * OdGePoint3d::kOrigin, normal_);
  planarity = OdDb::kPlanar;
  return eOk;
}

OdResult OdDbHatch::subTransformBy(const OdGeMatrix3d& matrix) {
  if (matrix == OdGeMatrix3d()) return eOk;  // keeps the shared edges and boundaries
  const PlaneImage image = imageOfPlane(matrix, normal_);
  if (image.isDegenerate()) return eCannotScaleNonUniformly;
  OdGeMatrix3d toWorld = matrix * planeToWorld(), toPlane = OdGeMatrix3d::worldToPlane(image.normal);
  double elevation = (toPlane * (toWorld * OdGePoint3d::kOrigin)).z;
  OdGeMatrix3d map = toPlane * toWorld;
  auto point = [&](OdGePoint2d p) { return (map * OdGePoint3d(p)).convert2d(); };
  auto vector = [&](OdGeVector2d v) { return (map * OdGeVector3d(v)).convert2d(); };

  for (Loop& loop : loops_) {
    bool hasArcs = std::any_of(loop.bulges.begin(), loop.bulges.end(), [](double bulge) { return !isStraight(bulge); });
    if (hasArcs && !image.keepsCircles) {  // the arcs become elliptical, which polylines can't represent
      for (size_t i = 0; i < loop.points.size(); ++i) {
        OdGePoint2d next = loop.points[(i + 1) % loop.points.size()];
        loop.edges.push_back(pieceOfPolyline(loop.points[i], next, loop.bulges[i]));
      }
      loop.type &= ~kPolyline;
      loop.points.clear();
      loop.bulges.clear();
    }
    for (auto& edge : loop.edges) edge = transformedEdge(*edge, map);
    for (OdGePoint2d& p : loop.points) p = point(p);
    for (double& bulge : loop.bulges) bulge *= image.reversed ? -1 : 1;
  }
  for (OdGePoint2d& seed : seeds_) seed = point(seed);

  OdGeVector2d oldAxis(std::cos(patternAngle_), std::sin(patternAngle_)), axis = vector(oldAxis);
  double scale = axis.length();
  familiesToPlane_.preMultBy(map);
  for (double& z : familiesToPlane_.entry[2]) z = 0;
  if (gradient_) {
    auto gradient = std::make_shared<Gradient>(*gradient_);
    gradient->angle = vector({std::cos(gradient->angle), std::sin(gradient->angle)}).angle();
    gradient_ = std::move(gradient);
  }
  storeOrigin(point(originPoint()));
  patternAngle_ = axis.angle();
  patternScale_ *= scale;
  patternSpace_ *= scale;
  normal_ = image.normal;
  elevation_ = elevation;
  const auto before = filling_;
  forgetResults();
  if (!before) return eOk;
  auto moved = std::make_shared<Filling>(*before);  // transformed, as recalculating it takes long
  if (moved->area) *moved->area *= std::abs(vector({1, 0}).crossProduct(vector({0, 1})));
  for (HatchLoop& loop : moved->bounds)
    for (HatchLoop::Edge& edge : loop.edges)
      edge = {point(edge.start), edge.isArc, point(edge.center), vector(edge.a), vector(edge.b), edge.from, edge.to};
  cacheResult<Filling>(moved, moved->size(), filling_);
  return eOk;
}

OdResult OdDbHatch::subExplode(OdDbEntityArray& pieces) const {
  if (loops_.empty()) return eInvalidInput;
  const auto lines = this->lines();
  if (solid_ || gradient_ || lines->isTooDense) {
    auto fill = cloneOf(*this);
    fill->setAssociative(false);
    fill->removeAssocObjIds();
    pieces.append(std::move(fill));
    return eOk;
  }
  OdGeMatrix3d toWorld = planeToWorld();
  for (const HatchSegment& segment : lines->segments) {
    OdGePoint3d from = toWorld * OdGePoint3d(segment.from), to = toWorld * OdGePoint3d(segment.to);
    std::unique_ptr<OdDbEntity> piece;
    if (from.isEqualTo(to)) {
      piece = std::make_unique<OdDbPoint>(from);
    } else {
      piece = std::make_unique<OdDbLine>(from, to);
    }
    piece->setPropertiesFrom(this);
    piece->setNormal(normal_);
    pieces.append(std::move(piece));
  }
  return eOk;
}

// For intersections a pattern consists of its lines, a filled area of its outline.
void OdDbHatch::addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const {
  if (!solid_ && !gradient_ && !lines()->isTooDense) return OdDbEntity::addBoundaries(curves, extended);
  const OdGeMatrix3d toWorld = planeToWorld();
  for (const HatchLoop& loop : fillLoops()) {
    for (size_t i = 0; i < loop.edges.size(); ++i) {
      const HatchLoop::Edge& edge = loop.edges[i];
      const OdGePoint3d start = toWorld * OdGePoint3d(edge.start);
      if (edge.isArc) {
        const OdGeVector3d a = toWorld * OdGeVector3d(edge.a), b = toWorld * OdGeVector3d(edge.b);
        curves.append(std::make_unique<OdGeEllipArc3d>(toWorld * OdGePoint3d(edge.center), a, b, a.length(), b.length(),
                                                       std::min(edge.from, edge.to), std::max(edge.from, edge.to)));
      } else {
        const OdGePoint3d end = toWorld * OdGePoint3d(loop.edges[(i + 1) % loop.edges.size()].start);
        if (!end.isEqualTo(start)) curves.append(std::make_unique<OdGeLineSeg3d>(start, end));
      }
    }
  }
}

OdResult OdDbHatch::getGripPoints(OdGePoint3dArray& points) const {
  OdGeExtents2d box;
  for (const HatchLoop& loop : outlines()) box.addExt(loop.box());
  if (!box.isValid()) return eInvalidInput;
  points.append(planeToWorld() * OdGePoint3d(lerp(box.minPoint, box.maxPoint, 0.5)));
  return eOk;
}

// Vertices of polyline loops and start points of edges. None for associative hatches, which follow their boundaries.
OdResult OdDbHatch::getStretchPoints(OdGePoint3dArray& points) const {
  if (associative_) return eOk;
  OdGeMatrix3d toWorld = planeToWorld();
  for (const Loop& loop : loops_) {
    for (OdGePoint2d p : loop.points) points.append(toWorld * OdGePoint3d(p));
    for (const auto& edge : loop.edges) {
      OdGePoint2d start;
      if (edge->hasStartPoint(start)) points.append(toWorld * OdGePoint3d(start));
    }
  }
  return eOk;
}

OdResult OdDbHatch::moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  OdGePoint3dArray all;
  getStretchPoints(all);
  if (indices.isEmpty() || associative_) return eOk;
  if (indices.size() == all.size()) return transformBy(OdGeMatrix3d::translation(offset));
  assertWriteEnabled();
  OdGeVector2d move = (OdGeMatrix3d::worldToPlane(normal_) * offset).convert2d();
  const std::unordered_set<int> moved(indices.begin(), indices.end());
  int index = 0;
  for (Loop& loop : loops_) {
    for (OdGePoint2d& p : loop.points) {
      if (moved.contains(index++)) p += move;
    }
    // Straight edges can be stretched; loops with curves stay unchanged.
    bool isStraight = std::all_of(loop.edges.begin(), loop.edges.end(),
                                  [](const auto& edge) { return edge->type() == OdGeType::lineSeg; });
    int first = index;
    index += int(loop.edges.size());
    if (!isStraight || loop.edges.empty()) continue;
    OdGePoint2dArray corners;
    for (const auto& edge : loop.edges) corners.push_back(static_cast<const OdGeLineSeg2d&>(*edge).startPoint());
    for (size_t i = 0; i < corners.size(); ++i) {
      if (moved.contains(first + int(i))) corners[i] += move;
    }
    for (size_t i = 0; i < corners.size(); ++i) {
      loop.edges[i] = std::make_shared<OdGeLineSeg2d>(corners[i], corners[(i + 1) % corners.size()]);
    }
  }
  forgetResults();
  return eOk;
}

// Adapts the hatch to texts that the context displays at another position or size. Null if there are none.
std::unique_ptr<OdDbHatch> OdDbHatch::aroundShownTexts(const OdGiContext* context) const {
  std::unique_ptr<OdDbHatch> fitted;
  OdDbObjectIdArray done;
  for (const Loop& loop : loops_) {
    if (!context || !(loop.type & kTextbox) || loop.boundaries.size() != 1 || done.contains(loop.boundaries[0]))
      continue;
    done.append(loop.boundaries[0]);
    const auto text = open<OdDbEntity>(loop.boundaries[0]);
    if (!text || !text->extensionDictionary()) continue;
    std::unique_ptr<OdRxObject> look;  // representation at the scale of the viewport
    context->shown(text.get(), look);
    const auto* other = castTo<OdDbEntity>(look.get());
    const auto from = other ? placeOfText(*text) : std::nullopt, to = other ? placeOfText(*other) : std::nullopt;
    if (!from || !to) continue;
    if (!fitted) fitted = cloneOf(*this);
    fitted->followText(text->objectId(), *to * from->inverse());
  }
  return fitted;
}

bool OdDbHatch::subWorldDraw(OdGiWorldDraw* draw) const {
  const auto fitted = aroundShownTexts(draw->context());
  return fitted ? fitted->drawFilling(draw) : drawFilling(draw);
}

bool OdDbHatch::drawFilling(OdGiWorldDraw* draw) const {
  if (loops_.empty()) return true;
  OdGeMatrix3d toWorld = planeToWorld();
  OdGiSubEntityTraits& traits = draw->subEntityTraits();
  double deviation = draw->deviation(kOdGiMaxDevForBoundary, toWorld * OdGePoint3d::kOrigin), pixel = deviation * 5;
  auto area = [&](std::optional<OdGiGradient> gradient) {
    OdGiArea area;
    for (const OdGePoint2dArray& polygon : filledPolygons(deviation)) {
      OdGePoint3dArray& loop = area.loops.emplace_back();
      for (OdGePoint2d p : polygon) loop.push_back(toWorld * OdGePoint3d(p));
    }
    area.gradient = std::move(gradient);
    draw->geometry().area(area);
  };

  OdCmEntityColor own = traits.trueColor();
  if (!background_.isNone()) {
    traits.setTrueColor(background_);
    area({});
    traits.setTrueColor(own);
  }
  if (gradient_) {
    OdGiGradient gradient{gradient_->name, gradient_->angle, gradient_->shift ? 0.5 : 0, {}};
    const OdGeVector3d direction = toWorld * OdGeVector3d(std::cos(gradient.angle), std::sin(gradient.angle), 0);
    if (std::hypot(direction.x, direction.y) > 1e-9) gradient.angle = std::atan2(direction.y, direction.x);
    for (const auto& [position, color] : gradient_->colors) gradient.colors.push_back({position, color});
    area(std::move(gradient));
    return true;
  }
  const auto lines = this->lines();
  if (solid_ || !families_ || lines->isTooDense) {
    area({});
    return true;
  }

  // Lines less than a pixel apart would merge into a uniform grey.
  double closest = 1e300;
  for (const HatchFamily& family : families()) {
    double spacing = std::abs(family.offset.dotProduct({-std::sin(family.angle), std::cos(family.angle)}));
    if (family.dashes.empty()) closest = std::min(closest, spacing);
  }
  if (closest < pixel && draw->regenType() == kOdGiStandardDisplay) {
    OdCmTransparency transparency = traits.transparency();
    traits.setTransparency(OdCmTransparency::fromPercent(50));
    area({});
    traits.setTransparency(transparency);
    return true;
  }
  for (const HatchSegment& segment : lines->segments) {
    OdGePoint3d ends[] = {toWorld * OdGePoint3d(segment.from), toWorld * OdGePoint3d(segment.to)};
    draw->geometry().polyline(ends);
  }
  return true;
}

void OdDbHatch::describe(Facts& facts) const {
  facts.append({L"pattern", gradient_ ? gradient_->name : patternName_});
  if (patternType_ == kUserDefined)
    facts.append({L"spacing", kvdbRToS(patternSpace_ / modelPerPaper(*this))});
  else
    facts.append({L"scale", scaleText(patternScale_ / modelPerPaper(*this))});
  facts.append({L"angle", kvdbRawAngToS(gradient_ ? gradientAngle() : patternAngle_)});
  facts.append({L"associative", yesText(associative_)});
  double size = 0;
  if (!getArea(size)) facts.append({L"area", kvdbRToS(size, kDecimal)});
}

// Copies everything except loops and origin.
void OdDbHatch::matchProperties(const OdDbEntity& source, uint32_t flags) {
  OdDbEntity::matchProperties(source, flags);
  const auto* other = OdDbHatch::cast(&source);
  if (!other || !(flags & OdDbMatchProperties::kHatch)) return;
  setHatchObjectType(other->hatchObjectType());
  setHatchStyle(other->hatchStyle());
  if (other->hatchObjectType() == kGradientObject) {
    OdArray<OdCmColor> colors;
    OdGeDoubleArray positions;
    other->getGradientColors(colors, positions);
    setGradient(0, other->gradientName());
    setGradientAngle(other->gradientAngle());
    setGradientShift(other->gradientShift());
    setGradientColors(colors, positions);
    setGradientOneColorMode(other->gradientOneColorMode());
    if (other->gradientOneColorMode()) setShadeTintValue(other->shadeTintValue());
  } else {
    copyPattern(*other);
    setBackgroundColor(other->backgroundColor());
  }
  evaluateHatch();
}
