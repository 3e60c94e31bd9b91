#include "database/styles/material.h"

#include "database/dictionary.h"
#include "database/filer.h"

ODRX_DEFINE(OdDbMaterial, OdDbObject, L"MATERIAL")

void OdDbMaterial::setSettings(const Settings& settings) { change(settings_, settings); }

OdResult OdDbMaterial::setName(const OdString& name) {
  if (name.empty()) return eInvalidInput;
  if (auto materials = open<OdDbDictionary>(ownerId(), OdDb::kForWrite)) {
    const OdString key = materials->nameAt(objectId());
    if (OdResult result = key == name ? eOk : materials->setName(key, name)) return result;
  }
  change(name_, name);
  return eOk;
}

void OdDbMaterial::setDescription(const OdString& text) { change(settings_.description, text); }
void OdDbMaterial::setAmbient(const OdGiMaterialColor& color) { change(settings_.ambient, color); }
void OdDbMaterial::setDiffuse(const OdGiMaterialColor& color, const OdGiMaterialMap& map) {
  change(settings_.diffuse, color), change(settings_.diffuseMap, map);
}
void OdDbMaterial::setSpecular(const OdGiMaterialColor& color, const OdGiMaterialMap& map, double gloss) {
  change(settings_.specular, color), change(settings_.specularMap, map), change(settings_.gloss, gloss);
}
void OdDbMaterial::setReflection(const OdGiMaterialMap& map) { change(settings_.reflectionMap, map); }
void OdDbMaterial::setOpacity(double percentage, const OdGiMaterialMap& map) {
  change(settings_.opacity, std::clamp(percentage, 0.0, 1.0)), change(settings_.opacityMap, map);
}
void OdDbMaterial::setBump(const OdGiMaterialMap& map) { change(settings_.bumpMap, map); }
void OdDbMaterial::setTranslucence(double amount) { change(settings_.translucence, std::clamp(amount, 0.0, 1.0)); }
void OdDbMaterial::setIlluminationModel(int model) { change(settings_.illuminationModel, model); }

// ---- Groups ----

namespace {
using Settings = OdDbMaterial::Settings;
struct ColorGroups {
  OdGiMaterialColor Settings::*color;
  int method, factor, value;
};
constexpr ColorGroups colors[] = {
    {&Settings::ambient, 70, 40, 90}, {&Settings::diffuse, 71, 41, 91}, {&Settings::specular, 76, 45, 92}};
struct MapGroups {
  OdGiMaterialMap Settings::*map;
  int blend, source, file, projection, tiling, autoTransform;
};
constexpr MapGroups maps[] = {
    {&Settings::diffuseMap, 42, 72, 3, 73, 74, 75},        {&Settings::specularMap, 46, 77, 4, 78, 79, 170},
    {&Settings::reflectionMap, 48, 171, 6, 172, 173, 174}, {&Settings::opacityMap, 141, 175, 7, 176, 177, 178},
    {&Settings::bumpMap, 143, 179, 8, 270, 271, 272},      {&Settings::refractionMap, 146, 273, 9, 274, 275, 276}};
constexpr std::pair<int, double Settings::*> reals[] = {
    {44, &Settings::gloss}, {140, &Settings::opacity}, {145, &Settings::refraction}, {148, &Settings::translucence}};
}  // namespace

OdResult OdDbMaterial::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbMaterial");
  filer.wrString(1, name_);
  filer.wrString(2, settings_.description);
  for (const ColorGroups& groups : colors) {
    const OdGiMaterialColor& color = settings_.*groups.color;
    filer.wrInt16(groups.method, color.isOverride);
    filer.wrDouble(groups.factor, color.factor);
    if (color.isOverride) filer.wrInt32(groups.value, int32_t(color.color.color()));
  }
  for (auto [group, value] : reals) filer.wrDouble(group, settings_.*value);
  for (const MapGroups& groups : maps) {
    const OdGiMaterialMap& map = settings_.*groups.map;
    filer.wrDouble(groups.blend, map.blendFactor);
    filer.wrInt16(groups.source, int16_t(map.source));
    filer.wrString(groups.file, map.sourceFileName);
    filer.wrInt16(groups.projection, int16_t(map.projection));
    filer.wrInt16(groups.tiling, int16_t(map.tiling));
    filer.wrInt16(groups.autoTransform, int16_t(map.autoTransform));
  }
  filer.wrInt32(93, settings_.illuminationModel);
  filer.wrInt32(94, 63);
  return eOk;
}

OdResult OdDbMaterial::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbMaterial")) return eBadDxfSequence;
  std::set<int> seen;  // numbers come again further on, with another meaning
  while (int group = filer.nextItem()) {
    if (!seen.insert(group).second) continue;
    if (group == 1) name_ = filer.rdString();
    if (group == 2) settings_.description = filer.rdString();
    if (group == 93) settings_.illuminationModel = filer.rdInt32();
    for (auto [number, value] : reals) {
      if (group == number) settings_.*value = filer.rdDouble();
    }
    for (const ColorGroups& groups : colors) {
      OdGiMaterialColor& color = settings_.*groups.color;
      if (group == groups.method) color.isOverride = filer.rdBool();
      if (group == groups.factor) color.factor = filer.rdDouble();
      if (group == groups.value) color.color.setColor(filer.rdUInt32());
    }
    for (const MapGroups& groups : maps) {
      OdGiMaterialMap& map = settings_.*groups.map;
      if (group == groups.blend) map.blendFactor = filer.rdDouble();
      if (group == groups.source) map.source = filer.rdInt16();
      if (group == groups.file) map.sourceFileName = filer.rdString();
      if (group == groups.projection) map.projection = filer.rdInt16();
      if (group == groups.tiling) map.tiling = filer.rdInt16();
      if (group == groups.autoTransform) map.autoTransform = filer.rdInt16();
    }
  }
  return eOk;
}
