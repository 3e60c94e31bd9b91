// A light source in the model: distant light, point light, spotlight or web light. When DEFAULTLIGHTING is 0, shaded
// views are lit by all lights that are on.
#pragma once
#include <optional>

#include "database/file_definition.h"
#include "entities/entity.h"

struct LightSource;

struct OdGiLightAttenuation {
  enum Type { kNone = 0, kInverseLinear = 1, kInverseSquare = 2 };
  int type = kNone;
  bool useLimits = false;
  double startLimit = 1, endLimit = 10;
};

struct OdGiShadowParameters {
  enum Type { kSharp = 0, kSoftMapped = 1, kSoftSampled = 2 };
  bool shadowsOn = true;
  int shadowType = kSharp;
  int mapSize = 256;  // a power of two from 64 to 4096
  int softness = 1;   // 1 to 10
};

struct OdGiShadowParameters2 : OdGiShadowParameters {
  enum Shape { kLinear, kRectangle, kDisk, kCylinder, kSphere };
  int samples = 16;
  bool shapeVisible = false;
  int shape = kSphere;
  double length = 0, width = 0, radius = 0;
};

class OdDbLight : public OdDbEntity, public FileDefinition {
  ODRX_CLASS(OdDbLight, OdDbEntity)
 public:
  enum Type { kDistant = 1, kPoint = 2, kSpot = 3, kWeb = 10 };
  enum GlyphDisplay { kGlyphAuto, kGlyphOn, kGlyphOff };
  enum IntensityMethod { kCandela, kLumen, kIlluminance };
  enum LampColor { kKelvin, kPreset };
  static constexpr int presets = 14;

  OdDbLight() = default;

  const OdString& name() const { return name_; }
  OdResult setName(const OdString& name);
  int lightType() const { return type_; }
  OdResult setLightType(int type);
  bool isOn() const { return isOn_; }
  OdResult setOn(bool on);
  const OdGePoint3d& position() const { return position_; }
  OdResult setPosition(const OdGePoint3d& position);
  const OdGePoint3d& targetLocation() const { return target_; }
  OdResult setTargetLocation(const OdGePoint3d& target);  // fails if the target equals the position
  bool hasTarget() const { return hasTarget_; }
  OdResult setHasTarget(bool has);
  OdGeVector3d lightDirection() const { return target_ - position_; }
  OdResult setLightDirection(const OdGeVector3d& direction);

  double intensity() const { return intensity_; }
  OdResult setIntensity(double factor);
  OdCmColor lightColor() const { return color_; }
  OdResult setLightColor(const OdCmColor& color);
  double hotspotAngle() const { return hotspot_; }
  double falloffAngle() const { return falloff_; }
  OdResult setHotspotAndFalloff(double hotspot, double falloff);  // 0 ≤ hotspot ≤ falloff ≤ 160°
  const OdGiLightAttenuation& lightAttenuation() const { return attenuation_; }
  OdResult setLightAttenuation(const OdGiLightAttenuation& attenuation);
  const OdGiShadowParameters2& shadowParameters() const { return shadows_; }
  // Keeps the members that only OdGiShadowParameters2 has.
  OdResult setShadowParameters(const OdGiShadowParameters& shadows);
  OdResult setShadowParameters(const OdGiShadowParameters2& shadows);
  int glyphDisplay() const { return glyph_; }
  OdResult setGlyphDisplay(int display);

  // Photometric values are stored in the unit of the current method. Changing the method doesn't convert them.
  int physicalIntensityMethod() const { return method_; }
  OdResult setPhysicalIntensityMethod(int method);
  double physicalIntensity() const { return physicalIntensity_; }
  OdResult setPhysicalIntensity(double value);
  double candela() const;  // converted from the current intensity method
  double illuminanceDistance() const { return illuminanceDistance_; }
  OdResult setIlluminanceDistance(double distance);
  int lampColorType() const { return lampType_; }
  OdResult setLampColorType(int type);
  double lampColorTemp() const { return lampTemperature_; }
  OdResult setLampColorTemp(double kelvin);  // 1000 to 20000
  int lampColorPreset() const { return lampPreset_; }
  OdResult setLampColorPreset(int preset);
  void lampColorRGB(double& red, double& green, double& blue) const;  // 0 to 1
  OdCmColor resultingColor() const;                                   // lamp colour × filter colour
  const OdString& webFile() const { return webFile_; }
  OdResult setWebFile(const OdString& path);
  OdString sourceFileName() const override { return webFile_; }
  OdResult setSourceFileName(const OdString& path) override { return setWebFile(path); }
  const OdGeVector3d& webRotation() const { return webRotation_; }  // degrees about the X, Y and Z axes
  OdResult setWebRotation(const OdGeVector3d& degrees);

  std::optional<LightSource> source(bool isPhotometric) const;  // nullopt if the light is off

  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  // Only its position: the lines of the symbol offer no snap points.
  OdResult getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint, const OdGePoint3d& lastPoint,
                          const OdGeMatrix3d& worldToEye, OdGePoint3dArray& points) const override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;
  OdResBufList xData(const OdString& application = {}) const override;
  OdResult setXData(const OdResBufList& data) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void subViewportDraw(OdGiViewportDraw* draw) const override;
  void describe(Facts& facts) const override;
  void subClose() override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  static OdCmColor white();
  OdString name_;
  int type_ = kPoint, glyph_ = kGlyphAuto;
  bool isOn_ = true, hasTarget_ = true, isSignPlotted_ = false;
  OdGePoint3d position_, target_{0, 0, -10};
  double intensity_ = 1;
  OdCmColor color_ = white();
  double hotspot_ = 0.25 * OdaPI, falloff_ = 0.2777777777777778 * OdaPI;
  OdGiLightAttenuation attenuation_;
  OdGiShadowParameters2 shadows_;
  int method_ = kCandela, lampType_ = kPreset, lampPreset_ = 0;
  double physicalIntensity_ = 1500, illuminanceDistance_ = 1, lampTemperature_ = 3600;
  OdString webFile_;
  OdGeVector3d webRotation_;
};
