// Patterns and gradients of hatches.
#include "annotation/hatch_data.h"
#include "database/database.h"

// ---- Pattern ----

static bool isMetric(const OdDbHatch& hatch) {
  // A hatch outside a drawing goes by the working one; without either, metric applies.
  const OdDbDatabase* drawing = hatch.database() ? hatch.database() : workingDatabase();
  return !drawing || drawing->measurement() != 0;
}

// Both steps keep the origin fixed, and uniform scaling commutes with rotation, so their order
// doesn't matter.
static OdGeMatrix3d turnAndScaleAbout(const OdGePoint2d& origin, double turn, double scale) {
  const OdGePoint3d center(origin);
  return OdGeMatrix3d::rotation(turn, OdGeVector3d::kZAxis, center) * OdGeMatrix3d::scaling(scale, center);
}

// The stored lines can be shared by several hatches, so the placement of this one is applied to
// copies.
std::vector<HatchFamily> OdDbHatch::families() const {
  std::vector<HatchFamily> drawn;
  for (int i = 0; i < numPatternDefinitions(); ++i) drawn.push_back((*families_)[i].transformed(familiesToPlane_));
  return drawn;
}

// Rebuilds lines and placement from the definition, discarding earlier adjustments to the matrix.
// patternType_ must be set before the call. If it returns false, nothing has changed.
bool OdDbHatch::layPattern(std::wstring_view name) {
  if (patternType_ == kUserDefined) {
    std::vector<HatchFamily> families{{0, {}, {0, patternSpace_}, {}}};
    // For a space of 5, the first family steps by (0, 5) and this one, turned by 90°, by (-5, 0).
    if (patternDouble_) families.push_back({OdaPI2, {}, {-patternSpace_, 0}, {}});
    families_ = std::make_shared<std::vector<HatchFamily>>(std::move(families));
  } else {
    auto pattern = findHatchPattern(name, isMetric(*this), database());
    if (!pattern || pattern->families->empty()) return false;
    patternName_ = pattern->name;
    families_ = pattern->families;
  }
  // The translation applies first. With origin (10, 0), a turn of 90° and scale 2, the pattern's
  // point (1, 0) moves to (11, 0), is scaled to (12, 0) and ends at (10, 2). The space of
  // user-defined lines is already a final distance, so their scale is left out.
  familiesToPlane_ = turnAndScaleAbout(originPoint(), patternAngle_, patternType_ == kUserDefined ? 1 : patternScale_) *
                     OdGeMatrix3d::translation(OdGeVector3d(originPoint().asVector()));
  solid_ = false;
  lines_.reset();
  return true;
}

OdResult OdDbHatch::setPattern(PatternType type, const OdString& name) {
  assertWriteEnabled();
  // SOLID has no line families, so it needs no lookup. A user-defined pattern may bear this name
  // and still gets lines.
  if (type != kUserDefined && equalNoCase(name, L"SOLID")) {
    patternType_ = type;
    patternName_ = L"SOLID";
    families_.reset();
    solid_ = true;
    lines_.reset();
    return eOk;
  }
  // Keeps existing lines, as the pattern file may be missing here or have changed.
  const bool hasLines = families_ && patternType_ != kUserDefined && equalNoCase(name, patternName_);
  // layPattern depends on the type, so it is set first and put back if the pattern isn't found.
  PatternType before = std::exchange(patternType_, type);
  if (hasLines && type != kUserDefined) return eOk;
  if (!layPattern(name)) {
    patternType_ = before;
    return eKeyNotFound;
  }
  // layPattern doesn't touch the name of user-defined patterns.
  if (type == kUserDefined) patternName_ = name;
  return eOk;
}

void OdDbHatch::copyPattern(const OdDbHatch& from) {
  assertWriteEnabled();
  patternType_ = from.patternType_;
  patternName_ = from.patternName_;
  solid_ = from.solid_;
  patternScale_ = from.patternScale_;
  patternAngle_ = from.patternAngle_;
  patternSpace_ = from.patternSpace_;
  patternDouble_ = from.patternDouble_;
  families_ = from.families_;
  lines_.reset();
  // This hatch keeps its own origin, so the lines move by the difference: from (0, 0) to (5, 0),
  // they shift 5 to the right.
  familiesToPlane_ =
      OdGeMatrix3d::translation(OdGeVector3d(originPoint() - from.originPoint())) * from.familiesToPlane_;
}

// Transforms the existing lines, as the pattern file may be missing on this computer.
void OdDbHatch::turnAndScale(double turn, double scale) {
  patternAngle_ = reduceAngle(patternAngle_ + turn);
  patternScale_ *= scale;
  // Multiplying from the left applies the change after the current placement, so the lines turn
  // and grow about the origin as drawn.
  familiesToPlane_.preMultBy(turnAndScaleAbout(originPoint(), turn, scale));
  lines_.reset();
}
OdResult OdDbHatch::setPatternScale(double scale) {
  // Refuses NaN too. A scale of zero would collapse the lines and become a divisor in the next
  // call.
  if (!(scale > 0)) return eInvalidInput;
  assertWriteEnabled();
  // User-defined lines depend on their space alone, so the scale is just stored. Otherwise, going
  // from 2 to 3 enlarges the existing lines by 1.5.
  if (patternType_ == kUserDefined)
    patternScale_ = scale;
  else
    turnAndScale(0, scale / patternScale_);
  return eOk;
}
OdResult OdDbHatch::setPatternAngle(double angle) {
  assertWriteEnabled();
  // Turns by the difference: from 30° to 45°, the lines turn by 15°.
  turnAndScale(angle - patternAngle_, 1);
  return eOk;
}
OdResult OdDbHatch::setPatternSpace(double space) {
  if (!(space > 0)) return eInvalidInput;
  assertWriteEnabled();
  patternSpace_ = space;
  // Other types just keep the value until the pattern becomes user-defined. The name isn't used
  // for these lines, so it can be empty.
  if (patternType_ == kUserDefined) layPattern({});
  return eOk;
}
OdResult OdDbHatch::setPatternDouble(bool on) {
  assertWriteEnabled();
  patternDouble_ = on;
  if (patternType_ == kUserDefined) layPattern({});
  return eOk;
}
// Files store the origin in extended data; the pattern lines already include it.
OdGePoint2d OdDbHatch::originPoint() const {
  // The first point in the data counts; without one, the origin is (0, 0).
  for (const OdResBuf& item : xData(L"ACAD")) {
    if (item.type == 1010) return item.point().convert2d();
  }
  return {};
}
void OdDbHatch::storeOrigin(OdGePoint2d origin) {
  // Avoids adding extended data for the default origin. If there is some already, it is replaced,
  // or the old origin would remain.
  const bool isUsual = origin == OdGePoint2d::kOrigin && xData(L"ACAD").empty();
  if (!isUsual) setXData({{1001, L"ACAD"}, {1010, OdGePoint3d(origin)}});
}
OdResult OdDbHatch::setOriginPoint(OdGePoint2d origin) {
  assertWriteEnabled();
  // Must come before storeOrigin, since originPoint still has to return the old origin here.
  familiesToPlane_.preMultBy(OdGeMatrix3d::translation(OdGeVector3d(origin - originPoint())));
  storeOrigin(origin);
  lines_.reset();
  return eOk;
}

int OdDbHatch::numPatternDefinitions() const { return families_ ? int(families_->size()) : 0; }
// Hatches that got their lines through copyPattern return the same address until one of them
// changes its pattern. Null if there are no lines.
const void* OdDbHatch::sharedPattern() const { return families_.get(); }
size_t OdDbHatch::patternSize() const {
  size_t size = 0;
  if (families_)
    for (const HatchFamily& family : *families_) size += (7 + family.dashes.size()) * sizeof(double);
  return size;
}
OdResult OdDbHatch::getPatternDefinitionAt(int i, double& angle, double& baseX, double& baseY, double& offsetX,
                                           double& offsetY, OdGeDoubleArray& dashes) const {
  // Without families the count is 0, so this check also guards the dereferencing below.
  if (i < 0 || i >= numPatternDefinitions()) return eInvalidIndex;
  const HatchFamily family = (*families_)[i].transformed(familiesToPlane_);
  angle = family.angle;
  baseX = family.base.x;
  baseY = family.base.y;
  offsetX = family.offset.x;
  offsetY = family.offset.y;
  dashes = family.dashes;
  return eOk;
}

// ---- Gradient ----

OdResult OdDbHatch::changeGradient(const std::function<void(Gradient&)>& set) {
  assertWriteEnabled();
  // Changes a copy and then swaps it in, so whoever still holds the old gradient doesn't see the
  // change. Without a gradient, the defaults are the starting point.
  auto changed = gradient_ ? std::make_shared<Gradient>(*gradient_) : std::make_shared<Gradient>();
  set(*changed);
  gradient_ = std::move(changed);
  // A gradient counts as a solid fill, so using any gradient setter removes the pattern lines.
  solid_ = true;
  patternName_ = L"SOLID";
  families_.reset();
  lines_.reset();
  return eOk;
}
OdResult OdDbHatch::setHatchObjectType(ObjectType type) {
  // The empty change keeps an existing gradient or creates a default one.
  if (type == kGradientObject) return changeGradient([](Gradient&) {});
  assertWriteEnabled();
  // The fill stays solid; the earlier pattern doesn't come back.
  gradient_.reset();
  return eOk;
}
OdResult OdDbHatch::setGradient(int, const OdString& name) {
  static constexpr std::wstring_view names[] = {L"LINEAR",       L"CYLINDER",         L"INVCYLINDER",
                                                L"SPHERICAL",    L"HEMISPHERICAL",    L"CURVED",
                                                L"INVSPHERICAL", L"INVHEMISPHERICAL", L"INVCURVED"};
  // Stores the spelling from the table, so "linear" becomes "LINEAR". Unknown names leave the
  // hatch unchanged.
  for (std::wstring_view known : names) {
    if (equalNoCase(known, name)) return changeGradient([&](Gradient& gradient) { gradient.name = known; });
  }
  return eInvalidInput;
}
OdResult OdDbHatch::setGradientAngle(double angle) {
  return changeGradient([&](Gradient& gradient) { gradient.angle = angle; });
}
OdResult OdDbHatch::setGradientShift(double shift) {
  return changeGradient([&](Gradient& gradient) { gradient.shift = std::clamp(shift, 0.0, 1.0); });
}
OdResult OdDbHatch::setGradientOneColorMode(bool on) {
  return changeGradient([&](Gradient& gradient) { gradient.isOneColor = on; });
}
OdResult OdDbHatch::setShadeTintValue(double value) {
  return changeGradient([&](Gradient& gradient) { gradient.tint = std::clamp(value, 0.0, 1.0); });
}
OdResult OdDbHatch::setGradientColors(const OdArray<OdCmColor>& colors, const OdGeDoubleArray& positions) {
  // Each color needs its position, and a transition needs at least two colors.
  if (colors.size() < 2 || colors.size() != positions.size()) return eInvalidInput;
  return changeGradient([&](Gradient& gradient) {
    gradient.colors.clear();
    for (size_t i = 0; i < colors.size(); ++i) gradient.colors.push_back({positions[i], colors[i]});
  });
}
OdResult OdDbHatch::getGradientColors(OdArray<OdCmColor>& colors, OdGeDoubleArray& positions) const {
  // The arrays stay untouched here. A gradient whose colors were never set gives empty arrays and
  // eOk instead.
  if (!gradient_) return eNotApplicable;
  colors.clear();
  positions.clear();
  for (const auto& [position, color] : gradient_->colors) {
    positions.push_back(position);
    colors.push_back(color);
  }
  return eOk;
}
OdString OdDbHatch::gradientName() const { return gradient_ ? gradient_->name : OdString(); }
double OdDbHatch::gradientAngle() const { return gradient_ ? gradient_->angle : 0; }
double OdDbHatch::gradientShift() const { return gradient_ ? gradient_->shift : 0; }
bool OdDbHatch::gradientOneColorMode() const { return gradient_ && gradient_->isOneColor; }
double OdDbHatch::shadeTintValue() const { return gradient_ ? gradient_->tint : 0; }
