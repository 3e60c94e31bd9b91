// Base classes of older drags. New code should derive from KvEdJig or use FollowingDrag.
#pragma once
#include "editor/jig.h"

class OdDbEntity;

class AcEdJigEx : public KvEdJig {
 public:
  AcEdJigEx() { setSpecialCursorType(kCrosshair); }
  void setKeywords(const OdString& keywords) { setKeywordList(keywords); }
  void setRubberBandCursor() { setSpecialCursorType(kRubberBand); }
  void setInputControls(int controls) { setUserInputControls(controls); }
};

// For drags that ask for one value at a time. Subclasses implement `update`, and the prompts in `run`.
class CKvCommonJig : public KvEdJig {
 public:
  enum AcquireMode { kPoint = 0, kDistance = 1, kAngle = 2, kString = 3 };

  void setKeywords(const OdString& keywords) { setKeywordList(keywords); }
  void setInputControls(int controls) { setUserInputControls(controls); }
  void setCursorType(int type) { setSpecialCursorType(type); }
  void setAcquireMode(AcquireMode mode) { mode_ = mode; }
  void setBasePointMode(bool on);  // measure values from the base point and show a rubber band
  virtual HostStatus run() = 0;    // runs all prompts

 protected:
  int sampler() override;
  OdDbEntity* entity() const override { return entity_; }
  // Return kNoChange if the value is the same as before.
  virtual int acquirePointInput();
  virtual int acquireDistInput();
  virtual int acquireAngleInput();
  virtual int acquireStringInput();

  OdDbEntity* entity_ = nullptr;          // owned by the subclass
  OdGePoint3d basePoint_, currentPoint_;  // WCS
  double currentDistance_ = 0, currentAngle_ = 0;
  OdString currentString_;

 private:
  AcquireMode mode_ = kPoint;
  bool useBasePoint_ = false;
};
