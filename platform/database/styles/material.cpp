/*
 * Stores the settings of a material and exchanges them with DXF files. The setters pass each value
 * through change(), and some limit its range first. The name exists twice, as the key in the
 * owning dictionary and in name_; the key wins if there is one. storedValues holds the group codes
 * for both directions, and dxfInFields calls it once for each group number, at its first
 * appearance.
 */
#include "database/styles/material.h"

#include "database/dictionary.h"
#include "database/stored_values.h"

ODRX_DEFINE(OdDbMaterial, OdDbObject, L"MATERIAL")

void OdDbMaterial::setSettings(const Settings& settings) { change(settings_, settings); }

// name_ serves materials that have no key, such as those not yet in a dictionary.
OdString OdDbMaterial::name() const {
  const OdString key = nameOfObject(objectId());
  return key.empty() ? name_ : key;
}
OdResult OdDbMaterial::setName(const OdString& name) {
  if (name.empty()) return eInvalidInput;
  // The dictionary is changed first because it can refuse the name; name_ then keeps its old
  // value. Without an owning dictionary only name_ changes.
  if (auto materials = open<OdDbDictionary>(ownerId(), OdDb::kForWrite)) {
    const OdString key = materials->nameAt(objectId());
    // Skips the dictionary if the key is already right, so setting the same name again can't fail
    // as a duplicate.
    if (OdResult result = key == name ? eOk : materials->setName(key, name)) return result;
  }
  change(name_, name);
  return eOk;
}

void OdDbMaterial::setDescription(const OdString& text) { change(settings_.description, text); }
void OdDbMaterial::setAmbient(const OdGiMaterialColor& color) { change(settings_.ambient, color); }
void OdDbMaterial::setDiffuse(const OdGiMaterialColor& color, const OdGiMaterialMap& map) {
  change(settings_.diffuse, color);
  change(settings_.diffuseMap, map);
}
void OdDbMaterial::setSpecular(const OdGiMaterialColor& color, const OdGiMaterialMap& map, double gloss) {
  change(settings_.specular, color);
  change(settings_.specularMap, map);
  change(settings_.gloss, gloss);
}
void OdDbMaterial::setReflection(const OdGiMaterialMap& map) { change(settings_.reflectionMap, map); }
void OdDbMaterial::setOpacity(double percentage, const OdGiMaterialMap& map) {
  // Despite its name, percentage is a fraction: 0.5 is half, while 50 is limited to 1.
  change(settings_.opacity, std::clamp(percentage, 0.0, 1.0));
  change(settings_.opacityMap, map);
}
void OdDbMaterial::setBump(const OdGiMaterialMap& map) { change(settings_.bumpMap, map); }
void OdDbMaterial::setTranslucence(double amount) { change(settings_.translucence, std::clamp(amount, 0.0, 1.0)); }
void OdDbMaterial::setIlluminationModel(int model) { change(settings_.illuminationModel, model); }

// ---- Serialisation ----

template <class Self, class Row>
void OdDbMaterial::storedValues(Self& s, const Row& row) {
  auto& v = s.settings_;
  // The colour value is written only if it overrides the object's colour. It is read in any case,
  // since each group arrives in a call of its own.
  const auto color = [&](auto& color, int method, int factor, int value) {
    row(method, color.isOverride);
    row(factor, color.factor);
    if (row.isReading || color.isOverride) row(value, color.color, &OdCmEntityColor::color, &OdCmEntityColor::setColor);
  };
  const auto map = [&](auto& map, int blend, int source, int file, int projection, int tiling, int autoTransform) {
    row(blend, map.blendFactor);
    row(source, map.source);
    row(file, map.sourceFileName);
    row(projection, map.projection);
    row(tiling, map.tiling);
    row(autoTransform, map.autoTransform);
  };
  // Writes the current key, but reads into name_, because name() is computed.
  row.derived(1, [&] { return s.name(); });
  row.alsoRead(1, s.name_);
  row(2, v.description);
  color(v.ambient, 70, 40, 90);
  color(v.diffuse, 71, 41, 91);
  color(v.specular, 76, 45, 92);
  row(44, v.gloss);
  row(140, v.opacity);
  row(145, v.refraction);
  row(148, v.translucence);
  map(v.diffuseMap, 42, 72, 3, 73, 74, 75);
  map(v.specularMap, 46, 77, 4, 78, 79, 170);
  map(v.reflectionMap, 48, 171, 6, 172, 173, 174);
  map(v.opacityMap, 141, 175, 7, 176, 177, 178);
  map(v.bumpMap, 143, 179, 8, 270, 271, 272);
  map(v.refractionMap, 146, 273, 9, 274, 275, 276);
  row(93, v.illuminationModel);
  // Written as a constant; no setting holds it.
  row.derived(94, 63);
}

OdResult OdDbMaterial::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbMaterial");
  storedValues(*this, WriteRow{filer});
  return eOk;
}

OdResult OdDbMaterial::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbMaterial")) return eBadDxfSequence;
  std::set<int> seen;  // later groups reuse the same numbers with other meanings
  while (int group = filer.nextItem()) {
    // Only the first group of each number counts: the first 40 sets the ambient factor, a second
    // 40 is skipped. For this reason storedValues must not use a number for two values.
    if (seen.insert(group).second) storedValues(*this, ReadRow{filer, group});
  }
  return eOk;
}
