// A polyline that a command builds vertex by vertex. It is in the current space from the start; the destructor erases
// it unless it was committed.
#pragma once
#include "database/open.h"
#include "entities/polyline.h"

class CKvCustomPLine {
 public:
  CKvCustomPLine();
  ~CKvCustomPLine();
  CKvCustomPLine(const CKvCustomPLine&) = delete;

  OdDbObjectId objectId() const { return id_; }
  // Opens the polyline for writing, even on a locked layer.
  Opened<OdDbPolyline> open() const { return ::open<OdDbPolyline>(id_, OdDb::kForWrite, kOpenOnLockedLayer); }
  void erase();
  // Keeps the polyline. With `convert` it becomes a 2D polyline with the same id, unless setConvertTo2d(false) was
  // called.
  HostStatus commit(bool convert);
  void setConvertTo2d(bool on) { convertTo2d_ = on; }
  bool convertTo2d() const { return convertTo2d_; }

  // These functions return RTNONE if there is no such vertex.
  HostStatus appendVertex(OdGePoint2d point);  // ECS
  HostStatus removeLastVertex();
  HostStatus firstPoint(OdGePoint3d& point) const;  // WCS
  HostStatus lastPoint(OdGePoint3d& point) const;
  HostStatus setLastBulge(double bulge);
  HostStatus setLastWidths(double start, double end);
  HostStatus getLastSegmentWidths(double& start, double& end) const;  // of the second-last vertex

 private:
  OdDbObjectId id_;
  bool committed_ = false, convertTo2d_ = true;
};
