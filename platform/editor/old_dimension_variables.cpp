// DIMUNIT and DIMFIT, each one number for what two variables hold today.
#include "core/variables.h"

namespace {

constexpr struct {
  int old, format, fraction;
} units[] = {{1, 1, 0}, {2, 2, 0}, {3, 3, 0}, {4, 4, 0}, {5, 5, 0}, {6, 4, 2}, {7, 5, 2}, {8, 6, 0}};

OdResBuf dimunit() {
  const int format = shortVariable(L"DIMLUNIT", 2), fraction = shortVariable(L"DIMFRAC");
  for (const auto& unit : units) {
    if (unit.format == format && (unit.fraction == 2) == (fraction == 2 && (format == 4 || format == 5))) {
      return OdResBuf(RTSHORT, unit.old);
    }
  }
  return OdResBuf(RTSHORT, 2);
}
bool setDimunit(const OdResBuf& value) {
  const auto& unit = units[value.integer() - 1];
  return setVariable(L"DIMLUNIT", OdResBuf(RTSHORT, unit.format)) &&
         setVariable(L"DIMFRAC", OdResBuf(RTSHORT, unit.fraction));
}

// 4 and 5: the text moves, with and without a leader.
OdResBuf dimfit() {
  const int movement = shortVariable(L"DIMTMOVE");
  return OdResBuf(RTSHORT, movement ? 3 + movement : shortVariable(L"DIMATFIT", 3));
}
bool setDimfit(const OdResBuf& value) {
  const int fit = int(value.integer());
  return setVariable(L"DIMATFIT", OdResBuf(RTSHORT, std::min(fit, 3))) &&
         setVariable(L"DIMTMOVE", OdResBuf(RTSHORT, std::max(fit - 3, 0)));
}

const bool connected = [] {
  computeVariable(L"DIMUNIT", dimunit, setDimunit);
  computeVariable(L"DIMFIT", dimfit, setDimfit);
  return true;
}();

}  // namespace
