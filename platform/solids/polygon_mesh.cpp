#include "solids/polygon_mesh.h"

#include "database/filer.h"
#include "entities/facts.h"
#include "entities/polyline_fit.h"

ODRX_DEFINE(OdDbPolygonMesh, OdDbEntity, L"POLYLINE")
ODRX_DEFINE(OdDbPolygonMeshVertex, OdDbVertex, L"VERTEX")

namespace {
enum MeshFlags { kMClosed = 1, kSmoothed = 4, kIsMesh = 16, kNClosed = 32 };
constexpr int pointsPerSpan = 6, greatestSize = 32767;
using Grid = std::vector<OdGePoint3dArray>;

// A smooth row of points through or near those of the frame.
OdGePoint3dArray smoothed(OdGePoint3dArray frame, OdDb::PolyMeshType type, bool closed) {
  if (type != OdDb::kBezierSurfaceMesh)
    return pointsOfSpline(frame, type == OdDb::kQuadSurfaceMesh ? 2 : 3, closed, pointsPerSpan);
  if (closed) frame.append(frame.first());
  OdGePoint3dArray points = pointsOfSpline(frame, int(frame.size()) - 1, false, pointsPerSpan);
  if (closed) points.pop_back();
  return points;
}

Grid turned(const Grid& grid) {
  Grid result(grid.front().size());
  for (const OdGePoint3dArray& row : grid) {
    for (size_t i = 0; i < row.size(); ++i) result[i].append(row[i]);
  }
  return result;
}
}  // namespace

OdResult OdDbPolygonMesh::setSize(int direction, int size) {
  if (size < 2 || size > greatestSize) return eInvalidInput;
  assertWriteEnabled();
  size_[direction] = size;
  return eOk;
}

OdResult OdDbPolygonMesh::setClosed(int direction, bool closed) {
  if (closed_[direction] == closed) return eOk;
  assertWriteEnabled();
  closed_[direction] = closed;
  return type_ == OdDb::kSimpleMesh ? eOk : convertToPolyMeshType(type_);
}

OdDbObjectId OdDbPolygonMesh::appendVertex(std::unique_ptr<OdDbPolygonMeshVertex> vertex) {
  if (vertex) vertex->setPropertiesFrom(this);
  return parts_.append(*this, std::move(vertex));
}

OdArray<OdDbVertex*> OdDbPolygonMesh::gripVertices() const {
  OdArray<OdDbVertex*> own;
  for (OdDbPolygonMeshVertex* vertex : vertices()) {
    if (vertex->vertexType() != OdDb::k3dSplineVertex) own.append(vertex);
  }
  return own;
}

OdResult OdDbPolygonMesh::convertToPolyMeshType(OdDb::PolyMeshType type) {
  const OdArray<OdDbVertex*> frame = gripVertices();
  const bool fits = type != OdDb::kSimpleMesh;
  Grid grid;
  if (fits) {
    if (size_[0] < 3 || size_[1] < 3 || frame.size() < size_t(size_[0]) * size_[1]) return eInvalidInput;
    if (type == OdDb::kBezierSurfaceMesh && std::max(size_[0], size_[1]) >= OdGeNurbsData::kMaxDegree)
      return eInvalidInput;
    for (int row = 0; row < size_[0]; ++row) {
      OdGePoint3dArray points;
      for (int i = 0; i < size_[1]; ++i) points.append(frame[row * size_[1] + i]->position());
      grid.push_back(smoothed(points, type, closed_[1]));
    }
    grid = turned(grid);
    for (OdGePoint3dArray& column : grid) column = smoothed(column, type, closed_[0]);
    grid = turned(grid);
  }
  assertWriteEnabled();
  for (OdDbPolygonMeshVertex* vertex : vertices()) {
    if (vertex->vertexType() == OdDb::k3dSplineVertex) parts_.remove(vertex);
  }
  type_ = type;
  parts_.change([&](OdDbEntity& part) {
    static_cast<OdDbPolygonMeshVertex&>(part).setVertexType(fits ? OdDb::k3dControlVertex : OdDb::k3dSimpleVertex);
  });
  fittedSize_[0] = int(grid.size());
  fittedSize_[1] = fits ? int(grid.front().size()) : 0;
  for (const OdGePoint3dArray& row : grid) {
    for (const OdGePoint3d& point : row) {
      auto vertex = std::make_unique<OdDbPolygonMeshVertex>(point);
      vertex->setVertexType(OdDb::k3dSplineVertex);
      appendVertex(std::move(vertex));
    }
  }
  return eOk;
}

FacetList OdDbPolygonMesh::facets() const {
  FacetList list;
  OdGePoint3dArray frame;
  for (const OdDbPolygonMeshVertex* vertex : vertices())
    (type_ && vertex->vertexType() == OdDb::k3dSplineVertex ? list.points : frame).append(vertex->position());
  const bool isFrame = list.points.isEmpty();  // also if a file declares the mesh smooth but has no smooth vertices
  if (isFrame) list.points = frame;
  const int rows = isFrame ? size_[0] : fittedSize_[0];
  const int columns = isFrame ? size_[1] : fittedSize_[1];
  if (rows < 2 || columns < 2 || list.points.size() < size_t(rows) * columns) return list;
  for (int row = 0; row < rows - !closed_[0]; ++row) {
    for (int i = 0; i < columns - !closed_[1]; ++i) {
      const int low = row * columns, high = (row + 1) % rows * columns, next = (i + 1) % columns;
      list.addFace({low + i, low + next, high + next, high + i});
    }
  }
  return list;
}

void OdDbPolygonMesh::describe(Facts& facts) const {
  facts.append({L"mesh", formatText(L"%dx%d", size_[0], size_[1])});
  facts.append({L"closed in M direction", yesText(closed_[0])});
  facts.append({L"closed in N direction", yesText(closed_[1])});
  for (const OdDbVertex* vertex : gripVertices()) facts.append({L"at point", pointText(vertex->position())});
}

std::unique_ptr<OdDbObject> OdDbPolygonMesh::keptState() const {
  OwnedEntities::LeaveOut vertices;
  return cloneOf(*this);
}

// ---- Reading and writing ----

OdResult OdDbPolygonMesh::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbPolygonMesh");
  filer.wrPoint3d(10, {});
  const bool fitted = type_ != OdDb::kSimpleMesh;
  filer.wrInt16(
      70, int16_t(kIsMesh | (closed_[0] ? kMClosed : 0) | (closed_[1] ? kNClosed : 0) | (fitted ? kSmoothed : 0)));
  filer.wrInt16(71, int16_t(size_[0]));
  filer.wrInt16(72, int16_t(size_[1]));
  if (fitted) {
    filer.wrInt16(73, int16_t(fittedSize_[0]));
    filer.wrInt16(74, int16_t(fittedSize_[1]));
    filer.wrInt16(75, int16_t(type_));
  }
  for (const OdDbPolygonMeshVertex* vertex : vertices()) filer.wrPart(*vertex);
  return eOk;
}

OdResult OdDbPolygonMesh::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbPolygonMesh")) return eBadDxfSequence;
  int flags = 0, type = 0;
  while (int group = filer.nextItem()) {
    switch (group) {
      case 70:
        flags = filer.rdInt16();
        break;
      case 71:
      case 72:
        size_[group - 71] = std::max(int(filer.rdInt16()), 0);
        break;
      case 73:
      case 74:
        fittedSize_[group - 73] = std::max(int(filer.rdInt16()), 0);
        break;
      case 75:
        type = filer.rdInt16();
        break;
      case OdDbDxfFiler::kPart:
        parts_.adopt<OdDbPolygonMeshVertex>(filer.rdObjectId());
        break;
    }
  }
  closed_[0] = flags & kMClosed;
  closed_[1] = flags & kNClosed;
  type_ = !(flags & kSmoothed) ? OdDb::kSimpleMesh
          : type == 5          ? OdDb::kQuadSurfaceMesh
          : type == 8          ? OdDb::kBezierSurfaceMesh
                               : OdDb::kCubicSurfaceMesh;
  return eOk;
}
