// Bases of older drags. New ones derive from KvEdJig, or need no class at all: following_drag.h.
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

// For drags that ask for one kind of value at a time: they write `update` and the prompts in `run`.
class CKvCommonJig : public KvEdJig {
 public:
  enum AcquireMode { kPoint = 0, kDistance = 1, kAngle = 2, kString = 3 };

  void setKeywords(const OdString& keywords) { setKeywordList(keywords); }
  void setInputControls(int controls) { setUserInputControls(controls); }
  void setCursorType(int type) { setSpecialCursorType(type); }
  void setAcquireMode(AcquireMode mode) { mode_ = mode; }
  void setBasePointMode(bool on);  // values are taken from the base point, with a rubber band
  virtual HostStatus run() = 0;    // all prompts, to the end

 protected:
  int sampler() override;
  OdDbEntity* entity() const override { return entity_; }
  // kNoChange when the value is the one before.
  virtual int acquirePointInput();
  virtual int acquireDistInput();
  virtual int acquireAngleInput();
  virtual int acquireStringInput();

  OdDbEntity* entity_ = nullptr;          // the derived drag owns it
  OdGePoint3d basePoint_, currentPoint_;  // WCS
  double currentDistance_ = 0, currentAngle_ = 0;
  OdString currentString_;

 private:
  AcquireMode mode_ = kPoint;
  bool useBasePoint_ = false;
};
