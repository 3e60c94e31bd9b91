#include "solids/section_settings.h"

#include <bit>

#include "database/filer.h"

ODRX_DEFINE(OdDbSectionSettings, OdDbObject, L"SECTION_SETTINGS", L"ObjectDBX Classes", 1025)

namespace {
enum LookFlags { kVisible = 1, kDivisionLines = 2, kHiddenLine = 4, kHatched = 8 };
constexpr int typeCodes[] = {OdDbSectionSettings::kLiveSection, OdDbSectionSettings::k2dSection,
                             OdDbSectionSettings::k3dSection};
}  // namespace

size_t OdDbSectionSettings::kindOf(int geometry) {
  return std::min(size_t(std::countr_zero(unsigned(geometry) | 16u)), size_t(4));
}

OdDbSectionSettings::Type OdDbSectionSettings::usual() {
  Type type;
  for (int kind : {kForegroundGeometry, kCurveTangencyLines}) type.looks[kindOf(kind)].isVisible = false;
  return type;
}

OdDbSectionSettings::OdDbSectionSettings() {
  for (Type& type : types_) type = usual();
}

OdResult OdDbSectionSettings::setCurrentSectionType(int type) {
  if (std::ranges::find(typeCodes, type) == std::end(typeCodes)) return eInvalidInput;
  return change(current_, type), eOk;
}

const OdDbSectionSettings::Look& OdDbSectionSettings::look(int type, int geometry) const {
  return types_[indexOf(type)].looks[kindOf(geometry)];
}

OdResult OdDbSectionSettings::setLook(int type, int geometry, const Look& look) {
  const auto isShare = [](int value) { return value >= 0 && value <= 100; };
  if (look.layer.empty() || !(look.linetypeScale > 0) || !(look.hatchScale > 0) || !(look.hatchSpacing > 0) ||
      !isShare(look.faceTransparency) || !isShare(look.edgeTransparency) || look.patternType < 0 ||
      look.patternType > 2)
    return eInvalidInput;
  return change(types_[indexOf(type)].looks[kindOf(geometry)], look), eOk;
}

int OdDbSectionSettings::generationOptions(int type) const { return types_[indexOf(type)].generation; }
OdResult OdDbSectionSettings::setGenerationOptions(int type, int options) {
  return change(types_[indexOf(type)].generation, options), eOk;
}
const OdDbObjectIdArray& OdDbSectionSettings::sourceObjects(int type) const { return types_[indexOf(type)].sources; }
OdResult OdDbSectionSettings::setSourceObjects(int type, const OdDbObjectIdArray& ids) {
  return change(types_[indexOf(type)].sources, ids), eOk;
}

void OdDbSectionSettings::reset(int type) { change(types_[indexOf(type)], usual()); }

void OdDbSectionSettings::copyFrom(const OdDbSectionSettings& other, int type) {
  change(types_[indexOf(type)], other.types_[indexOf(type)]);
}

// ---- Groups ----

OdResult OdDbSectionSettings::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbSectionSettings");
  filer.wrInt32(90, current_);
  filer.wrInt32(91, 3);
  for (size_t i = 0; i < 3; ++i) {
    const Type& type = types_[i];
    filer.wrString(1, L"SectionTypeSettings");
    filer.wrInt32(90, typeCodes[i]);
    filer.wrInt32(91, type.generation);
    filer.wrInt32(92, int(type.sources.size()));
    for (OdDbObjectId id : type.sources) filer.wrObjectId(330, id);
    filer.wrObjectId(331, type.targetBlock);
    filer.wrString(1, type.targetFile);
    filer.wrInt32(93, 5);
    for (int kind = 0; kind < 5; ++kind) {
      const Look& look = type.looks[kind];
      filer.wrString(2, L"SectionGeometrySettings");
      filer.wrInt32(90, typeCodes[i]);
      filer.wrInt32(91, 1 << kind);
      filer.wrInt32(92, (look.isVisible ? kVisible : 0) | (look.divisionLines ? kDivisionLines : 0) |
                            (look.hiddenLine ? kHiddenLine : 0) | (look.isHatched ? kHatched : 0));
      filer.wrColor(look.color, 63);
      filer.wrString(8, look.layer);
      filer.wrString(6, look.linetype);
      filer.wrDouble(40, look.linetypeScale);
      filer.wrString(1, look.plotStyleName);
      filer.wrInt16(370, int16_t(look.lineWeight));
      filer.wrInt16(70, int16_t(look.faceTransparency));
      filer.wrInt16(71, int16_t(look.edgeTransparency));
      filer.wrInt16(72, int16_t(look.patternType));
      filer.wrString(2, look.patternName);
      filer.wrDouble(41, look.hatchAngle);
      filer.wrDouble(42, look.hatchScale);
      filer.wrDouble(43, look.hatchSpacing);
      filer.wrString(3, L"SectionGeometrySettingsEnd");
    }
    filer.wrString(3, L"SectionTypeSettingsEnd");
  }
  return eOk;
}

OdResult OdDbSectionSettings::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbSectionSettings")) return eBadDxfSequence;
  assertWriteEnabled();
  Type* type = nullptr;  // whose groups come
  Look* look = nullptr;
  bool isNewType = false, isNewLook = false;
  Look read;
  int readKind = 0;
  const auto keepLook = [&] {
    if (type && look) setLook(typeCodes[type - types_], 1 << readKind, read);
    look = nullptr;
  };
  while (int group = filer.nextItem()) {
    switch (group) {
      case 1: {
        const OdString text = filer.rdString();
        if (text == L"SectionTypeSettings") {
          keepLook();
          isNewType = true, type = nullptr;
        } else if (look) {
          read.plotStyleName = text;
        } else if (type) {
          type->targetFile = text;
        }
        break;
      }
      case 2: {
        const OdString text = filer.rdString();
        if (text == L"SectionGeometrySettings") {
          keepLook();
          isNewLook = true;
        } else if (look) {
          read.patternName = text;
        }
        break;
      }
      case 3:
        keepLook();
        isNewLook = filer.rdString() == L"SectionGeometrySettingsEnd" && type;  // the heading may stand only once
        break;
      case 90: {
        const int value = filer.rdInt32();
        if (isNewType) {
          type = &types_[indexOf(value)], isNewType = false;
          type->sources.clear();
        } else if (!isNewLook && !type) {
          setCurrentSectionType(value);
        }
        break;
      }
      case 91:
        if (isNewLook && type) {
          readKind = int(kindOf(filer.rdInt32()));
          look = &type->looks[readKind], read = *look, isNewLook = false;
        } else if (type) {
          type->generation = filer.rdInt32();
        }
        break;
      case 92:
        if (look) {
          const int flags = filer.rdInt32();
          read.isVisible = flags & kVisible, read.divisionLines = flags & kDivisionLines;
          read.hiddenLine = flags & kHiddenLine, read.isHatched = flags & kHatched;
        }
        break;
      case 330:
        if (type) type->sources.append(filer.rdObjectId());
        break;
      case 331:
        if (type) type->targetBlock = filer.rdObjectId();
        break;
      case 62:
      case 63:
      case 421:
      case 431:
        filer.rdColor(read.color);
        break;
      case 8:
        read.layer = filer.rdString();
        break;
      case 6:
        read.linetype = filer.rdString();
        break;
      case 40:
        read.linetypeScale = filer.rdDouble();
        break;
      case 370:
        read.lineWeight = OdDb::LineWeight(filer.rdInt16());
        break;
      case 70:
        read.faceTransparency = filer.rdInt16();
        break;
      case 71:
        read.edgeTransparency = filer.rdInt16();
        break;
      case 72:
        read.patternType = filer.rdInt16();
        break;
      case 41:
        read.hatchAngle = filer.rdDouble();
        break;
      case 42:
        read.hatchScale = filer.rdDouble();
        break;
      case 43:
        read.hatchSpacing = filer.rdDouble();
        break;
    }
  }
  keepLook();
  return eOk;
}
