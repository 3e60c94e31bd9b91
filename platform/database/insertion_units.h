// What a drawing's or block's unit of length stands for.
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
  kUnitsParsecs  // drawings of others also have the American survey units, 21 to 24
};
}

// The factor between two units; 1 when either is undefined.
double oddbGetUnitsConversion(OdDb::UnitsValue from, OdDb::UnitsValue to);
