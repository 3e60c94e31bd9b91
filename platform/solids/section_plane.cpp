/*
 * Cuts bodies along a section line and turns the result into entities or into live display. cut()
 * splits a body and collects the faces and edges in the planes of the line;
 * generateSectionGeometry makes entities from that, while the static drawCut finds the live
 * sections around a drawn entity and shows their cached cuts in its place. Edits of the line
 * prepare a copy of the vertices and hand it to setLine, which checks it. A manager in the named
 * objects dictionary lists the sections; a section joins it when appended to a database, and gets
 * another name there if its own is taken.
 */
#include "solids/section_plane.h"

#include <cmath>

#include "core/translation.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/layout.h"
#include "database/stored_values.h"
#include "database/undoable_state.h"
#include "entities/facts.h"
#include "geometry/linear3d.h"
#include "geometry/tolerances.h"
#include "graphics/draw.h"
#include "graphics/face_display.h"
#include "graphics/vectorizer.h"
#include "solids/cut_parts.h"
#include "solids/draw_edge.h"
#include "solids/hidden_lines.h"
#include "solids/section_cut.h"
#include "solids/solid3d.h"

ODRX_DEFINE(OdDbSectionManager, OdDbObject, L"SECTION_MANAGER", L"ObjectDBX Classes", 1024)
ODRX_DEFINE(OdDbSection, OdDbEntity, L"SECTIONOBJECT", L"ObjectDBX Classes", 1025)

namespace {

constexpr wchar_t managerKey[] = L"ACAD_SECTION_MANAGER";
using Settings = OdDbSectionSettings;

BodyCurve segment(const OdGePoint3d& from, const OdGePoint3d& to) { return std::make_shared<OdGeLineSeg3d>(from, to); }

// Two segments meet if the ends of each lie on opposite sides of the other, so that both products
// are negative. Touching counts too: for (0,0)-(2,0) and (1,0)-(1,5) the first product is 0 * 10 =
// 0 and the second 5 * -5 = -25.
bool cross(OdGePoint2d a, OdGePoint2d b, OdGePoint2d c, OdGePoint2d d) {
  const auto side = [](OdGePoint2d p, OdGePoint2d q, OdGePoint2d r) {
    return (q.x - p.x) * (r.y - p.y) - (q.y - p.y) * (r.x - p.x);
  };
  return side(a, b, c) * side(a, b, d) <= 0 && side(c, d, a) * side(c, d, b) <= 0;
}

// Whether the line is neither closed nor self-intersecting, seen from above.
bool isOpenLine(const OdGePoint3dArray& points, const OdGeVector3d& vertical) {
  // Heights are dropped, so two points above one another count as the same point.
  const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(vertical);
  OdGePoint2dArray flat;
  for (const OdGePoint3d& point : points) flat.push_back((toPlane * point).convert2d());
  for (size_t i = 0; i + 1 < flat.size(); ++i) {
    // A segment without length in plan has no direction from which a cutting plane could be
    // derived.
    if (flat[i] == flat[i + 1]) return false;
    // Starts two segments further on, because neighbours share a vertex and would count as
    // crossing. A closed line A, B, C, A is refused here, as its first and last segments meet in
    // A.
    for (size_t k = i + 2; k + 1 < flat.size(); ++k)
      if (cross(flat[i], flat[i + 1], flat[k], flat[k + 1])) return false;
  }
  return flat.size() >= 2;
}

// Lists the matrix row by row, as a part of the key of cuts_. Number 6, for example, is row 1,
// column 2.
std::array<double, 16> numbersOf(const OdGeMatrix3d& matrix) {
  std::array<double, 16> numbers;
  for (int i = 0; i < 16; ++i) numbers[size_t(i)] = matrix[i / 4][i % 4];
  return numbers;
}

}  // namespace

// ---- Section manager ----

OdDbObjectIdArray OdDbSectionManager::sections() const {
  // Erasing a section doesn't take its id out of sections_. The id is filtered out here instead,
  // so the section counts again as soon as it is unerased.
  OdDbObjectIdArray present;
  for (OdDbObjectId id : sections_)
    if (id.objectClass() == OdDbSection::desc() && !id.isErased()) present.append(id);
  return present;
}

// Ignores case and returns a null id if no section has the name. The section that is being named
// can be the result itself, so callers compare the id with their own.
OdDbObjectId OdDbSectionManager::find(const OdString& name) const {
  for (OdDbObjectId id : sections())
    if (const auto section = open<OdDbSection>(id); section && equalNoCase(section->name(), name)) return id;
  return {};
}

OdString OdDbSectionManager::getUniqueSectionName(const OdString& base) const {
  std::set<OdString, LessNoCase> taken;
  for (OdDbObjectId id : sections())
    if (const auto section = open<OdDbSection>(id)) taken.insert(section->name());
  // Takes the lowest free number. If "A (1)" and "a (2)" exist, the base "A" gives "A (3)",
  // because the set ignores case.
  for (int i = 1;; ++i) {
    const OdString name = formatText(L"%s (%d)", base, i);
    if (!taken.contains(name)) return name;
  }
}

void OdDbSectionManager::add(OdDbObjectId section) {
  assertWriteEnabled();
  // Keeps each id once, also if the section was already listed when the manager was read.
  if (!sections_.contains(section)) sections_.append(section);
}

OdResult OdDbSectionManager::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbSectionManager");
  filer.wrInt16(70, 0);
  // The count and the ids come from the same filtered list, so they agree even if sections_ holds
  // erased sections.
  const OdDbObjectIdArray present = sections();
  filer.wrInt32(90, int(present.size()));
  for (OdDbObjectId id : present) filer.wrObjectId(330, id);
  return eOk;
}

OdResult OdDbSectionManager::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbSectionManager")) return eBadDxfSequence;
  assertWriteEnabled();
  sections_.clear();
  // The count in group 90 is passed over; the ids themselves determine the length of the list.
  while (int group = filer.nextItem())
    if (group == 330) sections_.append(filer.rdObjectId());
  return eOk;
}

// Creates the manager on demand, but just for writing. For reading, the result is empty if the
// drawing has no manager yet, so callers have to test it.
Opened<OdDbSectionManager> getSectionManager(OdDbDatabase& drawing, OdDb::OpenMode mode) {
  const auto named = open<OdDbDictionary>(drawing.getNamedObjectsDictionaryId());
  if (!named) return {};
  if (const OdDbObjectId id = named->getAt(managerKey)) return open<OdDbSectionManager>(id, mode);
  if (mode != OdDb::kForWrite) return {};
  // The dictionary is opened for writing at this point and not earlier, so that finding an
  // existing manager doesn't count as a change of the dictionary.
  return open<OdDbDictionary>(named->objectId(), OdDb::kForWrite)
      ->setAt(managerKey, std::make_unique<OdDbSectionManager>());
}

// ---- Section line ----

OdResult OdDbSection::setName(const OdString& name) {
  if (name.empty()) return eInvalidInput;
  // Outside a database there is no manager to ask. Such a name is compared with the others in
  // subAppended.
  const auto manager = database() ? getSectionManager(*database(), OdDb::kForRead) : Opened<OdDbSectionManager>();
  const OdDbObjectId holder = manager ? manager->find(name) : OdDbObjectId();
  // The section may hold the name itself, which allows a change from "hall" to "Hall".
  if (holder && holder != objectId()) return eDuplicateKey;
  return change(name_, name);
}

OdResult OdDbSection::setState(int state) {
  // Values from a DXF file come through here as well, so an unknown state never gets into state_.
  if (state != kPlane && state != kBoundary && state != kVolume) return eInvalidInput;
  reshape(state_, state);
  return eOk;
}

OdGePoint3d OdDbSection::getVertex(int index) const {
  // An index out of range gives the origin and no error.
  return index >= 0 && index < numVertices() ? vertices_[size_t(index)] : OdGePoint3d();
}

// Replaces the whole line or, if it is refused, changes nothing. The functions that edit vertices
// end here, so they can work on a copy without checking the shape themselves.
OdResult OdDbSection::setLine(const OdGePoint3dArray& points) {
  if (!isOpenLine(points, vertical_)) return eInvalidInput;
  reshape(vertices_, points);
  back_.clear();  // computed from the line again
  return eOk;
}

OdResult OdDbSection::setVertices(const OdGePoint3dArray& points) { return setLine(points); }

OdResult OdDbSection::addVertex(int index, const OdGePoint3d& point) {
  // An index equal to the number of vertices is allowed and appends the point.
  if (index < 0 || index > numVertices()) return eInvalidIndex;
  OdGePoint3dArray points = vertices_;
  points.insert(points.begin() + index, point);
  return setLine(points);
}

OdResult OdDbSection::setVertex(int index, const OdGePoint3d& point) {
  if (index < 0 || index >= numVertices()) return eInvalidIndex;
  OdGePoint3dArray points = vertices_;
  points[size_t(index)] = point;
  // A vertex that is moved onto the previous one merges with it, since setLine refuses equal
  // neighbours. With two vertices there would be no line left, so the move fails instead.
  if (index > 0 && numVertices() > 2 && points[size_t(index - 1)] == point) points.erase(points.begin() + index);
  return setLine(points);
}

OdResult OdDbSection::removeVertex(int index) {
  if (index < 0 || index >= numVertices()) return eInvalidIndex;
  OdGePoint3dArray points = vertices_;
  // With two vertices, setLine refuses the remaining single point, and the line stays as it was.
  points.erase(points.begin() + index);
  return setLine(points);
}

// Continues the line from this point, moved by a tenth of the segment's length in the viewing direction.
OdResult OdDbSection::createJog(const OdGePoint3d& onLine) {
  for (size_t i = 0; i + 1 < vertices_.size(); ++i) {
    const OdGePoint3d &from = vertices_[i], &to = vertices_[i + 1];
    // A jog at a vertex would produce a segment without length, so such points are passed over and
    // end in eInvalidInput.
    if (onLine == from || onLine == to || !OdGeLineSeg3d(from, to).isOn(onLine, toleranceAt(onLine))) continue;
    // With the vertical along z, a segment from (0,0) to (10,0) gives the step (0,1). A jog at
    // (4,0) then makes the line (0,0), (4,0), (4,1), (10,1).
    OdGeVector3d step = vertical_.crossProduct(to - from).normalize() * (from.distanceTo(to) / 10);
    OdGePoint3dArray points(vertices_.begin(), vertices_.begin() + long(i) + 1);
    points.push_back(onLine);
    points.push_back(onLine + step);
    // The whole rest of the line moves along, so its later segments keep their directions and
    // lengths.
    for (size_t k = i + 1; k < vertices_.size(); ++k) points.push_back(vertices_[k] + step);
    return setLine(points);
  }
  return eInvalidInput;
}

OdResult OdDbSection::setHeight(int which, double height) {
  if (!std::isfinite(height)) return eInvalidInput;
  // The height below is measured downwards: a positive value reaches below the line. Any `which`
  // other than kHeightAboveSectionLine sets it.
  reshape(which == kHeightAboveSectionLine ? above_ : below_, height);
  return eOk;
}

OdResult OdDbSection::setVerticalDirection(const OdGeVector3d& direction) {
  if (direction.isZeroLength()) return eInvalidInput;
  // Kept at unit length, because the heights are multiplied by this vector and distances are
  // measured with its cross product.
  reshape(vertical_, direction.normal());
  return eOk;
}

// The direction isn't stored but follows from the order of the vertices: a first segment along x
// with the vertical along z looks towards +y. Turning the view round therefore means reversing the
// line.
OdGeVector3d OdDbSection::viewingDirection() const {
  const OdGeVector3d along = numVertices() > 1 ? vertices_[1] - vertices_[0] : OdGeVector3d::kXAxis;
  const OdGeVector3d sight = vertical_.crossProduct(along);
  // The product is zero if the first segment runs along the vertical. Any perpendicular direction
  // serves then, so that the result always has unit length.
  return sight.isZeroLength() ? vertical_.perpVector().normal() : sight.normal();
}

// Takes just the side from `direction`, not its exact angle, and leaves the line alone if it
// already looks to that side or `direction` is perpendicular to the view.
OdResult OdDbSection::setViewingDirection(const OdGeVector3d& direction) {
  if (viewingDirection().dotProduct(direction) >= 0) return eOk;
  OdGePoint3dArray points = vertices_, back = back_;
  std::ranges::reverse(points);
  // The back has to run in the same order as the line, because tool() joins the end of one to the
  // end of the other.
  std::ranges::reverse(back);
  reshape(vertices_, points);
  change(back_, back);
  return eOk;
}

OdResult OdDbSection::enableLiveSection(bool on) { return change(isLive_, on); }

// ---- Cutting ----

OdGeMatrix3d OdDbSection::toCut() const {
  // In these coordinates the first vertex is the origin, x runs across the view, y away from the
  // viewer and z up. With the view towards +y and the vertical along z, the axes are those of the
  // world. Needs at least one vertex.
  const OdGeVector3d sight = viewingDirection();
  OdGeMatrix3d matrix;
  matrix.setCoordSystem(vertices_[0], sight.crossProduct(vertical_), sight, vertical_);
  return matrix.inverse();
}

// The vertical plane through segment `at`, which needs a vertex after it. The normal points
// towards the viewer, so the front part from partBody is the one that is cut away.
OdGePlane OdDbSection::planeOf(size_t at) const {
  return {vertices_[at], -vertical_.crossProduct(vertices_[at + 1] - vertices_[at]).normal()};
}

// The back of a boundary or volume. Unless it was set, its distance from the line is the length of the line.
OdGePoint3dArray OdDbSection::backLine() const {
  if (back_.size() >= 2) return back_;
  OdGePoint3dArray points;
  // Measured straight from the first to the last vertex, so jogs add nothing. The line (0,0),
  // (10,0) gets the back (0,10), (10,10).
  const OdGeVector3d depth = viewingDirection() * vertices_.front().distanceTo(vertices_.back());
  for (const OdGePoint3d& point : vertices_) points.push_back(point + depth);
  return points;
}

// Builds a prism over the outline of the section. For a plane it fills the space to be removed,
// for a boundary or volume the space to be kept. `reach` is the box of the body in world
// coordinates.
BodyShape OdDbSection::tool(const OdGeExtents3d& reach) const {
  const OdGeMatrix3d fromCut = toCut().inverse();
  OdGeExtents3d all = reach;
  all.transformBy(toCut());
  OdGePoint3dArray line;
  for (const OdGePoint3d& point : vertices_) {
    line.push_back(toCut() * point);
    all.addPoint(line.back());
  }
  // Longer than any distance within the body and the line together. The added 1 keeps it positive
  // if they shrink to a point.
  const double far = all.minPoint.distanceTo(all.maxPoint) + 1;
  // One unit beyond the contents at both ends, so that the bottom and top of the prism don't touch
  // the body. A volume has its own limits, counted from the first vertex.
  double low = all.minPoint.z - 1, high = all.maxPoint.z + 1;
  if (state_ == kVolume) {
    low = -below_;
    high = above_;
  }
  // A volume without height has no prism. The body then stays uncut.
  if (!(high > low)) return nullptr;
  if (state_ == kPlane) {  // everything in front of the line, which is extended beyond its ends
    line.front() -= (line[1] - line[0]).normal() * far;
    line.back() += (line[line.size() - 1] - line[line.size() - 2]).normal() * far;
    // Extending the line can bring its ends forward by up to `far`, so twice that distance keeps
    // this edge in front of them.
    const double before = all.minPoint.y - 2 * far;
    line.push_back(line.back() + OdGeVector3d::kXAxis * far);  // the last segment may lead straight away from the viewer
    line.push_back({line.back().x, before, 0});
    line.push_back({line.front().x, before, 0});
  } else {
    OdGePoint3dArray back = backLine();
    // Returning along the back from its end makes one closed outline that doesn't cross itself:
    // along the line, over to the back, and back to the start.
    std::ranges::reverse(back);
    for (const OdGePoint3d& point : back) line.push_back(toCut() * point);
  }
  std::vector<BodyCurve> outline;
  // Puts all points on the bottom of the prism, whatever the heights of the vertices, and returns
  // to world coordinates. The face must be planar.
  for (OdGePoint3d& point : line) point = fromCut * OdGePoint3d(point.x, point.y, low);
  // The remainder joins the last point to the first one.
  for (size_t i = 0; i < line.size(); ++i) outline.push_back(segment(line[i], line[(i + 1) % line.size()]));
  const BodyShape face = modeller().face(OdGePlane(line[0], vertical_), {outline});
  return face ? modeller().extrude(face, vertical_ * (high - low), 0) : nullptr;
}

bool OdDbSection::cutInTwo(const BodyShape& body, Cut& cut) const {
  // A straight plane section needs no prism; a single slice does the same.
  if (state_ == kPlane && numVertices() == 2) return partBody(body, planeOf(0), cut.away, cut.kept);
  const BodyShape by = tool(modeller().extents(body));
  if (!by) return false;
  // The inside of the prism is the part cut away for a plane, but the part kept for a boundary or
  // volume. So the two results change places at the end.
  BodyShape inside = modeller().combine(body, {by}, BodyOperation::kIntersect);
  BodyShape outside = modeller().combine(body, {by}, BodyOperation::kSubtract);
  // An operation can return a shape without faces. Callers test for null, so such shapes become
  // null.
  for (BodyShape* part : {&inside, &outside})
    if (*part && modeller().parts(*part).faces.empty()) part->reset();
  // The body has to be on one side at least, so two empty results mean that the operations failed.
  if (!inside && !outside) return false;
  (state_ == kPlane ? cut.away : cut.kept) = inside;
  (state_ == kPlane ? cut.kept : cut.away) = outside;
  return true;
}

OdDbSection::Cut OdDbSection::cut(const BodyShape& body) const {
  Cut cut;
  // A body that can't be cut is shown whole.
  if (!cutInTwo(body, cut)) cut.kept = body;
  // Without two parts there is no cut surface to look for.
  if (!cut.kept || !cut.away) return cut;
  const BodyParts& parts = modeller().parts(cut.kept);
  // Tests the planes of the line's segments, and not the sides, back, top and bottom of a prism.
  // So the faces that those make aren't collected as cut areas.
  for (size_t i = 0; i + 1 < vertices_.size(); ++i) {
    const OdGePlane plane = planeOf(i);
    const auto isInPlane = [&](const OdGePoint3d& point) {
      return std::abs((point - plane.pointOnPlane()).dotProduct(plane.normal())) <= pointToleranceAt(point);
    };
    for (size_t face = 0; parts.solids && face < parts.faces.size(); ++face) {
      const BodyParts::Face& flat = parts.faces[face];
      // The normals may point in opposite directions, as the direction of a face depends on the
      // side on which its material lies.
      if (!flat.isPlanar || !isInPlane(flat.plane.pointOnPlane()) || !flat.plane.normal().isParallelTo(plane.normal()))
        continue;
      if (auto area = regionOfFace(parts, int(face))) cut.areas.push_back(std::move(area));
      for (const auto& loop : flat.loops)
        for (const BodyParts::Bound& bound : loop) cut.edges.push_back(bound.edge);
    }
    for (const BodyParts::Edge& edge : parts.edges) {
      // Surfaces have no cut faces but cut edges. Such an edge borders a single face, while an
      // edge inside the surface has two.
      if (parts.solids || edge.faces.size() != 1) continue;
      OdGePoint3dArray points;
      edge.curve->getSamplePoints(5, points);
      // Tests points along the whole curve, because an arc can have both ends in the plane and
      // still leave it between them.
      if (std::ranges::all_of(points, isInPlane)) cut.ends.push_back(edge.curve);
    }
  }
  // Orders the shared pointers, not the positions along the line.
  std::ranges::sort(cut.edges);
  return cut;
}

// ---- Generating geometry ----

static void give(OdDbEntity& entity, const Settings::Look& look) {
  // Comes first, because the defaults would overwrite the properties that are set below.
  entity.setDatabaseDefaults(workingDatabase());
  entity.setColor(look.color);
  // The settings store a linetype by name, and the drawing may not have it.
  if (entity.setLinetype(look.linetype) != eOk) entity.setLinetype(L"Continuous");
  entity.setLinetypeScale(look.linetypeScale);
  entity.setLineWeight(look.lineWeight);
  entity.setPlotStyleName(look.plotStyleName);
}

static void addAll(OdDbEntityArray made, const Settings::Look& look, OdDbEntityArray& pieces) {
  // The array was passed by value, so the entities of an invisible kind are destroyed on return.
  if (!look.isVisible) return;
  for (auto& entity : made) {
    // Null entries are allowed, so callers can append the result of patternOver without testing
    // it.
    if (!entity) continue;
    give(*entity, look);
    pieces.append(std::move(entity));
  }
}

static std::unique_ptr<OdDbHatch> patternOver(const OdDbRegion& area, const Settings::Look& look) {
  auto hatch = hatchOver(area, area.normal());
  if (!hatch) return nullptr;
  hatch->setPatternAngle(look.hatchAngle);
  hatch->setPatternScale(look.hatchScale);
  if (look.patternType == OdDbHatch::kUserDefined) hatch->setPatternSpace(look.hatchSpacing);
  hatch->setPattern(OdDbHatch::PatternType(look.patternType), look.patternName);
  // Comes last, because the lines are computed from the angle, scale, spacing and pattern set
  // above. The live display reads these lines.
  hatch->evaluateHatch();
  return hatch;
}

// Adds the edges of an area. Leaves out the vertical ones at vertices of the section line unless withDivisions is set.
static void addOutline(const OdDbRegion& area, const OdGePoint3dArray& line, const OdGeVector3d& vertical,
                       bool withDivisions, OdDbEntityArray& curves) {
  // Finds the edges where the cut areas of two neighbouring segments meet.
  const auto isDivision = [&](const OdGeCurve3d& edge) {
    const OdGeInterval range = edge.getInterval();
    const OdGePoint3d from = edge.evalPoint(range.lowerBound()), to = edge.evalPoint(range.upperBound());
    if (!edge.isLinear()) return false;
    // Leaves out both ends of the line, because no second segment meets there.
    for (size_t i = 1; i + 1 < line.size(); ++i) {
      // As the vertical has unit length, the length of the product is the distance from the
      // vertical through the vertex. Both ends of the edge must be on it.
      if ((from - line[i]).crossProduct(vertical).length() <= pointToleranceAt(from) &&
          (to - line[i]).crossProduct(vertical).length() <= pointToleranceAt(to))
        return true;
    }
    return false;
  };
  for (const OdDbRegion::Loop& loop : area.loops())
    for (const OdDbRegion::Edge& edge : loop)
      if (withDivisions || !isDivision(*edge)) curves.append(OdDbCurve::fromGeCurve(*edge));
}

// Adds the cut faces of solids and the cut edges of surfaces.
void OdDbSection::addCutPieces(const Cut& cut, const OdDbSectionSettings& settings, Pieces& pieces) const {
  const int type = settings.currentSectionType();
  const bool isFlat = type == Settings::k2dSection;
  const Settings::Look &edge = settings.look(type, Settings::kIntersectionBoundary),
                       &inside = settings.look(type, Settings::kIntersectionFill);
  OdDbEntityArray outline, fill;
  for (const auto& area : cut.areas) {
    // A 2D section is planar, so skip areas that are seen edge-on.
    const double turn = area->normal().dotProduct(viewingDirection());
    // This is the cosine of the angle to the view. In the line (0,0), (4,0), (4,1), (10,1) the
    // middle segment gives 0 and would shrink to a line.
    if (isFlat && std::abs(turn) < directionTolerance.equalVector()) continue;
    // A copy, so that the projection leaves the area in `cut` unchanged.
    OdDbRegion shown = *area;
    if (isFlat) {
      const OdGePlane view(vertices_[0], viewingDirection());
      // Brings the areas of all segments into one plane through the first vertex, although jogs
      // put them at different depths.
      shown.transformBy(OdGeMatrix3d::projection(view, view.normal()));
    }
    addOutline(shown, vertices_, vertical_, edge.divisionLines, outline);
    if (inside.isHatched) fill.append(patternOver(shown, inside));
  }
  for (const BodyCurve& end : cut.ends) outline.append(OdDbCurve::fromGeCurve(*end));
  addAll(std::move(outline), edge, pieces.boundary);
  addAll(std::move(fill), inside, pieces.fill);
}

// Whether `curve` is a part of `other`; the reverse isn't tested, so a short line on a long one
// counts. The middle point tells an arc from its chord. If a point can't be computed, the answer
// is no.
static bool liesOn(const OdDbCurve& curve, const OdDbCurve& other) {
  double from = 0, to = 0;
  curve.getStartParam(from);
  curve.getEndParam(to);
  for (double at : {from, (from + to) / 2, to}) {
    OdGePoint3d point, nearest;
    if (curve.getPointAtParam(at, point) != eOk || other.getClosestPointTo(point, nearest) != eOk ||
        !isSamePlace(nearest, point))
      return false;
  }
  return true;
}

// Adds the projected edges of each source.
void OdDbSection::addFlatPieces(const std::vector<Cut>& cuts, const OdDbSectionSettings& settings,
                                std::vector<Pieces>& pieces) const {
  // `pieces` must already contain the results of addCutPieces, with the same indices as `cuts`.
  const OdGeVector3d towardViewer = -viewingDirection();
  struct Lines {
    OdDbEntityArray edges, tangents;
    DistinctCurves known;
  };
  const auto seen = [&](BodyShape Cut::*part, bool withHidden) {
    std::vector<BodyShape> bodies;
    // Empty parts aren't projected, so the indices differ. If cuts 0 and 2 have the part, owners
    // is {0, 2}, and an edge of body 1 belongs to source 2.
    std::vector<size_t> owners;
    for (size_t i = 0; i < cuts.size(); ++i)
      if (cuts[i].*part) {
        bodies.push_back(cuts[i].*part);
        owners.push_back(i);
      }
    std::vector<Lines> all(cuts.size());
    for (const ProjectedEdge& edge :
         modeller().project(bodies, towardViewer, vertical_, {.withHidden = withHidden, .oneByOne = true})) {
      auto curve = curveInView(edge, towardViewer, vertices_[0]);
      Lines& lines = all[owners[edge.body]];
      // Edges at different depths can project onto the same curve. `known` is separate for each
      // source, so equal lines of two sources both remain.
      if (curve && lines.known.add(*curve)) (edge.isSmooth ? lines.tangents : lines.edges).append(std::move(curve));
    }
    return all;
  };
  const auto look = [&](int kind) -> const Settings::Look& { return settings.look(Settings::k2dSection, kind); };
  const Settings::Look &background = look(Settings::kBackgroundGeometry),
                       &foreground = look(Settings::kForegroundGeometry),
                       &tangency = look(Settings::kCurveTangencyLines);
  // A list that isn't needed stays empty, which skips both the projection and the loop below.
  std::vector<Lines> kept, away;
  // Tangency lines come from the same projection as the background, so background.hiddenLine
  // applies to them too.
  if (background.isVisible || tangency.isVisible) kept = seen(&Cut::kept, background.hiddenLine);
  if (foreground.isVisible) away = seen(&Cut::away, foreground.hiddenLine);
  // The comparison uses the boundary pieces that addCutPieces made. If the boundary is invisible
  // there are none, and the background lines at the cut remain.
  for (size_t i = 0; i < kept.size(); ++i) {
    // Skip lines that coincide with the outline of the cut.
    std::erase_if(kept[i].edges, [&](const auto& line) {
      return std::ranges::any_of(pieces[i].boundary, [&](const auto& one) {
        return liesOn(*castTo<OdDbCurve>(line.get()), *castTo<OdDbCurve>(one.get()));
      });
    });
    addAll(std::move(kept[i].edges), background, pieces[i].background);
    addAll(std::move(kept[i].tangents), tangency, pieces[i].tangency);
  }
  // Tangency lines of the part cut away aren't used.
  for (size_t i = 0; i < away.size(); ++i) addAll(std::move(away[i].edges), foreground, pieces[i].foreground);
}

std::vector<OdDbSection::Pieces> OdDbSection::generateSectionGeometry(const OdDbEntityArray& sources) const {
  // Has an entry for each source at the same index, which stays empty if the source gives nothing.
  std::vector<Pieces> pieces(sources.size());
  const auto settings = open<OdDbSectionSettings>(settings_);
  if (!settings || numVertices() < 2) return pieces;
  std::vector<Cut> cuts(sources.size());
  for (size_t i = 0; i < sources.size(); ++i) {
    std::vector<BodyShape> bodies;
    collectBodies(*sources[i], {}, bodies);
    // The Cut of this source stays empty, and the steps below pass over its null parts.
    if (bodies.empty()) continue;
    cuts[i] = cut(bodies[0]);
    addCutPieces(cuts[i], *settings, pieces[i]);
  }
  const int type = settings->currentSectionType();
  // A 2D section consists of projected lines; the other types get the two halves as bodies.
  if (type == Settings::k2dSection) {
    addFlatPieces(cuts, *settings, pieces);
    return pieces;
  }

  const auto bodyOf = [&](const BodyShape& shape) {
    OdDbEntityArray made;
    if (auto body = bodyFrom(shape)) made.append(std::move(body));
    return made;
  };
  for (size_t i = 0; i < cuts.size(); ++i) {
    // The kept part lies behind the line and counts as background, the part cut away as
    // foreground.
    addAll(bodyOf(cuts[i].kept), settings->look(type, Settings::kBackgroundGeometry), pieces[i].background);
    addAll(bodyOf(cuts[i].away), settings->look(type, Settings::kForegroundGeometry), pieces[i].foreground);
  }
  return pieces;
}

// ---- Drawing ----

static BodyShape placed(const BodyShape& body, const OdGeMatrix3d& place) {
  // Without a transformation the shape itself is passed on, which saves a copy.
  return place.isEqualTo(OdGeMatrix3d::kIdentity) ? body : modeller().transformed(body, place);
}

// Cuts are remembered by body and placement, because redrawing would repeat the same costly
// operations. The returned reference points into cuts_ and is valid until that is cleared.
OdDbSection::Cut& OdDbSection::cutAt(const OdGeMatrix3d& place, const BodyShape& body) const {
  // Keeps the cache from growing without limit while bodies or placements change.
  if (cuts_.size() > 10000) cuts_.clear();
  const auto [known, isNew] = cuts_.try_emplace({body, numbersOf(place)});
  // If the transformation gives no body, the empty entry stays, and the same attempt isn't
  // repeated at each redraw.
  if (const BodyShape whole = isNew ? placed(body, place) : nullptr) known->second = cut(whole);
  return known->second;
}

// Returns false if no live section removes anything from the entity; the caller then has to draw
// it in the usual way.
bool OdDbSection::drawCut(OdGiWorldDraw* draw, const OdDbEntity& entity, const std::function<BodyShape()>& body,
                          const DrawPart& drawPart) {
  const auto* drawn = dynamic_cast<const OdGiBaseVectorizer*>(draw);
  if (!drawn || draw->regenType() != kOdGiStandardDisplay || !entity.database()) return false;
  const auto manager = getSectionManager(*entity.database(), OdDb::kForRead);
  std::unordered_map<OdDbObjectId, Opened<OdDbSection>> live;  // by block
  // Each block has one live section here: try_emplace keeps the first one and passes over others
  // in the same block.
  for (OdDbObjectId id : manager ? manager->sections() : OdDbObjectIdArray())
    if (auto section = open<OdDbSection>(id); section && section->isLiveSectionEnabled())
      live.try_emplace(section->blockId(), std::move(section));
  // Leaves before body() is called, so without live sections the shape isn't requested here.
  if (live.empty()) return false;

  // Apply the sections from the innermost block outwards, each to the result of the previous one. Only the last cut is
  // drawn.
  const OdDbSection* last = nullptr;
  Cut* cut = nullptr;
  // Leads from the coordinates of the entity to those of the block with the last effective
  // section. `left` is in the latter as soon as `last` is set.
  OdGeMatrix3d place;
  BodyShape left = body();
  // Ends early if a section has removed everything, as there is nothing left to cut.
  for (size_t i = drawn->path().size(); i-- > 0 && left;) {
    const auto* shown = castTo<OdDbEntity>(static_cast<const OdRxObject*>(drawn->path()[i]));
    const auto section = shown ? live.find(shown->blockId()) : live.end();
    if (section == live.end()) continue;
    const OdGeMatrix3d within = drawn->placeWithin(i);
    // After a first cut, `left` is already in the coordinates of an inner block. The inverse of
    // `place` leads back to the entity, and `within` from there to the current block.
    Cut& next = section->second->cutAt(last ? within * place.inverse() : within, left);
    // A section that misses the body changes nothing, so it must not replace the previous cut or
    // its placement.
    if (next.away) {
      last = section->second.get();
      cut = &next;
      place = within;
      left = next.kept;
    }
  }
  if (last) last->drawCut(draw, *cut, place, body(), drawPart);
  return last;
}

// Approximates each loop by points. Where two edges meet, the point comes twice, from the end of
// one and the start of the next.
static std::vector<OdGePoint3dArray> outlinesOf(const OdDbRegion& area, double deviation) {
  std::vector<OdGePoint3dArray> outlines;
  for (const OdDbRegion::Loop& loop : area.loops()) {
    OdGePoint3dArray& outline = outlines.emplace_back();
    for (const OdDbRegion::Edge& edge : loop) {
      const OdGeInterval range = edge->getInterval();
      OdGePoint3dArray line;
      edge->getSamplePoints(range.lowerBound(), range.upperBound(), deviation, line);
      outline.append(line);
    }
  }
  return outlines;
}

void OdDbSection::drawCut(OdGiWorldDraw* draw, Cut& cut, const OdGeMatrix3d& place, const BodyShape& body,
                          const DrawPart& drawPart) const {
  auto* display = dynamic_cast<FaceDisplay*>(draw);
  const bool isPicked = display && !display->isPicture();
  const auto drawHalf = [&](const BodyShape& part, std::vector<int>& markers, const EdgeLook& edges) {
    // Relates the part to the original body in the same coordinates, so that a pick on a cut half
    // leads to the original. The markers are stored in the Cut, so this is done once.
    if (isPicked && markers.empty()) markers = originalMarkers(part, placed(body, place));
    drawPart(part, markers, edges);
  };
  const auto settings = open<OdDbSectionSettings>(settings_);
  // Supplies the default looks if the settings object can't be opened.
  const Settings usual;
  const auto look = [&](int kind) -> const Settings::Look& {
    return (settings ? *settings : usual).look(Settings::kLiveSection, kind);
  };
  // The parts are in the coordinates of the section's block, but drawing takes place in those of
  // the entity. Needs the matching pop at the end.
  draw->geometry().pushModelTransform(place.inverse());
  if (cut.kept) drawHalf(cut.kept, cut.keptMarkers, {{}, cut.edges});
  OdGiSubEntityTraits& traits = draw->subEntityTraits();
  // wear() leaves some traits as they are, for example the colour if it is ByLayer. So each use is
  // followed by a return to this state, or the previous look would show through.
  const OdGiSubEntityTraits before = traits;
  const auto wear = [&](const Settings::Look& shown) {
    if (!shown.color.isByLayer()) traits.setTrueColor(shown.color.entityColor());
    traits.setLineWeight(shown.lineWeight);
    OdDbObjectId linetype;
    if (open<OdDbSymbolTable>(database()->getLinetypeTableId())->getAt(shown.linetype, linetype) == eOk)
      traits.setLineType(linetype);
    // Multiplies the scale of the entity, not the current one, so repeated calls don't add up.
    traits.setLineTypeScale(before.lineTypeScale() * shown.linetypeScale);
  };
  const Settings::Look& away = look(Settings::kForegroundGeometry);
  if (cut.away && away.isVisible) {
    wear(away);
    traits.setTransparency(OdCmTransparency::fromPercent(away.faceTransparency));
    drawHalf(cut.away, cut.awayMarkers, {OdCmTransparency::fromPercent(away.edgeTransparency), {}});
    traits = before;
  }
  const Settings::Look &fill = look(Settings::kIntersectionFill), &edge = look(Settings::kIntersectionBoundary);
  // The areas coincide with faces of the kept part drawn above, so the display is told about it
  // until they are finished.
  if (display) display->drawsOnFaces(true);
  for (const auto& area : cut.areas) {
    if (fill.isVisible && !fill.isHatched) {
      wear(fill);
      traits.setTransparency(OdCmTransparency::fromPercent(fill.faceTransparency));
      OdGiArea filled;
      filled.loops = outlinesOf(*area, draw->deviation(kOdGiMaxDevForFacet, OdGePoint3d::kOrigin));
      draw->geometry().area(filled);
      traits = before;
    }
    if (fill.isVisible && fill.isHatched) {
      if (const auto hatch = patternOver(*area, fill)) {
        wear(fill);
        OdGePoint2dArray starts, ends;
        hatch->getHatchLinesData(starts, ends);
        // The hatch lines are given in the plane of the area's normal. patternOver used the same
        // normal, so this matrix and the elevation put them back on the area.
        const OdGeMatrix3d fromPlane = OdGeMatrix3d::planeToWorld(area->normal());
        for (size_t i = 0; i < starts.size(); ++i) {
          const OdGePoint3d line[] = {fromPlane * OdGePoint3d(starts[i].x, starts[i].y, hatch->elevation()),
                                      fromPlane * OdGePoint3d(ends[i].x, ends[i].y, hatch->elevation())};
          draw->geometry().polyline(line);
        }
        traits = before;
      }
    }
    wear(edge);
    for (const OdDbRegion::Loop& loop : area->loops())
      for (const OdDbRegion::Edge& one : loop) drawEdge(*one, draw);
    traits = before;
  }
  if (display) display->drawsOnFaces(false);
  draw->geometry().popModelTransform();
}

bool OdDbSection::subWorldDraw(OdGiWorldDraw* draw) const {
  if (numVertices() < 2) return true;
  OdGiGeometry& geometry = draw->geometry();
  geometry.polyline(vertices_);
  // Adds the other three sides: from the end of the line to the back, along it in reverse, and to
  // the start of the line.
  if (state_ != kPlane) {
    OdGePoint3dArray behind = backLine();
    std::ranges::reverse(behind);
    behind.insert(behind.begin(), vertices_.back());
    behind.push_back(vertices_.front());
    geometry.polyline(behind);
  }
  const OdGeVector3d up = vertical_ * above_, down = vertical_ * -below_;
  // Without height the walls would collapse onto the line.
  const bool hasWall = above_ + below_ > 0;
  for (size_t i = 0; hasWall && i + 1 < vertices_.size(); ++i) {
    const OdGePoint3d &a = vertices_[i], &b = vertices_[i + 1];
    const OdGePoint3d wall[] = {a + down, b + down, b + up, a + up, a + down};
    geometry.polyline(wall);
  }
  // An arrow shows the viewing direction.
  const OdGePoint3d middle = vertices_[0] + (vertices_[1] - vertices_[0]) / 2;
  // A first segment of 100 gives a size of 5: the arrow is 10 long, and its head reaches 5 back
  // and 2.5 to each side.
  const double size = vertices_[0].distanceTo(vertices_[1]) / 20;
  const OdGeVector3d sight = viewingDirection(), along = (vertices_[1] - vertices_[0]).normal();
  const OdGePoint3d tip = middle + sight * (size * 2);
  const OdGePoint3d shaft[] = {middle, tip},
                    head[] = {tip - sight * size - along * (size / 2), tip, tip - sight * size + along * (size / 2)};
  geometry.polyline(shaft);
  geometry.polyline(head);
  return true;
}

// ---- Entity functions ----

void OdDbSection::subAppended() {
  OdDbEntity::subAppended();
  // Opening for writing creates the manager with the first section of a drawing.
  auto manager = getSectionManager(*database(), OdDb::kForWrite);
  // A section read from a file can already refer to its settings. New ones are owned by the
  // section and need its id, so they can't be made before it is in the database.
  if (!settings_) {
    if (auto made = database()->addOdDbObject(std::make_unique<OdDbSectionSettings>(), objectId()))
      settings_ = made->objectId();
  }
  // Sections in blocks, and those loaded from a file, stay live. When a section is added to a layout during editing,
  // turn it off, because it would cut the existing objects.
  const auto block = open<OdDbBlockTableRecord>(blockId());
  if (block && block->isLayout() && isUndoable(*database())) isLive_ = false;
  if (!manager) return;
  if (const OdDbObjectId holder = manager->find(name_); holder && holder != objectId()) {  // the section is a copy
    // Removes an earlier number, so that a copy of "Hall (2)" becomes "Hall (1)" or the next free
    // one, not "Hall (2) (1)". Without a bracket, rfind returns npos and substr keeps the whole
    // name.
    const size_t number = name_.rfind(L" (");
    name_ = manager->getUniqueSectionName(name_.substr(0, number));
  }
  manager->add(objectId());
}

void OdDbSection::subErase(bool erasing) {
  OdDbEntity::subErase(erasing);
  // The settings follow the section in both directions. When erasing is undone they are erased
  // themselves, so they have to be opened with kOpenErased.
  if (auto settings = open<OdDbSectionSettings>(settings_, OdDb::kForWrite, kOpenErased)) settings->erase(erasing);
}

OdResult OdDbSection::getGripPoints(OdGePoint3dArray& points) const {
  // One grip for each vertex in the same order; moveGripPointsAt uses the grip's index as that of
  // the vertex.
  points.insert(points.end(), vertices_.begin(), vertices_.end());
  return eOk;
}

OdResult OdDbSection::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  // Moves all grips before setLine checks the result, so a line that would be invalid halfway
  // through the move does no harm.
  OdGePoint3dArray points = vertices_;
  for (int index : indices)
    if (index >= 0 && index < numVertices()) points[size_t(index)] += offset;
  return setLine(points);
}

OdResult OdDbSection::getOsnapPoints(OdDb::OsnapMode mode, int, const OdGePoint3d& pickPoint,
                                     const OdGePoint3d& lastPoint, const OdGeMatrix3d& worldToEye,
                                     OdGePoint3dArray& points) const {
  for (size_t i = 0; i + 1 < vertices_.size(); ++i) {
    // A temporary line for each segment finds the snap points, so they are those of ordinary
    // lines.
    const auto side = OdDbCurve::fromGeCurve(OdGeLineSeg3d(vertices_[i], vertices_[i + 1]));
    side->getOsnapPoints(mode, 0, pickPoint, lastPoint, worldToEye, points);
  }
  return eOk;
}

OdResult OdDbSection::subTransformBy(const OdGeMatrix3d& matrix) {
  // The viewing direction must be taken before the vertices and the vertical change, because it is
  // computed from them.
  const OdGeVector3d up = matrix * vertical_, sight = matrix * viewingDirection();
  // A projection along the vertical would leave no direction for the heights.
  if (up.isZeroLength()) return eCannotScaleNonUniformly;
  for (OdGePoint3dArray* line : {&vertices_, &back_})
    for (OdGePoint3d& point : *line) point = matrix * point;
  vertical_ = up.normal();
  // The vertical had unit length, so its new length is the scale in that direction: at a scale of
  // 2, a height of 3 becomes 6.
  above_ *= up.length();
  below_ *= up.length();
  // The stored cuts belong to the old position of the line.
  cuts_.clear();
  // Mirroring can turn the view round. If x is mirrored, a line along +x runs along -x and would
  // look towards -y instead of +y, so the order of the vertices is reversed.
  return setViewingDirection(sight);
}

void OdDbSection::describe(Facts& facts) const {
  facts.append({L"Name", name_});
  facts.append({L"Live section", translatedCaption(isLive_ ? L"On" : L"Off")});
  for (const OdGePoint3d& point : vertices_) facts.append({L"at point", pointText(point)});
}

template <class Self, class Row>
void OdDbSection::storedValues(Self& s, const Row& row) {
  // This table serves both directions: dxfOutFields passes a row that writes, dxfInFields one that
  // reads the current group. The state and the vertical go through their setters, which check
  // them.
  row(90, s, &OdDbSection::state, &OdDbSection::setState);
  row.bits(91, {&s.isLive_});
  row(1, s.name_);
  row(10, s, &OdDbSection::verticalDirection, &OdDbSection::setVerticalDirection);
  row(40, s.above_);
  row(41, s.below_);
  row(70, s.indicatorTransparency_, between(0, 100));
  row(63, s.indicatorColor_);
  // The colour is written in group 63 but also accepted in 62.
  row.alsoRead(62, s.indicatorColor_);
  // Computed from the list when written, so the count can't differ from the points that follow.
  row.derived(92, int(s.vertices_.size()));
  row(11, s.vertices_);
  row.derived(93, int(s.back_.size()));
  row(12, s.back_);
  row(360, s.settings_, always);
}

OdResult OdDbSection::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbSection");
  storedValues(*this, WriteRow{filer});
  return eOk;
}

OdResult OdDbSection::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbSection")) return eBadDxfSequence;
  assertWriteEnabled();
  // The points are read one group at a time and added to the lists, so these have to be empty at
  // the start.
  vertices_.clear();
  back_.clear();
  // Cuts made with the previous values no longer fit.
  cuts_.clear();
  while (int group = filer.nextItem()) storedValues(*this, ReadRow{filer, group});
  return eOk;
}
