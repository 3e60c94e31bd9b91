// The obsolete system variables DIMUNIT and DIMFIT, mapped to their successors.
#include "core/variables.h"
#include "database/styles/old_dimension_values.h"

static OdResBuf dimunit() {
  return OdResBuf(RTSHORT, dimunitOf({shortVariable(L"DIMLUNIT"), shortVariable(L"DIMFRAC")}));
}
static bool setDimunit(const OdResBuf& value) {
  const DimensionUnit unit = unitOfDimunit(int(value.integer()));
  return setVariable(L"DIMLUNIT", OdResBuf(RTSHORT, unit.format)) &&
         setVariable(L"DIMFRAC", OdResBuf(RTSHORT, unit.fraction));
}

static OdResBuf dimfit() {
  return OdResBuf(RTSHORT, dimfitOf({shortVariable(L"DIMATFIT"), shortVariable(L"DIMTMOVE")}));
}
static bool setDimfit(const OdResBuf& value) {
  const DimensionFit fit = fitOfDimfit(int(value.integer()));
  return setVariable(L"DIMATFIT", OdResBuf(RTSHORT, fit.fit)) &&
         setVariable(L"DIMTMOVE", OdResBuf(RTSHORT, fit.movement));
}

static const bool connected = [] {
  computeVariable(L"DIMUNIT", dimunit, setDimunit);
  computeVariable(L"DIMFIT", dimfit, setDimfit);
  return true;
}();
