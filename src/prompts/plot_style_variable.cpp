// CPLOTSTYLE; accepts only names defined in the drawing or in the layout's plot style table.
#include "app/module_part.h"
#include "core/variables.h"
#include "database/database.h"
#include "prompts/name_lists.h"

namespace {

constexpr wchar_t variable[] = L"CPLOTSTYLE";

bool write(const OdResBuf& value) {
  OdDbDatabase* drawing = workingDatabase();
  if (!drawing) return false;
  for (const wchar_t* usual : {L"ByLayer", L"ByBlock"})
    if (equalNoCase(value.text(), usual)) return drawing->setHeaderVar(variable, {RTSTR, usual}) == eOk;
  if (!drawing->plotStyleMode() && !plotStyleNamed(value.text())) return false;
  return drawing->setHeaderVar(variable, value) == eOk;
}

OdResBuf read() {
  OdResBuf value(RTSTR, L"ByColor");
  if (const OdDbDatabase* drawing = workingDatabase()) drawing->headerVar(variable, value);
  return value;
}

class CurrentPlotStyle final : public ModulePart {
 public:
  CurrentPlotStyle() { computeVariable(variable, read, write); }
  ~CurrentPlotStyle() override { computeVariable(variable, nullptr, nullptr); }
};

REGISTER_PART(CurrentPlotStyle);

}  // namespace
