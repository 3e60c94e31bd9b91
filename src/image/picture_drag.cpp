#include "image/picture_drag.h"

#include "editor/new_entity.h"
#include "prompts/prompts.h"

static constexpr Text askForUnit{23566,
                                 L"\nEnter units [MM/Centimeter/Meter/Kilometer/Inch/Foot/Yard/MILe/Unitless] <%s>: "};

PictureDrag::PictureDrag() : outline_(newEntity<OdDbPolyline>()) {
  for (int i = 0; i < 4; ++i) outline_->addVertexAt(i, OdGePoint2d());
  outline_->setClosed(true);
}

OdGeVector3d PictureDrag::side(bool upper) const {
  const double angle = rotation_ + (upper ? Oda2PI / 4 : 0), length = scale_ * (upper ? size_.y : size_.x);
  return (ucsXDir() * std::cos(angle) + ucsYDir() * std::sin(angle)) * length;
}

int PictureDrag::ask(Stage stage, const OdString& prompt, int controls, const OdString& keywords) {
  stage_ = stage;
  setDispPrompt(prompt);
  setUserInputControls(controls);
  setKeywordList(keywords);
  return drag();
}

bool PictureDrag::run(const TypedPlacement& typed) {
  if (typed.point) point_ = kvdbUcs2Wcs(*typed.point);
  scale_ = typed.scale.value_or(1);
  rotation_ = typed.rotation.value_or(0);
  return (typed.point || askPoint()) && (typed.scale || askScale()) && (typed.rotation || askRotation());
}

bool PictureDrag::askUnit(const OdString& now) {
  constexpr wchar_t names[] = L"MM Centimeter Meter Kilometer Inch Foot Yard MILe Unitless";
  constexpr int codes[] = {4, 5, 6, 7, 1, 2, 10, 3, 0};  // INSUNITS value for each name
  kvedInitGet(0, names);
  OdString word;
  if (kvedGetKword(formatText(askForUnit, now), word) != RTNORM) return false;
  lmutads::setVar(L"INSUNITS", codes[std::max(1, chosenKeyword(names)) - 1]);
  scale_ = 1;
  return true;
}

int PictureDrag::sampler() {
  if (stage_ == kPoint) return acquirePoint(point_);
  if (stage_ == kScale) return acquireDist(scale_, point_);
  double angle = 0;
  const int status = acquireAngle(angle, point_);
  if (status == kNormal) rotation_ = angleFromXAxis(angle);
  return status;
}

// The distance to a picked point is the picture's width.
double PictureDrag::pickedDistance(const OdGePoint3d& base, const OdGePoint3d& pick) const {
  return base.distanceTo(pick) / size_.x;
}

bool PictureDrag::update() {
  const OdGePoint3d start = point_ + side(false) * (least_.x / size_.x) + side(true) * (least_.y / size_.y);
  const OdGePoint3d corners[] = {start, start + side(false), start + side(false) + side(true), start + side(true)};
  for (int i = 0; i < 4; ++i) {
    const OdGePoint3d corner = kvdbWcs2Ecs(corners[i], outline_->normal());
    outline_->setElevation(corner.z);
    outline_->setPointAt(i, {corner.x, corner.y});
  }
  return true;
}
