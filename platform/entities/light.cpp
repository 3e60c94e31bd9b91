/*
 * Holds a light in a drawing: checks changes to its properties, turns them into a LightSource for
 * rendering, draws its symbol and stores it. Setters that check their input refuse a bad value
 * with an error and keep the old one, and reading relies on that. Properties are stored in two
 * places, the DXF groups in storedValues() and name and value pairs in extended data from
 * ownValues(). The groups must be read first: they describe a web light as a point light, and the
 * extended data then changes its type. source() combines the lamp's colour, the filter colour and
 * the candela value.
 */
#include "entities/light.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>

#include "core/color.h"
#include "core/units.h"
#include "core/variables.h"
#include "database/database.h"
#include "database/extended_data.h"
#include "database/stored_values.h"
#include "database/symbol_tables.h"
#include "entities/facts.h"
#include "entities/photometry.h"
#include "graphics/context.h"
#include "graphics/draw.h"
#include "graphics/light_source.h"
#include "graphics/view.h"

ODRX_DEFINE(OdDbLight, OdDbEntity, L"LIGHT", L"SCENEOE", 1025)

namespace {

// Extended data for properties that have no DXF group.
constexpr wchar_t ownApplication[] = L"TARN_LIGHT";
// A full angle from edge to edge, so at most 80 degrees from the axis.
constexpr double widestCone = 160 * OdaPI / 180;
// In kelvin, indexed by lampPreset_. The index is what gets stored, so reordering the entries
// would change the lamps in existing drawings.
constexpr double presetTemperatures[OdDbLight::presets] = {6500, 4000, 4200, 3500, 6300, 2800, 6000,
                                                           3000, 3200, 4200, 5700, 4000, 2100, 1800};

bool isAmong(int value, std::initializer_list<int> allowed) {
  return std::find(allowed.begin(), allowed.end(), value) != allowed.end();
}

// Colour of a black body at this temperature, by a common polynomial approximation.
void glow(double kelvin, double& red, double& green, double& blue) {
  // The formulas work in hundreds of kelvin and switch at 66. For 6500 K, t is 65: red is 1, green
  // about 0.996 and blue about 0.981.
  const double t = kelvin / 100;
  red = t <= 66 ? 1 : 329.698727446 * std::pow(t - 60, -0.1332047592) / 255;
  green = t <= 66 ? (99.4708025861 * std::log(t) - 161.1195681661) / 255
                  : 288.1221695283 * std::pow(t - 60, -0.0755148492) / 255;
  // Up to 1900 K there is no blue. This case also keeps the logarithm away from t = 10, where its
  // argument would be 0.
  blue = t >= 66 ? 1 : t <= 19 ? 0 : (138.5177312231 * std::log(t - 10) - 305.0447927307) / 255;
  // The approximation overshoots slightly near the switch: at 6600 K green comes out as about
  // 1.002.
  for (double* part : {&red, &green, &blue}) *part = std::clamp(*part, 0.0, 1.0);
}

// The stored value only distinguishes sharp from soft shadows; the kind of soft shadow is in the extended data.
struct SharpOrSoft : Unconverted {
  int stored(int type) const { return type != OdGiShadowParameters::kSharp; }
};

uint8_t byteOf(double part) { return uint8_t(std::lround(std::clamp(part, 0.0, 1.0) * 255)); }

}  // namespace

OdCmColor OdDbLight::white() {
  OdCmColor color;
  color.setRGB(255, 255, 255);
  return color;
}

OdResult OdDbLight::setName(const OdString& name) {
  if (name.empty()) return eInvalidInput;
  return change(name_, name);
}
OdResult OdDbLight::setLightType(int type) {
  if (!isAmong(type, {kDistant, kPoint, kSpot, kWeb})) return eInvalidInput;
  return change(type_, type);
}
OdResult OdDbLight::setOn(bool on) { return change(isOn_, on); }
// Doesn't compare with the target, so the two may coincide afterwards; source() and
// subViewportDraw() then assume a light that points down. To move both, set the position first,
// since setTargetLocation() checks against the current one.
OdResult OdDbLight::setPosition(const OdGePoint3d& position) { return change(position_, position); }
OdResult OdDbLight::setTargetLocation(const OdGePoint3d& target) {
  if (target == position_) return eInvalidInput;
  return change(target_, target);
}
OdResult OdDbLight::setHasTarget(bool has) { return change(hasTarget_, has); }
OdResult OdDbLight::setLightDirection(const OdGeVector3d& direction) {
  // The length of the vector matters, as it becomes the distance to the target. From (1, 2, 3),
  // direction (0, 0, -1) puts the target at (1, 2, 2). A zero vector is refused as a target equal
  // to the position.
  return setTargetLocation(position_ + direction);
}

OdResult OdDbLight::setIntensity(double factor) {
  // Written as a negated condition so that NaN, for which every comparison is false, is refused
  // too. The other range checks of this form do the same.
  if (!(factor >= 0 && factor <= 1000000)) return eOutOfRange;
  return change(intensity_, factor);
}
OdResult OdDbLight::setLightColor(const OdCmColor& color) { return change(color_, color); }
OdResult OdDbLight::setHotspotAndFalloff(double hotspot, double falloff) {
  // Both are full cone angles in radians. They are checked as a pair before either is changed, so
  // a refused call leaves both alone. The small allowance admits 160 degrees after rounding in a
  // conversion.
  if (!(hotspot >= 0 && hotspot <= falloff && falloff <= widestCone + 1e-9)) return eInvalidInput;
  change(hotspot_, hotspot);
  change(falloff_, falloff);
  return eOk;
}
OdResult OdDbLight::setLightAttenuation(const OdGiLightAttenuation& attenuation) {
  if (attenuation.type < 0 || attenuation.type > 2) return eInvalidInput;
  return change(attenuation_, attenuation);
}
OdResult OdDbLight::setShadowParameters(const OdGiShadowParameters& shadows) {
  // Assigning through the base class replaces only the basic fields; those that
  // OdGiShadowParameters2 adds keep their current values.
  OdGiShadowParameters2 whole = shadows_;
  static_cast<OdGiShadowParameters&>(whole) = shadows;
  return setShadowParameters(whole);
}
OdResult OdDbLight::setShadowParameters(const OdGiShadowParameters2& shadows) {
  // One bad field refuses the whole set. Each field is checked independently of the others, which
  // lets shadow() below set them one at a time in any order.
  if (shadows.shadowType < 0 || shadows.shadowType > 2 || shadows.shape < 0 || shadows.shape > 4 ||
      shadows.softness < 1 || shadows.softness > 10 || shadows.samples < 0 || shadows.samples > 1024 ||
      !isAmong(shadows.mapSize, {64, 128, 256, 512, 1024, 2048, 4096})) {
    return eInvalidInput;
  }
  return change(shadows_, shadows);
}
OdResult OdDbLight::setGlyphDisplay(int display) {
  // Relies on kGlyphAuto and kGlyphOff being the lowest and highest values of their enumeration.
  if (display < kGlyphAuto || display > kGlyphOff) return eInvalidInput;
  return change(glyph_, display);
}

OdResult OdDbLight::setPhysicalIntensityMethod(int method) {
  if (method < kCandela || method > kIlluminance) return eInvalidInput;
  return change(method_, method);
}
OdResult OdDbLight::setPhysicalIntensity(double value) {
  if (!(value >= 0)) return eOutOfRange;
  return change(physicalIntensity_, value);
}
double OdDbLight::candela() const {
  // Any value of LIGHTINGUNITS other than 1 is treated alike.
  const Photometry photometry{type_ == kSpot, shortVariable(L"LIGHTINGUNITS") != 1};
  if (method_ == kLumen) return photometry.candelaOfLumen(physicalIntensity_);
  // Already the answer for kCandela, and what remains for kIlluminance if the conversion leaves
  // its output alone.
  double candela = physicalIntensity_;
  if (method_ == kIlluminance) photometry.candelaOfIlluminance(physicalIntensity_, illuminanceDistance_, candela);
  return candela;
}
OdResult OdDbLight::setIlluminanceDistance(double distance) {
  if (!(distance > 0)) return eOutOfRange;
  return change(illuminanceDistance_, distance);
}
OdResult OdDbLight::setLampColorType(int type) {
  if (type != kKelvin && type != kPreset) return eInvalidInput;
  return change(lampType_, type);
}
OdResult OdDbLight::setLampColorTemp(double kelvin) {
  // The lower limit keeps t in glow() at 10 or more, so its logarithms stay defined.
  if (!(kelvin >= 1000 && kelvin <= 20000)) return eOutOfRange;
  return change(lampTemperature_, kelvin);
}
OdResult OdDbLight::setLampColorPreset(int preset) {
  // Guards the index into presetTemperatures, which lampColorRGB() uses unchecked.
  if (preset < 0 || preset >= presets) return eInvalidInput;
  return change(lampPreset_, preset);
}
void OdDbLight::lampColorRGB(double& red, double& green, double& blue) const {
  glow(lampType_ == kPreset ? presetTemperatures[lampPreset_] : lampTemperature_, red, green, blue);
}
OdCmColor OdDbLight::resultingColor() const {
  double red, green, blue;
  lampColorRGB(red, green, blue);
  const uint32_t filter = color_.rgb();
  OdCmColor color;
  // The light's own colour acts as a filter that scales each channel of the lamp's colour. A 6500
  // K lamp behind a filter of 255, 128, 0 gives 255, 128, 0, as its green of 0.996 rounds back to
  // 128.
  color.setRGB(byteOf(red * (filter >> 16 & 255) / 255), byteOf(green * (filter >> 8 & 255) / 255),
               byteOf(blue * (filter & 255) / 255));
  return color;
}
OdResult OdDbLight::setWebFile(const OdString& path) { return change(webFile_, path); }
OdResult OdDbLight::setWebRotation(const OdGeVector3d& degrees) { return change(webRotation_, degrees); }

std::optional<LightSource> OdDbLight::source(bool isPhotometric) const {
  // No value means that the light contributes nothing to the scene.
  if (!isOn_ || visibility() == OdDb::kInvisible) return std::nullopt;
  LightSource light;
  light.isDistant = type_ == kDistant;
  light.isSpot = type_ == kSpot;
  light.position = position_;
  light.direction = target_ - position_;
  // The light has been moved onto its target.
  if (light.direction.length() == 0) light.direction = -OdGeVector3d::kZAxis;
  light.hotspot = hotspot_;
  light.falloff = falloff_;
  // Halved because the stored angles span the whole cone, while a renderer compares with the angle
  // from the axis. A hotspot of 60 degrees gives cos 30, about 0.866. The wider falloff has the
  // smaller cosine.
  light.hotspotCosine = std::cos(hotspot_ / 2);
  light.falloffCosine = std::cos(falloff_ / 2);
  // A distant light has neither attenuation nor limits, whatever is stored; its stored settings
  // survive a change of type.
  light.attenuation = type_ == kDistant ? 0 : attenuation_.type;
  light.hasLimits = type_ != kDistant && attenuation_.useLimits;
  light.start = attenuation_.startLimit;
  light.end = attenuation_.endLimit;
  light.castsShadows = shadows_.shadowsOn;
  // Softness from 1 to 10 becomes 2 to 11. For sharp shadows the default of LightSource stays.
  if (shadows_.shadowType != OdGiShadowParameters::kSharp) light.softness = 1 + shadows_.softness;
  // The lamp's temperature counts only in photometric mode; otherwise the chosen colour is used as
  // it is.
  const uint32_t rgb = (isPhotometric ? resultingColor() : color_).rgb();
  double strength = intensity_;
  if (isPhotometric) {
    // Exposure for interiors: a standard lamp of 1500 cd lights surfaces up to 2 m away to full white.
    constexpr double usualCandela = 1500, metres = 2;
    constexpr int metre = 6;
    // The plain intensity still acts as a factor: 3000 cd with intensity 1 gives strength 2, with
    // intensity 0.5 it gives 1.
    strength *= candela() / usualCandela;
    // Converts 2 m to drawing units, for example to 2000 in a drawing in millimetres.
    light.reach = metres * kvdbGetUnitsConversion(metre, shortVariable(L"INSUNITS"));
  }
  // Takes red, green and blue by shifts of 16, 8 and 0 bits. The results aren't limited to 1:
  // white at strength 2 gives 2 in each channel.
  for (size_t i = 0; i < 3; ++i) light.color[i] = (rgb >> (16 - 8 * i) & 255) / 255.0 * strength;
  return light;
}

// ---- Position and graphics ----

OdResult OdDbLight::getGeomExtents(OdGeExtents3d& extents) const {
  // Only the position counts. The symbol's size depends on the view, so it has no fixed extents.
  extents.addPoint(position_);
  return eOk;
}

OdResult OdDbLight::getGripPoints(OdGePoint3dArray& points) const {
  points.append(position_);
  // The order matters: moveGripPointsAt() takes index 0 for the position and any other for the
  // target. A point light without a target offers only the first.
  if (type_ != kPoint || hasTarget_) points.append(target_);
  return eOk;
}

OdResult OdDbLight::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  // Needed here because the fields are changed directly and not through a setter.
  assertWriteEnabled();
  for (int index : indices) (index == 0 ? position_ : target_) += offset;
  return eOk;
}

OdResult OdDbLight::getOsnapPoints(OdDb::OsnapMode mode, int, const OdGePoint3d&, const OdGePoint3d&,
                                   const OdGeMatrix3d&, OdGePoint3dArray& points) const {
  if (mode == OdDb::kSnapInsertion || mode == OdDb::kSnapNode || mode == OdDb::kSnapCenter) points.append(position_);
  return eOk;
}

OdResult OdDbLight::subTransformBy(const OdGeMatrix3d& matrix) {
  // Both points are computed before either is stored, so a matrix that flattens them onto each
  // other is refused with the light unchanged.
  const OdGePoint3d position = matrix * position_, target = matrix * target_;
  if (position == target) return eCannotScaleNonUniformly;
  position_ = position;
  target_ = target;
  return eOk;
}

// The symbol has a constant size on the screen, so subViewportDraw() draws it for each view.
bool OdDbLight::subWorldDraw(OdGiWorldDraw* draw) const { return draw->regenType() != kOdGiStandardDisplay; }

void OdDbLight::subViewportDraw(OdGiViewportDraw* draw) const {
  if (type_ == kDistant || glyph_ == kGlyphOff) return;
  if (!isSignPlotted_ && draw->context() && draw->context()->isPlotted) return;
  // One fortieth of the view's height: in a view 400 units high the size is 10, and the circle at
  // the light has radius 5.
  const double size = draw->viewport().fieldHeight() / 40;
  OdGeVector3d along = hasTarget_ || type_ == kSpot ? target_ - position_ : -OdGeVector3d::kZAxis;
  along = along.length() > 0 ? along.normalize() : -OdGeVector3d::kZAxis;
  // x and y are unit vectors across the axis; y needs no normalizing, being the product of two
  // perpendicular unit vectors.
  const OdGeVector3d x = along.perpVector().normalize(), y = along.crossProduct(x);
  OdGiGeometry& geometry = draw->geometry();
  const auto line = [&](const OdGePoint3d& from, const OdGePoint3d& to) { geometry.polyline(std::array{from, to}); };
  geometry.circle(position_, size / 2, along);
  // A point light appears as a ball made of two circles, with six short rays from 0.7 to 1 times
  // the size.
  if (type_ == kPoint) {
    geometry.circle(position_, size / 2, x);
    for (const OdGeVector3d& ray : {x, -x, y, -y, along, -along})
      line(position_ + ray * (size * 0.7), position_ + ray * size);
    return;
  }
  // The other types appear as a lampshade that widens from half the size to the full size. Its
  // shape is fixed and doesn't show the real cone angles.
  const OdGePoint3d mouth = position_ + along * size;
  geometry.circle(mouth, size, along);
  for (const OdGeVector3d& side : {x, -x, y, -y}) line(position_ + side * (size / 2), mouth + side * size);
  if (type_ == kWeb) geometry.circle(position_, size / 2, x);
}

void OdDbLight::describe(Facts& facts) const {
  facts.append({L"Light name", name_});
  facts.append({L"at point", pointText(position_)});
  if (hasTarget_) facts.append({L"target", pointText(target_)});
}

// ---- DXF groups ----

template <class Self, class Row>
void OdDbLight::storedValues(Self& s, const Row& row) {
  // One table serves both directions: WriteRow passes through it once and writes the rows in this
  // order, while ReadRow passes through it for every group read. A new property needs just one
  // row, with a group code not used by another.
  auto& attenuation = s.attenuation_;
  auto& shadows = s.shadows_;
  row.derived(90, 1);
  row(1, s.name_);
  row(
      70, s, [](const OdDbLight& s) { return s.type_ == kWeb ? int(kPoint) : s.type_; }, &OdDbLight::setLightType);
  row(290, s.isOn_);
  row(63, s.color_);
  row(291, s.isSignPlotted_);
  row(40, s, &OdDbLight::intensity, &OdDbLight::setIntensity);
  row(10, s.position_);
  row(11, s.target_);
  // This and the following rows give access to the fields themselves, without a setter, so
  // dxfInFields() has to check them afterwards.
  row(72, attenuation.type);
  row(292, attenuation.useLimits);
  row(41, attenuation.startLimit);
  row(42, attenuation.endLimit);
  row(50, s.hotspot_, angle);
  row(51, s.falloff_, angle);
  row(293, shadows.shadowsOn);
  row(73, shadows.shadowType, SharpOrSoft());
  row(91, shadows.mapSize);
  row(280, shadows.softness);
}

OdResult OdDbLight::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbLight");
  storedValues(*this, WriteRow{filer});
  return eOk;
}

OdResult OdDbLight::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbLight")) return eBadDxfSequence;
  assertWriteEnabled();
  while (int group = filer.nextItem()) storedValues(*this, ReadRow{filer, group});
  static const OdDbLight usual;  // source of default values for invalid stored ones
  // Checked only after all groups are read, because related values arrive separately. A hotspot of
  // 50 degrees with a falloff of 45 is refused as a pair, and both return to their defaults.
  if (setLightAttenuation(OdGiLightAttenuation(attenuation_))) attenuation_ = usual.attenuation_;
  if (setShadowParameters(OdGiShadowParameters2(shadows_))) shadows_ = usual.shadows_;
  if (setHotspotAndFalloff(hotspot_, falloff_)) {
    hotspot_ = usual.hotspot_;
    falloff_ = usual.falloff_;
  }
  return eOk;
}

namespace {

// A property in the extended data: its name, getter and setter.
struct OwnValue {
  // Written to drawings as the key of the value, so renaming one makes stored values unreadable.
  const wchar_t* name;
  std::function<OdResBuf(const OdDbLight&)> get;
  std::function<void(OdDbLight&, const OdResBuf&)> set;
};

template <class Value>
OwnValue number(const wchar_t* name, Value (OdDbLight::*get)() const, OdResult (OdDbLight::*set)(Value)) {
  // Booleans, integers and reals are all stored as a real: preset 3 becomes 3.0 and is cast back
  // on reading. The setter's result is ignored, so an invalid stored value leaves the property as
  // it was.
  return {name,
          [get](const OdDbLight& light) {
            return OdResBuf{1040, double((light.*get)())};
          },
          [set](OdDbLight& light, const OdResBuf& value) { (light.*set)(Value(value.real())); }};
}

// The class is a template parameter because a pointer to an inherited member has the type of the
// base class, even when written with OdGiShadowParameters2.
template <class Shadows, class Value>
OwnValue shadow(const wchar_t* name, Value Shadows::*part) {
  return {name,
          [part](const OdDbLight& light) {
            return OdResBuf{1040, double(light.shadowParameters().*part)};
          },
          [part](OdDbLight& light, const OdResBuf& value) {
            // Changes one field in a copy of the whole set, so that setShadowParameters() can
            // check it.
            OdGiShadowParameters2 shadows = light.shadowParameters();
            shadows.*part = Value(value.real());
            light.setShadowParameters(shadows);
          }};
}

OwnValue rotation(const wchar_t* name, double OdGeVector3d::*axis) {
  return {name,
          [axis](const OdDbLight& light) {
            return OdResBuf{1040, light.webRotation().*axis};
          },
          [axis](OdDbLight& light, const OdResBuf& value) {
            OdGeVector3d turned = light.webRotation();
            turned.*axis = value.real();
            light.setWebRotation(turned);
          }};
}

const std::vector<OwnValue>& ownValues() {
  static const std::vector<OwnValue> values = {
      {L"photometric web",
       [](const OdDbLight& light) {
         return OdResBuf{1070, light.lightType() == OdDbLight::kWeb};
       },
       [](OdDbLight& light, const OdResBuf& value) {
         // Zero leaves the type alone, since the DXF groups have already set it.
         if (value.integer()) light.setLightType(OdDbLight::kWeb);
       }},
      number(L"target", &OdDbLight::hasTarget, &OdDbLight::setHasTarget),
      number(L"glyph", &OdDbLight::glyphDisplay, &OdDbLight::setGlyphDisplay),
      number(L"method", &OdDbLight::physicalIntensityMethod, &OdDbLight::setPhysicalIntensityMethod),
      number(L"brightness", &OdDbLight::physicalIntensity, &OdDbLight::setPhysicalIntensity),
      number(L"distance", &OdDbLight::illuminanceDistance, &OdDbLight::setIlluminanceDistance),
      number(L"lamp", &OdDbLight::lampColorType, &OdDbLight::setLampColorType),
      number(L"preset", &OdDbLight::lampColorPreset, &OdDbLight::setLampColorPreset),
      number(L"kelvin", &OdDbLight::lampColorTemp, &OdDbLight::setLampColorTemp),
      shadow(L"shadow", &OdGiShadowParameters2::shadowType),
      shadow(L"samples", &OdGiShadowParameters2::samples),
      shadow(L"visible", &OdGiShadowParameters2::shapeVisible),
      shadow(L"shape", &OdGiShadowParameters2::shape),
      shadow(L"length", &OdGiShadowParameters2::length),
      shadow(L"width", &OdGiShadowParameters2::width),
      shadow(L"radius", &OdGiShadowParameters2::radius),
      rotation(L"x", &OdGeVector3d::x),
      rotation(L"y", &OdGeVector3d::y),
      rotation(L"z", &OdGeVector3d::z),
      {L"web",
       [](const OdDbLight& light) {
         return OdResBuf{1000, light.webFile()};
       },
       [](OdDbLight& light, const OdResBuf& value) { light.setWebFile(value.text()); }},
  };
  return values;
}

}  // namespace

OdResBufList OdDbLight::xData(const OdString& application) const {
  OdResBufList data = OdDbEntity::xData(application);
  if (!application.empty() && !equalNoCase(application, ownApplication)) return data;
  // A light with default values for comparison. Values equal to the default aren't stored, so
  // changing a default also changes existing lights that rely on it.
  static const OdDbLight usual;
  OdResBufList rest;
  for (const OwnValue& value : ownValues()) {
    const OdResBuf now = value.get(*this);
    // Each value takes two entries, its name and then itself. If only the temperature differs, the
    // section consists of the application name, "kelvin" and the number.
    if (!(now == value.get(usual))) rest.insert(rest.end(), {{1000, value.name}, now});
  }
  if (rest.empty()) return data;
  data.push_back({1001, ownApplication});
  data.insert(data.end(), rest.begin(), rest.end());
  return data;
}

OdResult OdDbLight::setXData(const OdResBufList& data) {
  OdResBufList others = data;
  const OdResBufList own = takeApplication(others, ownApplication);
  // Entry 0 is the application name, so the pairs start at 1; with five entries they are 1 and 2,
  // 3 and 4. The condition skips a final name without a value. Unknown names are ignored, and
  // properties that aren't listed keep their present value.
  for (size_t i = 1; i + 1 < own.size(); i += 2) {
    for (const OwnValue& value : ownValues())
      if (own[i].text() == value.name) value.set(*this, own[i + 1]);
  }
  return others.empty() ? eOk : OdDbEntity::setXData(others);
}

void OdDbLight::subClose() {
  OdDbEntity::subClose();
  // Extended data requires its application name to be registered in the drawing. Lights with only
  // default values have no such data and need no registration.
  if (database() && !xData(ownApplication).empty()) registerApplication(database(), ownApplication);
}
