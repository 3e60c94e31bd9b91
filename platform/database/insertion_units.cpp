#include "database/insertion_units.h"

// Metres per unit.
static constexpr double metres[] = {1,
                                    0.0254,
                                    0.3048,
                                    1609.344,
                                    1e-3,
                                    1e-2,
                                    1,
                                    1e3,
                                    2.54e-8,
                                    2.54e-5,
                                    0.9144,
                                    1e-10,
                                    1e-9,
                                    1e-6,
                                    0.1,
                                    10,
                                    100,
                                    1e9,
                                    149597870700.0,
                                    9460730472580800.0,
                                    3.0856775814913673e16};

double oddbGetUnitsConversion(OdDb::UnitsValue from, OdDb::UnitsValue to) {
  const bool known = from > 0 && from <= OdDb::kUnitsParsecs && to > 0 && to <= OdDb::kUnitsParsecs;
  return known ? metres[from] / metres[to] : 1;
}
