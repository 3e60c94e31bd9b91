// Drags the next vertex of a leader.
#pragma once
#include "editor/jig.h"
#include "prompts/point_references.h"

class OdDbLeader;

// Rotates the point around `anchor` to the nearest multiple of `step` in radians; 0 doesn't constrain it. Ties are
// rounded down. WCS.
OdGePoint3d atAngleStep(const OdGePoint3d& anchor, const OdGePoint3d& point, double step);

class CKvLeaderJig final : public KvEdJig {
 public:
  enum AngleConstraint { kAnyAngle, kHorizontal, k90Degrees, k45Degrees, k30Degrees, k15Degrees };
  enum Option { kAnnotation = 1, kFormat, kUndo, kFirstOption = 1 };

  explicit CKvLeaderJig(OdDbLeader& leader, int angleConstraint = kAnyAngle)
      : leader_(leader), constraint_(angleConstraint) {}

  // Returns kNormal if the leader has a new vertex, or if the point coincided with the previous vertex. Otherwise the
  // leader is unchanged. Enter after a single point returns kCancel. `offersSettings` adds the Settings option for the
  // first point of QLEADER.
  int dragVertex(bool offersSettings = false);
  void setUndoOnly(bool on) { undoOnly_ = on; }
  const DimAssocPointRefs& picks() const { return picks_; }  // snapped objects of the first point

 private:
  int sampler() override;
  bool update() override;
  OdDbEntity* entity() const override;
  void dropTemporary();

  OdDbLeader& leader_;
  const int constraint_;
  bool undoOnly_ = false, hasTemporary_ = false;
  int given_ = 0;  // number of vertices before this drag
  OdGePoint3d point_, anchor_;
  DimAssocPointRefs picks_;
};
