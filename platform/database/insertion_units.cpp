/*
 * Passes the conversion of length units on to the core function.
 */
#include "database/insertion_units.h"

#include "core/units.h"

double oddbGetUnitsConversion(OdDb::UnitsValue from, OdDb::UnitsValue to) { return kvdbGetUnitsConversion(from, to); }
