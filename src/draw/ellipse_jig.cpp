#include "draw/ellipse_jig.h"

#include "core/units.h"
#include "core/variables.h"
#include "editor/coordinates.h"
#include "prompts/prompts.h"

CKvEllipseCmdJig::CKvEllipseCmdJig() : normal_(ucsNormalVector()) { preview_.setDatabaseDefaults(); }

int CKvEllipseCmdJig::ask(Step step, const OdString& prompt, const OdString& keywords) {
  const bool length = step == kOtherAxis || step == kRadius || step == kDiameter;
  const bool included = step == kIncludedAngle || step == kIncludedParam;
  step_ = step;
  setUserInputControls(kFollowOrtho | kBaseElevation | (length ? kNoZeroAccepted | kNoNegativeAccepted : 0) |
                       (included ? kAcceptEnter : 0));
  setDispPrompt(prompt);
  setKeywordList(keywords);
  return drag();
}

int CKvEllipseCmdJig::sampler() {
  switch (step_) {
    case kAxisEnd:
      return acquirePoint(axisEnd, center);
    case kOtherEnd: {
      OdGePoint3d other;
      const int status = acquirePoint(other, axisEnd);
      if (status == kNormal) center = lerp(axisEnd, other, 0.5);
      return status;
    }
    case kOtherAxis:
    case kRadius:
    case kDiameter:
      return acquireDist(value_, center);
    case kRotation:
      return acquireAngle(value_, center);
    case kIncludedAngle:
    case kIncludedParam: {
      const int status = acquireAngle(value_, center);
      if (status == kNull) value_ = OdaPI;
      return status == kNull ? int(kNormal) : status;
    }
    default: {
      const int status = acquireAngle(value_, center);
      if (status == kNormal) value_ = angleFromXAxis(value_);
      return status;
    }
  }
}

// The start and the end of an arc are measured from the major axis.
double CKvEllipseCmdJig::pickedAngle(double direction) const {
  const bool isOnEllipse = step_ >= kStartAngle && step_ <= kEndParam;
  return isOnEllipse ? reduceAngle(direction + preview_.majorAxis().angleTo(ucsXDir(), normal_)) : direction;
}

bool CKvEllipseCmdJig::update() {
  const OdGeVector3d axis = axisEnd - center;
  switch (step_) {
    case kAxisEnd:
    case kOtherEnd:
      break;
    case kOtherAxis:
      setAxes(axis, value_);
      break;
    case kRotation:
      setAxes(axis, std::abs(std::cos(value_)) * axis.length());
      break;
    case kRadius:
      setIsometricCircle(value_);
      break;
    case kDiameter:
      setIsometricCircle(value_ / 2);
      break;
    case kStartAngle:
      preview_.set(center, normal_, OdGeVector3d(preview_.majorAxis()), ratio_, value_, value_ + Oda2PI);
      break;
    case kStartParam:
      preview_.setParametric(center, normal_, OdGeVector3d(preview_.majorAxis()), ratio_, value_, value_ + Oda2PI);
      break;
    case kEndAngle:
    case kEndParam:
      endAt(value_, step_ == kEndParam);
      break;
    case kIncludedAngle:
      endAt(preview_.startAngle() + value_, false);
      break;
    case kIncludedParam:
      endAt(preview_.startParam() + value_, true);
  }
  return true;
}

// Sets both axes; the longer one becomes the major axis.
void CKvEllipseCmdJig::setAxes(const OdGeVector3d& first, double other) {
  const double length = first.length();
  const bool turned = other > length;
  const OdGeVector3d major = turned ? normal_.crossProduct(first).normal() * other : first;
  const double ratio = turned ? length / other : other / length;
  ratio_ = length > 0 && preview_.set(center, normal_, major, ratio) == eOk ? ratio : 0;
}

// A circle on the left, top or right isometric plane.
void CKvEllipseCmdJig::setIsometricCircle(double radius) {
  constexpr double directions[] = {5 * OdaPI / 3, OdaPI, 4 * OdaPI / 3};
  const double direction = directions[shortVariable(L"SNAPISOPAIR")];
  const OdGeVector3d major = ucsXDir().rotateBy(direction, normal_) * (std::sqrt(1.5) * radius);
  axisEnd = center + major;
  setAxes(major, major.length() / std::sqrt(3.0));
}

// An end equal to the start means a full ellipse.
void CKvEllipseCmdJig::endAt(double end, bool asParam) {
  const double start = asParam ? preview_.startParam() : preview_.startAngle();
  if (std::abs(std::remainder(end - start, Oda2PI)) < 1e-5) end = start + Oda2PI;
  if (asParam) {
    preview_.setEndParam(end);
  } else {
    preview_.setEndAngle(end);
  }
}
