#include "database/styles/dimension_settings.h"

#include "core/by_name.h"
#include "database/database.h"
#include "database/symbol_tables.h"

namespace {
constexpr double any = 1e300, aboveZero = 1e-300;

const std::vector<DimensionVariable>& variables() {
  using V = DimensionVariable;
  static const std::vector<V> all = {
      {L"DIMADEC", 179, V::kShort, L"0", L"0", -1, 8},
      {L"DIMALT", 170, V::kBool, L"0", L"0", 0, 1},
      {L"DIMALTD", 171, V::kShort, L"3", L"2", 0, 8},
      {L"DIMALTF", 143, V::kReal, L"0.03937007874", L"25.4", aboveZero, any},
      {L"DIMALTMZF", 295, V::kReal, L"100", L"100", 0, any},
      {L"DIMALTMZS", 296, V::kText, L"", L"", -any, any},
      {L"DIMALTRND", 148, V::kReal, L"0", L"0", 0, any},
      {L"DIMALTTD", 274, V::kShort, L"3", L"2", 0, 8},
      {L"DIMALTTZ", 286, V::kShort, L"0", L"0", 0, 15},
      {L"DIMALTU", 273, V::kShort, L"2", L"2", 1, 8},
      {L"DIMALTZ", 285, V::kShort, L"0", L"0", 0, 15},
      {L"DIMAPOST", 4, V::kText, L"", L"", -any, any},
      {L"DIMARCSYM", 90, V::kShort, L"0", L"0", 0, 2},
      {L"DIMASZ", 41, V::kReal, L"2.5", L"0.18", 0, any},
      {L"DIMATFIT", 289, V::kShort, L"3", L"3", 0, 3},
      {L"DIMAUNIT", 275, V::kShort, L"0", L"0", 0, 4},
      {L"DIMAZIN", 79, V::kShort, L"0", L"0", 0, 3},
      {L"DIMBLK", 342, V::kArrow, L"", L"", -any, any},
      {L"DIMBLK1", 343, V::kArrow, L"", L"", -any, any},
      {L"DIMBLK2", 344, V::kArrow, L"", L"", -any, any},
      {L"DIMCEN", 141, V::kReal, L"2.5", L"0.09", -any, any},
      {L"DIMCLRD", 176, V::kColor, L"0", L"0", -any, any},
      {L"DIMCLRE", 177, V::kColor, L"0", L"0", -any, any},
      {L"DIMCLRT", 178, V::kColor, L"0", L"0", -any, any},
      {L"DIMDEC", 271, V::kShort, L"2", L"4", 0, 8},
      {L"DIMDLE", 46, V::kReal, L"0", L"0", 0, any},
      {L"DIMDLI", 43, V::kReal, L"3.75", L"0.38", 0, any},
      {L"DIMDSEP", 278, V::kShort, L"46", L"46", 1, 65535},
      {L"DIMEXE", 44, V::kReal, L"1.25", L"0.18", -any, any},
      {L"DIMEXO", 42, V::kReal, L"0.625", L"0.0625", 0, any},
      {L"DIMFRAC", 276, V::kShort, L"0", L"0", 0, 2},
      {L"DIMFXL", 49, V::kReal, L"1", L"1", 0, any},
      {L"DIMFXLON", 290, V::kBool, L"0", L"0", 0, 1},
      {L"DIMGAP", 147, V::kReal, L"0.625", L"0.09", -any, any},
      {L"DIMJOGANG", 50, V::kReal, L"0.7853981633974483", L"0.7853981633974483", 0.08726646259971647,
       1.5707963267948966},
      {L"DIMJUST", 280, V::kShort, L"0", L"0", 0, 4},
      {L"DIMLDRBLK", 341, V::kArrow, L"", L"", -any, any},
      {L"DIMLFAC", 144, V::kReal, L"1", L"1", -any, any},
      {L"DIMLIM", 72, V::kBool, L"0", L"0", 0, 1},
      {L"DIMLTEX1", 346, V::kLinetype, L"", L"", -any, any},
      {L"DIMLTEX2", 347, V::kLinetype, L"", L"", -any, any},
      {L"DIMLTYPE", 345, V::kLinetype, L"", L"", -any, any},
      {L"DIMLUNIT", 277, V::kShort, L"2", L"2", 1, 6},
      {L"DIMLWD", 371, V::kShort, L"-2", L"-2", -any, any},
      {L"DIMLWE", 372, V::kShort, L"-2", L"-2", -any, any},
      {L"DIMMZF", 297, V::kReal, L"100", L"100", 0, any},
      {L"DIMMZS", 298, V::kText, L"", L"", 0, any},
      {L"DIMPOST", 3, V::kText, L"", L"", -any, any},
      {L"DIMRND", 45, V::kReal, L"0", L"0", 0, any},
      {L"DIMSAH", 173, V::kBool, L"0", L"0", 0, 1},
      {L"DIMSCALE", 40, V::kReal, L"1", L"1", 0, any},
      {L"DIMSD1", 281, V::kBool, L"0", L"0", 0, 1},
      {L"DIMSD2", 282, V::kBool, L"0", L"0", 0, 1},
      {L"DIMSE1", 75, V::kBool, L"0", L"0", 0, 1},
      {L"DIMSE2", 76, V::kBool, L"0", L"0", 0, 1},
      {L"DIMSOXD", 175, V::kBool, L"0", L"0", 0, 1},
      {L"DIMTAD", 77, V::kShort, L"1", L"0", 0, 4},
      {L"DIMTDEC", 272, V::kShort, L"2", L"4", 0, 8},
      {L"DIMTFAC", 146, V::kReal, L"1", L"1", aboveZero, any},
      {L"DIMTFILL", 69, V::kShort, L"0", L"0", 0, 2},
      {L"DIMTFILLCLR", 70, V::kColor, L"0", L"0", -any, any},
      {L"DIMTIH", 73, V::kBool, L"0", L"1", 0, 1},
      {L"DIMTIX", 174, V::kBool, L"0", L"0", 0, 1},
      {L"DIMTM", 48, V::kReal, L"0", L"0", -any, any},
      {L"DIMTMOVE", 279, V::kShort, L"0", L"0", 0, 2},
      {L"DIMTOFL", 172, V::kBool, L"1", L"0", 0, 1},
      {L"DIMTOH", 74, V::kBool, L"0", L"1", 0, 1},
      {L"DIMTOL", 71, V::kBool, L"0", L"0", 0, 1},
      {L"DIMTOLJ", 283, V::kShort, L"0", L"1", 0, 2},
      {L"DIMTP", 47, V::kReal, L"0", L"0", -any, any},
      {L"DIMTSZ", 142, V::kReal, L"0", L"0", 0, any},
      {L"DIMTVP", 145, V::kReal, L"0", L"0", -any, any},
      {L"DIMTXSTY", 340, V::kTextStyle, L"Standard", L"Standard", -any, any},
      {L"DIMTXT", 140, V::kReal, L"2.5", L"0.18", aboveZero, any},
      {L"DIMTXTDIRECTION", 294, V::kBool, L"0", L"0", 0, 1},
      {L"DIMTZIN", 284, V::kShort, L"8", L"0", 0, 15},
      {L"DIMUPT", 288, V::kBool, L"0", L"0", 0, 1},
      {L"DIMZIN", 78, V::kShort, L"8", L"0", 0, 15},
  };
  return all;
}
}  // namespace

OdDbObjectId (*makeArrowBlock)(int, OdDbDatabase*) = nullptr;

const DimensionVariable& dimensionVariable(Dim which) { return variables()[size_t(which)]; }
Dim indexOf(const DimensionVariable& variable) { return Dim(&variable - variables().data()); }

const DimensionVariable* findDimensionVariable(std::wstring_view name) {
  static const auto& all = *new auto(byName(variables()));
  return findIn(all, name);
}

const DimensionVariable* findDimensionVariable(int code) {
  for (const DimensionVariable& variable : variables()) {
    if (variable.code == code) return &variable;
  }
  return nullptr;
}

DimensionValue initialValue(const DimensionVariable& variable, bool metric) {
  const wchar_t* text = metric ? variable.metric : variable.english;
  switch (variable.kind) {
    case DimensionVariable::kShort:
    case DimensionVariable::kBool:
      return int(std::wcstol(text, nullptr, 10));
    case DimensionVariable::kReal:
      return std::wcstod(text, nullptr);
    case DimensionVariable::kText:
      return OdString(text);
    case DimensionVariable::kColor:
      return OdCmColor(OdCmEntityColor::fromIndex(0));
    default:
      return OdDbObjectId();
  }
}

OdResult checkValue(Dim which, const DimensionValue& value) {
  const DimensionVariable& variable = dimensionVariable(which);
  if (value.index() != initialValue(variable, true).index()) return eInvalidInput;
  double number = 0;
  if (auto* i = std::get_if<int>(&value)) number = *i;
  if (auto* d = std::get_if<double>(&value)) number = *d;
  if (!(number >= variable.lowest && number <= variable.highest)) return eOutOfRange;
  if (which == Dim::DIMLFAC && number == 0) return eOutOfRange;
  return eOk;
}

// ---- Arrows ----

OdString DimensionSettings::arrowName(Dim which) const {
  auto block = open<OdDbSymbolTableRecord>(std::get<OdDbObjectId>(value(which)));
  if (!block) return {};
  const OdString& name = block->getName();
  return name.starts_with(L'_') ? name.mid(1) : name;
}

const wchar_t* const arrowheadBlocks[20] = {L"",           L"_ClosedBlank", L"_Closed",      L"_Dot",      L"_ArchTick",
                                            L"_Oblique",   L"_Open",        L"_Origin",      L"_Origin2",  L"_Open90",
                                            L"_Open30",    L"_DotSmall",    L"_DotBlank",    L"_Small",    L"_BoxBlank",
                                            L"_BoxFilled", L"_DatumBlank",  L"_DatumFilled", L"_Integral", L"_None"};

bool isFilledArrow(const OdString& name) { return name.empty() || name == L"." || name == L"0"; }

OdDbObjectId OdDmUtil::getArrowId(const OdString& name, OdDbDatabase* database) {
  if (isFilledArrow(name) || !database) return {};
  for (int i = 1; makeArrowBlock && i < 20; ++i) {
    const std::wstring_view known = arrowheadBlocks[i];
    if (equalNoCase(name, known) || equalNoCase(name, known.substr(1))) return makeArrowBlock(i, database);
  }
  auto blocks = database->getBlockTable();
  const OdDbObjectId block = blocks ? blocks->getAt(name) : OdDbObjectId();
  return block || !blocks ? block : blocks->getAt(L"_" + name);
}

OdResult DimensionSettings::setArrow(Dim which, const OdString& name) {
  const OdDbObjectId block = OdDmUtil::getArrowId(name, arrowDatabase());
  return block || isFilledArrow(name) ? setValue(which, block) : eKeyNotFound;
}
