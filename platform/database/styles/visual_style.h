// Visual styles: how a viewport shows faces and edges.
#pragma once
#include "database/object.h"
#include "graphics/variant.h"

namespace OdGiVisualStyle {
enum Type {
  kFlat = 0,
  kFlatWithEdges = 1,
  kGouraud = 2,
  kGouraudWithEdges = 3,
  k2DWireframe = 4,
  k3DWireframe = 5,
  kHidden = 6,
  kBasic = 7,
  kRealistic = 8,
  kConceptual = 9,
  kCustom = 10,
  kEdgesOnly = 18,
  kShadesOfGray = 23,
  kSketchy = 24,
  kXRay = 25,
  kShadedWithEdges = 26,
  kShaded = 27,
  kEmptyStyle = 31
};
}

namespace OdGiVisualStyleProperties {
enum Property {
  kFaceLightingModel = 0,
  kFaceLightingQuality = 1,
  kFaceColorMode = 2,
  kFaceModifiers = 3,  // 1 opacity, 2 highlight
  kFaceOpacity = 4,
  kFaceSpecular = 5,
  kFaceMonoColor = 6,
  kEdgeModel = 7,   // 0 none, 1 isolines, 2 facet edges
  kEdgeStyles = 8,  // 2 silhouettes, 4 obscured edges, 8 intersections
  kEdgeIntersectionColor = 9,
  kEdgeObscuredColor = 10,
  kEdgeObscuredLinePattern = 11,
  kEdgeIntersectionLinePattern = 12,
  kEdgeCreaseAngle = 13,  // in degrees
  kEdgeModifiers = 14,    // 1 overhang, 2 jitter, 8 own colour, 16 halo gap, 64 always on top
  kEdgeColor = 15,
  kEdgeOpacity = 16,
  kEdgeWidth = 17,
  kEdgeOverhang = 18,
  kEdgeJitterAmount = 19,
  kEdgeSilhouetteColor = 20,
  kEdgeSilhouetteWidth = 21,
  kEdgeHaloGap = 22,
  kEdgeIsolines = 23,
  kEdgeHidePrecision = 24,
  kDisplayStyles = 25,  // 1 background, 4 materials, 8 textures
  kDisplayBrightness = 26,
  kDisplayShadowType = 27
};
enum Operation { kSet = 1 };
}  // namespace OdGiVisualStyleProperties

class OdDbVisualStyle : public OdDbObject {
  ODRX_CLASS(OdDbVisualStyle, OdDbObject)
 public:
  OdDbVisualStyle() { loadDefaults(); }

  OdString name() const;  // its key in the dictionary; rename it there
  int type() const { return type_; }
  OdResult setType(int type);  // also sets all properties to that type's defaults
  const OdString& description() const { return description_; }
  OdResult setDescription(const OdString& text);
  bool isInternalUseOnly() const { return internal_; }
  OdResult setInternalUseOnly(bool internal);  // not shown in lists

  OdGiVariant trait(int property) const;  // by OdGiVisualStyleProperties::Property
  OdResult setTrait(int property, const OdGiVariant& value, int operation = OdGiVisualStyleProperties::kSet);

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  void loadDefaults();
  void writeList(OdDbDxfFiler& filer) const;
  bool readList(OdDbDxfFiler& filer);
  bool isUntouched() const;
  void keepOperation(int property, int operation);

  int type_ = OdGiVisualStyle::k2DWireframe;
  OdString description_;
  std::map<int, OdGiVariant> traits_;
  std::map<int, int> operations_;  // only those of other programs that aren't kSet
  bool internal_ = false;
};

void addVisualStyles(OdDbDatabase& drawing);  // adds the standard styles if there are none
