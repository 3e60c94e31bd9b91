#include "packages/number_format.h"

#include <vector>

namespace {

struct Token {
  enum Kind { kText, kDigit, kPoint, kThousands, kPercent, kExponent, kDate, kFraction, kWhole, kGeneral };
  Kind kind;
  OdString text;  // literal text; the letters of a date code; one of 0 # ?
};

struct Section {
  std::vector<Token> tokens;
  OdString condition;  // "<=100"
  bool isDate = false, hasNumber = false;
};

const wchar_t* const monthNames[] = {L"January", L"February", L"March",     L"April",   L"May",      L"June",
                                     L"July",    L"August",   L"September", L"October", L"November", L"December"};
const wchar_t* const dayNames[] = {L"Sunday", L"Monday", L"Tuesday", L"Wednesday", L"Thursday", L"Friday", L"Saturday"};

bool startsWith(std::wstring_view text, std::wstring_view word) {
  return text.size() >= word.size() && equalNoCase(text.substr(0, word.size()), word);
}

Section parse(std::wstring_view format) {
  Section section;
  const auto add = [&](Token::Kind kind, OdString text) { section.tokens.push_back({kind, std::move(text)}); };
  for (size_t i = 0; i < format.size();) {
    const wchar_t c = format[i];
    const std::wstring_view rest = format.substr(i);
    if (c == L'"') {
      const size_t end = std::min(format.find(L'"', i + 1), format.size());
      add(Token::kText, OdString(format.substr(i + 1, end - i - 1)));
      i = end + 1;
      // \ escapes; _ is a blank as wide as the next character; * repeats it.
    } else if (c == L'\\' || c == L'_' || c == L'*') {
      if (c == L'\\' && i + 1 < format.size()) add(Token::kText, OdString(1, format[i + 1]));
      if (c == L'_') add(Token::kText, L" ");
      i += 2;
    } else if (c == L'[') {
      const size_t end = std::min(format.find(L']', i), format.size());
      const std::wstring_view inner = format.substr(i + 1, end - i - 1);
      if (inner.empty()) {
      } else if (std::wstring_view(L"<>=").find(inner[0]) != inner.npos) {
        section.condition = inner;
      } else if (inner[0] == L'$') {  // currency and language: [$€-407]
        add(Token::kText,
            OdString(inner.substr(1, inner.find(L'-') == inner.npos ? inner.npos : inner.find(L'-') - 1)));
      } else if (inner.find_first_not_of(L"hHmMsS") == inner.npos) {  // elapsed time, which may exceed a day
        add(Token::kDate, L"[" + OdString(inner).lower());
        section.isDate = true;
      }
      i = end + 1;
    } else if (startsWith(rest, L"General")) {
      add(Token::kGeneral, {});
      section.hasNumber = true;
      i += 7;
    } else if (startsWith(rest, L"AM/PM") || startsWith(rest, L"A/P")) {
      const size_t length = startsWith(rest, L"AM/PM") ? 5 : 3;
      add(Token::kDate, OdString(rest.substr(0, length)).upper());
      section.isDate = true;
      i += length;
    } else if (startsWith(rest, L"E+") || startsWith(rest, L"E-")) {
      add(Token::kExponent, OdString(rest.substr(0, 2)));
      i += 2;
    } else if (std::wstring_view(L"yYmMdDhHsS").find(c) != std::wstring_view::npos) {
      size_t end = i;
      while (end < format.size() && foldCase(format[end]) == foldCase(c)) ++end;
      add(Token::kDate, OdString(format.substr(i, end - i)).lower());
      section.isDate = true;
      i = end;
    } else {
      if (c == L'0' || c == L'#' || c == L'?') {
        add(Token::kDigit, OdString(1, c));
        section.hasNumber = true;
      } else if (c == L'.') {
        add(Token::kPoint, L".");
      } else if (c == L',') {
        add(Token::kThousands, L",");
      } else if (c == L'%') {
        add(Token::kPercent, L"%");
      } else if (c == L'/' && section.hasNumber) {
        add(Token::kFraction, L"/");
      } else if (c == L'@') {
        add(Token::kWhole, {});
      } else {
        add(Token::kText, OdString(1, c));
      }
      ++i;
    }
  }
  return section;
}

std::vector<Section> sectionsOf(std::wstring_view format) {
  std::vector<Section> sections;
  size_t start = 0;
  bool quoted = false;
  for (size_t i = 0; i <= format.size(); ++i) {
    if (i + 1 < format.size() && format[i] == L'\\') {
      ++i;
    } else if (i < format.size() && format[i] == L'"') {
      quoted = !quoted;
    } else if (i == format.size() || (format[i] == L';' && !quoted)) {
      sections.push_back(parse(format.substr(start, i - start)));
      start = i + 1;
    }
  }
  return sections;
}

// Formats a number like a cell without a format, with up to eleven characters.
OdString general(double value) {
  OdString text = formatText(L"%.10g", value);
  const int exponent = text.indexOf(L"e");
  if (exponent < 0) return text;
  text = formatText(L"%.5E", value);
  const OdString power = text.mid(text.indexOf(L"E"));
  OdString digits = text.left(text.indexOf(L"E"));
  if (digits.find(L'.') != digits.npos) digits.trimRight(L"0").trimRight(L".");
  return digits + power;
}

struct Calendar {
  int year, month, day, weekday, hour, minute;
  double second;
};

Calendar calendarOf(double days, bool from1904, int secondDigits) {
  const double unit = 86400 * std::pow(10, secondDigits);
  const double whole = std::floor(days), ticks = std::round((days - whole) * unit);
  int64_t day = int64_t(whole) + (ticks >= unit);
  const double seconds = (ticks >= unit ? 0 : ticks) / std::pow(10, secondDigits);
  Calendar c{};
  c.hour = int(seconds / 3600);
  c.minute = int(seconds / 60) % 60;
  c.second = seconds - 3600 * c.hour - 60 * c.minute;
  // 29 February 1900, which spreadsheet programs count but never existed.
  if (!from1904 && day == 60) {
    c.year = 1900;
    c.month = 2;
    c.day = 29;
    c.weekday = 3;
    return c;
  }
  if (from1904) day += 1462;
  c.weekday = int((day + 6) % 7);
  if (!from1904 && day < 60) ++day;
  // Days since 1 March of the year 0, divided into eras of 400 years.
  const int64_t n = day + 693899, era = n / 146097, inEra = n % 146097;
  const int64_t year = (inEra - inEra / 1460 + inEra / 36524 - inEra / 146096) / 365;
  const int64_t inYear = inEra - (365 * year + year / 4 - year / 100), month = (5 * inYear + 2) / 153;
  c.day = int(inYear - (153 * month + 2) / 5 + 1);
  c.month = int(month < 10 ? month + 3 : month - 9);
  c.year = int(year + era * 400 + (c.month <= 2));
  return c;
}

OdString dated(double value, const Section& section, bool from1904) {
  const std::vector<Token>& tokens = section.tokens;
  int secondDigits = 0;
  bool halfDays = false;
  for (size_t i = 0; i < tokens.size(); ++i) {
    if (tokens[i].kind == Token::kDate && tokens[i].text.ends_with(L'M')) halfDays = true;
    if (tokens[i].kind == Token::kDate && tokens[i].text == L"A/P") halfDays = true;
    secondDigits += tokens[i].kind == Token::kDigit;
  }
  const Calendar c = calendarOf(value, from1904, secondDigits);
  // "m" next to hours or seconds means minutes, otherwise months.
  const auto isMinute = [&](size_t at) {
    for (size_t i = at; i-- > 0;) {
      if (tokens[i].kind == Token::kDate) return tokens[i].text.find(L'h') != OdString::npos;
    }
    return false;
  };
  const auto beforeSeconds = [&](size_t at) {
    for (size_t i = at + 1; i < tokens.size(); ++i) {
      if (tokens[i].kind == Token::kDate) return tokens[i].text.find(L's') != OdString::npos;
    }
    return false;
  };
  OdString out;
  for (size_t i = 0; i < tokens.size(); ++i) {
    const Token& token = tokens[i];
    const int width = token.text.getLength();
    const auto number = [&](int n) { out += formatText(width > 1 ? L"%02d" : L"%d", n); };
    if (token.kind == Token::kDigit) continue;
    if (token.kind == Token::kPoint && secondDigits) {
      const OdString fraction = formatText(L"%.*f", secondDigits, c.second - std::floor(c.second));
      out += fraction.mid(1);
    } else if (token.kind != Token::kDate) {
      out += token.text;
    } else if (token.text == L"AM/PM") {
      out += c.hour < 12 ? L"AM" : L"PM";
    } else if (token.text == L"A/P") {
      out += c.hour < 12 ? L"A" : L"P";
    } else if (token.text[0] == L'[') {
      const double unit = token.text[1] == L'h' ? 24 : token.text[1] == L'm' ? 1440 : 86400;
      out += formatText(width > 2 ? L"%02d" : L"%d", int64_t(std::floor(value * unit + 1e-7)));
    } else if (token.text[0] == L'y') {
      out += width > 2 ? formatText(L"%04d", c.year) : formatText(L"%02d", c.year % 100);
    } else if (token.text[0] == L'm' && (isMinute(i) || beforeSeconds(i))) {
      number(c.minute);
    } else if (token.text[0] == L'm') {
      const OdString name = monthNames[c.month - 1];
      if (width <= 2) {
        number(c.month);
      } else {
        out += width == 3 ? name.left(3) : width == 5 ? name.left(1) : name;
      }
    } else if (token.text[0] == L'd') {
      const OdString name = dayNames[c.weekday];
      if (width <= 2) {
        number(c.day);
      } else {
        out += width == 3 ? name.left(3) : name;
      }
    } else if (token.text[0] == L'h') {
      number(halfDays ? (c.hour + 11) % 12 + 1 : c.hour);
    } else {
      number(int(c.second));
    }
  }
  return out;
}

// Fills the placeholders from the decimal point outwards; the remaining digits go before the first placeholder.
OdString intoPlaces(OdString digits, const std::vector<Token>& tokens, size_t from, size_t to, bool grouped) {
  OdString out;
  int places = 0, written = 0;
  for (size_t i = from; i < to; ++i) places += tokens[i].kind == Token::kDigit;
  if (digits == L"0") digits.clear();
  const auto put = [&](wchar_t c) {
    if (grouped && written && written % 3 == 0) out.insert(0, 1, L',');
    out.insert(0, 1, c);
    ++written;
  };
  for (size_t i = to; i-- > from;) {
    const Token& token = tokens[i];
    if (token.kind != Token::kDigit) {
      if (token.kind != Token::kThousands) out.insert(0, token.text);
      continue;
    }
    if (!digits.empty()) {
      put(digits.back());
      digits.pop_back();
    } else if (token.text == L"0") {
      put(L'0');
    } else if (token.text == L"?") {
      out.insert(0, 1, L' ');
    }
    if (--places == 0) {
      for (; !digits.empty(); digits.pop_back()) put(digits.back());
    }
  }
  return out;
}

OdString fraction(double value, const Section& section, size_t slash) {
  const std::vector<Token>& tokens = section.tokens;
  int places = 0, fixed = 0;
  for (size_t i = slash + 1; i < tokens.size(); ++i) {
    places += tokens[i].kind == Token::kDigit;
    if (tokens[i].kind == Token::kText && iswdigit(wint_t(tokens[i].text[0])))
      fixed = 10 * fixed + (tokens[i].text[0] - L'0');
  }
  // A mixed number has a blank between its whole part and the fraction.
  const bool hasWhole = std::any_of(tokens.begin(), tokens.begin() + long(slash),
                                    [](const Token& t) { return t.kind == Token::kText && t.text == L" "; });
  double whole = hasWhole ? std::floor(value) : 0;
  const double part = value - whole;
  int best = 1, top = int(std::round(part));
  const int most = fixed ? fixed : int(std::pow(10, std::clamp(places, 1, 4))) - 1;
  for (int under = fixed ? fixed : 1; under <= most; ++under) {
    const int over = int(std::round(part * under));
    if (fixed || std::abs(part - double(over) / under) < std::abs(part - double(top) / best) - 1e-12) {
      best = under;
      top = over;
    }
  }
  if (hasWhole && top == best) {
    ++whole;
    top = 0;
  }
  if (hasWhole && top == 0) return formatText(L"%.0f", whole);
  const OdString text = formatText(L"%d/%d", top, best);
  return whole != 0 ? formatText(L"%.0f %s", whole, text) : text;
}

OdString numbered(double value, const Section& section) {
  const std::vector<Token>& tokens = section.tokens;
  size_t point = tokens.size(), exponent = tokens.size(), last = 0;
  int decimals = 0, percents = 0;
  bool grouped = false;
  for (size_t i = 0; i < tokens.size(); ++i) {
    if (tokens[i].kind == Token::kGeneral) {
      OdString out;
      for (const Token& token : tokens) out += token.kind == Token::kGeneral ? general(value) : token.text;
      return out;
    }
    if (tokens[i].kind == Token::kFraction) return fraction(value, section, i);
    if (tokens[i].kind == Token::kPoint && point == tokens.size()) point = i;
    if (tokens[i].kind == Token::kExponent && exponent == tokens.size()) exponent = i;
    if (tokens[i].kind == Token::kDigit && exponent == tokens.size()) {
      last = i;
      decimals += point < i;
    }
    percents += tokens[i].kind == Token::kPercent;
  }
  // A comma between digits groups them; each comma after the last digit divides by a thousand.
  for (size_t i = 0; i < tokens.size(); ++i) {
    if (tokens[i].kind != Token::kThousands) continue;
    if (i < last) {
      grouped = true;
    } else {
      value /= 1000;
    }
  }
  value *= std::pow(100, percents);
  if (!std::isfinite(value)) return L"########";
  int power = 0;
  if (exponent < tokens.size() && value != 0) {
    power = int(std::floor(std::log10(value)));
    if (std::round(value / std::pow(10, power - decimals)) >= std::pow(10, decimals + 1)) ++power;
    value /= std::pow(10, power);
  }
  const OdString digits = formatText(L"%.*f", decimals, roundedTo(value, decimals));
  const OdString whole = digits.left(decimals ? digits.indexOf(L".") : digits.getLength());
  OdString after = decimals ? digits.mid(digits.indexOf(L".") + 1) : OdString();

  OdString out = intoPlaces(whole, tokens, 0, std::min(point, exponent), grouped);
  if (point < exponent) {
    out += L".";
    int given = 0;
    // Trailing zeros are dropped for "#".
    size_t needed = 0;
    for (size_t i = point + 1, n = 0; i < exponent; ++i) {
      if (tokens[i].kind != Token::kDigit) continue;
      ++n;
      if (tokens[i].text != L"#" || after[n - 1] != L'0') needed = n;
    }
    for (size_t i = point + 1; i < exponent; ++i) {
      if (tokens[i].kind == Token::kDigit) {
        if (size_t(given) < needed) out += after[size_t(given)];
        ++given;
      } else if (tokens[i].kind != Token::kThousands) {
        out += tokens[i].text;
      }
    }
  }
  if (exponent < tokens.size()) {
    int width = 0;
    for (size_t i = exponent + 1; i < tokens.size(); ++i) width += tokens[i].kind == Token::kDigit;
    const wchar_t* sign = power < 0 ? L"-" : tokens[exponent].text.ends_with(L'+') ? L"+" : L"";
    out += formatText(L"E%s%0*d", sign, width, std::abs(power));
  }
  return out;
}

bool holds(const OdString& condition, double value) {
  const size_t digits = condition.find_first_not_of(L"<>=");
  if (digits == condition.npos) return false;
  const double limit = std::wcstod(condition.c_str() + digits, nullptr);
  const OdString sign = condition.left(int(digits));
  return sign == L"<"    ? value < limit
         : sign == L"<=" ? value <= limit
         : sign == L">"  ? value > limit
         : sign == L">=" ? value >= limit
         : sign == L"<>" ? value != limit
                         : value == limit;
}

}  // namespace

double roundedTo(double value, double decimals) {
  const double unit = std::pow(10, decimals), whole = value * unit * (1 + 1e-15);
  return std::abs(whole) < 1e15 ? std::round(whole) / unit : value;
}

OdString shownNumber(double value, std::wstring_view format, bool from1904) {
  const std::vector<Section> sections = sectionsOf(format);
  const size_t numeric = std::min<size_t>(sections.size(), 3);
  size_t chosen = 0;
  bool signShown = value < 0;
  if (!sections[0].condition.empty()) {
    while (chosen + 1 < numeric && !sections[chosen].condition.empty() && !holds(sections[chosen].condition, value)) {
      ++chosen;
    }
  } else if (value < 0 && numeric > 1) {
    chosen = 1;
    signShown = false;  // sections for negative numbers contain their own sign
  } else if (value == 0 && numeric > 2) {
    chosen = 2;
  }
  const Section& section = sections[chosen];
  constexpr double end = 2958466;  // end of the year 9999
  if (section.isDate) return value >= 0 && value < end ? dated(value, section, from1904) : OdString(L"########");
  if (!section.hasNumber) {
    OdString out;
    for (const Token& token : section.tokens) out += token.kind == Token::kWhole ? general(value) : token.text;
    return out;
  }
  const OdString shown = numbered(std::abs(value), section);
  const bool isZero = shown.find_first_of(L"123456789") == shown.npos;
  return (signShown && !isZero ? L"-" : L"") + shown;
}

OdString shownText(const OdString& text, std::wstring_view format) {
  const std::vector<Section> sections = sectionsOf(format);
  const Section& section = sections.back();
  const auto isWhole = [](const Token& token) { return token.kind == Token::kWhole; };
  if (sections.size() < 4 && std::none_of(section.tokens.begin(), section.tokens.end(), isWhole)) return text;
  OdString out;
  for (const Token& token : section.tokens) out += isWhole(token) ? text : token.text;
  return out;
}

const wchar_t* builtInNumberFormat(int number) {
  switch (number) {
    case 1:
      return L"0";
    case 2:
      return L"0.00";
    case 3:
      return L"#,##0";
    case 4:
      return L"#,##0.00";
    case 9:
      return L"0%";
    case 10:
      return L"0.00%";
    case 11:
      return L"0.00E+00";
    case 12:
      return L"# ?/?";
    case 13:
      return L"# ?\?/?\?";
    case 14:
      return L"m/d/yyyy";
    case 15:
      return L"d-mmm-yy";
    case 16:
      return L"d-mmm";
    case 17:
      return L"mmm-yy";
    case 18:
      return L"h:mm AM/PM";
    case 19:
      return L"h:mm:ss AM/PM";
    case 20:
      return L"h:mm";
    case 21:
      return L"h:mm:ss";
    case 22:
      return L"m/d/yyyy h:mm";
    case 37:
      return L"#,##0 ;(#,##0)";
    case 38:
      return L"#,##0 ;[Red](#,##0)";
    case 39:
      return L"#,##0.00;(#,##0.00)";
    case 40:
      return L"#,##0.00;[Red](#,##0.00)";
    case 45:
      return L"mm:ss";
    case 46:
      return L"[h]:mm:ss";
    case 47:
      return L"mm:ss.0";
    case 48:
      return L"##0.0E+0";
    case 49:
      return L"@";
    default:
      return L"General";
  }
}
