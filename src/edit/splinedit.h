// SPLINEDIT: edits a spline.
#pragma once
#include "app/command.h"
#include "entities/spline.h"

class CKvSplineditCmd final : public RxCommand {
 public:
  int execute() override;

 private:
  // The points to which an option applies.
  enum class Points { kControl, kFit };

  HostStatus selectSpline();
  bool accept(OdDbObjectId id);  // converts spline-fit polylines to splines
  HostStatus run();
  HostStatus toPolyline();
  void open();
  void close();
  void reverse();

  // ---- splinedit_points.cpp ----
  HostStatus movePoints(Points which);
  HostStatus refine();
  HostStatus addControlPoints();
  HostStatus elevateOrder();
  HostStatus changeWeights();
  HostStatus walk(Points which, const std::function<HostStatus(int index, bool forwards)>& askAndChange);
  HostStatus pickPoint(Points which, int& index);
  OdGePoint3dArray points(Points which) const;
  int findPoint(Points which, const OdGePoint3d& picked) const;  // WCS; -1 if there is none nearby

  // ---- splinedit_fit.cpp ----
  HostStatus changeFitData();
  HostStatus addFitPoints();
  HostStatus addFitPointsFrom(int index);
  HostStatus deleteFitPoints();
  HostStatus changeTangents();
  HostStatus dragTangent(bool atStart, bool closed, bool marks);  // `marks`: starts an undo step; both ends share one
  HostStatus changeTolerance();
  void setFitClosed(bool closed);

  bool isClosed() const;  // closed with a continuous tangent
  Opened<OdDbSpline> read() const { return ::open<OdDbSpline>(id_); }
  Opened<OdDbSpline> change() const;

  OdDbObjectId id_;
};
