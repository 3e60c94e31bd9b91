// Preview and prompts for the polygon that AREA measures; closed automatically.
#pragma once
#include "drag/polyline_jig.h"
#include "inquiry/snapped_place.h"

class CKvAreaPLineJig final : public CKvEdPLineJig {
 public:
  enum Mode { kPlain, kAdding, kSubtracting };
  CKvAreaPLineJig(const OdGePoint3d& first, Mode mode);  // UCS
  const SnappedPlace& place() const { return place_; }   // of all vertices

 private:
  HostStatus askStartPoint(OdGePoint3d& start) override {
    start = first_;
    return RTNORM;
  }
  void prepareLineStep() override;
  void prepareArcStep() override;
  HostStatus appendLineVertex() override;
  HostStatus appendArcVertex() override;
  HostStatus closePolyline(bool close) override;
  bool hasArea() const;

  const OdGePoint3d first_;
  SnappedPlace place_;
  OdString modeText_;
};
