#include "database/styles/dimension_settings.h"

#include "core/by_name.h"
#include "database/database.h"
#include "database/symbol_tables.h"
#include "database/upcalls.h"

static constexpr std::array variables = {
#define X(getter, setter, name, code, kind) DimensionVariable{L"" #name, code, DimensionVariable::kind, L"" #name},
    DIMENSION_VARIABLES(X)
#undef X
};

const DimensionVariable& dimensionVariable(Dim which) { return variables[size_t(which)]; }
Dim indexOf(const DimensionVariable& variable) { return Dim(&variable - variables.data()); }

const DimensionVariable* findDimensionVariable(std::wstring_view name) {
  static const auto& all = *new auto(indexByName(variables));
  return findIn(all, name);
}

const DimensionVariable* findDimensionVariable(int code) {
  for (const DimensionVariable& variable : variables) {
    if (variable.code == code) return &variable;
  }
  return nullptr;
}

DimensionValue initialValue(const DimensionVariable& variable, bool metric) {
  const OdResBuf value = variable.system->initialValue(metric);
  switch (variable.kind) {
    case DimensionVariable::kShort:
    case DimensionVariable::kBool:
      return int(value.integer());
    case DimensionVariable::kReal:
      return value.real();
    case DimensionVariable::kText:
      return value.text();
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
  if (!(number >= variable.system->lowest && number <= variable.system->highest)) return eOutOfRange;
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
  for (int i = 1; i < 20; ++i) {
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
