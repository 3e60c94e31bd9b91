#include "annotation/dimension_text.h"

#include "core/macro_expression.h"
#include "core/units.h"
#include "geometry/point.h"

double roundedLength(double value, double step) {
  if (step <= 0) return value;
  const double steps = value / step;
  return std::round(steps + std::copysign(1e-6, steps)) * step;  // rounding errors would otherwise affect exact halves
}

namespace {

// Format of a number: the measured value, its tolerance, and both in alternate units.
struct Number {
  int unit = 2, precision = 0, zeros = 0;
  double rounding = 0;
  int fraction = 0;  // 0 stacked, 1 diagonal, 2 not stacked
  wchar_t separator = L'.';
  double stackHeight = 1;
  double factor = 1;  // conversion to the sub-unit

  // Values below 1 can be shown in a sub-unit with a suffix of its own. Tolerances and both limits use the same unit as
  // the value that they belong to.
  OdString affixesInSubUnits(const OdString& affixes, std::wstring_view marker, double largest, double subFactor,
                             const OdString& subSuffix) {
    if (subSuffix.empty() || subFactor <= 0 || !(zeros & 4) || std::abs(roundedLength(largest, rounding)) >= 1)
      return affixes;
    factor = subFactor;
    const size_t at = affixes.find(marker), from = at == affixes.npos ? 0 : at + marker.size();
    return affixes.substr(0, from) + subSuffix + affixes.substr(std::min(affixes.find(L"\\X", from), affixes.size()));
  }
};

// Converts "1/2" after a blank into a stacked fraction.
OdString stacked(const OdString& text, const Number& number) {
  const size_t slash = text.find(L'/');
  if (number.fraction == 2 || slash == text.npos) return text;
  size_t from = slash, to = slash + 1;
  while (from && std::iswdigit(wint_t(text[from - 1]))) --from;
  while (to < text.size() && std::iswdigit(wint_t(text[to]))) ++to;
  const OdString above = text.substr(from, slash - from), below = text.substr(slash + 1, to - slash - 1);
  const bool isMixed = from && text[from - 1] == L' ';
  return text.substr(0, isMixed ? from - 1 : from) +
         formatText(L"{\\H%gx;\\S%s%s%s;}", number.stackHeight, above, number.fraction == 1 ? L"#" : L"/", below) +
         text.substr(to);
}

OdString lengthText(double value, const Number& number) {
  OdString text = distanceText(roundedLength(value, number.rounding) * number.factor,
                               {number.unit, number.precision, number.zeros});
  if (number.unit == kScientific || number.unit == kDecimal) {
    if (size_t point = text.find(L'.'); point != text.npos) text[point] = number.separator;
  }
  return stacked(text, number);
}

OdString angleValue(double radians, const Number& number) {
  OdString text = angleText(radians, {number.unit, number.precision, number.zeros});
  if (size_t point = text.find(L'.'); point != text.npos) text[point] = number.separator;
  if (number.unit == kDegrees) return text + L"\u00B0";
  if (size_t d = text.find(L'd'); d != text.npos) text[d] = L'\u00B0';
  return text;
}

// Two deviations or limits are stacked, so fractions within them aren't.
bool stacksTolerance(const DimensionSettings& s) { return s.dimlim() || (s.dimtol() && s.dimtp() != s.dimtm()); }

template <class Text>
OdString withTolerance(const DimensionSettings& s, bool alignsPoints, double value, double upper, double lower,
                       const OdString& plain, Text&& text) {
  const double factor = s.dimtfac();
  const auto signedText = [&](double deviation) {
    const OdString number = text(std::abs(deviation));
    const bool isZero = number.find_first_of(L"123456789") == number.npos;
    return (isZero ? L" " : deviation < 0 ? L"-" : L"+") + number;
  };
  const auto stack = [&](OdString above, OdString below, const OdString& align = {}) {
    above.replace(L"/", L"\\/");
    below.replace(L"/", L"\\/");
    return formatText(L"{%s\\H%gx;\\S%s%s^ %s;}", align, factor, above, alignsPoints ? L"  " : L"", below);
  };
  if (s.dimlim()) return stack(text(value + upper), text(value - lower));
  if (!s.dimtol()) return plain;
  const OdString align = formatText(L"\\A%d;", std::clamp(s.dimtolj(), 0, 2));
  if (upper == lower) {
    const OdString deviation = L"\u00B1" + text(upper);
    return plain + (factor == 1 ? deviation : formatText(L"{\\H%gx;%s}", factor, deviation));
  }
  // Fractions of the main number are centred: otherwise the denominator beside 10 could be read as 108.
  return plain + stack(signedText(upper), signedText(-lower), align);
}

// Replaces the marker in the affixes by the text, or puts the text before them if there is no marker.
OdString affixed(const OdString& affixes, std::wstring_view marker, const OdString& text, std::wstring_view sign) {
  constexpr size_t longest = 255;  // limited, as all dimensions of a style repeat it
  if (affixes.size() > longest) return OdString(sign) + text;
  const size_t at = affixes.find(marker);
  if (at == affixes.npos) return OdString(sign) + text + affixes;
  const OdString before = affixes.substr(0, at);
  return (before.empty() ? OdString(sign) : before) + text + affixes.substr(at + marker.size());
}

double largestOf(const DimensionSettings& s, double value) { return s.dimlim() ? value + s.dimtp() : value; }

OdString alternateText(const DimensionSettings& s, double value, bool alignsPoints) {
  // Units 4 and 5 use stacked fractions, 6 and 7 don't.
  constexpr int units[] = {2, 1, 2, 3, 4, 5, 4, 5, 2};
  const int unit = std::clamp(s.dimaltu(), 1, 8);
  Number number{units[unit],          s.dimaltd(), s.dimaltz(), s.dimaltrnd(), unit > 5 ? 2 : s.dimfrac() == 1 ? 1 : 0,
                wchar_t(s.dimdsep()), s.dimtfac()};
  const double factor = s.dimaltf();
  const OdString affixes =
      number.affixesInSubUnits(s.dimapost(), L"[]", largestOf(s, value) * factor, s.dimaltmzf(), s.dimaltmzs());
  const OdString plain = lengthText(value * factor, number);
  number.precision = s.dimalttd();
  number.zeros = s.dimalttz();
  number.rounding = 0;
  if (stacksTolerance(s)) number.fraction = 2;
  const OdString text = withTolerance(s, alignsPoints, value * factor, s.dimtp() * factor, s.dimtm() * factor, plain,
                                      [&](double v) { return lengthText(v, number); });
  return L"[" + affixed(affixes, L"[]", text, {}) + L"]";
}

}  // namespace

OdString measuredText(const DimensionSettings& s, Measured kind, double value, std::wstring_view sign,
                      bool alignsPoints) {
  if (kind == Measured::kAngle) {
    Number number{s.dimaunit(), s.dimadec() < 0 ? s.dimdec() : s.dimadec(), (s.dimazin() & 3) << 2};
    number.separator = wchar_t(s.dimdsep());
    const OdString plain = angleValue(value, number);
    const auto text = [&](double degrees) { return angleValue(degrees * OdaPI / 180, number); };
    const double degrees = value * 180 / OdaPI;
    return affixed(s.dimpost(), L"<>", withTolerance(s, alignsPoints, degrees, s.dimtp(), s.dimtm(), plain, text),
                   sign);
  }
  const int unit = s.dimlunit();
  Number number{unit == 6 ? 2 : unit, s.dimdec(),           s.dimzin(), s.dimrnd(),
                s.dimfrac(),          wchar_t(s.dimdsep()), s.dimtfac()};
  const OdString affixes = number.affixesInSubUnits(s.dimpost(), L"<>", largestOf(s, value), s.dimmzf(), s.dimmzs());
  const OdString plain = lengthText(value, number);
  number.precision = s.dimtdec();
  number.zeros = s.dimtzin();
  number.rounding = 0;
  if (stacksTolerance(s)) number.fraction = 2;
  const OdString text = withTolerance(s, alignsPoints, value, s.dimtp(), s.dimtm(), plain,
                                      [&](double v) { return lengthText(v, number); });
  if (!s.dimalt()) return affixed(affixes, L"<>", text, sign);
  // "\X" at the end of the affixes places alternate units below the dimension line.
  const bool isBelow = affixes.ends_with(L"\\X");
  const OdString own = isBelow ? OdString(affixes.substr(0, affixes.size() - 2)) : affixes;
  return affixed(own, L"<>", text, sign) + (isBelow ? L"\\X" : L" ") + alternateText(s, value, alignsPoints);
}

OdString dimensionText(const OdString& own, const OdString& measured) {
  if (own.empty()) return measured;
  OdString text = own;
  for (size_t at = 0; (at = text.find(L"<>", at)) != text.npos && text.size() < mostResultLetters;
       at += measured.size())
    text.replace(at, 2, measured);
  return text;
}
