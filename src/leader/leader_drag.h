// The next point of a leader follows the cursor.
#pragma once
#include "editor/jig.h"
#include "prompts/point_references.h"

class OdDbLeader;

// To the nearest multiple of the step seen from the anchor, of two equally near ones the lower; 0: any angle. WCS.
OdGePoint3d atAngleStep(const OdGePoint3d& anchor, const OdGePoint3d& point, double step);

class CKvLeaderJig final : public KvEdJig {
 public:
  enum AngleConstraint { kAnyAngle, kHorizontal, k90Degrees, k45Degrees, k30Degrees, k15Degrees };
  enum Option { kAnnotation = 1, kFormat, kUndo, kFirstOption = 1 };

  explicit CKvLeaderJig(OdDbLeader& leader, int angleConstraint = kAnyAngle)
      : leader_(leader), constraint_(angleConstraint) {}

  // kNormal: the leader has the point, unless it lies on the one before. Otherwise the leader is as it was. Enter after
  // a single point is kCancel. `offersSettings`: the first point of a quick leader.
  int dragVertex(bool offersSettings = false);
  void setUndoOnly(bool on) { undoOnly_ = on; }
  const DimAssocPointRefs& picks() const { return picks_; }  // what the first point was snapped to

 private:
  int sampler() override;
  bool update() override;
  OdDbEntity* entity() const override;
  void dropTemporary();

  OdDbLeader& leader_;
  const int constraint_;
  bool undoOnly_ = false, hasTemporary_ = false;
  int given_ = 0;  // vertices before this one
  OdGePoint3d point_, anchor_;
  DimAssocPointRefs picks_;
};
