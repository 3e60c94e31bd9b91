// Materials for rendering, assigned to layers, entities and faces.
#pragma once
#include <array>

#include "core/color.h"
#include "database/object.h"

struct OdGiMaterialColor {
  bool isOverride = false;  // false: uses the object's colour
  double factor = 1;
  OdCmEntityColor color{255, 255, 255};
  bool operator==(const OdGiMaterialColor&) const = default;
};

// A texture. Unused if the file name is empty.
struct OdGiMaterialMap {
  OdString sourceFileName;
  double blendFactor = 1;
  int source = 1;  // 0 scene, 1 file, 2 procedural texture
  int projection = 1, tiling = 1, autoTransform = 1;
  bool operator==(const OdGiMaterialMap&) const = default;
};

class OdDbMaterial : public OdDbObject {
  ODRX_CLASS(OdDbMaterial, OdDbObject)
 public:
  struct Settings {
    OdString description;
    OdGiMaterialColor ambient, diffuse, specular;
    OdGiMaterialMap diffuseMap, specularMap, reflectionMap, opacityMap, bumpMap, refractionMap;
    double gloss = 0.5, opacity = 1, refraction = 1, translucence = 0;
    int illuminationModel = 0;
    std::array<OdGiMaterialMap*, 6> maps() {
      return {&diffuseMap, &specularMap, &reflectionMap, &opacityMap, &bumpMap, &refractionMap};
    }
  };
  const Settings& settings() const { return settings_; }
  void setSettings(const Settings& settings);

  OdString name() const;                   // its key in the material dictionary
  OdResult setName(const OdString& name);  // also changes the key; eDuplicateKey if it is taken
  void setDescription(const OdString& text);
  void setAmbient(const OdGiMaterialColor& color);
  void setDiffuse(const OdGiMaterialColor& color, const OdGiMaterialMap& map);
  void setSpecular(const OdGiMaterialColor& color, const OdGiMaterialMap& map, double gloss);
  void setReflection(const OdGiMaterialMap& map);
  void setOpacity(double percentage, const OdGiMaterialMap& map);  // from 0 to 1
  void setBump(const OdGiMaterialMap& map);
  void setTranslucence(double amount);
  void setIlluminationModel(int model);

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  OdString name_;
  Settings settings_;
};
