// Distances and angles as text, and back.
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

// Everything that shapes a number. The default is what the drawing is set to now.
struct NumberStyle {
  int unit, precision;
  int dimzin = 0;        // low bits: zero feet and inches; 4 no leading, 8 no trailing zeros
  bool asTyped = false;  // without blanks: 1'3-1/2"
};
NumberStyle linearStyle(int unit = -1, int precision = -1);   // -1: LUNITS, LUPREC; with DIMZIN and UNITMODE
NumberStyle angularStyle(int unit = -1, int precision = -1);  // -1: AUNITS, AUPREC

// Pure conversions: no variable is read. Angles are radians, shown as they are, sign and full turns included.
OdString distanceText(double value, const NumberStyle& style);
OdString angleText(double radians, const NumberStyle& style);
// Accept whatever the functions above write in any unit; false for anything else, the value untouched.
bool distanceFromText(std::wstring_view text, double& value);
bool ratioFromText(std::wstring_view text, double& value);  // a number, also as scales are written: 1:75
bool angleFromText(std::wstring_view text, int unit, double& radians);

// With the drawing's settings. DIMZIN is read at each call.
OdString kvdbRToS(double value, int unit = -1, int precision = -1);
HostStatus kvdbDisToF(const OdString& text, int unit, double& value);
// From ANGBASE in the ANGDIR sense, brought into one turn.
OdString kvdbAngToS(double radians, int unit = -1, int precision = -1);
HostStatus kvdbAngToF(const OdString& text, int unit, double& radians);
// As they stand: no ANGBASE, no ANGDIR.
OdString kvdbRawAngToS(double radians, int unit = -1, int precision = -1);
HostStatus kvdbRawAngToF(const OdString& text, int unit, double& radians);
// kind: 1 dimension text, 4 a full turn shows as 360 instead of 0, 5 raw with sign and full turns.
OdString kvdbAngToS2(int kind, double radians, int unit = -1, int precision = -1);
HostStatus kvdbAngToF2(int kind, const OdString& text, int unit, double& radians);  // 2: not reduced to one turn

namespace lmutads {
inline OdString FormatReal(double value) { return kvdbRToS(value); }
inline OdString FormatAngle(double radians) { return kvdbAngToS(radians); }
OdString formatRealOf3dsolid(double value);  // scientific from 1e11 on
}  // namespace lmutads

// Between units by name ("Inches", "mm", "parsec"). RTERROR for an unknown one or different kinds.
HostStatus kvutCvUnit(double value, const OdString& from, const OdString& to, double& out);
// By INSUNITS code: the factor, 1 when one of them is unitless.
double kvdbGetUnitsConversion(int from, int to);
double kvedGetUnitsConversion(int insunits);  // to the drawing's own
OdString kvedGetUnitsValueString(int insunits);
OdString shortUnitName(int insunits);  // "mm"; empty where nobody has one
