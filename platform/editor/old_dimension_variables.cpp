// The obsolete system variables DIMUNIT and DIMFIT, mapped to their successors.
#include "core/at_start.h"
#include "core/variables.h"
#include "database/styles/old_dimension_values.h"

static OdResBuf dimunit() {
  return OdResBuf(RTSHORT, dimunitOf({shortVariable(L"DIMLUNIT"), shortVariable(L"DIMFRAC")}));
}
static bool setDimunit(const OdResBuf& value) {
  const DimensionUnit unit = unitOfDimunit(int(value.integer()));
  return lmutads::setVar(L"DIMLUNIT", unit.format) == RTNORM && lmutads::setVar(L"DIMFRAC", unit.fraction) == RTNORM;
}

static OdResBuf dimfit() {
  return OdResBuf(RTSHORT, dimfitOf({shortVariable(L"DIMATFIT"), shortVariable(L"DIMTMOVE")}));
}
static bool setDimfit(const OdResBuf& value) {
  const DimensionFit fit = fitOfDimfit(int(value.integer()));
  return lmutads::setVar(L"DIMATFIT", fit.fit) == RTNORM && lmutads::setVar(L"DIMTMOVE", fit.movement) == RTNORM;
}

static const AtStart connected([] {
  computeVariable(L"DIMUNIT", dimunit, setDimunit);
  computeVariable(L"DIMFIT", dimfit, setDimfit);
});
