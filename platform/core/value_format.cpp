#include "core/value_format.h"

#include <cmath>

#include "core/translation.h"
#include "core/units.h"
#include "core/variables.h"
#include "core/wintypes.h"

namespace {

constexpr int drawingLinearUnits = 6, drawingAngleUnits = 5;

// Parses a character code ("44" is a comma) or "[text]", with backslashes before special characters.
OdString signFrom(const OdString& code) {
  if (code.starts_with(L'[')) {
    OdString out;
    for (size_t i = 1; i < code.size() && code[i] != L']'; ++i) {
      if (code[i] == L'\\' && i + 1 < code.size()) ++i;
      out += code[i];
    }
    return out;
  }
  const int number = int(std::wcstol(code.c_str(), nullptr, 10));
  return number > 0 && number < 0xD800 ? OdString(1, wchar_t(number)) : OdString();
}

OdString withBackslashes(const OdString& text) {
  OdString out;
  for (wchar_t c : text) {
    if (c == L'"' || c == L'\'' || c == L',' || c == L'\\' || c == L']') out += L'\\';
    out += c;
  }
  return out;
}

OdString codeOf(const OdString& sign) {
  return sign.size() == 1 ? OdString(std::to_wstring(int(sign[0]))) : L"[" + withBackslashes(sign) + L"]";
}

// Prefix and suffix are separated by the first comma without a backslash.
void splitAffixes(const OdString& both, OdString& prefix, OdString& suffix) {
  prefix.clear();
  suffix.clear();
  OdString* part = &prefix;
  for (size_t i = 0; i < both.size(); ++i) {
    if (both[i] == L',' && part == &prefix) {
      part = &suffix;
    } else {
      if (both[i] == L'\\' && i + 1 < both.size()) ++i;
      *part += both[i];
    }
  }
}

// Value formats number the zero feet and inches options differently from DIMZIN.
int dimzinOf(int zeros) {
  constexpr int feetAndInches[] = {1, 3, 2, 0};
  return (zeros & 12) | feetAndInches[zeros & 3];
}

OdString grouped(const OdString& text, size_t end, const OdString& sign) {
  const size_t start = text.find_first_of(L"0123456789");
  OdString out = text;
  if (start == text.npos) return out;
  for (size_t at = end; at > start + 3;) out.insert(at -= 3, sign);
  return out;
}

}  // namespace

ValueFormat::ValueFormat(std::wstring_view format) {
  bool hasCodes = false;
  for (size_t at = 0; at < format.size();) {
    const std::wstring_view name = format.substr(at, 3);
    size_t end = std::min(format.find(L'%', at + 1), format.size());
    const auto bracketed = [&](size_t from) {  // up to the closing bracket, whatever is inside
      size_t close = from;
      while (close < format.size() && format[close] != L']') close += format[close] == L'\\' ? 2 : 1;
      end = std::min(close + 1, format.size());
      return OdString(
          format.substr(std::min(from, format.size()), std::min(close, format.size()) - std::min(from, format.size())));
    };
    const auto digit = [&] {
      const wchar_t c = at + 3 < format.size() ? format[at + 3] : L'0';
      return c >= L'0' && c <= L'9' ? c - L'0' : 0;
    };
    const auto sign = [&] {
      if (at + 3 < format.size() && format[at + 3] == L'[') return signFrom(L"[" + bracketed(at + 4) + L"]");
      return signFrom(format.substr(std::min(at + 3, format.size()), end - std::min(at + 3, end)));
    };
    const auto signInNumber = [&] {  // no letters and digits: they would turn 1250 into 10250, for example
      const OdString given = sign();
      return std::ranges::any_of(given, [](wchar_t c) { return std::iswalnum(wint_t(c)); }) ? OdString() : given;
    };
    hasCodes = true;
    if (name == L"%lu") {
      linearUnits = digit();
    } else if (name == L"%au") {
      angleUnits = digit();
    } else if (name == L"%pr") {
      precision = digit();
    } else if (name == L"%pt") {
      coordinates = digit() & 7 ? digit() & 7 : 7;
    } else if (name == L"%nn") {
      negativeInBrackets = digit() == 1;
    } else if (name == L"%tc") {
      letterCase = digit();
    } else if (name == L"%zs") {
      zeros = int(std::wcstol(OdString(format.substr(at + 3, end - at - 3)).c_str(), nullptr, 10)) & 15;
    } else if (name == L"%ds") {
      decimalSign = signInNumber();
    } else if (name == L"%th") {
      thousandsSign = signInNumber();
    } else if (name == L"%ls") {
      listSign = sign();
    } else if (format.substr(at, 5) == L"%ct8[") {
      const double value = std::wcstod(bracketed(at + 5).c_str(), nullptr);
      factor = std::isfinite(value) && value != 0 ? value : 1;
    } else if (format.substr(at, 4) == L"%ps[") {
      splitAffixes(bracketed(at + 4), prefix, suffix);
    } else if (name == L"%qf" || name == L"%tf") {  // only used when the field is evaluated
      if (at + 3 < format.size() && format[at + 3] == L'[') bracketed(at + 4);
    } else {
      hasCodes = false;
    }
    if (!hasCodes && at == 0) break;
    hasCodes = true;  // skip unknown codes
    at = std::max(end, at + 1);
  }
  const size_t point = std::min(format.find(L'.'), format.size());
  if (!format.empty() && format.find_first_not_of(L"0.") == format.npos && format[0] == L'0') {
    linearUnits = kDecimal;
    precision = int(std::min<size_t>(format.size() - std::min(point + 1, format.size()), 8));
  } else if (!hasCodes) {
    datePattern = format;
  }
}

OdString ValueFormat::format() const {
  if (!datePattern.empty()) return datePattern;
  OdString out;
  const auto add = [&](bool given, const OdString& code) {
    if (given) out += code;
  };
  add(linearUnits > 0, formatText(L"%%lu%d", linearUnits));
  add(precision >= 0, formatText(L"%%pr%d", precision));
  add(!listSign.empty(), L"%ls" + codeOf(listSign));
  add(std::abs(factor - 1) > 1e-10, formatText(L"%%ct8[%.15g]", factor));
  add(!decimalSign.empty(), L"%ds" + codeOf(decimalSign));
  add(!prefix.empty() || !suffix.empty(), L"%ps[" + withBackslashes(prefix) + L"," + withBackslashes(suffix) + L"]");
  add(!thousandsSign.empty(), L"%th" + codeOf(thousandsSign));
  add(coordinates != 7, formatText(L"%%pt%d", coordinates));
  add(zeros > 0, formatText(L"%%zs%d", zeros));
  add(negativeInBrackets, L"%nn1");
  add(letterCase > 0, formatText(L"%%tc%d", letterCase));
  add(angleUnits >= 0, formatText(L"%%au%d", angleUnits));
  return out;
}

int ValueFormat::shownLinearUnits() const {
  return linearUnits == drawingLinearUnits ? shortVariable(L"LUNITS") : linearUnits;
}

bool ValueFormat::isInFeet() const {
  const int unit = shownLinearUnits();
  return unit == kEngineering || unit == kArchitectural;
}

OdString ValueFormat::distance(double value) const {
  constexpr double longest = 1e11;
  const bool isDrawings = linearUnits == drawingLinearUnits;
  NumberStyle style =
      linearUnits == 0 ? linearStyle(kDecimal, 6) : linearStyle(shownLinearUnits(), isDrawings ? -1 : precision);
  if (std::abs(value) > longest && linearUnits) style.unit = kScientific;
  style.dimzin = dimzinOf(zeros);
  return ::distanceText(value, style);
}

OdString ValueFormat::withSigns(OdString text, bool isGrouped) const {
  const size_t point = text.find(L'.');
  if (isGrouped && !thousandsSign.empty() && text.find(L'E') == text.npos) {
    const size_t end = isInFeet() ? text.find(L'\'') : shownLinearUnits() == kFractional ? text.find(L' ') : point;
    const size_t before = text.size();
    text = grouped(text, std::min(end, before), thousandsSign);
    if (!decimalSign.empty() && point != text.npos) text.replace(point + text.size() - before, 1, decimalSign);
  } else if (!decimalSign.empty() && point != text.npos) {
    text.replace(point, 1, decimalSign);
  }
  return text;
}

OdString ValueFormat::text(double value) const {
  value *= factor;
  const bool inBrackets = negativeInBrackets && value < 0;
  const OdString out = prefix + withSigns(distance(inBrackets ? -value : value), true) + suffix;
  return inBrackets ? OdString(L"(" + out + L")") : out;
}

OdString ValueFormat::text(int64_t value) const {
  if (linearUnits) return text(double(value));
  const double scaled = double(value) * factor;
  const OdString digits =
      scaled == double(int64_t(scaled)) ? OdString(std::to_wstring(int64_t(scaled))) : formatText(L"%f", scaled);
  return prefix + withSigns(digits, true) + suffix;
}

OdString ValueFormat::text(const OdGePoint3d& value) const {
  const double axes[] = {value.x, value.y, value.z};
  OdString out;
  for (int i = 0; i < 3; ++i) {
    if (!(coordinates & 1 << i)) continue;
    if (!out.empty()) out += listSign.empty() ? OdString(L", ") : OdString(listSign + L" ");
    out += withSigns(distance(axes[i] * factor), !thousandsSign.empty());
  }
  return prefix + out + suffix;
}

OdString ValueFormat::angleText(double radians) const {
  radians *= factor;
  if (angleUnits < 0) return prefix + withSigns(::distanceText(radians, linearStyle(kDecimal, 6)), false) + suffix;
  const bool isDrawings = angleUnits == drawingAngleUnits;
  NumberStyle style = angularStyle(isDrawings ? -1 : angleUnits, isDrawings ? -1 : precision);
  style.dimzin = dimzinOf(zeros);
  return prefix + withSigns(::angleText(radians, style), false) + suffix;
}

OdString ValueFormat::dateText(OdDbDate date) const {
  if (!datePattern.empty()) return dateToText(date, datePattern);
  const bool isDay = dateToText(date, L"H:mm:ss") == L"0:00:00";
  return dateToText(date, isDay ? L"%x" : L"%c");
}

OdString dateToText(OdDbDate date, std::wstring_view pattern) {
  static constexpr const wchar_t* months[] = {L"January",   L"February", L"March",    L"April",
                                              L"May",       L"June",     L"July",     L"August",
                                              L"September", L"October",  L"November", L"December"};
  static constexpr const wchar_t* weekdays[] = {L"Sunday",   L"Monday", L"Tuesday", L"Wednesday",
                                                L"Thursday", L"Friday", L"Saturday"};
  static constexpr std::pair<std::wstring_view, Text> regional[] = {{L"%x", {0, L"M/d/yyyy"}},
                                                                    {L"%X", {0, L"h:mm:ss tt"}},
                                                                    {L"%c", {0, L"M/d/yyyy h:mm:ss tt"}},
                                                                    {L"%#x", {0, L"dddd, MMMM d, yyyy"}},
                                                                    {L"%#c", {0, L"dddd, MMMM d, yyyy h:mm:ss tt"}}};
  for (const auto& [code, ofLanguage] : regional)
    if (pattern == code) return dateToText(date, OdString(ofLanguage));
  SYSTEMTIME t;
  date.getTime(t);
  const OdString month = months[std::clamp<int>(t.wMonth - 1, 0, 11)], day = weekdays[t.wDayOfWeek % 7];
  const auto number = [](int value, size_t digits) { return formatText(digits > 1 ? L"%02d" : L"%d", value); };
  OdString out;
  for (size_t at = 0; at < pattern.size();) {
    const wchar_t c = pattern[at];
    if (c == L'\'') {
      const size_t end = std::min(pattern.find(L'\'', at + 1), pattern.size());
      out += pattern.substr(at + 1, end - at - 1);
      at = end + 1;
      continue;
    }
    const size_t count = std::min(pattern.find_first_not_of(c, at), pattern.size()) - at;
    at += count;
    switch (c) {
      case L'd':
        out += count > 3 ? day : count == 3 ? day.left(3) : number(t.wDay, count);
        break;
      case L'M':
        out += count > 3 ? month : count == 3 ? month.left(3) : number(t.wMonth, count);
        break;
      case L'y':
        out += count > 2 ? formatText(L"%04d", int(t.wYear)) : formatText(L"%02d", t.wYear % 100);
        break;
      case L'h':
        out += number((t.wHour + 11) % 12 + 1, count);
        break;
      case L'H':
        out += number(t.wHour, count);
        break;
      case L'm':
        out += number(t.wMinute, count);
        break;
      case L's':
        out += number(t.wSecond, count);
        break;
      case L't':
        out += OdString(t.wHour < 12 ? L"AM" : L"PM").left(int(count));
        break;
      default:
        out.append(count, c);
    }
  }
  return out;
}
