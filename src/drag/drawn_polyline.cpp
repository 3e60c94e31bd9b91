#include "drag/drawn_polyline.h"

#include "app/command_services.h"

CKvCustomPLine::CKvCustomPLine() {
  auto polyline = std::make_unique<OdDbPolyline>();
  polyline->setDatabaseDefaults();
  id_ = appendEntityToCurrentSpace(std::move(polyline));
}

CKvCustomPLine::~CKvCustomPLine() {
  if (!committed_) erase();
}

void CKvCustomPLine::erase() {
  if (auto polyline = open()) polyline->erase();
}

HostStatus CKvCustomPLine::commit(bool convert) {
  committed_ = true;
  return convert && convertTo2d_ && convertTo2dPolyline(id_) ? RTERROR : RTNORM;
}

// Calls `edit` for a vertex, counted from the end (1: the last one).
template <class Edit>
static HostStatus atVertex(const CKvCustomPLine& holder, int fromEnd, Edit edit) {
  auto polyline = holder.open();
  const int index = polyline ? polyline->numVerts() - fromEnd : -1;
  if (index < 0) return RTNONE;
  return edit(*polyline, index) == eOk ? RTNORM : RTERROR;
}

HostStatus CKvCustomPLine::appendVertex(OdGePoint2d point) {
  return atVertex(*this, 0, [&](OdDbPolyline& p, int i) { return p.addVertexAt(i, point); });
}
HostStatus CKvCustomPLine::removeLastVertex() {
  return atVertex(*this, 1, [](OdDbPolyline& p, int i) { return p.removeVertexAt(i); });
}
HostStatus CKvCustomPLine::firstPoint(OdGePoint3d& point) const {
  return atVertex(*this, 1, [&](OdDbPolyline& p, int) { return p.getPointAt(0, point); });
}
HostStatus CKvCustomPLine::lastPoint(OdGePoint3d& point) const {
  return atVertex(*this, 1, [&](OdDbPolyline& p, int i) { return p.getPointAt(i, point); });
}
HostStatus CKvCustomPLine::setLastBulge(double bulge) {
  return atVertex(*this, 1, [&](OdDbPolyline& p, int i) { return p.setBulgeAt(i, bulge); });
}
HostStatus CKvCustomPLine::setLastWidths(double start, double end) {
  return atVertex(*this, 1, [&](OdDbPolyline& p, int i) { return p.setWidthsAt(i, start, end); });
}
HostStatus CKvCustomPLine::getLastSegmentWidths(double& start, double& end) const {
  return atVertex(*this, 2, [&](OdDbPolyline& p, int i) { return p.getWidthsAt(i, start, end); });
}
