#include "entities/face.h"

#include "core/translation.h"
#include "database/filer.h"
#include "entities/facts.h"
#include "geometry/linear3d.h"
#include "geometry/plane.h"
#include "graphics/draw.h"

ODRX_DEFINE(OdDbFace, OdDbEntity, L"3DFACE")

OdDbFace::OdDbFace(const OdGePoint3d& p0, const OdGePoint3d& p1, const OdGePoint3d& p2, const OdGePoint3d& p3,
                   bool edge0Visible, bool edge1Visible, bool edge2Visible, bool edge3Visible)
    : corners_{p0, p1, p2, p3},
      hiddenEdges_(15 ^ (edge0Visible | edge1Visible << 1 | edge2Visible << 2 | edge3Visible << 3)) {}

OdResult OdDbFace::getVertexAt(int index, OdGePoint3d& point) const {
  if (index < 0 || index > 3) return eInvalidIndex;
  point = corners_[index];
  return eOk;
}

OdResult OdDbFace::setVertexAt(int index, const OdGePoint3d& point) {
  if (index < 0 || index > 3) return eInvalidIndex;
  assertWriteEnabled();
  corners_[index] = point;
  return eOk;
}

OdResult OdDbFace::setEdgeVisibleAt(int index, bool visible) {
  if (index < 0 || index > 3) return eInvalidIndex;
  return change(hiddenEdges_, visible ? hiddenEdges_ & ~(1 << index) : hiddenEdges_ | 1 << index);
}

OdResult OdDbFace::getGeomExtents(OdGeExtents3d& extents) const {
  for (const OdGePoint3d& corner : corners_) extents.addPoint(corner);
  return eOk;
}

OdResult OdDbFace::getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const {
  OdGeVector3d normal = (corners_[1] - corners_[0]).crossProduct(corners_[2] - corners_[0]);
  if (normal.isZeroLength()) normal = (corners_[2] - corners_[0]).crossProduct(corners_[3] - corners_[0]);
  planarity = OdDb::kNonPlanar;
  if (normal.isZeroLength()) return eInvalidInput;
  plane.set(corners_[0], normal);
  if (!plane.isOn(corners_[3])) return eInvalidInput;
  planarity = OdDb::kPlanar;
  return eOk;
}

// Only the visible edges.
void OdDbFace::addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool) const {
  for (int i = 0; i < 4; ++i) {
    const OdGePoint3d &from = corners_[i], &to = corners_[(i + 1) % 4];
    if (isEdgeVisibleAt(i) && !(from == to)) curves.append(std::make_unique<OdGeLineSeg3d>(from, to));
  }
}

OdResult OdDbFace::getGripPoints(OdGePoint3dArray& points) const {
  points.insert(points.end(), corners_.begin(), corners_.end());
  return eOk;
}

OdResult OdDbFace::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  assertWriteEnabled();
  for (int index : indices) {
    if (index >= 0 && index < 4) corners_[index] += offset;
  }
  return eOk;
}

OdResult OdDbFace::subTransformBy(const OdGeMatrix3d& matrix) {
  for (OdGePoint3d& corner : corners_) corner.transformBy(matrix);
  return eOk;
}

bool OdDbFace::subWorldDraw(OdGiWorldDraw* draw) const {
  const bool triangle = corners_[2].isEqualTo(corners_[3]);
  const int quad[] = {4, 0, 1, 2, 3}, three[] = {3, 0, 1, 2};
  OdGiEdgeData edges;
  for (int i = 0; i < 4; ++i) {
    if (!triangle || i != 2) edges.visible.push_back(isEdgeVisibleAt(i));
  }
  draw->geometry().shell(corners_, triangle ? std::span<const int>(three) : std::span<const int>(quad), &edges);
  return true;
}

void OdDbFace::describe(Facts& facts) const {
  for (int i = 0; i < 4; ++i) {
    facts.append({formatText(isEdgeVisibleAt(i) ? Text{0, L"point %d"} : Text{0, L"point %d, edge invisible"}, i + 1),
                  pointText(corners_[i])});
  }
}

OdResult OdDbFace::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbFace");
  for (int i = 0; i < 4; ++i) filer.wrPoint3d(10 + i, corners_[i]);
  filer.wrInt16(70, int16_t(hiddenEdges_), 0);
  return eOk;
}

OdResult OdDbFace::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbFace")) return eBadDxfSequence;
  bool hasLastCorner = false;
  while (int group = filer.nextItem()) {
    if (group >= 10 && group <= 13) corners_[group - 10] = filer.rdPoint3d();
    if (group == 70) hiddenEdges_ = filer.rdInt16() & 15;
    hasLastCorner |= group == 13;
  }
  if (!hasLastCorner) corners_[3] = corners_[2];
  return eOk;
}
