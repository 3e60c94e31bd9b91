#include "image/image_placement.h"

#include "app/new_entity.h"
#include "core/units.h"
#include "prompts/number_text.h"
#include "prompts/prompts.h"
#include "windows/resources.h"

static constexpr Text askInsertion{23561, L"\n指定插入点 <0,0>: "}, askTurn{23565, L"\n指定旋转角 <0>: "};
static constexpr Text askFactorOrUnit{23562, L"\n指定缩放比例因子或 [单位(U)] <1>: "};
static constexpr Text askFactor{23563, L"\n指定缩放比例因子 <1>: "};
static constexpr Text usualSize{23567, L"\n基本图像大小: 宽: %s，高: %s，%s"};
static constexpr Text askUnit{
    23566, L"\n输入单位 [毫米(MM)/厘米(C)/米(M)/千米(K)/英寸(I)/英尺(F)/码(Y)/英里(MIL)/无单位(U)] <%s>: "};
static constexpr wchar_t unitNames[] =
    L"MM Centimeter Meter Kilometer Inch Foot Yard MILe Unitless _MM Centimeter Meter Kilometer Inch Foot Yard MILe "
    L"Unitless";
static constexpr int unitCodes[] = {4, 5, 6, 7, 1, 2, 10, 3, 0};  // of those names

ImagePlacement::ImagePlacement(const OdGePoint2d& pixels, const OdGePoint2d& pixelSize)
    : pixels_(pixels), pixelSize_(pixelSize), outline_(newEntity<OdDbPolyline>()) {
  for (int i = 0; i < 4; ++i) outline_->addVertexAt(i, OdGePoint2d());
  outline_->setClosed(true);
  measure();
}

// Without units on either side it is one wide.
void ImagePlacement::measure() {
  constexpr int millimeters = 4;
  size_ = {1, pixels_.y / pixels_.x};
  if (pixelSize_.x <= 0 || !shortVariable(L"INSUNITS")) return;
  const double unit = kvedGetUnitsConversion(millimeters);
  size_ = {pixels_.x * pixelSize_.x * unit, pixels_.y * pixelSize_.y * unit};
}

OdGeVector3d ImagePlacement::side(bool upper) const {
  const double angle = rotation_ + (upper ? M_PI / 2 : 0), length = scale_ * (upper ? size_.y : size_.x);
  return (ucsXDir() * std::cos(angle) + ucsYDir() * std::sin(angle)) * length;
}

void ImagePlacement::showOutline() {
  const OdGePoint3d corners[] = {point_, point_ + side(false), point_ + side(false) + side(true), point_ + side(true)};
  for (int i = 0; i < 4; ++i) {
    const OdGePoint3d corner = kvdbWcs2Ecs(corners[i], outline_->normal());
    outline_->setElevation(corner.z);
    outline_->setPointAt(i, {corner.x, corner.y});
  }
}

int ImagePlacement::sampler() {
  if (stage_ == kPoint) return acquirePoint(point_);
  if (stage_ == kRotation) return acquireAngle(rotation_, point_);
  double value = 0;
  OdGePoint3d at;
  bool isPicked = false;
  const int status = acquireDistEx(value, point_, at, isPicked);
  if (status == kNormal && value > 1e-11) scale_ = isPicked ? value / size_.x : value;  // picked: so wide
  return status;
}

bool ImagePlacement::run() { return askPoint() && askScale() && askRotation(); }

bool ImagePlacement::askPoint() {
  setDispPrompt(askInsertion);
  setUserInputControls(kAcceptEnter | kAccept3dPoints);
  int status;
  do status = drag();
  while (status != kNormal && status != kNull && status != kCancel);
  if (status == kNull) point_ = kvdbUcs2Wcs(OdGePoint3d(0, 0, realVariable(L"ELEVATION")));
  return status != kCancel;
}

bool ImagePlacement::askScale() {
  stage_ = kScale;
  const bool hasUnits = pixelSize_.x > 0;
  for (;;) {
    kvutPrintf(usualSize, formatText(L"%g", size_.x), formatText(L"%g", size_.y),
               kvedGetUnitsValueString(shortVariable(L"INSUNITS")));
    setDispPrompt(hasUnits ? askFactorOrUnit : askFactor);
    setKeywordList(hasUnits ? L"Unit _Unit" : L"");
    setUserInputControls(kAcceptEnter | kNoZeroAccepted | kNoNegativeAccepted);
    const int status = drag();
    if (status == kNull) scale_ = 1;
    if (status == kNormal || status == kNull) return true;
    if (status == kCancel) return false;
    if (status == 1) askUnits();
  }
}

void ImagePlacement::askUnits() {
  kvedInitGet(0, unitNames);
  OdString word;
  if (kvedGetKword(formatText(askUnit, kvedGetUnitsValueString(shortVariable(L"INSUNITS"))), word) != RTNORM) return;
  setVariable(L"INSUNITS", OdResBuf(RTSHORT, unitCodes[std::max(1, chosenKeyword(unitNames)) - 1]));
  scale_ = 1;
  measure();
}

bool ImagePlacement::askRotation() {
  stage_ = kRotation;
  setDispPrompt(askTurn);
  setKeywordList({});
  setUserInputControls(kAcceptEnter);
  int status;
  do status = drag();
  while (status != kNormal && status != kNull && status != kCancel);
  if (status == kNull) rotation_ = 0;
  return status != kCancel;
}
