/*
 * Keeps the properties of a visual style as a map from property number to variant, fills it with
 * defaults by type, and stores it in DXF in two layouts. A table of usual values, followed by a
 * few exceptions for each type, gives the defaults. The older layout has a group for each known
 * property, the newer one a numbered list; group 291 ends the first and precedes the second, and
 * reading relies on that. After reading, the defaults replace properties that are missing or that
 * match a known uniform set.
 */
#include "database/styles/visual_style.h"

#include "database/database.h"
#include "database/dictionary.h"
#include "database/filer.h"

ODRX_DEFINE(OdDbVisualStyle, OdDbObject, L"VISUALSTYLE")

namespace {
using namespace OdGiVisualStyleProperties;

// One known property with its group in the older layout. The type of the usual value matters as
// well: it decides how the property is read and what setTrait() converts to, so 0.0 can't be
// shortened to 0.
struct Trait {
  int property, group;
  OdGiVariant usual;
};

const std::vector<Trait>& traits() {
  const OdGiVariant white = OdCmEntityColor::fromIndex(7);
  static const std::vector<Trait> all = {
      {kFaceLightingModel, 71, 0},
      {kFaceLightingQuality, 72, 2},
      {kFaceColorMode, 73, 1},
      {kFaceModifiers, 90, 2},
      {kFaceOpacity, 40, 0.6},
      {kFaceSpecular, 41, 30.0},
      {kFaceMonoColor, 63, white},
      {kEdgeModel, 74, 1},
      {kEdgeStyles, 91, 0},
      {kEdgeIntersectionColor, 64, white},
      {kEdgeObscuredColor, 65, white},
      {kEdgeObscuredLinePattern, 75, 2},
      {kEdgeIntersectionLinePattern, 175, 1},
      {kEdgeCreaseAngle, 42, 1.0},
      {kEdgeModifiers, 92, 8},
      {kEdgeColor, 66, white},
      {kEdgeOpacity, 43, 1.0},
      {kEdgeWidth, 76, 1},
      {kEdgeOverhang, 77, 6},
      {kEdgeJitterAmount, 78, 2},
      {kEdgeSilhouetteColor, 67, white},
      {kEdgeSilhouetteWidth, 79, 3},
      {kEdgeHaloGap, 170, 0},
      {kEdgeIsolines, 171, 0},
      {kEdgeHidePrecision, 290, false},
      {kDisplayStyles, 93, 1},
      {kDisplayBrightness, 44, 0.0},
      {kDisplayShadowType, 173, 0},
  };
  return all;
}

// An exception to the usual values for one type.
struct Own {
  int type, property, value;
};
// Types without a row, such as the wireframes, keep the usual values. Some numbers are sums of
// flags: 13 for kRealistic is background 1, materials 4 and textures 8, and 11 for kSketchy is
// overhang 1, jitter 2 and own colour 8.
constexpr Own ownValues[] = {
    {OdGiVisualStyle::kHidden, kFaceLightingModel, 1},
    {OdGiVisualStyle::kHidden, kFaceColorMode, 2},
    {OdGiVisualStyle::kHidden, kEdgeModel, 2},
    {OdGiVisualStyle::kRealistic, kFaceLightingModel, 2},
    {OdGiVisualStyle::kRealistic, kEdgeModel, 0},
    {OdGiVisualStyle::kRealistic, kDisplayStyles, 13},
    {OdGiVisualStyle::kConceptual, kFaceLightingModel, 3},
    {OdGiVisualStyle::kConceptual, kEdgeModel, 2},
    {OdGiVisualStyle::kConceptual, kEdgeStyles, 2},
    {OdGiVisualStyle::kCustom, kFaceLightingModel, 2},
    {OdGiVisualStyle::kShadesOfGray, kFaceLightingModel, 2},
    {OdGiVisualStyle::kShadesOfGray, kFaceColorMode, 3},
    {OdGiVisualStyle::kShadesOfGray, kEdgeModel, 2},
    {OdGiVisualStyle::kSketchy, kFaceLightingModel, 1},
    {OdGiVisualStyle::kSketchy, kFaceColorMode, 2},
    {OdGiVisualStyle::kSketchy, kEdgeModel, 2},
    {OdGiVisualStyle::kSketchy, kEdgeModifiers, 11},
    {OdGiVisualStyle::kXRay, kFaceLightingModel, 2},
    {OdGiVisualStyle::kXRay, kFaceModifiers, 3},
    {OdGiVisualStyle::kXRay, kEdgeModel, 2},
    {OdGiVisualStyle::kShadedWithEdges, kFaceLightingModel, 2},
    {OdGiVisualStyle::kShadedWithEdges, kEdgeModel, 2},
    {OdGiVisualStyle::kShaded, kFaceLightingModel, 2},
    {OdGiVisualStyle::kShaded, kEdgeModel, 0},
};

// The names become dictionary keys and have to differ, while types may repeat, as for Wireframe
// and 3dWireframe.
constexpr std::pair<const wchar_t*, int> stylesOfANewDrawing[] = {
    {L"2dWireframe", OdGiVisualStyle::k2DWireframe},
    {L"3dWireframe", OdGiVisualStyle::k3DWireframe},
    {L"Wireframe", OdGiVisualStyle::k3DWireframe},
    {L"3D Hidden", OdGiVisualStyle::kHidden},
    {L"Hidden", OdGiVisualStyle::kHidden},
    {L"Realistic", OdGiVisualStyle::kRealistic},
    {L"Conceptual", OdGiVisualStyle::kConceptual},
    {L"Shades of Gray", OdGiVisualStyle::kShadesOfGray},
    {L"Sketchy", OdGiVisualStyle::kSketchy},
    {L"X-Ray", OdGiVisualStyle::kXRay},
    {L"Shaded with edges", OdGiVisualStyle::kShadedWithEdges},
    {L"Shaded", OdGiVisualStyle::kShaded},
};
}  // namespace

void OdDbVisualStyle::loadDefaults() {  // keeps properties that only other programs know
  for (const Trait& trait : traits()) {
    // Usual values go in first so that the exceptions below can overwrite them. For kHidden the
    // edge model becomes 1 here and then 2.
    traits_[trait.property] = trait.usual;
    operations_.erase(trait.property);
  }
  for (const Own& own : ownValues) {
    if (own.type == type_) traits_[own.property] = own.value;
  }
}

OdString OdDbVisualStyle::name() const {
  const auto styles = open<OdDbDictionary>(ownerId());
  // The style doesn't know its own name; the owning dictionary does. Without one the name is
  // empty.
  return styles ? styles->nameAt(objectId()) : OdString();
}

OdResult OdDbVisualStyle::setType(int type) {
  // This checks the range only. A number between the named types, such as 15, is accepted and gets
  // the usual values.
  if (type < OdGiVisualStyle::kFlat || type > OdGiVisualStyle::kEmptyStyle) return eInvalidInput;
  assertWriteEnabled();
  type_ = type;
  // Reads type_, so it must come after the assignment. Properties set earlier are lost, which
  // means that setTrait() has to follow setType().
  loadDefaults();
  return eOk;
}

OdResult OdDbVisualStyle::setDescription(const OdString& text) { return change(description_, text); }
OdResult OdDbVisualStyle::setInternalUseOnly(bool internal) { return change(internal_, internal); }

OdGiVariant OdDbVisualStyle::trait(int property) const {
  const auto found = traits_.find(property);
  return found == traits_.end() ? OdGiVariant() : found->second;
}

OdResult OdDbVisualStyle::setTrait(int property, const OdGiVariant& value, int operation) {
  const OdGiVariant::VariantType wanted = trait(property).type(), given = value.type();
  // Numbers convert into each other but not into colours, so exactly one colour among the two
  // kinds is refused. A property without a value yet accepts any kind.
  const bool isMixed = (wanted == OdGiVariant::kColor) != (given == OdGiVariant::kColor);
  // Negative numbers are refused because the stored list starts at 0.
  if (property < 0 || (wanted && isMixed)) return eInvalidInput;
  assertWriteEnabled();
  keepOperation(property, operation);
  // Keeps the kind of the property: an integer 1 given for the opacity is stored as 1.0 and so is
  // written as group 40, not 90.
  traits_[property] = wanted == OdGiVariant::kDouble ? OdGiVariant(value.asDouble())
                      : wanted == OdGiVariant::kInt  ? OdGiVariant(value.asInt())
                                                     : value;
  return eOk;
}

void OdDbVisualStyle::keepOperation(int property, int operation) {
  // An operation equal to kSet is stored as no entry, which writeList() turns back into kSet.
  operations_.erase(property);
  if (operation != kSet) operations_[property] = operation;
}

// ---- Serialisation ----

// Since 2010 all properties are stored in a list at the end, ordered by number, each with its operation.
void OdDbVisualStyle::writeList(OdDbDxfFiler& filer) const {
  // The map is never empty, since the constructor fills it and nothing removes properties. With
  // the known ones alone the highest number is 27, so the count is 28.
  const int count = traits_.rbegin()->first + 1;
  filer.wrInt16(70, int16_t(count));
  for (int i = 0; i < count; ++i) {
    // Gaps are written too, as an integer entry, because the reader knows a property only by its
    // place in the list.
    const OdGiVariant value = trait(i);
    switch (value.type()) {
      case OdGiVariant::kColor:
        filer.wrColor(value.asColor());
        break;
      case OdGiVariant::kDouble:
        filer.wrDouble(40, value.asDouble());
        break;
      case OdGiVariant::kBool:
        filer.wrBool(290, value.asBool());
        break;
      case OdGiVariant::kString:
        filer.wrString(1, value.asString());
        break;
      default:
        filer.wrInt32(90, value.asInt());
    }
    const auto operation = operations_.find(i);
    filer.wrInt16(176, int16_t(operation == operations_.end() ? int(kSet) : operation->second));
  }
}

bool OdDbVisualStyle::readList(OdDbDxfFiler& filer) {
  int number = 0;
  OdCmColor color;
  while (int group = filer.nextItem()) {
    // An entry may have both colour groups. They go to the same number, as it only moves on at
    // group 176.
    if (group == 62 || group == 420) {
      filer.rdColor(color);
      traits_[number] = color.entityColor();
    }
    if (group == 40) traits_[number] = filer.rdDouble();
    if (group == 90) traits_[number] = filer.rdInt32();
    if (group == 290) traits_[number] = filer.rdBool();
    if (group == 1) traits_[number] = filer.rdString();
    if (group == 70) filer.rdInt16();  // number of properties
    // The operation closes an entry, so this is where the number advances.
    if (group == 176) keepOperation(number++, filer.rdInt16());
  }
  // False tells the caller that there was no list, as in the older layout.
  return number > 0;
}

OdResult OdDbVisualStyle::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbVisualStyle");
  filer.wrString(2, description_);
  filer.wrInt16(70, int16_t(type_));
  // The list is used for every filer that isn't a DXF file, whatever the version.
  if (filer.filerType() != OdDb::kDxfFileFiler || filer.dwgVersion() >= OdDb::k2010) {
    filer.wrInt16(177, 3);
    filer.wrBool(291, internal_);
    writeList(filer);
    return eOk;
  }
  // The older layout has no place for unknown properties or for operations, so neither is written.
  for (const Trait& known : traits()) {
    const OdGiVariant value = trait(known.property);
    if (value.type() == OdGiVariant::kColor) {
      filer.wrColor(value.asColor(), known.group);
    } else if (value.type() == OdGiVariant::kDouble) {
      filer.wrDouble(known.group, value.asDouble());
    } else {
      filer.wrInt32(known.group, value.asInt());
    }
  }
  // Must stay last here, as the reader stops its first loop at this group.
  filer.wrBool(291, internal_);
  return eOk;
}

OdResult OdDbVisualStyle::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbVisualStyle")) return eBadDxfSequence;
  // A true colour sits at the same distance from its index group as 420 from 62, which is 358. The
  // face colour in group 63 thus also comes as 421.
  constexpr int trueColorShift = 420 - 62;
  bool hasFaces = false;  // other programs may write little more than the type, and use other groups for it
  // Stops after group 291 because the list behind it reuses groups such as 70 and 40, which would
  // be taken for the type and the opacity here.
  for (int group = 0; group != 291 && (group = filer.nextItem());) {
    if (group == 2) description_ = filer.rdString();
    if (group == 70) {
      // Out-of-range types go to the nearest limit, so 40 becomes 31. Defaults are loaded at once
      // so that the properties that follow overwrite them.
      type_ = std::clamp<int>(filer.rdInt16(), OdGiVisualStyle::kFlat, OdGiVisualStyle::kEmptyStyle);
      loadDefaults();
    }
    if (group == 177) filer.rdInt16();
    if (group == 291) internal_ = filer.rdBool();
    for (const Trait& known : traits()) {
      OdGiVariant& value = traits_[known.property];
      const OdGiVariant::VariantType kind = known.usual.type();
      if (group != known.group && !(kind == OdGiVariant::kColor && group == known.group + trueColorShift)) continue;
      // The lighting model stands for the whole set: a file that has it is taken to describe the
      // faces.
      hasFaces |= known.property == kFaceLightingModel;
      if (kind == OdGiVariant::kColor) {
        OdCmColor color;
        filer.rdColor(color);
        value = color.entityColor();
      } else if (kind == OdGiVariant::kDouble) {
        value = filer.rdDouble();
      } else {
        value = kind == OdGiVariant::kBool ? OdGiVariant(filer.rdBool()) : OdGiVariant(filer.rdInt32());
      }
    }
  }
  hasFaces |= readList(filer);
  // Defaults replace what was read if neither layout gave face properties, or if a type other than
  // kCustom has the uniform set. kCustom keeps such values.
  if (!hasFaces || (type_ != OdGiVisualStyle::kCustom && isUntouched())) loadDefaults();
  return eOk;
}

// Some programs write identical properties for all standard styles, even wireframes.
bool OdDbVisualStyle::isUntouched() const {
  constexpr std::pair<int, int> same[] = {{kFaceLightingModel, 2}, {kFaceColorMode, 0},           {kEdgeModel, 1},
                                          {kEdgeStyles, 4},        {kEdgeObscuredLinePattern, 1}, {kEdgeModifiers, 8}};
  // All six have to match; a single different value keeps the style as read. Defaults loaded here
  // never match, as their face colour mode is 1, 2 or 3 and not 0.
  return std::ranges::all_of(same, [&](const auto& one) { return trait(one.first).asInt() == one.second; });
}

void addVisualStyles(OdDbDatabase& drawing) {
  auto styles = drawing.getVisualStyleDictionary(OdDb::kForWrite);
  // A dictionary with even one entry is left alone, so calling this again adds nothing.
  if (!styles || styles->numEntries()) return;
  for (auto [name, type] : stylesOfANewDrawing) {
    auto style = std::make_unique<OdDbVisualStyle>();
    style->setType(type);
    style->setDescription(name);
    // The dictionary takes ownership, so the style must be complete before this call.
    styles->setAt(name, std::move(style));
  }
}
