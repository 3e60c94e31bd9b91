#include "core/units.h"

#include <charconv>

#include "core/upcalls.h"
#include "core/variables.h"
#include "geometry/point.h"

namespace {

enum Dimzin { kBothShown = 1, kZeroFeetShown = 2, kZeroInchesShown = 3, kNoLeadingZero = 4, kNoTrailingZeros = 8 };

// Rounds half away from zero. A decimal tie is seldom exact in binary, and lengths have the rounding errors of their
// coordinates, so a small part of the last shown digit is added first.
double nudged(double value, int precision) { return value + 1e-5 * std::pow(10, -precision); }

bool isAllZero(std::wstring_view digits) { return digits.find_first_of(L"123456789") == digits.npos; }

void dropZeros(OdString& text, int dimzin) {
  const size_t point = text.find(L'.');
  if (point == OdString::npos) return;
  if (dimzin & kNoTrailingZeros) {
    text.trimRight(L"0");
    if (text.back() == L'.') text.pop_back();
  }
  if (dimzin & kNoLeadingZero && text.find(L'.') != OdString::npos && text.starts_with(L"0")) text.erase(0, 1);
}

// For numbers that aren't negative.
OdString decimals(double value, int precision, int dimzin) {
  char digits[400];  // enough for any double
  const auto end = std::to_chars(digits, std::end(digits), nudged(value, precision), std::chars_format::fixed,
                                 std::clamp(precision, 0, 50));
  OdString text(digits, end.ptr);
  dropZeros(text, dimzin);
  return text;
}

OdString withSign(bool negative, const OdString& text) {
  return negative && !isAllZero(text) ? OdString(L"-" + text) : text;
}

OdString scientific(double value, int precision, int dimzin) {
  int exponent = value > 0 ? int(std::floor(std::log10(value))) : 0;
  double mantissa = value > 0 ? value / std::pow(10, exponent) : 0;
  OdString text = formatText(L"%.*f", precision, nudged(mantissa, precision));
  if (text.starts_with(L"10")) {
    text = formatText(L"%.*f", precision, 1.0);
    ++exponent;
  }
  if (text.starts_with(L"0") && value > 0) {
    text = formatText(L"%.*f", precision, mantissa * 10);
    --exponent;
  }
  dropZeros(text, dimzin & kNoTrailingZeros);
  return text + formatText(L"E%c%02d", exponent < 0 ? L'-' : L'+', std::abs(exponent));
}

// A whole number and a reduced fraction whose denominator is a power of two, at most 2^precision.
struct Mixed {
  double whole;
  int numerator, denominator;
};
Mixed mixedNumber(double value, int precision) {
  int denominator = 1 << precision;
  const double parts = std::floor(nudged(value * denominator, 0) + 0.5);
  const double whole = std::floor(parts / denominator);
  int numerator = int(parts - whole * denominator);
  while (numerator && numerator % 2 == 0) {
    numerator /= 2;
    denominator /= 2;
  }
  return {whole, numerator, numerator ? denominator : 1};
}
OdString mixedText(const Mixed& m, bool zeroShown, bool asTyped) {
  if (!m.numerator) return formatText(L"%.0f", m.whole);
  OdString fraction = formatText(L"%d/%d", m.numerator, m.denominator);
  return m.whole || zeroShown ? formatText(L"%.0f%s%s", m.whole, asTyped ? L"-" : L" ", fraction) : fraction;
}

OdString feetAndInches(double value, const NumberStyle& style) {
  const bool fractions = style.unit == kArchitectural;
  double feet = std::floor(value / 12), inches = value - feet * 12;
  Mixed mixed{};
  if (fractions) {
    mixed = mixedNumber(inches, style.precision);
    if (mixed.whole >= 12) {
      mixed = {};
      feet += 1;
    }
    inches = mixed.whole + mixed.numerator;
  } else if (std::floor(nudged(inches, style.precision) * std::pow(10, style.precision) + 0.5) >=
             12 * std::pow(10, style.precision)) {
    inches = 0;
    feet += 1;
  }
  const OdString inchText = fractions ? OdString() : decimals(inches, style.precision, style.dimzin);
  const bool noInches = fractions ? inches == 0 : isAllZero(inchText);
  const int zeros = style.dimzin & 3;
  const bool showFeet = feet || zeros == kBothShown || zeros == kZeroFeetShown;
  const bool showInches = !noInches || zeros == kBothShown || zeros == kZeroInchesShown || !showFeet;
  OdString text;
  if (showFeet) text = formatText(L"%.0f'", feet);
  if (!showInches) return text;
  if (showFeet && !style.asTyped) text += L'-';
  return text + (fractions ? mixedText(mixed, showFeet, style.asTyped) : inchText) + L"\"";
}

// ---- Angles

constexpr double degree = OdaPI / 180;

struct DegMinSec {
  double degrees;
  int minutes;
  double seconds;
};
// Precision 1 and 2 show minutes, 3 and 4 seconds, higher ones decimals of seconds.
int secondDecimals(int precision) { return precision > 4 ? precision - 4 : 0; }
DegMinSec split(double degrees, int precision) {
  const int shown = precision <= 0 ? 0 : precision <= 2 ? 1 : 2;
  const double perDegree = shown == 0 ? 1 : shown == 1 ? 60 : 3600 * std::pow(10, secondDecimals(precision));
  const double total = std::floor(nudged(degrees * perDegree, 0) + 0.5);
  DegMinSec parts{std::floor(total / perDegree), 0, 0};
  const double rest = total - parts.degrees * perDegree;
  if (shown == 1) parts.minutes = int(rest);
  if (shown == 2) {
    parts.minutes = int(rest / (perDegree / 60));
    parts.seconds = (rest - parts.minutes * (perDegree / 60)) / std::pow(10, secondDecimals(precision));
  }
  return parts;
}
OdString degMinSec(double degrees, int precision, int dimzin) {
  const DegMinSec parts = split(degrees, precision);
  OdString text = formatText(L"%.0fd", parts.degrees);
  if (precision >= 1) text += formatText(L"%d'", parts.minutes);
  if (precision >= 3) text += decimals(parts.seconds, secondDecimals(precision), dimzin & kNoTrailingZeros) + L"\"";
  return text;
}

OdString bearing(double radians, const NumberStyle& style) {
  const double degrees = reduceAngle(radians) / degree;
  const bool north = degrees <= 180, east = degrees <= 90 || degrees >= 270;
  const double fromMeridian = std::abs((north ? 90 : 270) - degrees);
  const OdString angle = degMinSec(fromMeridian, style.precision, style.dimzin);
  if (isAllZero(angle)) return north ? L"N" : L"S";
  if (split(fromMeridian, style.precision).degrees == 90) return east ? L"E" : L"W";
  const wchar_t* blank = style.asTyped ? L"" : L" ";
  return formatText(L"%s%s%s%s%s", north ? L"N" : L"S", blank, angle, blank, east ? L"E" : L"W");
}

// ---- Reading

class NumberReader {
 public:
  explicit NumberReader(std::wstring_view text) : text_(text) {
    while (!text_.empty() && std::iswspace(wint_t(text_.front()))) text_.remove_prefix(1);
    while (!text_.empty() && std::iswspace(wint_t(text_.back()))) text_.remove_suffix(1);
  }
  bool atEnd() const { return text_.empty(); }
  wchar_t next() const { return text_.empty() ? 0 : text_.front(); }
  size_t digits() const { return std::min(text_.find_first_not_of(L"0123456789"), text_.size()); }
  bool take(wchar_t c) {
    if (next() != c) return false;
    text_.remove_prefix(1);
    return true;
  }
  bool takeLetter(wchar_t capital) { return foldCase(next()) == capital && take(next()); }
  void skipBlanks() {
    while (take(L' ')) {
    }
  }
  bool sign(double& sign) {
    sign = next() == L'-' ? -1 : 1;
    return take(L'-') || take(L'+');
  }
  // Parses digits with an optional decimal point and exponent, but no sign.
  bool number(double& value) {
    size_t i = 0, digits = 0;
    auto run = [&] {
      for (; i < text_.size() && text_[i] >= L'0' && text_[i] <= L'9'; ++i) ++digits;
    };
    run();
    if (i < text_.size() && text_[i] == L'.') {
      ++i;
      run();
    }
    if (!digits) return false;
    if (i < text_.size() && (text_[i] == L'E' || text_[i] == L'e')) {
      size_t k = i + 1;
      if (k < text_.size() && (text_[k] == L'+' || text_[k] == L'-')) ++k;
      if (k < text_.size() && text_[k] >= L'0' && text_[k] <= L'9') {
        for (i = k; i < text_.size() && text_[i] >= L'0' && text_[i] <= L'9';) ++i;
      }
    }
    value = std::wcstod(std::wstring(text_.substr(0, i)).c_str(), nullptr);
    text_.remove_prefix(i);
    return std::isfinite(value);
  }
  // Parses 3, 1/2, 3 1/2 or 3-1/2.
  bool mixed(double& value) {
    if (!number(value)) return false;
    double over, under;
    if (take(L'/')) {
      if (!number(under) || under == 0) return false;
      value /= under;
      return true;
    }
    if (next() != L' ' && next() != L'-') return true;
    const std::wstring_view before = text_;
    skipBlanks();
    if (before.front() == L'-') take(L'-');
    if (number(over) && take(L'/') && number(under) && under != 0) {
      value += over / under;
    } else {
      text_ = before;
    }
    return true;
  }

 private:
  std::wstring_view text_;
};

bool readDegMinSec(NumberReader& in, double& degrees) {
  double part, total = 0, worth = 1;
  bool any = false, isLast = false;  // only the last part may lack its unit symbol
  while (in.number(part)) {
    if (any && part > 60) return false;  // 1'234.50 is an amount of money, not an angle
    const bool isDegree = in.takeLetter(L'D') || in.take(L'\x00B0');
    if (!isDegree && in.take(L'\''))
      worth = std::min(worth, 1 / 60.0);
    else if (!isDegree && in.take(L'"'))
      worth = std::min(worth, 1 / 3600.0);
    else if (!isDegree)
      isLast = true;
    total += part * worth;
    worth /= 60;
    any = true;
    if (isLast || worth < 1e-4) break;
  }
  degrees = total;
  return any;
}

}  // namespace

int lengthUnit() {
  const int unit = shortVariable(L"LUNITS");
  const bool isInFeet = unit == kEngineering || unit == kArchitectural;
  return isInFeet && isLayoutInMillimetres() ? int(kDecimal) : unit;
}

bool isInFeetAndInches() { return lengthUnit() == kEngineering || lengthUnit() == kArchitectural; }

NumberStyle linearStyle(int unit, int precision) {
  return {unit < 0 ? lengthUnit() : unit, precision < 0 ? shortVariable(L"LUPREC") : precision,
          shortVariable(L"DIMZIN"), shortVariable(L"UNITMODE") == 1};
}
NumberStyle angularStyle(int unit, int precision) {
  return {unit < 0 ? shortVariable(L"AUNITS") : unit, precision < 0 ? shortVariable(L"AUPREC") : precision,
          shortVariable(L"DIMZIN"), shortVariable(L"UNITMODE") == 1};
}

OdString distanceText(double value, const NumberStyle& given) {
  NumberStyle style = given;
  const bool fractions = style.unit == kArchitectural || style.unit == kFractional;
  style.precision = std::clamp(style.precision, 0, fractions ? 8 : 17);
  if (!std::isfinite(value)) return formatText(L"%g", value);
  const double size = std::abs(value);
  OdString text;
  switch (style.unit) {
    case kScientific:
      text = scientific(size, style.precision, style.dimzin);
      break;
    case kEngineering:
    case kArchitectural:
      text = feetAndInches(size, style);
      break;
    case kFractional:
      text = mixedText(mixedNumber(size, style.precision), false, style.asTyped);
      break;
    default:
      text = decimals(size, style.precision, style.dimzin);
  }
  return withSign(value < 0, text);
}

OdString plainNumber(double value, int decimals) { return distanceText(value, {kDecimal, decimals, noTrailingZeros}); }

OdString angleText(double radians, const NumberStyle& given) {
  NumberStyle style = given;
  style.precision = std::clamp(style.precision, 0, 16);
  const double degrees = std::abs(radians) / degree;
  switch (style.unit) {
    case kDegMinSec:
      return withSign(radians < 0, degMinSec(degrees, style.precision, style.dimzin));
    case kGrads:
      return withSign(radians < 0, decimals(degrees / 0.9, style.precision, style.dimzin) + L"g");
    case kRadians:
      return withSign(radians < 0, decimals(std::abs(radians), style.precision, style.dimzin) + L"r");
    case kSurveyor:
      return bearing(radians, style);
    default:
      return withSign(radians < 0, decimals(degrees, style.precision, style.dimzin));
  }
}

bool distanceFromText(std::wstring_view text, double& value) {
  NumberReader in(text);
  double sign, feet = 0, inches = 0;
  in.sign(sign);
  if (!in.mixed(feet)) return false;
  if (in.take(L'\'')) {
    if (!in.atEnd()) in.take(L'-');
    in.skipBlanks();
    // 1'234.50 is an amount of money, not feet and inches.
    if (!in.atEnd() && (in.digits() > 2 || !in.mixed(inches))) return false;
    feet *= 12;
  }
  in.take(L'"');
  if (!in.atEnd()) return false;
  value = sign * (feet + inches);
  return true;
}

bool ratioFromText(std::wstring_view text, double& value) {
  OdString fraction = text;
  fraction.replace(L":", L"/");
  return distanceFromText(fraction, value);
}

bool angleFromText(std::wstring_view text, int unit, double& radians) {
  NumberReader in(text);
  double sign, degrees = 0;
  if (isBearing(text)) {
    const wchar_t from = foldCase(in.next());
    in.take(in.next());
    if (from == L'E' || from == L'W') {
      if (!in.atEnd()) return false;
      radians = from == L'E' ? 0 : OdaPI;
      return true;
    }
    const double meridian = from == L'N' ? 90 : 270;
    in.skipBlanks();
    if (!in.atEnd()) {
      if (!readDegMinSec(in, degrees) || degrees > 90) return false;
      in.skipBlanks();
      const bool east = in.takeLetter(L'E');
      if (!east && !in.takeLetter(L'W')) return false;
      if (east == (from == L'N')) degrees = -degrees;
    }
    if (!in.atEnd()) return false;
    radians = (meridian + degrees) * degree;
    return true;
  }
  in.sign(sign);
  NumberReader plain = in;
  double number;
  if (!plain.number(number)) return false;
  const bool grads = plain.takeLetter(L'G');
  const bool inRadians = !grads && plain.takeLetter(L'R');
  if (plain.atEnd()) {
    const int as = grads ? kGrads : inRadians ? kRadians : unit;
    radians = sign * (as == kRadians ? number : as == kGrads ? number * 0.9 * degree : number * degree);
    return true;
  }
  if (!readDegMinSec(in, degrees) || !in.atEnd()) return false;
  radians = sign * degrees * degree;
  return true;
}

// ---- With the drawing's settings

int neededPrecision(double value, int unit) {
  const int usual = linearStyle(unit).precision, most = std::min(usual + 2, 8);
  const auto shown = [&](int precision) {
    double read = value;
    distanceFromText(kvdbRToS(value, unit, precision), read);
    return read;
  };
  // First all decimals that were typed, such as 0.765; calculated values are rounded.
  for (const auto& [exact, last] : {std::pair(value, 8), std::pair(shown(most), most)})
    for (int precision = usual; precision <= last; ++precision)
      if (std::abs(shown(precision) - exact) <= 1e-12 * std::abs(exact)) return precision;
  return std::max(usual, most);
}

OdString kvdbRToS(double value, int unit, int precision) { return distanceText(value, linearStyle(unit, precision)); }
OdString fullDistanceText(double value, int unit) { return kvdbRToS(value, unit, neededPrecision(value, unit)); }
HostStatus kvdbDisToF(const OdString& text, int, double& value) {
  return distanceFromText(text, value) ? RTNORM : RTERROR;
}

// Shows 0 instead of a full turn that results only from rounding: 359.99° without decimals.
static OdString withinOneTurn(double radians, const NumberStyle& style) {
  const OdString fullTurn = angleText(Oda2PI, style);
  const OdString text = angleText(reduceAngle(radians), style);
  return style.unit != kSurveyor && text == fullTurn ? angleText(0, style) : text;
}

double angleFromBase(double radians) {
  const double turned = radians - realVariable(L"ANGBASE");
  return shortVariable(L"ANGDIR") == 1 ? -turned : turned;
}

bool isBearing(std::wstring_view text) {
  const NumberReader in(text);
  return in.next() && std::wcschr(L"NnSsEeWw", in.next());
}

OdString directionText(double radians, const NumberStyle& style) {
  return withinOneTurn(style.unit == kSurveyor ? radians : angleFromBase(radians), style);
}

OdString kvdbAngToS(double radians, int unit, int precision) {
  return directionText(radians, angularStyle(unit, precision));
}

static HostStatus fromBase(const OdString& text, int unit, double& radians) {
  double typed;
  if (!angleFromText(text, angularStyle(unit, 0).unit, typed)) return RTERROR;
  if (isBearing(text)) {
    radians = typed;
    return RTNORM;
  }
  if (shortVariable(L"ANGDIR") == 1) typed = -typed;
  radians = typed + realVariable(L"ANGBASE");
  return RTNORM;
}
HostStatus kvdbAngToF(const OdString& text, int unit, double& radians) {
  double found;
  if (fromBase(text, unit, found) != RTNORM) return RTERROR;
  radians = reduceAngle(found);
  return RTNORM;
}
HostStatus kvdbAngToF2(int kind, const OdString& text, int unit, double& radians) {
  return kind == 2 ? fromBase(text, unit, radians) : kvdbAngToF(text, unit, radians);
}

OdString kvdbRawAngToS(double radians, int unit, int precision) {
  NumberStyle style = angularStyle(unit, precision);
  if (style.unit == kSurveyor) style.unit = kDegMinSec;  // bearings make no sense for the size of an angle
  return angleText(radians, style);
}
HostStatus kvdbRawAngToF(const OdString& text, int unit, double& radians) {
  return angleFromText(text, angularStyle(unit, 0).unit, radians) ? RTNORM : RTERROR;
}

OdString kvdbAngToS2(int kind, double radians, int unit, int precision) {
  if (kind == 1) return withinOneTurn(radians, angularStyle(unit, precision));
  if (kind == 4 && radians != 0 && reduceAngle(radians) == 0) return angleText(Oda2PI, angularStyle(unit, precision));
  if (kind == 5) return kvdbRawAngToS(radians, unit, precision);
  return kvdbAngToS(radians, unit, precision);
}

OdString lmutads::formatRealOf3dsolid(double value) {
  return std::abs(value) >= 1e11 ? kvdbRToS(value, kScientific, -1) : kvdbRToS(value);
}

// ---- Units by name

namespace {

struct LengthUnit {
  const wchar_t* names[6];  // the first one is used for display
  double millimetres;
};
constexpr double surveyFoot = 1200000 / 3937.0;
constexpr LengthUnit lengthUnits[] = {
    {{L"Unitless", L"Undefined"}, 0},
    {{L"Inches", L"inch", L"in"}, 25.4},
    {{L"Feet", L"foot", L"ft"}, 304.8},
    {{L"Miles", L"mile", L"mi"}, 1609344},
    {{L"Millimeters", L"millimeter", L"mm", L"millimetre", L"millimetres", L"毫米"}, 1},
    {{L"Centimeters", L"centimeter", L"cm", L"centimetre", L"centimetres", L"厘米"}, 10},
    {{L"Meters", L"meter", L"m", L"metre", L"metres", L"米"}, 1000},
    {{L"Kilometers", L"kilometer", L"km", L"kilometre", L"kilometres", L"千米"}, 1e6},
    {{L"Microinches", L"microinch", L"uin", L"ui"}, 25.4e-6},
    {{L"Mils", L"mil"}, 0.0254},
    {{L"Yards", L"yard", L"yd"}, 914.4},
    {{L"Angstroms", L"angstrom"}, 1e-7},
    {{L"Nanometers", L"nanometer", L"nm"}, 1e-6},
    {{L"Microns", L"micron", L"um", L"micrometer", L"micrometers"}, 1e-3},
    {{L"Decimeters", L"decimeter", L"dm"}, 100},
    {{L"Dekameters", L"dekameter", L"dam", L"decameter", L"decameters"}, 1e4},
    {{L"Hectometers", L"hectometer", L"hm"}, 1e5},
    {{L"Gigameters", L"gigameter", L"Gm"}, 1e12},
    {{L"Astronomical", L"au", L"Astronomical Units", L"Astronomical Unit"}, 1.495978707e14},
    {{L"LightYears", L"lightyear", L"ly", L"Light Years", L"Light Year", L"light_year"}, 9.4607304725808e18},
    {{L"Parsecs", L"parsec", L"pc"}, 3.0856775814913673e19},
    // Not offered to the user, but found in drawings from other programs.
    {{L"US survey feet", L"survey_foot"}, surveyFoot},
    {{L"US survey inches"}, surveyFoot / 12},
    {{L"US survey yards"}, surveyFoot * 3},
    {{L"US survey miles"}, surveyFoot * 5280},
};
constexpr LengthUnit angleUnits[] = {{{L"Degrees", L"degree", L"deg"}, 1},
                                     {{L"Radians", L"radian", L"rad"}, 180 / OdaPI},
                                     {{L"Grads", L"grad"}, 0.9},
                                     {{L"circle"}, 360},
                                     {{L"quadrant"}, 90}};
// In square and cubic millimetres; other units are lengths with the suffix ^2 or ^3.
constexpr LengthUnit areaUnits[] = {
    {{L"acre"}, 4046856422.4}, {{L"hectare"}, 1e10}, {{L"ares"}, 1e8}, {{L"平方米"}, 1e6}};
constexpr LengthUnit volumeUnits[] = {{{L"cc"}, 1000}, {{L"立方米"}, 1e9}};

template <size_t N>
double worthOf(const LengthUnit (&units)[N], const OdString& name) {
  for (const LengthUnit& unit : units) {
    for (const wchar_t* spelling : unit.names) {
      if (spelling && equalNoCase(spelling, name)) return unit.millimetres;
    }
  }
  return 0;
}

enum UnitKind { kLength, kAngle, kArea, kVolume };
double worthOf(UnitKind kind, const OdString& name) {  // 0 if it isn't a unit of this kind
  if (kind == kAngle) return worthOf(angleUnits, name);
  if (kind == kLength) return worthOf(lengthUnits, name);
  if (name.ends_with(kind == kArea ? L"^2" : L"^3"))
    return std::pow(worthOf(kLength, name.substr(0, name.size() - 2)), kind == kArea ? 2 : 3);
  return kind == kArea ? worthOf(areaUnits, name) : worthOf(volumeUnits, name);
}

const LengthUnit* lengthUnit(int insunits) {
  return insunits >= 0 && insunits < int(std::size(lengthUnits)) ? &lengthUnits[insunits] : nullptr;
}

}  // namespace

HostStatus kvutCvUnit(double value, const OdString& from, const OdString& to, double& out) {
  for (const UnitKind kind : {kLength, kAngle, kArea, kVolume}) {
    const double source = worthOf(kind, from), target = worthOf(kind, to);
    if (source && target) {
      out = value * source / target;
      return RTNORM;
    }
  }
  return RTERROR;
}
double kvdbGetUnitsConversion(int from, int to) {
  const LengthUnit *source = lengthUnit(from), *target = lengthUnit(to);
  return source && target && source->millimetres && target->millimetres ? source->millimetres / target->millimetres : 1;
}
OdString kvedGetUnitsValueString(int insunits) {
  const LengthUnit* unit = lengthUnit(insunits);
  return unit ? unit->names[0] : L"";
}
OdString shortUnitName(int insunits) {
  const LengthUnit* unit = lengthUnit(insunits);
  return unit && unit->names[2] ? unit->names[2] : L"";
}
