#include "annotation/dimension_overrides.h"

#include "annotation/angular_dimension.h"
#include "annotation/leader.h"
#include "core/translation.h"
#include "core/units.h"
#include "database/filer.h"

namespace {

constexpr wchar_t application[] = L"ACAD", list[] = L"DSTYLE";
// The mask behind a text stands in a list of its own: others don't expect it among the pairs. So do colours that aren't
// among the numbered ones, of which the pairs hold the nearest.
constexpr auto& fillApplication = dimensionColorData;
bool isFill(Dim which) { return which == Dim::DIMTFILL || which == Dim::DIMTFILLCLR; }
const OdCmColor* trueColor(const DimensionValue& value) {
  const auto* color = std::get_if<OdCmColor>(&value);
  return color && color->isByColor() ? color : nullptr;
}

OdResBuf itemOf(const DimensionValue& value) {
  if (auto* i = std::get_if<int>(&value)) return {1070, *i};
  if (auto* d = std::get_if<double>(&value)) return {1040, *d};
  if (auto* text = std::get_if<OdString>(&value)) return {1000, *text};
  if (auto* color = std::get_if<OdCmColor>(&value)) return {1070, color->colorIndex()};
  return {1005, std::get<OdDbObjectId>(value).handle().ascii()};
}

// A handle, or the name of an arrow or block, as users write it.
OdDbObjectId idIn(const OdString& text, const DimensionVariable& variable, OdDbDatabase* database) {
  if (!database || text.empty() || text == L"0") return {};
  const bool isHandle = text.find_first_not_of(L"0123456789ABCDEFabcdef") == text.npos && text.size() <= 16;
  const OdDbObjectId id = isHandle ? database->getOdDbObjectId(OdDbHandle(text)) : OdDbObjectId();
  return id || variable.kind != DimensionVariable::kArrow ? id : OdDmUtil::getArrowId(text, database);
}

DimensionValue valueIn(const OdResBuf& item, const DimensionVariable& variable, OdDbDatabase* database) {
  switch (variable.kind) {
    case DimensionVariable::kShort:
    case DimensionVariable::kBool:
      return int(item.integer());
    case DimensionVariable::kReal:
      return item.real();
    case DimensionVariable::kText:
      return item.text();
    case DimensionVariable::kColor:
      return OdCmColor(item.type == 1071 ? OdCmEntityColor(uint32_t(item.integer()))
                                         : OdCmEntityColor::fromIndex(int(item.integer())));
    default:
      return idIn(item.text(), variable, database);
  }
}

}  // namespace

DimensionValue DimensionOverrides::effective(Dim which, const OdDbDatabase* database) const {
  if (auto own = values.find(which); own != values.end()) return own->second;
  if (auto record = open<OdDbDimStyleTableRecord>(style, OdDb::kForRead, kOpenErased)) return record->value(which);
  auto record = open<OdDbDimStyleTableRecord>(database ? database->dimstyle() : OdDbObjectId());
  return record ? record->value(which) : initialValue(dimensionVariable(which), true);
}

void DimensionOverrides::takeDifferences(const OdDbDimStyleTableRecord& record, const OdDbDatabase* database) {
  values.clear();
  for (size_t i = 0; i < size_t(Dim::kCount); ++i) {
    if (DimensionValue value = record.value(Dim(i)); value != effective(Dim(i), database))
      values[Dim(i)] = std::move(value);
  }
}

OdResBufList DimensionOverrides::addedTo(OdResBufList data, const OdString& asked) const {
  OdResBufList pairs, fill;
  for (const auto& [which, value] : values) {
    const OdResBuf code{1070, dimensionVariable(which).code};
    const OdCmColor* color = trueColor(value);
    if (!isFill(which)) pairs.insert(pairs.end(), {code, itemOf(value)});
    if (color) fill.insert(fill.end(), {code, OdResBuf{1071, int32_t(color->color())}});
    if (isFill(which) && !color) fill.insert(fill.end(), {code, itemOf(value)});
  }
  const auto isStart = [](const OdResBuf& item) { return item.type == 1001; };
  if (!pairs.empty() && (asked.empty() || equalNoCase(asked, application))) {
    auto place = std::find_if(data.begin(), data.end(), [&](const OdResBuf& item) {
      return isStart(item) && equalNoCase(item.text(), application);
    });
    if (place == data.end()) place = data.insert(data.end(), {1001, application});
    place = std::find_if(place + 1, data.end(), isStart);
    pairs.insert(pairs.begin(), {{1000, list}, {1002, L"{"}});
    pairs.push_back({1002, L"}"});
    data.insert(place, pairs.begin(), pairs.end());
  }
  if (!fill.empty() && (asked.empty() || equalNoCase(asked, fillApplication))) {
    data.push_back({1001, fillApplication});
    data.insert(data.end(), fill.begin(), fill.end());
  }
  return data;
}

OdResBufList DimensionOverrides::takenFrom(const OdResBufList& data, OdDbDatabase* database) {
  OdResBufList rest;
  bool isOwn = false, isOwnFill = false;  // what the data at hand are
  for (size_t i = 0; i < data.size(); ++i) {
    const OdResBuf& item = data[i];
    if (item.type == 1001) {
      isOwn = equalNoCase(item.text(), application), isOwnFill = equalNoCase(item.text(), fillApplication);
      if (isOwn || isOwnFill) std::erase_if(values, [&](const auto& v) { return isFill(v.first) == isOwnFill; });
    }
    const bool isList = isOwn && item.type == 1000 && item.text() == list;
    const bool isFillPair = isOwnFill && item.type == 1070;
    if (!isList && !isFillPair) {
      rest.push_back(item);
      continue;
    }
    const size_t first = i;
    if (isList && i + 1 < data.size() && data[i + 1].type == 1002) i += 2;
    for (; i + 1 < data.size() && data[i].type == 1070 && data[i + 1].type != 1001; i += 2) {
      const DimensionVariable* variable = findDimensionVariable(int(data[i].integer()));
      if (!variable) continue;
      const Dim which = indexOf(*variable);
      DimensionValue value = valueIn(data[i + 1], *variable, database);
      // Another program may have chosen another colour meanwhile.
      const auto known = isFillPair && !isFill(which) ? values.find(which) : values.end();
      if (isFillPair && !isFill(which) && (known == values.end() || !(itemOf(known->second) == itemOf(value))))
        continue;
      if (!checkValue(which, value)) values[which] = std::move(value);
    }
    // The brace that ends the list is stepped over, and so is a number without its value.
    if (i > first && (isFillPair || (i < data.size() && data[i].type == 1001))) --i;
  }
  return rest;
}

void DimensionOverrides::registerApplications(OdDbDatabase* database) const {
  if (database && std::ranges::any_of(values, [](const auto& v) { return isFill(v.first) || trueColor(v.second); })) {
    registerApplication(database, fillApplication);
  }
}

void DimensionOverrides::writeReferences(OdDbDxfFiler& filer) const {
  if (filer.filerType() != OdDb::kIdFiler) return;
  for (const auto& [which, value] : values) {
    if (auto* id = std::get_if<OdDbObjectId>(&value)) filer.wrObjectId(340, *id);
  }
}

static DimensionOverrides ownSettings(const OdDbEntity& entity) {
  DimensionOverrides own;
  const auto* settings = dynamic_cast<const DimensionSettings*>(&entity);
  // Without a scale they are those on paper.
  if (settings && settings->dimscale() > 0) own.takenFrom(entity.xData(application), entity.database());
  return own;
}

bool resizesAsWhole(const OdDbEntity& entity) {
  const DimensionOverrides own = ownSettings(entity);
  return own.values.contains(Dim::DIMTXT) || (OdDbLeader::cast(&entity) && own.values.contains(Dim::DIMGAP));
}

void convertOwnLengths(OdDbEntity& entity, double factor) {
  const DimensionOverrides own = ownSettings(entity);
  for (Dim length : lengthsOfDimensions) {
    const auto value = own.values.find(length);
    if (value == own.values.end()) continue;
    dynamic_cast<DimensionSettings&>(entity).setValue(length, std::get<double>(value->second) * factor);
  }
}

// 5'-0" and "1524 mm" say what they are, 1524 is in the unit of the drawing.
static bool endsWithUnit(OdString behind) {
  if (const size_t number = behind.find(L"<>"); number != behind.npos) behind.erase(0, number + 2);
  if (const size_t below = behind.find(L"\\X"); below != behind.npos) behind.resize(below);
  constexpr std::wstring_view units[] = {L"mm", L"cm", L"dm", L"m", L"km", L"in", L"in.", L"\"", L"ft", L"ft.", L"'"};
  return std::ranges::find(units, std::wstring_view(behind.trim())) != std::end(units);
}

// Also in a text that was typed around the number.
static bool typedItsUnit(const DimensionSettings& settings) {
  const auto* dimension = dynamic_cast<const OdDbDimension*>(&settings);
  return dimension && dimension->dimensionText().find(L"<>") != OdString::npos &&
         endsWithUnit(dimension->dimensionText());
}

static bool saysItsUnit(const DimensionSettings& dimension) {
  return dimension.dimlunit() == kEngineering || dimension.dimlunit() == kArchitectural ||
         endsWithUnit(dimension.dimpost()) || typedItsUnit(dimension);
}

void ownNumbers(OdDbEntity& entity, const OdDbEntity& source) {
  auto* dimension = OdDbDimension::cast(&entity);
  const auto* before = OdDbDimension::cast(&source);
  if (!dimension || !before) return;
  if (before->dimlfac() != 1 || saysItsUnit(*before)) dimension->setDimlfac(before->dimlfac());
  if (before->dimalt() && before->dimaltu() == dimension->dimaltu()) dimension->setDimaltf(before->dimaltf());
  for (Dim length : {Dim::DIMRND, Dim::DIMTP, Dim::DIMTM})
    if (const DimensionValue value = before->value(length); value != DimensionValue(0.0))
      dimension->setValue(length, value);
}

static bool isAngle(const OdDbDimension& dimension) {
  return OdDb2LineAngularDimension::cast(&dimension) || OdDb3PointAngularDimension::cast(&dimension);
}

bool isPlainNumber(const OdDbEntity& entity) {
  const auto* dimension = OdDbDimension::cast(&entity);
  return dimension && !isAngle(*dimension) && dimension->dimlfac() == 1 && !saysItsUnit(*dimension);
}

namespace {
struct Reading {
  bool isInOtherUnit = false, isGuessed = false;
};
}  // namespace

// A plan in millimetres may be measured in metres: 0.001. But 0.1 stands for centimetres as well as for a detail that
// is drawn ten times as large, as it is likely beside others that are read in millimetres. Reduced ones are rare.
static Reading readingOf(const DimensionSettings& settings, const BroughtNumbers& numbers) {
  if (saysItsUnit(settings)) return {true};
  const double factor = settings.dimlfac();
  if (factor == 1) return {};
  const auto isAbout = [&](double other) { return std::abs(factor / other - 1) < 1e-3; };  // users round it
  const auto leadsTo = [&](double unit) { return unit != 1 && isAbout(unit); };
  constexpr OdDb::UnitsValue usual[] = {OdDb::kUnitsMillimeters, OdDb::kUnitsCentimeters, OdDb::kUnitsMeters,
                                        OdDb::kUnitsInches, OdDb::kUnitsFeet};
  const auto isUnit = [&](OdDb::UnitsValue unit) { return leadsTo(oddbGetUnitsConversion(numbers.unit, unit)); };
  if (!leadsTo(numbers.factor) && std::ranges::none_of(usual, isUnit)) return {};
  const bool mayBeEnlarged = isAbout(0.1);
  return {!mayBeEnlarged || !numbers.arePlainBeside, mayBeEnlarged || isAbout(10)};
}

void tellGuessedUnits() {
  kvutPrintf(Text{0,
                  L"\nSome dimensions have a factor (DIMLFAC) that may stand for another unit or for the scale of a "
                  L"detail: check their numbers."});
}

void convertNumbers(OdDbDimStyleTableRecord& style, const BroughtNumbers& numbers) {
  const double factor = numbers.factor;
  if (readingOf(style, numbers).isInOtherUnit) return void(style.setDimlfac(style.dimlfac() / factor));
  style.setDimaltf(style.dimaltf() / factor);
  style.setDimrnd(style.dimrnd() * factor);
  style.setDimtp(style.dimtp() * factor), style.setDimtm(style.dimtm() * factor);
}

bool convertOwnNumbers(OdDbEntity& entity, const BroughtNumbers& numbers) {
  const double factor = numbers.factor;
  auto* dimension = OdDbDimension::cast(&entity);
  if (!dimension) return false;
  DimensionOverrides own;
  own.takenFrom(entity.xData(application), entity.database());
  const auto convert = [&](Dim which, double by) {
    const auto value = own.values.find(which);
    if (value != own.values.end()) dimension->setValue(which, std::get<double>(value->second) * by);
  };
  const bool ownsFactor = own.values.contains(Dim::DIMLFAC);
  const bool ownsUnit =
      ownsFactor || own.values.contains(Dim::DIMLUNIT) || own.values.contains(Dim::DIMPOST) || typedItsUnit(*dimension);
  const Reading reading = ownsUnit ? readingOf(*dimension, numbers) : Reading();
  const bool isGuessed = reading.isGuessed && !isAngle(*dimension);
  if (reading.isInOtherUnit) {
    const bool countsOnlyOnSheets =
        dimension->dimlfac() < 0 && entity.blockId() == entity.database()->getModelSpaceId();
    dimension->setDimlfac((ownsFactor && !countsOnlyOnSheets ? dimension->dimlfac() : 1) / factor);
    return isGuessed;
  }
  convert(Dim::DIMALTF, 1 / factor);
  convert(Dim::DIMRND, factor);
  if (!isAngle(*dimension)) convert(Dim::DIMTP, factor), convert(Dim::DIMTM, factor);
  return isGuessed;
}

void linkToDimensionStyle(OdDbObjectId id, OdDbObjectId follower, bool linked) {
  if (!follower) return;
  auto style = open<OdDbDimStyleTableRecord>(id, OdDb::kForWrite);
  if (!style) return;
  linked ? style->addPersistentReactor(follower) : style->removePersistentReactor(follower);
}
