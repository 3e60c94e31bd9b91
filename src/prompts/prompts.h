// Prompts shared by many commands.
#pragma once
#include "editor/input.h"
#include "editor/jig.h"
#include "editor/monitors.h"
#include "editor/refusal.h"

class KvApDocument;

// Like kvedGetPoint, but returns WCS. Options are set with kvedInitGet.
HostStatus askPoint(const OdString& prompt, OdGePoint3d& point);
// With a rubber band; base in WCS.
HostStatus askPoint(const OdGePoint3d& base, const OdString& prompt, OdGePoint3d& point);
// Repeats until the point differs from the base; prints `isSame` if it doesn't. Enter is not accepted.
HostStatus askOtherPoint(const OdGePoint3d& base, const OdString& prompt, const OdString& isSame, OdGePoint3d& point);

// Repeats the question until the answer is yes or no. Enter returns the default, Esc RTCAN. Appends "[Yes/No] <No>: "
// if the question contains no default.
HostStatus askYesNo(const OdString& question, bool defaultIsYes, bool& yes);
// Call before writing a file whose name was typed: asks whether to replace an existing file. RTNORM: write it (also if
// it doesn't exist), RTREJ: the user wants to keep it.
HostStatus askToReplace(const OdString& file);
// Asks for a point (WCS) with a drag. The default prompt is "Specify a point". RTKWORD: a keyword was chosen.
HostStatus getPointByJig(const OdGePoint3d* base, const OdString& prompt, const OdString& keywords, OdGePoint3d& point,
                         bool noLimitsCheck = false);
inline HostStatus getPointSimple(const OdString& prompt, OdGePoint3d& point) {
  return getPointByJig(nullptr, prompt, {}, point);
}
// In radians. ANGBASE isn't applied to typed angles.
HostStatus getRawAngle(const OdGePoint3d* base, const OdString& prompt, double& angle);
HostStatus getRawAngleTyped(const OdString& prompt, double& angle, bool& typed);
// Rotation angle, counter-clockwise. A typed angle is interpreted according to ANGDIR, and keeps its sign and full
// turns.
HostStatus getTurn(const OdGePoint3d* base, const OdString& prompt, double& angle);
// Asks whether the angle is positive or negative, then for the angle.
HostStatus promptPositiveNegative(const OdGePoint3d* base, const OdString& prompt, double& angle);
// If a negative angle was typed at the last prompt, returns that instead of `angle`. With `direction`, returns the sign
// there and the angle as a positive value within one turn.
double acquireJigAngleString(double angle, double* direction = nullptr);
// The text typed at the last prompt.
inline HostStatus acquireStringByJig(OdString& text) {
  return KvEdJig().acquireString(text) == KvEdJig::kNormal ? RTNORM : RTERROR;
}
// Converts an angle relative to ANGBASE and ANGDIR, as returned by drags, to one from the X axis.
double angleFromXAxis(double angle);

// Selects a single object with a click; objects on locked layers are rejected. RTCAN if nothing was selected. Point and
// direction of view are in WCS; `marker` identifies the part of the object.
HostStatus pickSingleEntity(OdDbObjectId& id, OdGePoint3d& pickPoint, int64_t& marker, const OdString& prompt);
HostStatus pickSingleEntityWithDir(OdDbObjectId& id, OdGePoint3d& pickPoint, OdGeVector3d& pickDirection,
                                   int64_t& marker, const OdString& prompt);
bool isErrnoPickFailed();  // there was no object at the last picked point

// Records how the next point is given. Create it on the stack around a single prompt.
class CKvEdFunEx final : public KvEdInputContextReactor {
 public:
  CKvEdFunEx();
  ~CKvEdFunEx() override;
  CKvEdFunEx(const CKvEdFunEx&) = delete;
  bool isKeywordCaptured() const { return typed_; }  // a keyword or any other text was typed
  OdString getInputString() const { return typed_ ? text_ : OdString(); }
  void capturedTextToRawAngle(double& angle) const;

  // Also records picked points. Without this, the functions below return RTREJ.
  void setCapturePoint(bool on) { capturePoint_ = on; }
  HostStatus getCapturedPoint(OdGePoint3d& ucsPoint) const;
  HostStatus setLastPointFromCapture() const;  // sets LASTPOINT

 private:
  void endGetPoint(HostStatus status, const OdGePoint3d& point, const OdString& text) override;

  KvApDocument* const document_;
  bool typed_ = false, capturePoint_ = false;
  OdString text_;
  OdGePoint3d point_;  // UCS
};
