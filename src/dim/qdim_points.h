// Collects what QDIM measures: the points of the selected objects, and their arcs and circles.
#pragma once
#include "core/long_work.h"
#include "prompts/point_references.h"

struct QDimPoint {
  OdGePoint3d point;             // original position in world coordinates
  OdGePoint2d flat;              // projected onto the plane of the UCS
  DimAssocPointRefs references;  // all objects that have this point
};

struct QDimArc {
  OdGePoint3d center, middle;  // middle: midpoint of an arc
  double radius = 0, start = 0, end = 0;
  bool isCircle = false;  // the cursor determines where a circle is measured
  OdGeVector3d normal;
  DimAssocPointRef reference;  // to the centre
};

class QDimPoints {
 public:
  bool collect(const SelectionSet& selection);  // removed points aren't added again; false if cancelled with Esc
  void add(const OdGePoint3d& point);
  bool remove(const OdGePoint3d& point);

  std::vector<QDimPoint> points;
  std::vector<QDimArc> arcs;
  OdDbObjectIdArray replaced;  // selected dimensions that the new row replaces
  bool hasOrdinates = false;

  QDimPoint* nearest(OdGePoint2d flat);  // null if there are no points

 private:
  std::vector<QDimPoint> removed_;

  void offer(const OdGePoint3d& point, const lmutads::PickedGeometry& object, OdDbOsnapPointRef::OsnapType type);
  QDimPoint& offer(const OdGePoint3d& point);
  void offerArc(const OdDbEntity& arc, const lmutads::PickedGeometry& object);
  bool offerPolyline(const OdDbEntity& polyline, lmutads::PickedGeometry& object, LongWork& work);
};
