// The polyline that a drag builds point by point. It stands in the current space from the start, and goes again unless
// it is committed.
#pragma once
#include "database/open.h"
#include "entities/polyline.h"

class CKvCustomPLine {
 public:
  CKvCustomPLine();
  ~CKvCustomPLine();
  CKvCustomPLine(const CKvCustomPLine&) = delete;

  OdDbObjectId objectId() const { return id_; }
  // For one edit; also on a locked layer.
  Opened<OdDbPolyline> open() const { return ::open<OdDbPolyline>(id_, OdDb::kForWrite, kOpenOnLockedLayer); }
  void erase();
  // It stays. Converted, it becomes a 2D polyline of the same id, unless setConvertTo2d(false) was said.
  HostStatus commit(bool convert);
  void setConvertTo2d(bool on) { convertTo2d_ = on; }
  bool convertTo2d() const { return convertTo2d_; }
  void setPassing() { isPassing_ = true; }  // files saved meanwhile never hold it

  // RTNONE when there is no such vertex.
  HostStatus appendVertex(OdGePoint2d point);  // ECS
  HostStatus removeLastVertex();
  HostStatus firstPoint(OdGePoint3d& point) const;  // WCS
  HostStatus lastPoint(OdGePoint3d& point) const;
  HostStatus setLastBulge(double bulge);
  HostStatus setLastWidths(double start, double end);
  HostStatus getLastSegmentWidths(double& start, double& end) const;  // of the vertex before the last

 private:
  void followVertices() const;

  OdDbObjectId id_;
  bool committed_ = false, convertTo2d_ = true, isPassing_ = false;
};
