#include "draw/arc_jig.h"

#include "core/units.h"
#include "editor/coordinates.h"
#include "entities/plane_image.h"
#include "geometry/arc3d.h"
#include "geometry/measure.h"
#include "geometry/plane.h"
#include "prompts/prompts.h"
#include "windows/message_loop.h"

ArxArcJig::ArxArcJig(const OdGePoint3d& from) : start(from), normal_(ucsNormalVector()) {
  preview_.setDatabaseDefaults();
  preview_.setNormal(normal_);
  setSpecialCursorType(kRubberBand);
}

int ArxArcJig::ask(Wanted wanted, const OdString& prompt, const OdString& keywords) {
  constexpr int flat = kKeepLastPoint | kBaseElevation;
  constexpr int controls[] = {
      kBaseElevation | kNoOrthoInZ | kFollowOrtho,          // third point
      flat | kNoOrthoInZ | kNoZeroAccepted | kFollowOrtho,  // end point
      flat | kFollowOrtho,                                  // angle at the centre
      flat | kNoOrthoInZ | kNoZeroAccepted | kFollowOrtho,  // chord
      flat | kNoZeroAccepted | kFollowOrtho,                // centre
      kBaseElevation | kNoOrthoInZ,                         // angle to the end
      flat | kFollowOrtho,                                  // tangent
      flat | kNoZeroAccepted | kFollowOrtho,                // radius
      flat | kNoZeroAccepted | kFollowOrtho,                // end along a tangent
  };
  wanted_ = wanted;
  setUserInputControls(controls[wanted]);
  setDispPrompt(prompt);
  setKeywordList(keywords);
  return drag();
}

int ArxArcJig::sampler() {
  switch (wanted_) {
    case kThirdPoint:
      return acquirePoint(end, second);
    case kEndPoint:
      return acquirePoint(end, center);
    case kAngleAtCenter:
      return acquireSignedAngle(center);
    case kChord:
      return acquireDist(value_, start);
    case kCenterPoint:
      return acquirePoint(center, end);
    case kAngleToEnd:
      return acquireSignedAngle(start);
    case kTangent: {
      const int status = acquireAngle(value_, start);
      if (status == kNormal) tangent = ucsXDir().rotateBy(angleFromXAxis(value_), normal_);
      return status;
    }
    case kRadius:
      return acquireDist(value_, end);
    case kTangentEnd:
      return acquirePoint(end, start);
  }
  return kCancel;
}

// For typed angles keeps the sign and discards full turns.
int ArxArcJig::acquireSignedAngle(const OdGePoint3d& from) {
  const int status = acquireAngle(value_, from);
  OdString text;
  double typed = 0;
  if (status == kNormal && acquireString(text) == kNormal && kvdbRawAngToF(text, -1, typed) == RTNORM) {
    value_ = std::fmod(typed, Oda2PI);
  }
  return status;
}

bool ArxArcJig::update() {
  sweep_ = answeredSweep();
  if (!isArc()) return true;
  if (wanted_ >= kAngleToEnd) center = OdGeCircArc3d::fromBulge(start, end, std::tan(sweep_ / 4), normal_).center();
  if (wanted_ != kThirdPoint && GetKeyState(VK_CONTROL) < 0) sweep_ -= std::copysign(Oda2PI, sweep_);
  const double angle = ecsAngle(start - center, normal_);
  preview_.setCenter(center);
  preview_.setRadius(start.distanceTo(center));
  preview_.setStartAngle(std::min(angle, angle + sweep_));
  preview_.setEndAngle(std::max(angle, angle + sweep_));
  return true;
}

double ArxArcJig::answeredSweep() {
  double sweep = value_;
  switch (wanted_) {
    case kThirdPoint:
      return sweepThroughSecond();
    case kChord:
      return sweepOfChord();
    case kRadius:
      return sweepOfRadius();
    case kTangent:
    case kTangentEnd:
      return sweepAlongTangent();
    case kEndPoint:
    case kCenterPoint:
      sweep = (start - center).angleTo(end - center, normal_);
      break;
    case kAngleAtCenter:
    case kAngleToEnd:
      break;
  }
  const bool wholeTurns = std::abs(std::remainder(sweep, Oda2PI)) < 1e-5;
  return wholeTurns || start.isEqualTo(wanted_ == kAngleToEnd ? end : center) ? 0 : sweep;
}

double ArxArcJig::sweepThroughSecond() {
  OdGeCircArc3d arc;
  if (!arc.set(start, second, end)) return 0;
  // Keep the centre in the plane: rounding errors of the three points would tilt an arc with a distant centre.
  center = OdGePlane(start, normal_).closestPointTo(arc.center());
  const double sweep = arc.endAng() - arc.startAng();
  return arc.normal().dotProduct(normal_) > 0 ? sweep : -sweep;
}

// A negative chord length selects the arc of more than 180°.
double ArxArcJig::sweepOfChord() const {
  const double sweep = sweepOver(value_, start.distanceTo(center), start);
  return sweep < 0 ? sweep + Oda2PI : sweep;
}

// A negative radius selects the arc of more than 180°.
double ArxArcJig::sweepOfRadius() const {
  const double sweep = sweepOver(start.distanceTo(end), std::abs(value_), start);
  return value_ < 0 && sweep > 0 ? Oda2PI - sweep : sweep;
}

double ArxArcJig::sweepAlongTangent() const {
  const OdGeVector3d chord = end - start;
  double turn = chord.isZeroLength() ? 0 : tangent.angleTo(chord, normal_);
  if (turn > OdaPI) turn -= Oda2PI;
  const bool straight = std::abs(turn) < 1e-7 || OdaPI - std::abs(turn) < 1e-7;
  return straight ? 0 : 2 * turn;
}

OdGePoint3d ArxArcJig::lastPoint() const { return OdGePoint3d(start).rotateBy(sweep_, normal_, center); }

OdGeVector3d ArxArcJig::lastDirection() const {
  const OdGeVector3d left = normal_.crossProduct(lastPoint() - center).normal();
  return sweep_ > 0 ? left : -left;
}
