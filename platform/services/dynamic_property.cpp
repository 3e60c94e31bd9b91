#include "services/dynamic_property.h"

#include "core/translation.h"
#include "core/units.h"
#include "core/variables.h"
#include "database/layout.h"
#include "editor/document.h"
#include "windows/property_combo_boxes.h"

DynamicProperties& DynamicProperties::instance() {
  // Never freed, since modules may outlive static objects.
  static DynamicProperties& properties = *new DynamicProperties;
  return properties;
}

template <class List>
static auto forClass(const List& list, const OdRxClass* type) {
  std::vector<decltype(list.front().object)> found;
  for (; type; type = type->parent()) {
    for (const auto& added : list) {
      if (added.type == type) found.push_back(added.object);
    }
  }
  return found;
}

std::vector<IDynamicProperty*> DynamicProperties::properties(const OdRxClass* type) const {
  return forClass(properties_, type);
}
std::vector<IPropertySource*> DynamicProperties::sources(const OdRxClass* type) const {
  return forClass(sources_, type);
}
void DynamicProperties::remove(const IDynamicProperty* property) {
  std::erase_if(properties_, [&](const auto& added) { return added.object == property; });
}
void DynamicProperties::remove(const IPropertySource* source) {
  std::erase_if(sources_, [&](const auto& added) { return added.object == source; });
}

bool GetCurrentValueData(const IDynamicProperty& property, OdDbObjectId id, PropertyValue& value) {
  if (!id) return property.getValue(nullptr, value);
  auto object = open<OdDbObject>(id);
  return object && property.getValue(object.get(), value);
}

bool SetCurrentValueData(IDynamicProperty& property, OdDbObjectId id, const PropertyValue& value) {
  if (!id) return property.setValue(nullptr, value);
  const KvAxDocLock lock(id);
  auto object = open<OdDbObject>(id, OdDb::kForWrite);
  return object && property.setValue(object.get(), value);
}

// ---- As text ----

static OdString areaWithUnits(double area) {
  if (!isInFeetAndInches()) return kvdbRToS(area);
  return formatText(Text{0, L"%s sq. in. (%s sq. ft.)"}, kvdbRToS(area, kDecimal), kvdbRToS(area / 144, kDecimal));
}

// The drawing's precision, or more decimals if the value would change visibly.
static OdString numberText(double number, int unit) {
  constexpr int most = 8;
  constexpr double unseen = 0.005;  // tolerance relative to the value
  int places = shortVariable(L"LUPREC");
  const auto fault = [&] {
    const double step = std::pow(10.0, places);
    return std::abs(std::round(number * step) / step - number);
  };
  if (unit != kDecimal || std::abs(number) < std::pow(10.0, -most)) return kvdbRToS(number, unit, places);
  while (places < most && fault() > unseen * std::abs(number)) ++places;
  return kvdbRToS(number, unit, places);
}

std::vector<OdString> yesAndNo() {
  constexpr Text yes{23718, L"Yes"}, no{23719, L"No"};
  return {yes, no};
}

// Localised name of the record that every drawing has.
static const Text* usualName(PropertyKind kind) {
  static constexpr Text material{23692, L"Global"}, plotStyle{23758, L"Normal"};
  return kind == PropertyKind::kMaterial ? &material : kind == PropertyKind::kPlotStyle ? &plotStyle : nullptr;
}

OdString shownValue(PropertyKind kind, const PropertyValue& value, const std::vector<OdString>& names) {
  if (const OdString* text = std::get_if<OdString>(&value)) {
    const Text* usual = usualName(kind);
    return usual && equalNoCase(*text, usual->english) ? OdString(*usual) : *text;
  }
  if (const bool* on = std::get_if<bool>(&value)) return names.size() < 2 ? yesAndNo()[!*on] : names[!*on];
  if (const int* whole = std::get_if<int>(&value)) {
    if (kind == PropertyKind::kChoice) return size_t(*whole) < names.size() ? names[size_t(*whole)] : OdString();
    if (kind == PropertyKind::kLineweight) return lineWeightLabel(*whole);
    if (kind == PropertyKind::kArrowhead)
      return *whole >= 0 && *whole < 20 ? OdString(arrowheadNames[*whole]) : OdString(L"User arrow");
    return formatText(L"%d", *whole);
  }
  if (const OdCmColor* color = std::get_if<OdCmColor>(&value)) return color->colorNameForDisplay();
  if (const OdGePoint3d* point = std::get_if<OdGePoint3d>(&value)) {
    return formatText(L"%s, %s, %s", kvdbRToS(point->x), kvdbRToS(point->y), kvdbRToS(point->z));
  }
  const double* number = std::get_if<double>(&value);
  if (!number) return {};
  // Round a full turn, so that it doesn't show as an angle just below it.
  if (kind == PropertyKind::kAngle) return kvdbAngToS2(4, std::abs(*number - Oda2PI) < 1e-4 ? Oda2PI : *number);
  if (kind == PropertyKind::kIncludedAngle) return kvdbRawAngToS(*number);
  if (kind == PropertyKind::kArea) return areaWithUnits(*number);
  const bool isPlain = kind == PropertyKind::kNumber || kind == PropertyKind::kViewScale;
  return numberText(*number, isPlain ? kDecimal : lengthUnit());
}

static bool lineweightFromText(const OdString& text, PropertyValue& value) {
  for (int weight : {-3, -2, -1}) {
    if (equalNoCase(text, lineWeightLabel(weight))) {
      value = weight;
      return true;
    }
  }
  wchar_t* end = nullptr;
  const double number = std::wcstod(text.c_str(), &end);
  if (end == text.c_str()) return false;
  const OdString unit = OdString(end).trim();
  const bool whole = unit.empty() && text.find(L'.') == text.npos;  // without unit: hundredths of a millimetre
  if (!unit.empty() && !equalNoCase(unit, L"mm") && unit != L"\"") return false;
  const double hundredths = whole ? number : number * (unit == L"\"" ? 2540 : 100);
  for (int weight : OdDb::lineWeights) {
    if (std::abs(weight - hundredths) < 0.5) {
      value = weight;
      return true;
    }
  }
  if (!whole || (number != -1 && number != -2 && number != -3)) return false;
  value = int(number);
  return true;
}

bool valueFromText(PropertyKind kind, const OdString& text, PropertyValue& value, const std::vector<OdString>& names) {
  switch (kind) {
    case PropertyKind::kYesNo:
    case PropertyKind::kChoice: {
      if (names.empty()) return valueFromText(kind, text, value, yesAndNo());
      const auto at = std::find_if(names.begin(), names.end(), [&](const OdString& n) { return equalNoCase(n, text); });
      if (at == names.end()) return false;
      const int place = int(at - names.begin());
      value = kind == PropertyKind::kChoice ? PropertyValue(place) : PropertyValue(place == 0);
      return true;
    }
    case PropertyKind::kLineweight:
      return lineweightFromText(text, value);
    case PropertyKind::kArrowhead:
      for (int i = 0; i < 20; ++i) {
        if (equalNoCase(text, arrowheadNames[i])) {
          value = i;
          return true;
        }
      }
      [[fallthrough]];
    case PropertyKind::kWhole:
    case PropertyKind::kColorNumber: {
      wchar_t* end = nullptr;
      const long number = std::wcstol(text.c_str(), &end, 10);
      if (end == text.c_str() || *end || number != int(number)) return false;
      value = int(number);
      return true;
    }
    case PropertyKind::kColor: {
      OdCmColor color;
      for (const OdString& name : names) {
        if (equalNoCase(text, name)) {
          value = name;
          return true;
        }
      }
      if (!colorFromText(text, true, color)) return false;
      value = color;
      return true;
    }
    case PropertyKind::kNumber:
    case PropertyKind::kViewScale:
    case PropertyKind::kDistance:
    case PropertyKind::kArea: {
      double number = 0;
      constexpr double largest = 1e99;  // limit, so that further calculations don't overflow
      const auto read = kind == PropertyKind::kNumber      ? ratioFromText
                        : kind == PropertyKind::kViewScale ? viewScaleFromText
                                                           : distanceFromText;
      if (!read(text, number) || !(std::abs(number) <= largest)) return false;
      value = number;
      return true;
    }
    case PropertyKind::kAngle:
    case PropertyKind::kIncludedAngle: {
      double angle = 0, turns = 0;
      const bool isDirection = kind == PropertyKind::kAngle;
      if ((isDirection ? kvdbAngToF : kvdbRawAngToF)(text, -1, angle) != RTNORM) return false;
      const bool isFullTurn = isDirection && kvdbAngToF2(2, text, -1, turns) == RTNORM && std::abs(turns) > 1e-8 &&
                              std::fmod(turns, Oda2PI) == 0;
      value = isFullTurn ? Oda2PI : angle;
      return true;
    }
    case PropertyKind::kPoint:
    case PropertyKind::kVector: {
      OdGePoint3d point;
      size_t start = 0;
      for (double OdGePoint3d::*axis : {&OdGePoint3d::x, &OdGePoint3d::y, &OdGePoint3d::z}) {
        const size_t end = std::min(text.find(L',', start), text.size());
        if (kvdbDisToF(OdString(text.substr(start, end - start)).trim(), -1, point.*axis) != RTNORM) return false;
        if (end == text.size()) {
          if (!start) return false;  // a single number
          value = point;
          return true;
        }
        start = end + 1;
      }
      return false;
    }
    default: {
      const Text* usual = usualName(kind);
      value = usual && equalNoCase(text, *usual) ? OdString(usual->english) : text;
      return true;
    }
  }
}
