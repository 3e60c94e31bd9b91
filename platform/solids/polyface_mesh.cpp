#include "solids/polyface_mesh.h"

#include "database/filer.h"
#include "entities/facts.h"
#include "graphics/draw.h"

ODRX_DEFINE(OdDbPolyFaceMesh, OdDbEntity, L"POLYLINE")
ODRX_DEFINE(OdDbPolyFaceMeshVertex, OdDbVertex, L"VERTEX")
ODRX_DEFINE(OdDbFaceRecord, OdDbVertex, L"VERTEX")

namespace {
enum Flags { kIsPolyface = 64, kIsVertex = 64 + 128, kIsFace = 128 };
}

OdResult OdDbPolyFaceMesh::appendVertex(std::unique_ptr<OdDbPolyFaceMeshVertex> vertex) {
  const OdArray<OdDbPolyFaceMeshVertex*> present = vertices();
  if (!vertex || int(present.size()) >= kMaxVertices) return eInvalidInput;
  vertex->setPropertiesFrom(this);
  parts_.insert(*this, present.isEmpty() ? nullptr : present.last(), std::move(vertex));
  return eOk;
}

OdResult OdDbPolyFaceMesh::appendVertices(const OdGePoint3dArray& points) {
  const bool isNew = parts_.live().isEmpty();
  if (vertices().length() + points.length() > kMaxVertices) return eInvalidInput;
  for (const OdGePoint3d& point : points) {
    auto vertex = std::make_unique<OdDbPolyFaceMeshVertex>(point);
    if (!isNew) {
      appendVertex(std::move(vertex));
      continue;
    }
    vertex->setPropertiesFrom(this);
    parts_.append(*this, std::move(vertex));
  }
  return eOk;
}

OdResult OdDbPolyFaceMesh::appendFaceRecord(std::unique_ptr<OdDbFaceRecord> face) {
  if (!face) return eInvalidInput;
  if (!face->properties().layer) face->setPropertiesFrom(this);  // a face may have its own properties
  parts_.append(*this, std::move(face));
  return eOk;
}

FacetList OdDbPolyFaceMesh::facetsOf(const OdArray<OdDbFaceRecord*>& faces) const {
  FacetList list;
  for (const OdDbVertex* vertex : vertices()) list.points.append(vertex->position());
  for (const OdDbFaceRecord* face : faces) {
    std::vector<int> corners;
    std::vector<uint8_t> visible;
    for (int i = 0; i < 4; ++i) {
      const int vertex = std::abs(face->getVertexAt(i));
      if (vertex == 0 || vertex > int(list.points.size())) continue;
      corners.push_back(vertex - 1);
      visible.push_back(face->isEdgeVisibleAt(i));
    }
    if (corners.size() < 2) continue;
    list.faces.push_back(int(corners.size()));
    list.faces.insert(list.faces.end(), corners.begin(), corners.end());
    list.visible.insert(list.visible.end(), visible.begin(), visible.end());
  }
  return list;
}

// Draws faces with the same layer and colour together.
bool OdDbPolyFaceMesh::subWorldDraw(OdGiWorldDraw* draw) const {
  OdArray<OdDbFaceRecord*> left = faceRecords();
  const auto alike = [](const OdDbEntity& a, const OdDbEntity& b) {
    return a.layerId() == b.layerId() && a.color() == b.color();
  };
  for (size_t group = 0; !left.isEmpty(); ++group) {
    OdArray<OdDbFaceRecord*> now, later;
    for (OdDbFaceRecord* face : left) (alike(*face, *left[0]) ? now : later).append(face);
    if (!alike(*now[0], *this)) {
      draw->subEntityTraits().setLayer(now[0]->layerId());
      draw->subEntityTraits().setTrueColor(now[0]->color().entityColor());
    }
    drawFacets(draw, facetsOf(now), group);
    left = std::move(later);
  }
  return true;
}

void OdDbPolyFaceMesh::describe(Facts& facts) const {
  facts.append({L"vertices", formatText(L"%d", vertices().size())});
  facts.append({L"faces", formatText(L"%d", faceRecords().size())});
}

std::unique_ptr<OdDbObject> OdDbPolyFaceMesh::keptState() const {
  OwnedEntities::LeaveOut parts;
  return cloneOf(*this);
}

OdDbFaceRecord::OdDbFaceRecord(int vertex0, int vertex1, int vertex2, int vertex3)
    : corners_{int16_t(vertex0), int16_t(vertex1), int16_t(vertex2), int16_t(vertex3)} {}

OdResult OdDbFaceRecord::setVertexAt(int corner, int vertex) {
  if (corner < 0 || corner > 3 || std::abs(vertex) > OdDbPolyFaceMesh::kMaxVertices) return eInvalidInput;
  assertWriteEnabled();
  corners_[corner] = int16_t(vertex);
  return eOk;
}

OdResult OdDbFaceRecord::makeEdgeInvisibleAt(int corner) { return setVertexAt(corner, -std::abs(getVertexAt(corner))); }

// ---- Reading and writing ----

OdResult OdDbPolyFaceMesh::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbPolyFaceMesh");
  filer.wrPoint3d(10, {});
  filer.wrInt16(70, kIsPolyface);
  filer.wrInt16(71, int16_t(vertices().size()));
  filer.wrInt16(72, int16_t(std::min<size_t>(faceRecords().size(), 32767)));
  for (const OdDbEntity* part : parts_.live()) filer.wrPart(*part);
  return eOk;
}

OdResult OdDbPolyFaceMesh::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbPolyFaceMesh")) return eBadDxfSequence;
  while (int group = filer.nextItem()) {
    if (group == OdDbDxfFiler::kPart) parts_.adopt<OdDbVertex>(filer.rdObjectId());
    if (group >= 70 && group <= 72) filer.rdInt16();  // counts and flags: derived from the parts
  }
  return eOk;
}

OdResult OdDbPolyFaceMeshVertex::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbVertex::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbVertex");
  filer.wrSubclassMarker(L"AcDbPolyFaceMeshVertex");
  filer.wrPoint3d(10, position_);
  filer.wrInt16(70, kIsVertex);
  return eOk;
}

OdResult OdDbPolyFaceMeshVertex::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbVertex::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbVertex")) return eBadDxfSequence;
  const auto read = [&] {
    while (int group = filer.nextItem()) {
      if (group == 10) position_ = filer.rdPoint3d();
    }
  };
  read();
  if (filer.atSubclassData(L"AcDbPolyFaceMeshVertex")) read();
  return eOk;
}

OdResult OdDbFaceRecord::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbVertex::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbFaceRecord");
  filer.wrPoint3d(10, {});
  filer.wrInt16(70, kIsFace);
  for (int i = 0; i < 4; ++i) filer.wrInt16(71 + i, corners_[i], 0);
  return eOk;
}

OdResult OdDbFaceRecord::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbVertex::dxfInFields(filer)) return result;
  // Some programs don't write the class's own marker.
  if (!filer.atSubclassData(L"AcDbFaceRecord") && !filer.atSubclassData(L"AcDbVertex")) return eBadDxfSequence;
  while (int group = filer.nextItem()) {
    if (group >= 71 && group <= 74) corners_[group - 71] = std::max<int16_t>(filer.rdInt16(), -32767);
  }
  return eOk;
}
