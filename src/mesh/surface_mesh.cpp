#include "mesh/surface_mesh.h"

#include <array>
#include <map>

#include "app/command_services.h"
#include "core/translation.h"
#include "core/variables.h"
#include "editor/new_entity.h"
#include "editor/output.h"
#include "entities/curve_geometry.h"
#include "solids/polygon_mesh.h"
#include "solids/sub_d_mesh.h"

OdGePoint3dArray divided(const OdDbCurve& curve, int pieces, double from) {
  OdGePoint3dArray points;
  const double length = lengthOf(curve);
  for (int i = 0; i < pieces + !curve.isClosed(); ++i) {
    double distance = from + length * i / pieces;
    if (distance > length * (1 + 1e-12)) distance -= length;
    OdGePoint3d point;
    if (curve.getPointAtDist(std::min(distance, length), point) == eOk) points.append(point);
  }
  return points;
}

bool refuseHugeMesh(double vertices) {
  constexpr double most = 1e6;
  if (vertices <= most) return false;
  kvutPrintf(Text{0, L"\nThe mesh would have more than a million vertices. Lower SURFTAB1 or SURFTAB2."});
  return true;
}

static std::unique_ptr<OdDbEntity> gridOf(const std::vector<OdGePoint3dArray>& rows, bool closed, bool isRing) {
  size_t width = 0;
  for (const auto& row : rows) width = std::max(width, row.size());
  auto mesh = newEntity<OdDbPolygonMesh>();
  if (mesh->setMSize(int(rows.size())) != eOk || mesh->setNSize(int(width)) != eOk) return nullptr;
  for (const auto& row : rows) {
    for (size_t i = 0; i < width; ++i)
      mesh->appendVertex(std::make_unique<OdDbPolygonMeshVertex>(row[row.size() == 1 ? 0 : i]));
  }
  if (closed) mesh->makeNClosed();
  if (isRing) mesh->makeMClosed();
  return mesh;
}

// Merges equal points, for example where rows meet on an axis, and removes faces that collapse to a line.
static void joinEqualPoints(OdGePoint3dArray& points, OdArray<int>& faces) {
  std::map<std::array<int64_t, 3>, int> places;
  OdGePoint3dArray joined;
  std::vector<int> now;
  for (const OdGePoint3d& p : points) {
    const auto [place, isNew] = places.try_emplace(
        {std::llround(p.x * 1e8), std::llround(p.y * 1e8), std::llround(p.z * 1e8)}, joined.length());
    if (isNew) joined.append(p);
    now.push_back(place->second);
  }
  OdArray<int> kept;
  for (size_t at = 0; at < faces.size(); at += size_t(faces[at]) + 1) {
    std::vector<int> corners;
    for (int i = 1; i <= faces[at]; ++i) {
      const int corner = now[size_t(faces[at + size_t(i)])];
      if (std::ranges::find(corners, corner) == corners.end()) corners.push_back(corner);
    }
    if (corners.size() < 3) continue;
    kept.append(int(corners.size()));
    for (int corner : corners) kept.append(corner);
  }
  points = std::move(joined);
  faces = std::move(kept);
}

static std::unique_ptr<OdDbEntity> facesOf(const std::vector<OdGePoint3dArray>& rows, bool closed, bool isRing) {
  OdGePoint3dArray points;
  OdArray<int> faces;
  for (size_t k = 0; k < rows.size() + isRing; ++k) {
    const bool isBackAtStart = k == rows.size();
    const OdGePoint3dArray& row = rows[isBackAtStart ? 0 : k];
    const int before = int(points.size()) - (k ? int(rows[k - 1].size()) : 0);
    const int here = isBackAtStart ? 0 : int(points.size());
    if (!isBackAtStart) {
      for (const OdGePoint3d& point : row) points.append(point);
    }
    if (!k) continue;
    const int below = int(rows[k - 1].size()), above = int(row.size()), width = std::max(below, above);
    for (int i = 0; i < width - !closed; ++i) {
      const int next = (i + 1) % width;
      faces.append(below > 1 && above > 1 ? 4 : 3);
      faces.append(before + (below > 1 ? i : 0));
      if (below > 1) faces.append(before + next);
      if (above > 1) faces.append(here + next);
      faces.append(here + (above > 1 ? i : 0));
    }
  }
  joinEqualPoints(points, faces);
  auto mesh = newEntity<OdDbSubDMesh>();
  if (mesh->setSubDMesh(points, faces, 0) != eOk) return nullptr;
  return mesh;
}

HostStatus addSurfaceMesh(const std::vector<OdGePoint3dArray>& rows, bool rowsAreClosed, bool isRing) {
  for (const auto& row : rows) {
    if (row.isEmpty()) return RTERROR;
  }
  auto mesh =
      shortVariable(L"MESHTYPE") == 1 ? facesOf(rows, rowsAreClosed, isRing) : gridOf(rows, rowsAreClosed, isRing);
  return mesh && appendEntityToCurrentSpace(std::move(mesh)) ? RTNORM : RTERROR;
}
