#include "solids/section_settings.h"

#include <bit>

#include "database/stored_values.h"

ODRX_DEFINE(OdDbSectionSettings, OdDbObject, L"SECTION_SETTINGS", L"ObjectDBX Classes", 1025)

namespace {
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
  return change(current_, type);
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
  return change(types_[indexOf(type)].looks[kindOf(geometry)], look);
}

int OdDbSectionSettings::generationOptions(int type) const { return types_[indexOf(type)].generation; }
OdResult OdDbSectionSettings::setGenerationOptions(int type, int options) {
  return change(types_[indexOf(type)].generation, options);
}
const OdDbObjectIdArray& OdDbSectionSettings::sourceObjects(int type) const { return types_[indexOf(type)].sources; }
OdResult OdDbSectionSettings::setSourceObjects(int type, const OdDbObjectIdArray& ids) {
  return change(types_[indexOf(type)].sources, ids);
}

void OdDbSectionSettings::reset(int type) { change(types_[indexOf(type)], usual()); }

void OdDbSectionSettings::copyFrom(const OdDbSectionSettings& other, int type) {
  change(types_[indexOf(type)], other.types_[indexOf(type)]);
}

// ---- Reading and writing ----

static constexpr const wchar_t *typeHeading = L"SectionTypeSettings", *lookHeading = L"SectionGeometrySettings",
                               *lookEnd = L"SectionGeometrySettingsEnd";

template <class Type, class Row>
static void storedType(Type& type, const Row& row) {
  row(91, type.generation);
  row.derived(92, int(type.sources.size()));
  row(330, type.sources, always);
  row(331, type.targetBlock, always);
  row(1, type.targetFile);
  row.derived(93, int(std::size(type.looks)));
}

template <class Look, class Row>
static void storedLook(Look& look, const Row& row) {
  row.bits(92, {&look.isVisible, &look.divisionLines, &look.hiddenLine, &look.isHatched});
  row(63, look.color);
  row.alsoRead(62, look.color);
  row(8, look.layer);
  row(6, look.linetype);
  row(40, look.linetypeScale);
  row(1, look.plotStyleName);
  row(370, look.lineWeight, between(OdDb::kLnWtByLwDefault, OdDb::kLnWt211));
  row(70, look.faceTransparency);
  row(71, look.edgeTransparency);
  row(72, look.patternType);
  row(2, look.patternName);
  row(41, look.hatchAngle);
  row(42, look.hatchScale);
  row(43, look.hatchSpacing);
}

OdResult OdDbSectionSettings::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbSectionSettings");
  filer.wrInt32(90, current_);
  filer.wrInt32(91, 3);
  for (size_t i = 0; i < 3; ++i) {
    filer.wrString(1, typeHeading);
    filer.wrInt32(90, typeCodes[i]);
    storedType(types_[i], WriteRow{filer});
    for (int kind = 0; kind < 5; ++kind) {
      filer.wrString(2, lookHeading);
      filer.wrInt32(90, typeCodes[i]);
      filer.wrInt32(91, 1 << kind);
      storedLook(types_[i].looks[kind], WriteRow{filer});
      filer.wrString(3, lookEnd);
    }
    filer.wrString(3, L"SectionTypeSettingsEnd");
  }
  return eOk;
}

OdResult OdDbSectionSettings::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbSectionSettings")) return eBadDxfSequence;
  assertWriteEnabled();
  Type* type = nullptr;  // the type whose groups are being read
  bool isNewType = false, isNewLook = false;
  std::optional<Look> look;
  int kind = 0;
  const auto keepLook = [&] {
    if (look) setLook(typeCodes[type - types_], 1 << kind, *look);
    look.reset();
  };
  while (int group = filer.nextItem()) {
    const OdString text = group <= 3 ? filer.rdString() : OdString();
    if (text == typeHeading) {
      keepLook();
      isNewType = true;
      type = nullptr;
    } else if (text == lookHeading) {
      keepLook();
      isNewLook = true;
    } else if (group == 3) {
      keepLook();
      isNewLook = text == lookEnd && type;  // the heading may occur only once
    } else if (isNewType && group == 90) {
      type = &types_[indexOf(filer.rdInt32())];
      isNewType = false;
      type->sources.clear();
    } else if (isNewLook && type && group == 91) {
      kind = int(kindOf(filer.rdInt32()));
      look = type->looks[kind];
      isNewLook = false;
    } else if (look) {
      storedLook(*look, ReadRow{filer, group});
    } else if (type) {
      storedType(*type, ReadRow{filer, group});
    } else if (group == 90 && !isNewLook) {
      setCurrentSectionType(filer.rdInt32());
    }
  }
  keepLook();
  return eOk;
}
