// What QDIM measures: the points that the selected objects offer, and their arcs and circles.
#pragma once
#include "core/long_work.h"
#include "prompts/point_references.h"

struct QDimPoint {
  OdGePoint3d point;             // as the object has it, WCS
  OdGePoint2d flat;              // in the plane of the UCS
  DimAssocPointRefs references;  // every object that offers it
};

struct QDimArc {
  OdGePoint3d center, middle;  // the point halfway along an arc
  double radius = 0, start = 0, end = 0;
  bool isCircle = false;  // then the cursor says where it is measured
  OdGeVector3d normal;
  DimAssocPointRef reference;  // to the centre
};

class QDimPoints {
 public:
  bool collect(const SelectionSet& selection);  // points that were removed don't come back; false: Esc has ended it
  void add(const OdGePoint3d& point);
  bool remove(const OdGePoint3d& point);

  std::vector<QDimPoint> points;
  std::vector<QDimArc> arcs;
  OdDbObjectIdArray replaced;  // selected dimensions that the new row stands for
  bool hasOrdinates = false;

  QDimPoint* nearest(OdGePoint2d flat);  // null: there is none

 private:
  std::vector<QDimPoint> removed_;

  void offer(const OdGePoint3d& point, const lmutads::PickedGeometry& object, OdDbOsnapPointRef::OsnapType type);
  QDimPoint& offer(const OdGePoint3d& point);
  void offerArc(const OdDbEntity& arc, const lmutads::PickedGeometry& object);
  bool offerPolyline(const OdDbEntity& polyline, lmutads::PickedGeometry& object, LongWork& work);
};
