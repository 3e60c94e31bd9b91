// KvEdJig: dragging with a preview that follows the cursor until the prompt is answered.
//
//   class RadiusJig : public KvEdJig {
//     int sampler() override { setDispPrompt(…); return acquireDist(radius, center); }
//     bool update() override { circle.setRadius(radius); return true; }
//     OdDbEntity* entity() const override { return &circle; }
//   };
//
// For each mouse move and for the final answer, `sampler` is called, then `update`, then the entity is drawn.
#pragma once
#include "core/resbuf.h"
#include "database/id.h"

class Drag;  // internal state of a running drag
class OdDbEntity;

class KvEdJig {
 public:
  // A status above 0 is the 1-based position of the chosen keyword, counting placeholders.
  enum DragStatus { kNormal = 0, kNull = -1, kOther = -3, kCancel = -4, kNoChange = -6 };
  enum UserInputControls {
    kFollowOrtho = 0x1,
    kAcceptEnter = 0x2,
    kKeepLastPoint = 0x8,
    kNoLimitsCheck = 0x10,
    kNoZeroAccepted = 0x20,
    kNoNegativeAccepted = 0x40,
    kAccept3dPoints = 0x80,  // otherwise points are projected to the UCS plane at ELEVATION
    kAnyBlankEnds = 0x200,
    kAcceptOtherText = 0x800,
    kNoOrthoInZ = 0x2000,
    // Project to the plane through the base point; with kAccept3dPoints, only if no object snap applies.
    kBaseElevation = 0x8000,
  };
  enum CursorType { kDefaultCursor = -1, kCrosshair = 0, kRubberBand = 2, kNoBaseCursor = 11 };

  KvEdJig() = default;
  KvEdJig(const KvEdJig&) = delete;
  virtual ~KvEdJig() = default;

  // Runs the drag. On return the members of the jig contain the accepted values.
  int drag();

  void setDispPrompt(const OdString& text) { prompt_ = text; }
  template <class... A>
  void setDispPrompt(std::wstring_view pattern, const A&... arguments) {
    prompt_ = formatText(pattern, arguments...);
  }
  const OdString& dispPrompt() const { return prompt_; }
  void setKeywordList(const OdString& keywords) { keywords_ = keywords; }  // valid until changed
  const OdString& keywordList() const { return keywords_; }
  void setUserInputControls(int controls) { controls_ = controls; }
  int userInputControls() const { return controls_; }
  void setSpecialCursorType(int type) { cursor_ = type; }

  // Called inside `sampler`, these return values for the current event. Elsewhere, each call is a complete prompt.
  int acquirePoint(OdGePoint3d& point);  // WCS
  int acquirePoint(OdGePoint3d& point, const OdGePoint3d& base);
  int acquireDist(double& distance);
  int acquireDist(double& distance, const OdGePoint3d& base);
  int acquireAngle(double& angle);  // relative to ANGBASE
  int acquireAngle(double& angle, const OdGePoint3d& base);
  // Also reports how the value was given: picked with the mouse, or typed (then `point` is unchanged).
  virtual int acquireDistEx(double& distance, const OdGePoint3d& base, OdGePoint3d& point, bool& picked);
  virtual int acquireAngleEx(double& angle, const OdGePoint3d& base);
  // The text typed at the last prompt; empty after a pick. If a sampler calls only this, the prompt accepts text.
  int acquireString(OdString& text);

  // Adds a copy of the entity to the current space.
  OdDbObjectId append();

 protected:
  bool isMouseMoved() const;  // since the current prompt appeared
  // The distance or angle that a picked point results in. Dynamic input shows it, too.
  virtual double pickedDistance(const OdGePoint3d& base, const OdGePoint3d& pick) const;  // WCS
  virtual double pickedAngle(double direction) const { return direction; }                // from the UCS X axis
  virtual int sampler() { return kCancel; }
  virtual bool update() { return true; }
  virtual OdDbEntity* entity() const { return nullptr; }

 private:
  friend class Drag;
  template <class Acquire>
  int ask(Acquire acquire);  // inside `sampler` evaluates the current event, elsewhere runs a prompt
  int acquirePoint(OdGePoint3d& point, const OdGePoint3d* base);
  int acquireDist(double& distance, const OdGePoint3d* base);
  int acquireAngle(double& angle, const OdGePoint3d* base);

  OdString prompt_, keywords_;
  int controls_ = 0, cursor_ = kDefaultCursor;
  Drag* drag_ = nullptr;
};
