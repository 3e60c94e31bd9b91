#include "database/styles/dimension_settings.h"

#include "core/by_name.h"
#include "core/variables.h"
#include "database/database.h"
#include "database/symbol_tables.h"

namespace {
// Defaults of imperial drawings that differ from metric ones.
constexpr std::pair<Dim, const wchar_t*> englishValues[] = {
    {Dim::DIMALTD, L"2"},     {Dim::DIMALTF, L"25.4"}, {Dim::DIMALTTD, L"2"},  {Dim::DIMASZ, L"0.18"},
    {Dim::DIMCEN, L"0.09"},   {Dim::DIMDEC, L"4"},     {Dim::DIMDLI, L"0.38"}, {Dim::DIMEXE, L"0.18"},
    {Dim::DIMEXO, L"0.0625"}, {Dim::DIMGAP, L"0.09"},  {Dim::DIMTAD, L"0"},    {Dim::DIMTDEC, L"4"},
    {Dim::DIMTIH, L"1"},      {Dim::DIMTOFL, L"0"},    {Dim::DIMTOH, L"1"},    {Dim::DIMTOLJ, L"1"},
    {Dim::DIMTXT, L"0.18"},   {Dim::DIMTZIN, L"0"},    {Dim::DIMZIN, L"0"}};

std::vector<DimensionVariable> allVariables() {
  std::vector<DimensionVariable> all = {
#define X(getter, setter, name, code, kind) {L"" #name, code, DimensionVariable::kind},
      DIMENSION_VARIABLES(X)
#undef X
  };
  for (DimensionVariable& variable : all) {
    const SystemVariable& known = *findVariable(variable.name);
    variable.metric = variable.english = known.initial;
    variable.lowest = known.lowest;
    variable.highest = known.highest;
  }
  for (const auto& [which, value] : englishValues) all[size_t(which)].english = value;
  return all;
}

const std::vector<DimensionVariable>& variables() {
  static const std::vector<DimensionVariable> all = allVariables();
  return all;
}

}  // namespace

OdDbObjectId (*makeArrowBlock)(int, OdDbDatabase*) = nullptr;

const DimensionVariable& dimensionVariable(Dim which) { return variables()[size_t(which)]; }
Dim indexOf(const DimensionVariable& variable) { return Dim(&variable - variables().data()); }

const DimensionVariable* findDimensionVariable(std::wstring_view name) {
  static const auto& all = *new auto(indexByName(variables()));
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

// ---- Arrowheads ----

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
