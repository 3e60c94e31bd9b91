// Units of length of drawings and blocks.
#pragma once

namespace OdDb {
enum UnitsValue : int {
  kUnitsUndefined = 0,
  kUnitsInches,
  kUnitsFeet,
  kUnitsMiles,
  kUnitsMillimeters,
  kUnitsCentimeters,
  kUnitsMeters,
  kUnitsKilometers,
  kUnitsMicroinches,
  kUnitsMils,
  kUnitsYards,
  kUnitsAngstroms,
  kUnitsNanometers,
  kUnitsMicrons,
  kUnitsDecimeters,
  kUnitsDekameters,
  kUnitsHectometers,
  kUnitsGigameters,
  kUnitsAstronomical,
  kUnitsLightYears,
  kUnitsParsecs  // drawings of other programs may also use US survey units, 21 to 24
};
}

// Conversion factor between two units; 1 if either is undefined.
double oddbGetUnitsConversion(OdDb::UnitsValue from, OdDb::UnitsValue to);
