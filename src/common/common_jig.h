// The bases of the drags that commands write. A derived drag sets the fields; the settings are applied before each
// value.
#pragma once
#include "editor/jig.h"

class OdDbEntity;

// For drags with a sampler of their own, which starts with applyInputSettings().
class AcEdJigEx : public KvEdJig {
 public:
  void setKeywords(const OdString& keywords) { keywords_ = keywords; }
  void setRubberBandCursor() { cursor_ = kRubberBand; }
  void setInputControls(int controls) { controls_ = controls; }

 protected:
  void applyInputSettings() {
    if (!keywords_.empty()) setKeywordList(keywords_);
    setSpecialCursorType(cursor_);
    setUserInputControls(controls_);
  }

 private:
  OdString keywords_;
  int controls_ = 0, cursor_ = kCrosshair;
};

// For drags that ask for one kind of value at a time: they write `update` and the prompts in `run`.
class CKvCommonJig : public KvEdJig {
 public:
  enum AcquireMode { kPoint = 0, kDistance = 1, kAngle = 2, kString = 3 };

  void setKeywords(const OdString& keywords) { keywords_ = keywords; }
  void setInputControls(int controls) { controls_ = controls; }
  void setCursorType(int type) { cursor_ = type; }
  void setAcquireMode(AcquireMode mode) { mode_ = mode; }
  void setBasePointMode(bool on);  // values are taken from the base point, with a rubber band
  virtual HostStatus run() = 0;    // all prompts, to the end

 protected:
  int sampler() override;
  OdDbEntity* entity() const override { return entity_; }
  void applyInputSettings();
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
  OdString keywords_;
  int controls_ = 0, cursor_ = kDefaultCursor;
  AcquireMode mode_ = kPoint;
  bool useBasePoint_ = false;
};
