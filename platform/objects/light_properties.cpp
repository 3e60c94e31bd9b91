#include "core/variables.h"
#include "entities/light.h"
#include "objects/lamp_names.h"
#include "objects/object_access.h"

namespace {

bool isSpot(const OdDbLight& light) { return light.lightType() == OdDbLight::kSpot; }
bool isDistant(const OdDbLight& light) { return light.lightType() == OdDbLight::kDistant; }
bool isPhotometric(const OdDbLight&) { return shortVariable(L"LIGHTINGUNITS") != 0; }
bool isWeb(const OdDbLight& light) { return light.lightType() == OdDbLight::kWeb; }
bool hasMap(const OdDbLight& light) { return light.shadowParameters().shadowType == OdGiShadowParameters::kSoftMapped; }
bool isSampled(const OdDbLight& light) {
  return light.shadowParameters().shadowType == OdGiShadowParameters::kSoftSampled;
}

// A row that applies only to some lights.
template <class Get, class Set>
Row<OdDbLight> when(bool (*has)(const OdDbLight&), const wchar_t* name, Get get, Set set) {
  using Value = std::decay_t<std::invoke_result_t<Get, const OdDbLight&>>;
  return {name,
          [has, get](const OdDbLight& l) { return has(l) ? std::optional<Value>(std::invoke(get, l)) : std::nullopt; },
          set};
}

template <class Value>
Row<OdDbLight> shadow(const wchar_t* name, Value OdGiShadowParameters2::*part, bool (*has)(const OdDbLight&)) {
  return when(
      has, name, [part](const OdDbLight& l) { return Value(l.shadowParameters().*part); },
      [part](OdDbLight& l, const Value& value) {
        OdGiShadowParameters2 shadows = l.shadowParameters();
        shadows.*part = value;
        return l.setShadowParameters(shadows);
      });
}

template <class Value>
Row<OdDbLight> attenuation(const wchar_t* name, Value OdGiLightAttenuation::*part) {
  return when([](const OdDbLight& l) { return !isDistant(l); }, name,
              [part](const OdDbLight& l) { return Value(l.lightAttenuation().*part); },
              [part](OdDbLight& l, const Value& value) {
                if (value < Value()) return OdResult(eOutOfRange);
                OdGiLightAttenuation attenuation = l.lightAttenuation();
                attenuation.*part = value;
                return l.setLightAttenuation(attenuation);
              });
}

Row<OdDbLight> webRotation(const wchar_t* name, double OdGeVector3d::*axis) {
  constexpr double degree = OdaPI / 180;
  return when(
      isWeb, name, [axis](const OdDbLight& l) { return l.webRotation().*axis * degree; },
      [axis](OdDbLight& l, const double& angle) {
        OdGeVector3d rotation = l.webRotation();
        rotation.*axis = angle / degree;
        return l.setWebRotation(rotation);
      });
}

// Name of the preset, or colour temperature such as "6500.000 K".
OdString lampColor(const OdDbLight& l) {
  return l.lampColorType() == OdDbLight::kPreset ? OdString(lampNames[l.lampColorPreset()])
                                                 : formatText(L"%.3f K", l.lampColorTemp());
}
OdResult setLampColor(OdDbLight& l, const OdString& text) {
  if (l.lampColorType() == OdDbLight::kPreset) {
    const auto at =
        std::ranges::find_if(lampNames, [&](const Text& name) { return equalNoCase(OdString(name), text); });
    return at == std::end(lampNames) ? eInvalidInput : l.setLampColorPreset(int(at - std::begin(lampNames)));
  }
  wchar_t* end = nullptr;
  const double kelvin = std::wcstod(text.c_str(), &end);
  const OdString unit = OdString(end).trim();
  return end == text.c_str() || (!unit.empty() && !equalNoCase(unit, L"K")) ? eInvalidInput
                                                                            : l.setLampColorTemp(kelvin);
}

bool always(const OdDbLight&) { return true; }
bool hasLength(const OdDbLight& l) {
  const int shape = l.shadowParameters().shape;
  return isSampled(l) && (shape == OdGiShadowParameters2::kLinear || shape == OdGiShadowParameters2::kRectangle ||
                          shape == OdGiShadowParameters2::kCylinder);
}
bool hasWidth(const OdDbLight& l) {
  return isSampled(l) && l.shadowParameters().shape == OdGiShadowParameters2::kRectangle;
}
bool hasRadius(const OdDbLight& l) {
  return isSampled(l) && l.shadowParameters().shape >= OdGiShadowParameters2::kDisk;
}

const Rows<OdDbLight> light{
    {L"LightName", &OdDbLight::name, &OdDbLight::setName},
    {L"LightType", &OdDbLight::lightType},
    {L"IsOn", &OdDbLight::isOn, &OdDbLight::setOn},
    when(isSpot, L"HotspotAngle", &OdDbLight::hotspotAngle,
         [](OdDbLight& l, const double& angle) {
           return l.setHotspotAndFalloff(angle, std::max(angle, l.falloffAngle()));
         }),
    when(isSpot, L"FalloffAngle", &OdDbLight::falloffAngle,
         [](OdDbLight& l, const double& angle) {
           return l.setHotspotAndFalloff(std::min(angle, l.hotspotAngle()), angle);
         }),
    {L"Intensity", &OdDbLight::intensity, &OdDbLight::setIntensity},
    {L"FilterColor", &OdDbLight::lightColor, &OdDbLight::setLightColor},
    {L"GlyphDisplay", &OdDbLight::glyphDisplay, &OdDbLight::setGlyphDisplay},
    shadow<bool>(L"Shadows", &OdGiShadowParameters2::shadowsOn, always),
    shadow<int>(L"ShadowType", &OdGiShadowParameters2::shadowType, always),
    shadow<int>(L"ShadowMapSize", &OdGiShadowParameters2::mapSize, hasMap),
    shadow<int>(L"ShadowSoftness", &OdGiShadowParameters2::softness, hasMap),
    shadow<int>(L"ShadowSamples", &OdGiShadowParameters2::samples, isSampled),
    shadow<int>(L"ShadowShape", &OdGiShadowParameters2::shape, isSampled),
    shadow<bool>(L"ShadowShapeVisible", &OdGiShadowParameters2::shapeVisible, isSampled),
    shadow<double>(L"ShadowShapeLength", &OdGiShadowParameters2::length, hasLength),
    shadow<double>(L"ShadowShapeWidth", &OdGiShadowParameters2::width, hasWidth),
    shadow<double>(L"ShadowShapeRadius", &OdGiShadowParameters2::radius, hasRadius),
    when([](const OdDbLight& l) { return !isDistant(l); }, L"Position", &OdDbLight::position, &OdDbLight::setPosition),
    when([](const OdDbLight& l) { return l.hasTarget() && !isDistant(l); }, L"TargetLocation",
         &OdDbLight::targetLocation, &OdDbLight::setTargetLocation),
    when(isDistant, L"LightDirection", &OdDbLight::lightDirection, &OdDbLight::setLightDirection),
    when(isPhotometric, L"IntensityMethod", &OdDbLight::physicalIntensityMethod,
         &OdDbLight::setPhysicalIntensityMethod),
    when(isPhotometric, L"LampIntensity", &OdDbLight::physicalIntensity, &OdDbLight::setPhysicalIntensity),
    when([](const OdDbLight& l) { return l.physicalIntensityMethod() == OdDbLight::kIlluminance; },
         L"IlluminanceDistance", &OdDbLight::illuminanceDistance, &OdDbLight::setIlluminanceDistance),
    when(isPhotometric, L"LampColorType", &OdDbLight::lampColorType, &OdDbLight::setLampColorType),
    when(isPhotometric, L"LampColor", lampColor, setLampColor),
    {L"ResultingColor",
     [](const OdDbLight& l) { return isPhotometric(l) ? std::optional<OdCmColor>(l.resultingColor()) : std::nullopt; }},
    when(isWeb, L"WebFile", &OdDbLight::webFile, &OdDbLight::setWebFile),
    webRotation(L"WebRotationX", &OdGeVector3d::x),
    webRotation(L"WebRotationY", &OdGeVector3d::y),
    webRotation(L"WebRotationZ", &OdGeVector3d::z),
    attenuation<int>(L"AttenuationType", &OdGiLightAttenuation::type),
    attenuation<bool>(L"UseLimits", &OdGiLightAttenuation::useLimits),
    attenuation<double>(L"StartLimit", &OdGiLightAttenuation::startLimit),
    attenuation<double>(L"EndLimit", &OdGiLightAttenuation::endLimit)};

}  // namespace
