/*
 * Keeps a body in two forms: the data as a file stored it, and the shape that the modeller makes
 * from it when shape() is first asked for. Reading merely keeps the data and queues it. Moving the
 * body leaves the data in place and notes the matrix, so that writing can give back the original;
 * a new shape drops the data, and writing then goes through the modeller. Drawing and picking
 * share one numbering: edges from 1, then faces. A body that can't be read has a null shape but
 * can still be written in the format it came in.
 */
#include "solids/body_entity.h"

#include "core/variables.h"
#include "database/database.h"
#include "database/filer.h"
#include "database/files/drawing_writer.h"
#include "database/files/group_stream.h"
#include "database/styles/material.h"
#include "database/upcalls.h"
#include "entities/curve.h"
#include "entities/point.h"
#include "geometry/polygon.h"
#include "graphics/draw.h"
#include "graphics/face_display.h"
#include "graphics/shell_cache.h"
#include "solids/body_output.h"
#include "solids/body_text.h"
#include "solids/draw_edge.h"
#include "solids/drawn_body.h"
#include "solids/region.h"
#include "solids/section_plane.h"
#include "solids/solid3d.h"
#include "solids/surface_construction.h"

OdResult resultOf(const BodyShape& made) { return made ? eOk : eInvalidInput; }

// ---- Body ----

// The body's data from a file, and the shape made from it. Copies of the entity share it.
struct StoredBody {
  // Holds either format, text or binary; isBinaryBody tells which.
  std::string text;
  BodyShape shape = {};
  // Also true after a failed reading. The shape is null then, and nobody tries again.
  bool isRead = false;
  // Filled when the entity is copied, and empty otherwise.
  std::map<uint64_t, uint64_t> materials = {};  // maps handles in the text to those in this drawing
};

// Handles from another drawing mean nothing here, so a material that the map doesn't know becomes
// 0, which is none, rather than pointing at some unrelated object. With an empty map the handles
// are taken to be right already.
static BodyShape withMaterials(const BodyShape& body, const std::map<uint64_t, uint64_t>& materials) {
  if (!body || materials.empty()) return body;
  std::vector<PartAppearance> faces;
  for (const BodyParts::Face& face : modeller().parts(body).faces) {
    const auto here = materials.find(face.look.material);
    faces.push_back(face.look);
    if (face.look.material) faces.back().material = here == materials.end() ? 0 : here->second;
  }
  return modeller().withLooks(body, faces, {});
}

// In the order in which they were stored in their files.
static thread_local std::vector<std::weak_ptr<StoredBody>> unread;

// Starting the modeller's process takes longer than reading a body, so the next bodies of the file are read with it.
static void readWithNext(const std::shared_ptr<StoredBody>& wanted) {
  // The size is tested before a body is added, so the last one may go beyond the 64 MiB. The
  // wanted body is read however large it is.
  constexpr size_t most = 1500, mostText = 64 << 20;
  std::vector<std::shared_ptr<StoredBody>> files{wanted};
  // If the wanted body is no longer queued, this is the end: the loop and the erasure below do
  // nothing, and it is read alone.
  const auto first = std::ranges::find_if(unread, [&](const auto& file) { return file.lock() == wanted; });
  auto last = first;
  size_t text = wanted->text.size();
  for (; last != unread.end() && files.size() < most && text < mostText; ++last) {
    const auto file = last->lock();
    // The search starts at the wanted body itself, which is in the list already and would be read
    // twice without the last test.
    if (!file || file->isRead || file == wanted) continue;
    files.push_back(file);
    text += file->text.size();
  }
  // Takes out the skipped entries too, since they are expired, read or being read now. Bodies
  // queued before the wanted one stay for a later call.
  unread.erase(first, last);
  std::vector<std::string_view> stored;
  for (const auto& file : files) {
    // Set before the modeller is asked, so that a failure isn't repeated at each call of shape().
    // The views in stored point into the texts, which the pointers in files keep alive until the
    // end.
    file->isRead = true;
    stored.push_back(file->text);
  }
  try {
    std::vector<BodyShape> bodies = modeller().readEach(stored, readBodyRecords);
    // The results are matched by position: body i belongs to file i.
    for (size_t i = 0; i < files.size(); ++i) files[i]->shape = withMaterials(bodies[i], files[i]->materials);
  } catch (const OdError&) {
    // Without the modeller, the bodies keep their stored data.
  }
}

const BodyShape& BodyEntity::shape() const {
  // Once shape_ is set it wins over the file's, because it may have been moved since.
  if (shape_ || !file_) return shape_;
  if (!file_->isRead) readWithNext(file_);
  // The file's shape is unmoved, and may be taken as it is: subTransformBy gets the shape before
  // it changes moved_, so a matrix other than identity comes with a shape_ of its own.
  return shape_ = file_->shape;
}

// The shape is asked for last because that may start the modeller. It is needed just where the
// format has to change: text data that can't be read can go into a text file but not into a binary
// one.
bool BodyEntity::canBeStored(bool binary) const { return !file_ || isBinaryBody(file_->text) == binary || shape(); }

bool losesContents(const OdDbObject& entity, OdDb::DwgVersion version) {
  const auto* body = dynamic_cast<const BodyEntity*>(&entity);
  // Files from version 2013 on take binary bodies, as in dxfOutFields.
  return body && !body->canBeStored(version >= OdDb::k2013);
}

// From here on known() returns nothing and the body is written from its shape. The argument is
// copied before file_ is let go, as it may refer to the shape in there. The matrix goes as well,
// since it applied to the dropped data.
OdResult BodyEntity::setShape(const BodyShape& shape) {
  assertWriteEnabled();
  shape_ = shape;
  file_.reset();
  moved_ = {};
  shapeChanged();
  return eOk;
}

// A body without faces counts as null even if it has edges. The question may read the body.
bool BodyEntity::isNull() const { return !shape() || modeller().parts(shape()).faces.empty(); }

void BodyEntity::subClose() {
  OdDbEntity::subClose();
  // A body without an object id is left to whoever holds it.
  if (isEmpty() && objectId() && !isErased()) erase();
}

OdResult BodyEntity::subTransformBy(const OdGeMatrix3d& matrix) {
  // With neither shape nor data there is nothing to move, and that counts as success.
  if (!shape()) return file_ ? eNotApplicable : eOk;  // a body that can't be read can't be moved
  // Made aside first, so that a matrix which the modeller refuses leaves the entity as it was.
  const BodyShape moved = modeller().transformed(shape(), matrix);
  if (!moved) return eInvalidInput;
  if (auto* surface = castTo<OdDbBody>(this)) transformConstruction(*surface, matrix);
  assertWriteEnabled();
  shape_ = moved;
  // Later matrices go on the left: after A and then B, moved_ is B * A, which takes the stored
  // data to the present place in one step. file_ stays for known() to use.
  moved_.preMultBy(matrix);
  shapeChanged();
  return eOk;
}

// ---- Faces, edges and vertices ----

static BodyCurve alongLoop(const BodyParts& parts, const BodyParts::Bound& bound) {
  // The curve belongs to the parts and is shared with them. A reversed bound therefore turns a
  // copy; turning the original would turn the edge for its other face and for drawing too.
  const BodyCurve& curve = parts.edges[size_t(bound.edge)].curve;
  if (!bound.isReversed) return curve;
  OdGeCurve3dPtr turned = curve->copy();
  turned->reverseParam();
  return turned;
}

// The face counts from 0 and must be planar, since its plane becomes the region's. Loops keep
// their order and the direction of their bounds.
std::unique_ptr<OdDbRegion> regionOfFace(const BodyParts& parts, int face) {
  const BodyParts::Face& flat = parts.faces[size_t(face)];
  std::vector<OdDbRegion::Loop> loops;
  for (const auto& loop : flat.loops) {
    OdDbRegion::Loop& edges = loops.emplace_back();
    for (const BodyParts::Bound& bound : loop) edges.push_back(alongLoop(parts, bound));
  }
  return OdDbRegion::fromLoops(flat.plane, std::move(loops));
}

// Null if the region has no plane. A single area is returned as its face, and several are sewn
// into one shape.
BodyShape facesOf(const OdDbRegion& region) {
  OdGePlane plane;
  if (region.getPlane(plane) != eOk) return nullptr;
  std::vector<BodyShape> faces;
  for (const auto& area : region.areas()) faces.push_back(modeller().face(plane, area));
  return faces.size() == 1 ? faces[0] : modeller().sew(faces);
}

// The face counts from 0, unlike the index in a subentity id, and isn't checked here. A planar
// face becomes a region, a curved one a body of its own.
std::unique_ptr<OdDbEntity> BodyEntity::faceEntity(int face) const {
  const BodyParts& parts = modeller().parts(shape());
  std::unique_ptr<OdDbEntity> entity;
  if (parts.faces[size_t(face)].isPlanar) {
    entity = regionOfFace(parts, face);
  } else {
    entity = bodyFrom(modeller().faceOf(shape(), face), false);
  }
  // Comes before the face's own colour and material, which would be overwritten otherwise.
  if (entity) entity->setPropertiesFrom(this);
  if (const PartAppearance& look = parts.faces[size_t(face)].look; entity) {
    if (!look.color.isNone()) entity->setColor(look.color);
    if (const OdDbObjectId material = materialOf(look.material)) entity->setMaterial(material);
  }
  return entity;
}

// The modeller takes the looks of all faces and edges at once, so the present ones are collected
// and one is changed. Indices count from 1: face 3 is faces[2]. As the result goes through
// setShape, the stored data is given up even for a mere change of colour.
OdResult BodyEntity::setLook(const OdDbSubentId& part, const std::function<void(PartAppearance&)>& change) {
  if (!shape()) return eInvalidInput;
  const BodyParts& parts = modeller().parts(shape());
  std::vector<PartAppearance> faces, edges;
  for (const BodyParts::Face& face : parts.faces) faces.push_back(face.look);
  for (const BodyParts::Edge& edge : parts.edges) edges.push_back(edge.look);
  auto& looks = part.type == OdDb::kFaceSubentType ? faces : edges;
  // Needed because looks falls back to the edges for other types: a vertex would otherwise colour
  // an edge.
  const bool isPart = part.type == OdDb::kFaceSubentType || part.type == OdDb::kEdgeSubentType;
  if (!isPart || part.index < 1 || size_t(part.index) > looks.size()) return eInvalidInput;
  change(looks[size_t(part.index) - 1]);
  return setShape(modeller().withLooks(shape(), faces, edges));
}

OdResult BodyEntity::setSubentColor(const OdDbSubentId& part, OdCmEntityColor color) {
  return setLook(part, [&](PartAppearance& look) { look.color = color; });
}

OdResult BodyEntity::setSubentMaterial(const OdDbSubentId& part, OdDbObjectId material) {
  if (part.type != OdDb::kFaceSubentType) return eInvalidInput;
  // Parts keep the handle, not the id; materialOf finds the object again.
  return setLook(part, [&](PartAppearance& look) { look.material = uint64_t(material.handle()); });
}

std::vector<uint64_t> BodyEntity::materials() const {
  std::vector<uint64_t> found;
  // Spares reading the body when its data doesn't contain the word at all.
  if (file_ && !file_->isRead && file_->text.find("material") == std::string::npos) return found;
  if (!shape()) return found;
  for (const BodyParts::Face& face : modeller().parts(shape()).faces) {
    const uint64_t material = face.look.material;
    // Each material is listed once, in the order of the faces that first use it. 0 is none.
    if (material && std::find(found.begin(), found.end(), material) == found.end()) found.push_back(material);
  }
  return found;
}

OdDbObjectId BodyEntity::materialOf(uint64_t handle) const {
  const OdDbObjectId id = database() ? database()->getOdDbObjectId(handle) : OdDbObjectId();
  // A handle in stored data may belong to an object of another class here. That gives a null id,
  // and the part then looks like the whole body.
  return id.objectClass() == OdDbMaterial::desc() ? id : OdDbObjectId();
}

std::unique_ptr<OdDbEntity> BodyEntity::subentPtr(const OdDbFullSubentPath& path) const {
  if (!shape()) return nullptr;
  const BodyParts& parts = modeller().parts(shape());
  // Ids count from 1 and lists from 0, so index 0 of an id becomes -1 and is refused.
  const int index = path.subentId.index - 1;
  if (index < 0) return nullptr;
  std::unique_ptr<OdDbEntity> part;
  OdCmEntityColor look = PartAppearance().color;
  // Returns at once, as faceEntity has already set the properties and the look.
  if (path.subentId.type == OdDb::kFaceSubentType && size_t(index) < parts.faces.size()) return faceEntity(index);
  if (path.subentId.type == OdDb::kEdgeSubentType && size_t(index) < parts.edges.size()) {
    part = OdDbCurve::fromGeCurve(*parts.edges[size_t(index)].curve);
    look = parts.edges[size_t(index)].look.color;
  } else if (path.subentId.type == OdDb::kVertexSubentType && size_t(index) < parts.vertices.size()) {
    part = std::make_unique<OdDbPoint>(parts.vertices[size_t(index)]);
  }
  if (part) part->setPropertiesFrom(this);
  if (part && !look.isNone()) part->setColor(look);
  return part;
}

// The list holds four numbers for each triangle, a count and three indices: the second one starts
// at 4 and has its corners at 5, 6 and 7. Depth is dropped, so a face on the far side of the body
// counts as under the cursor too.
static bool isUnder(const BodyTriangles& face, const OdGeMatrix3d& worldToDisplay, OdGePoint2d cursor) {
  for (size_t at = 0; at < face.faces.size(); at += 4) {
    OdGePoint2dArray corners;
    for (size_t i = 1; i < 4; ++i)
      corners.append((worldToDisplay * face.points[size_t(face.faces[at + i])]).convert2d());
    if (isInside(corners, cursor)) return true;
  }
  return false;
}

OdResult BodyEntity::getSubentPathsAtGsMarker(OdDb::SubentType type, int marker, const OdGePoint3d& pickPoint,
                                              const OdGeMatrix3d& worldToDisplay,
                                              OdArray<OdDbFullSubentPath>& paths) const {
  if (!shape()) return eInvalidInput;
  const BodyParts& parts = modeller().parts(shape());
  const int edges = int(parts.edges.size()), faces = int(parts.faces.size());
  // With 12 edges and 6 faces, markers 1 to 12 are edges and 13 to 18 faces, so marker 14 is face
  // 2. subWorldDraw gives out the same numbers, and both must change together.
  if (marker > edges && marker <= edges + faces) {
    if (type != OdDb::kFaceSubentType) return eInvalidInput;
    paths.append(OdDbFullSubentPath(objectId(), type, marker - edges));
    return eOk;
  }
  if (marker < 1 || marker > edges) return eInvalidInput;
  if (type == OdDb::kEdgeSubentType) {
    paths.append(OdDbFullSubentPath(objectId(), type, marker));
    return eOk;
  }
  if (type != OdDb::kFaceSubentType) return eInvalidInput;
  // Put the face under the cursor first. Where that is neither or both, it is the one that faces the viewer.
  const std::vector<BodyTriangles>& triangles = modeller().triangles(shape(), 0);
  const OdGePoint2d cursor = (worldToDisplay * pickPoint).convert2d();
  // The display's z axis, taken back into the world.
  const OdGeVector3d toViewer = worldToDisplay.inverse() * OdGeVector3d::kZAxis;
  std::vector<std::tuple<bool, double, int>> ordered;
  for (int face : parts.edges[size_t(marker - 1)].faces) {
    const BodyParts::Face& part = parts.faces[size_t(face)];
    // Sorts ascending, so false, which is under the cursor, comes first. Then a planar face turned
    // to the viewer has a negative value and goes before curved ones, which have 0, and these
    // before faces turned away. The number of the face settles ties.
    ordered.push_back({!isUnder(triangles[size_t(face)], worldToDisplay, cursor),
                       part.isPlanar ? -part.plane.normal().dotProduct(toViewer) : 0, face});
  }
  std::ranges::sort(ordered);
  for (const auto& [isBeside, depth, face] : ordered) paths.append(OdDbFullSubentPath(objectId(), type, face + 1));
  return eOk;
}

// A face yields the markers of its bounding edges, not its own. An edge that occurs twice in its
// loops is appended twice.
OdResult BodyEntity::getGsMarkersAtSubentPath(const OdDbFullSubentPath& path, OdArray<int>& markers) const {
  if (!shape()) return eInvalidInput;
  const BodyParts& parts = modeller().parts(shape());
  const int index = path.subentId.index;
  if (path.subentId.type == OdDb::kEdgeSubentType && index >= 1 && size_t(index) <= parts.edges.size()) {
    markers.append(index);
  } else if (path.subentId.type == OdDb::kFaceSubentType && index >= 1 && size_t(index) <= parts.faces.size()) {
    for (const auto& loop : parts.faces[size_t(index - 1)].loops) {
      for (const BodyParts::Bound& bound : loop) markers.append(bound.edge + 1);
    }
  } else {
    return eInvalidInput;
  }
  return eOk;
}

// A solid with one curved face, such as a sphere, still comes apart into its surface. Without a
// solid that face would only yield itself again, so it is refused.
OdResult BodyEntity::subExplode(OdDbEntityArray& pieces) const {
  if (isNull()) return eInvalidInput;
  const BodyParts& parts = modeller().parts(shape());
  const size_t faces = parts.faces.size(), before = pieces.size();
  // A single curved face can't be exploded further.
  if (faces == 1 && parts.solids == 0 && !parts.faces[0].isPlanar) return eInvalidInput;
  for (size_t i = 0; i < faces; ++i) {
    if (auto face = faceEntity(int(i))) pieces.append(std::move(face));
  }
  // The array may hold pieces of other entities already, so what counts is whether it grew.
  return pieces.size() > before ? eOk : eInvalidInput;
}

void BodyEntity::addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool) const {
  if (!shape()) return;
  // Copies, because the caller owns the curves it gets.
  for (const BodyParts::Edge& edge : modeller().parts(shape()).edges) curves.append(edge.curve->copy());
}

// ---- Extents, snap points and drawing ----

OdResult BodyEntity::getGeomExtents(OdGeExtents3d& extents) const {
  if (!shape()) return eInvalidInput;
  extents.addExt(modeller().extents(shape()));
  return eOk;
}

OdResult BodyEntity::getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const {
  planarity = OdDb::kNonPlanar;
  if (!shape()) return eInvalidInput;
  const BodyParts& parts = modeller().parts(shape());
  // Comparing with the first face is enough, as being coplanar with it makes the others coplanar
  // with each other. Without faces the loop is skipped, and the test after it refuses the body.
  for (const BodyParts::Face& face : parts.faces) {
    if (!face.isPlanar || !face.plane.isCoplanarTo(parts.faces[0].plane)) return eNotPlanar;
  }
  if (parts.faces.empty()) return eNotPlanar;
  plane = parts.faces[0].plane;
  planarity = OdDb::kPlanar;
  return eOk;
}

OdResult BodyEntity::getGripPoints(OdGePoint3dArray& points) const {
  if (!shape()) return eInvalidInput;
  const BodyMeasures measures = modeller().measure(shape());
  OdGeExtents3d box;
  getGeomExtents(box);
  // Surfaces have no volume and get the middle of their box: from (0,0,0) to (4,2,0) that is
  // (2,1,0).
  points.append(measures.volume > 0 ? measures.centroid : box.minPoint + (box.maxPoint - box.minPoint) / 2);
  return eOk;
}

OdResult BodyEntity::getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint,
                                    const OdGePoint3d& lastPoint, const OdGeMatrix3d& worldToEye,
                                    OdGePoint3dArray& points) const {
  if (!shape()) return eInvalidInput;
  const std::vector<BodyParts::Edge>& edges = modeller().parts(shape()).edges;
  for (size_t i = 0; i < edges.size(); ++i) {
    // An edge's marker limits the search to that edge. 0 or the marker of a face, such as 14 with
    // 12 edges, lets all edges through.
    if (marker > 0 && size_t(marker) <= edges.size() && size_t(marker) != i + 1) continue;
    if (const auto curve = OdDbCurve::fromGeCurve(*edges[i].curve)) {
      curve->getOsnapPoints(mode, 0, pickPoint, lastPoint, worldToEye, points);
    }
  }
  // Spheres and tori have no edge that defines their centre.
  const BodyParts& parts = modeller().parts(shape());
  if (mode == OdDb::kSnapCenter && parts.faces.size() == 1 && !parts.faces[0].isPlanar && parts.solids == 1) {
    points.append(modeller().measure(shape()).centroid);
  }
  return eOk;
}

// Parts without a colour or material are drawn like the whole body.
void BodyEntity::takeLook(OdGiSubEntityTraits& traits, const PartAppearance& look) const {
  if (!look.color.isNone()) traits.setTrueColor(look.color);
  if (const OdDbObjectId material = materialOf(look.material)) traits.setMaterial(material);
}

void BodyEntity::drawFaces(OdGiWorldDraw* draw, FaceDisplay& display, const BodyShape& body,
                           const MarkerOf& markerOf) const {
  const BodyParts& parts = modeller().parts(body);
  const double deviation = draw->deviation(kOdGiMaxDevForFacet, modeller().extents(body).center());
  OdGiSubEntityTraits& traits = draw->subEntityTraits();
  // traits refers to the live state of the drawing, so a copy is needed to undo the look of one
  // face before the next.
  const OdGiSubEntityTraits whole = traits;
  size_t face = 0;
  const bool isPicture = display.isPicture();
  const std::vector<BodyTriangles> seen = trianglesInSight(body, deviation, *draw);
  // Whatever the source, the triangles must come as one entry for each face, in the order of
  // parts.faces, since looks and markers are taken by position.
  for (const BodyTriangles& part : !seen.empty() ? seen
                                   : isPicture   ? drawnTriangles(body, deviation)
                                                 : modeller().triangles(body, deviation)) {
    traits = whole;
    takeLook(traits, parts.faces[face].look);
    traits.setSelectionMarker(markerOf(parts.edges.size() + face++));
    if (isPicture) {
      display.drawCached(*part.kept);
      continue;
    }
    // Three zeros for each triangle make its sides invisible: 8 numbers are 2 triangles and give 6
    // zeros. Otherwise the mesh would show; the real edges are drawn by drawBody.
    const OdGiEdgeData hidden{std::vector<uint8_t>(part.faces.size() / 4 * 3, 0), {}};
    draw->geometry().shell(part.points, part.faces, &hidden);
  }
  traits = whole;
}

// Faces come first, then edges and isolines. A draw that is no FaceDisplay gets the lines without
// faces. Part numbers given to markerOf count from 0, edges before faces.
void BodyEntity::drawBody(OdGiWorldDraw* draw, const BodyShape& body, const MarkerOf& markerOf,
                          const EdgeLook& ofEdges) const {
  const BodyParts& parts = modeller().parts(body);
  OdGiSubEntityTraits& traits = draw->subEntityTraits();
  auto* display = dynamic_cast<FaceDisplay*>(draw);
  const size_t edgeCount = parts.edges.size();
  if (display && display->showsFaces()) drawFaces(draw, *display, body, markerOf);
  // Isolines go with the edges: where these are hidden, neither is drawn.
  if (display && !display->showsEdges()) return;
  // Set after the faces, so that it applies to lines alone, and before whole is copied, so that
  // wear doesn't take it away again.
  if (ofEdges.transparency) traits.setTransparency(*ofEdges.transparency);
  // A binary search, so leftOut must be sorted in ascending order.
  const auto isLeftOut = [&](int edge) { return std::ranges::binary_search(ofEdges.leftOut, edge); };
  const OdGiSubEntityTraits whole = traits;
  const auto wear = [&](const PartAppearance& look, size_t part) {
    traits = whole;
    takeLook(traits, look);
    traits.setSelectionMarker(markerOf(part));
  };
  const bool hasIsolines = !display || display->showsIsolines();
  const int isolines = shortVariable(L"ISOLINES");
  // Pictures draw ready polylines, but lines with a thickness go through drawEdge below with their
  // real curves.
  if (display && display->isPicture() && traits.thickness() == 0) {
    const auto lines =
        linesOf(body, draw->deviation(kOdGiMaxDevForCurve, OdGePoint3d::kOrigin), hasIsolines ? isolines : -1);
    for (const auto& [edge, points] : lines->edges) {
      if (isLeftOut(edge)) continue;
      wear(parts.edges[size_t(edge)].look, size_t(edge));
      draw->geometry().polyline(points);
    }
    for (const auto& [face, points] : lines->isolines) {
      if (!hasIsolines) break;
      wear(parts.faces[size_t(face)].look, edgeCount + size_t(face));
      draw->geometry().polyline(points);
    }
    return void(traits = whole);
  }
  for (size_t i = 0; i < parts.edges.size(); ++i) {
    if (isLeftOut(int(i))) continue;
    wear(parts.edges[i].look, i);
    drawEdge(*parts.edges[i].curve, draw);
  }
  if (!hasIsolines) return void(traits = whole);
  size_t face = 0;
  if (display) display->drawsIsolines(true);
  for (const auto& lines : modeller().isolines(body, isolines)) {  // selecting an isoline selects its face
    wear(parts.faces[face].look, edgeCount + face);
    // Counts on for a face without isolines too, as the lists are matched to the faces by
    // position.
    ++face;
    for (const BodyCurve& line : lines) drawEdge(*line, draw);
  }
  if (display) display->drawsIsolines(false);
  traits = whole;
}

bool BodyEntity::subWorldDraw(OdGiWorldDraw* draw) const {
  // True although nothing is drawn: a body that can't be read has nothing further to show.
  if (!shape()) return true;
  const auto drawPart = [&](const BodyShape& piece, const std::vector<int>& markers, const auto& edges) {
    // A cut piece numbers its parts anew, and markers leads them back to those of the whole body.
    // Parts beyond that list get 0, which getSubentPathsAtGsMarker refuses.
    drawBody(
        draw, piece, [&](size_t part) { return part < markers.size() ? markers[part] : 0; }, edges);
  };
  if (!OdDbSection::drawCut(
          draw, *this, [&] { return shape(); }, drawPart))
    drawBody(draw, shape(), [](size_t part) { return int(part) + 1; }, {});
  return true;
}

// ---- Reading and writing ----

constexpr wchar_t materialsMarker[] = L"MaterialsOfFaces";

// The original data with the present transformation. Empty if the body has changed otherwise.
std::string BodyEntity::known(bool binary) const {
  // Data with foreign material handles must be written anew from the shape, which has the right
  // ones. If it can't be read, the original is still better than nothing. With no materials to
  // map, shape() isn't called, so an untouched body is saved without the modeller.
  const bool isAsStored = file_ && isBinaryBody(file_->text) == binary && (file_->materials.empty() || !shape());
  return isAsStored ? movedBody(file_->text, moved_) : std::string();
}

std::string BodyEntity::stored(bool binary) const {
  // Text data wanted as binary gives nothing here and is converted through the shape. The result
  // is empty if that can't be read or written either.
  if (std::string data = known(binary); !data.empty()) return data;
  if (!shape()) return {};
  BodyOutput out(binary);
  return modeller().write(shape(), out) ? out.finish() : std::string();
}

// For comparisons: describes the body independently of the format in which it was stored.
static OdResult writeMeasures(OdDbDxfFiler& filer, const BodyShape& body) {
  const BodyParts& parts = modeller().parts(body);
  const BodyMeasures measures = modeller().measure(body);
  filer.wrInt32(90, int32_t(parts.faces.size()));
  filer.wrInt32(90, int32_t(parts.edges.size()));
  filer.wrDouble(40, measures.volume);
  filer.wrDouble(40, measures.area);
  filer.wrPoint3d(10, measures.centroid);
  return eOk;
}

OdResult BodyEntity::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbModelerGeometry");
  // A body without a shape can't be measured, so its stored data is compared instead.
  if (filer.filerType() == OdDb::kUndoFiler && shape()) return writeMeasures(filer, shape());
  const bool isFile = filer.filerType() == OdDb::kDxfFileFiler;
  // Outside files the body keeps the format it has, which spares a conversion when it is copied.
  // Older files get binary data only if the filer can hold it and the original is there in that
  // format; otherwise they get text.
  const bool isBinary = !isFile
                            ? file_ && isBinaryBody(file_->text)
                            : filer.dwgVersion() >= OdDb::k2013 || (filer.holdsBinaryBodies() && !known(true).empty());
  const std::string body = stored(isBinary);
  if (!isBinary) {
    filer.wrInt16(70, 1);
    writeBodyText(filer, body);
    return writeMaterials(filer);
  }
  filer.wrBool(290, true);  // the body is stored in another section of the file
  filer.wrString(2, name_);
  if (!body.empty()) filer.wrBytes(310, {reinterpret_cast<const uint8_t*>(body.data()), body.size()});
  return writeMaterials(filer);
}

// The body refers to materials by handle. Writes them as object ids, too, so that copies in other drawings get their
// own materials, and that these count as used.
OdResult BodyEntity::writeMaterials(OdDbDxfFiler& filer) const {
  const bool isNeeded = filer.filerType() == OdDb::kCopyFiler || filer.filerType() == OdDb::kIdFiler;
  const std::vector<uint64_t> used = isNeeded ? materials() : std::vector<uint64_t>();
  if (used.empty() || !database()) return eOk;
  filer.wrSubclassMarker(materialsMarker);
  for (const uint64_t material : used) {
    // The handle as the body's data has it, followed by the id, which copying translates.
    // readMaterials relies on this order.
    filer.wrString(1, OdDbHandle(material).ascii());
    filer.wrObjectId(347, materialOf(material));
  }
  return eOk;
}

void BodyEntity::readMaterials(OdDbDxfFiler& filer) {
  uint64_t old = 0;
  while (const int group = filer.nextItem()) {
    if (group == 1) old = uint64_t(OdDbHandle(filer.rdString()));
    // Pairs the id with the handle read last: 2A followed by an id whose handle here is 5C makes
    // faces with 2A use 5C. withMaterials applies this once the shape is made.
    if (group == 347) file_->materials[old] = uint64_t(filer.rdObjectId().handle());
  }
}

// Reserves the handles that faces refer to, so that no new object of the drawing gets one of them.
static void keepHandles(OdDbDatabase& drawing, const std::string& body) {
  int version = 0;
  BodyRecords records;
  // The search for the word is cheap and spares most of the work where there are no materials.
  // Data that can't be split into records reserves nothing.
  if (body.find("material") == std::string::npos || !readBodyRecords(body, version, records)) return;
  for (const std::vector<std::string>& record : records) {
    if (!record[0].starts_with("material")) continue;
    for (const std::string& word : record) {
      // Each word of such a record is tried as a handle, whatever its position: 1F asks for the
      // next handle to be 20, in hexadecimal. Numbers beyond the greatest handle are passed over.
      const auto handle = uint64_t(OdDbHandle(fromUtf8(word)));
      if (handle <= greatestHandle) drawing.setHandseed(handle + 1);
    }
  }
}

OdResult BodyEntity::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbModelerGeometry")) return eBadDxfSequence;
  assertWriteEnabled();
  // Noted before readBody, so that the hash covers everything that belongs to the body.
  const DxfItem* const begin = filer.place();
  file_ = std::make_shared<StoredBody>(StoredBody{readBody(filer, &name_)});
  // The result must be taken back into file_, whose own pointer has been handed over.
  file_ = filer.rdOnce(GroupHash(filer.itemsSince(begin)), std::move(file_));
  moved_ = {};
  shape_.reset();
  // Entries of vanished bodies are cleared just when the list would have to grow, so that not
  // every body read pays for a search through it.
  if (unread.size() == unread.capacity()) std::erase_if(unread, [](const auto& file) { return file.expired(); });
  // readWithNext depends on this order: it takes the bodies that follow the wanted one.
  unread.push_back(file_);
  // In a copy the handles are those of the source drawing and get mapped instead, so there is
  // nothing to reserve.
  if (filer.filerType() != OdDb::kCopyFiler && filer.database()) keepHandles(*filer.database(), file_->text);
  // Comes after file_ is set, since the map is kept in it, and before the shape is asked for,
  // which uses the map once.
  if (filer.filerType() == OdDb::kCopyFiler && filer.atSubclassData(materialsMarker)) readMaterials(filer);
  return eOk;
}
