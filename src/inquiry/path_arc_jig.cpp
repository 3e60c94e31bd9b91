#include "inquiry/path_arc_jig.h"

#include "core/units.h"
#include "editor/coordinates.h"
#include "geometry/arc3d.h"
#include "geometry/measure.h"
#include "prompts/prompts.h"

namespace {

constexpr double noTurn = 1e-6;

bool isWholeTurn(double angle) { return std::abs(std::remainder(angle, Oda2PI)) < noTurn; }

}  // namespace

double sweepAlongTangent(double direction, const OdGePoint3d& from, const OdGePoint3d& to) {
  const double turn = std::remainder(kvutAngle(from, to) - direction, Oda2PI);
  return std::abs(std::sin(turn)) < noTurn ? 0 : 2 * turn;
}

double arcLength(double chord, double sweep) { return sweep ? chord * sweep / (2 * std::sin(sweep / 2)) : chord; }

PathArcJig::PathArcJig(const OdGePoint3d& start)
    : start_(start), normal_(ucsNormalVector()), point_(start), end_(start) {
  setSpecialCursorType(kRubberBand);
}

int PathArcJig::ask(Wanted wanted, const OdString& prompt, const OdString& keywords) {
  wanted_ = wanted;
  const bool offersDirection = wanted == kEndAlongTangent || wanted == kDirectionOfChord;
  setUserInputControls(kBaseElevation | kKeepLastPoint | kNoZeroAccepted | (offersDirection ? kAcceptEnter : 0));
  setDispPrompt(prompt);
  setKeywordList(keywords);
  return drag();
}

int PathArcJig::sampler() {
  if (wanted_ == kChordAtCenter) return acquireDist(value_, start_);
  if (wanted_ == kDirectionOfChord) {
    const int status = acquireAngle(value_, start_);
    value_ = angleFromXAxis(value_);
    return status;
  }
  if (wanted_ != kAngleAtCenter) {
    return acquirePoint(point_, wanted_ == kEndAroundCenter ? center : wanted_ == kEndThroughSecond ? second : start_);
  }
  const int status = acquireAngle(value_, center);
  OdString text;
  double typed = 0;  // keeps its sign
  if (status == kNormal && acquireString(text) == kNormal && kvdbRawAngToF(text, -1, typed) == RTNORM) value_ = typed;
  return status;
}

bool PathArcJig::update() {
  sweep_ = answeredSweep();
  arc_.reset();
  if (isWholeTurn(sweep_) || start_.isEqualTo(end_)) return true;
  arc_ = OdDbCurve::fromGeCurve(OdGeCircArc3d::fromBulge(start_, end_, std::tan(sweep_ / 4), normal_), normal_);
  return true;
}

void PathArcJig::turnChord(double direction) {
  wanted_ = kDirectionOfChord;
  value_ = direction;
  update();
}

double PathArcJig::answeredSweep() {
  const OdGePoint3d from = kvdbWcs2Ucs(start_);
  end_ = point_;
  switch (wanted_) {
    case kEndAlongTangent:
      return sweepAlongTangent(tangent, from, kvdbWcs2Ucs(point_));
    case kEndOfAngle:
      return std::fmod(angle, Oda2PI);
    case kCenterOfAngle:
      center = point_;
      endAroundCenter(reduceAngle(angle));
      return reduceAngle(angle);
    case kEndAroundCenter:
      value_ = (start_ - center).angleTo(point_ - center, normal_);
      endAroundCenter(value_);
      return value_;
    case kAngleAtCenter:
      endAroundCenter(reduceAngle(value_));
      return reduceAngle(value_);
    case kChordAtCenter: {
      const double sweep = sweepOver(std::abs(value_), start_.distanceTo(center), start_);
      endAroundCenter(sweep);
      return sweep;
    }
    case kEndOfRadius: {
      const double sweep = sweepOver(start_.distanceTo(point_), std::abs(radius), start_);
      return radius < 0 && sweep ? Oda2PI - sweep : sweep;
    }
    case kDirectionOfChord: {
      const double chord = 2 * std::abs(radius * std::sin(angle / 2));
      end_ = kvdbUcs2Wcs(kvutPolar(from, value_, chord));
      return std::fmod(angle, Oda2PI);
    }
    case kEndThroughSecond: {
      OdGeCircArc3d arc;
      if (!arc.set(start_, second, point_)) return 0;
      const double sweep = arc.endAng() - arc.startAng();
      return arc.normal().dotProduct(normal_) > 0 ? sweep : -sweep;
    }
  }
  return 0;
}

void PathArcJig::endAroundCenter(double sweep) { end_ = OdGePoint3d(start_).rotateBy(sweep, normal_, center); }
