// Appearance and destination of section geometry, by section type and kind of geometry.
#pragma once
#include "core/color.h"
#include "database/object.h"

class OdDbSectionSettings : public OdDbObject {
  ODRX_CLASS(OdDbSectionSettings, OdDbObject)
 public:
  enum SectionType { kLiveSection = 1, k2dSection = 2, k3dSection = 4 };
  enum Geometry {
    kIntersectionBoundary = 1,
    kIntersectionFill = 2,
    kBackgroundGeometry = 4,
    kForegroundGeometry = 8,
    kCurveTangencyLines = 16
  };
  enum Generation {
    kSourceAllObjects = 1,
    kSourceSelectedObjects = 2,
    kDestinationNewBlock = 16,
    kDestinationReplaceBlock = 32,
    kDestinationFile = 64
  };
  struct Look {
    OdCmColor color;
    OdString layer = L"*";  // "*" is the layer of the source object; text before and after it is added to the name
    OdString linetype = L"Continuous", plotStyleName = L"ByLayer";
    double linetypeScale = 1;
    OdDb::LineWeight lineWeight = OdDb::kLnWtByLayer;
    bool isVisible = true, divisionLines = true, hiddenLine = false, isHatched = true;
    int patternType = 1;  // 0 user-defined, 1 predefined, 2 custom
    OdString patternName = L"ANSI31";
    double hatchAngle = 0, hatchScale = 1, hatchSpacing = 1;
    int faceTransparency = 50, edgeTransparency = 50;
  };

  OdDbSectionSettings();

  int currentSectionType() const { return current_; }
  OdResult setCurrentSectionType(int type);
  const Look& look(int type, int geometry) const;
  // Fails for scales and spacings that aren't positive, transparencies outside 0 to 100, and an empty layer name.
  OdResult setLook(int type, int geometry, const Look& look);
  int generationOptions(int type) const;
  OdResult setGenerationOptions(int type, int options);
  const OdDbObjectIdArray& sourceObjects(int type) const;
  OdResult setSourceObjects(int type, const OdDbObjectIdArray& ids);
  void reset(int type);
  void copyFrom(const OdDbSectionSettings& other, int type);

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  struct Type {
    int generation = kSourceAllObjects | kDestinationNewBlock;
    OdDbObjectIdArray sources;
    OdDbObjectId targetBlock;
    OdString targetFile;
    Look looks[5];
  };
  static size_t indexOf(int type) { return type == k3dSection ? 2 : type == k2dSection ? 1 : 0; }
  static size_t kindOf(int geometry);
  static Type usual();

  int current_ = k2dSection;
  Type types_[3];
};
