// Formats and parses distances and angles.
#pragma once
#include "core/result.h"
#include "core/text.h"

enum LinearUnit {
  kCurrentUnit = -1,
  kScientific = 1,
  kDecimal = 2,
  kEngineering = 3,
  kArchitectural = 4,
  kFractional = 5
};
enum AngularUnit { kDegrees = 0, kDegMinSec = 1, kGrads = 2, kRadians = 3, kSurveyor = 4 };

inline constexpr int noTrailingZeros = 8;  // a bit of DIMZIN
// Format of a number. linearStyle() and angularStyle() return the drawing's current settings.
struct NumberStyle {
  int unit, precision;
  int dimzin = 0;        // DIMZIN: bits 0 and 1 zero feet and inches, 4 no leading zeros, 8 no trailing zeros
  bool asTyped = false;  // without blanks, as users type it: 1'3-1/2"
  NumberStyle withZeros(int as) const { return {unit, precision, as, asTyped}; }
};
NumberStyle linearStyle(int unit = -1, int precision = -1);   // -1: LUNITS, LUPREC; with DIMZIN and UNITMODE
NumberStyle angularStyle(int unit = -1, int precision = -1);  // -1: AUNITS, AUPREC

// The unit of lengths in the current space: a layout in millimetres has no feet and inches and uses decimals instead.
int lengthUnit();
bool isInFeetAndInches();  // engineering or architectural

// Conversions that don't read any system variable. Angles are in radians and not reduced: sign and full turns are kept.
OdString distanceText(double value, const NumberStyle& style);
OdString angleText(double radians, const NumberStyle& style);
OdString plainNumber(double value, int decimals);  // decimal, without trailing zeros
// Parse the output of the functions above in any unit. Return false for anything else and leave the value unchanged.
bool distanceFromText(std::wstring_view text, double& value);
bool ratioFromText(std::wstring_view text, double& value);  // also accepts scales such as 1:75
bool angleFromText(std::wstring_view text, int unit, double& radians);

// With the drawing's settings, including DIMZIN.
OdString kvdbRToS(double value, int unit = -1, int precision = -1);
HostStatus kvdbDisToF(const OdString& text, int unit, double& value);
// For edit fields and default values: a height of 2.5 must never be offered as 3. Uses the drawing's precision, or more
// if it would hide part of the value: all decimals of a typed number, up to two more for a calculated one.
OdString fullDistanceText(double value, int unit = -1);
int neededPrecision(double value, int unit = -1);
// Measured from ANGBASE in the direction of ANGDIR, reduced to one turn.
OdString directionText(double radians, const NumberStyle& style);
OdString kvdbAngToS(double radians, int unit = -1, int precision = -1);
HostStatus kvdbAngToF(const OdString& text, int unit, double& radians);
double angleFromBase(double radians);  // converts an angle from the X axis to one that users see
// Recognises surveyor's bearings such as "N10d0'0"E" or "W". They are absolute: ANGBASE and ANGDIR don't apply.
bool isBearing(std::wstring_view text);
// Without ANGBASE and ANGDIR.
OdString kvdbRawAngToS(double radians, int unit = -1, int precision = -1);
HostStatus kvdbRawAngToF(const OdString& text, int unit, double& radians);
// kind: 1 for dimension text, 4 shows a full turn as 360 instead of 0, 5 not reduced, with sign and full turns.
OdString kvdbAngToS2(int kind, double radians, int unit = -1, int precision = -1);
HostStatus kvdbAngToF2(int kind, const OdString& text, int unit, double& radians);  // 2: not reduced to one turn

namespace lmutads {
inline OdString FormatReal(double value) { return kvdbRToS(value); }
inline OdString FormatAngle(double radians) { return kvdbAngToS(radians); }
OdString formatRealOf3dsolid(double value);  // scientific from 1e11 on
}  // namespace lmutads

// Converts between units by name ("Inches", "mm", "parsec"). RTERROR for unknown units or units of different kinds.
HostStatus kvutCvUnit(double value, const OdString& from, const OdString& to, double& out);
// Conversion factor between INSUNITS codes; 1 if one of them is unitless.
double kvdbGetUnitsConversion(int from, int to);
double kvedGetUnitsConversion(int insunits);  // to the drawing's INSUNITS
OdString kvedGetUnitsValueString(int insunits);
OdString shortUnitName(int insunits);  // "mm"; empty for units without an abbreviation
