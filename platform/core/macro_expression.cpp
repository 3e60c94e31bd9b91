#include "core/macro_expression.h"

#include <cmath>

#include "core/date.h"
#include "core/units.h"
#include "core/value_format.h"
#include "core/variables.h"
#include "core/wintypes.h"

namespace {

struct Value : OdString {
  int unknown;  // number of values in it that can't be evaluated here
};
using Values = std::vector<Value>;  // the name of the function, then its arguments

constexpr int deepest = 64;

bool numberFrom(const OdString& text, double& value) {
  const OdString trimmed = OdString(text).trim();
  wchar_t* end;
  value = std::wcstod(trimmed.c_str(), &end);
  return !trimmed.empty() && !*end && std::isfinite(value);
}

OdString shown(double value) {
  const OdString text = formatText(L"%.10f", value);
  size_t end = text.find_last_not_of(L'0');
  if (text[end] == L'.') --end;
  const OdString out = text.substr(0, end + 1);
  return out == L"-0" ? L"0" : out;
}
OdString shown(bool yes) { return yes ? L"1" : L"0"; }

struct Misused {};  // invalid arguments: shows as $(name,??)

double number(const OdString& text) {
  double value;
  if (!numberFrom(text, value)) throw Misused();
  return value;
}
int whole(const OdString& text) { return int(std::clamp(number(text), -1e9, 1e9)); }

OdString calculate(const Values& v, double (*step)(double, double)) {
  if (v.size() < 2 || v.size() > 10) throw Misused();
  double sum = number(v[1]);
  for (size_t i = 2; i < v.size(); ++i) sum = step(sum, number(v[i]));
  if (!std::isfinite(sum)) throw Misused();
  return shown(sum);
}

OdString combine(const Values& v, int (*step)(int, int)) {
  if (v.size() < 2) throw Misused();
  int bits = whole(v[1]);
  for (size_t i = 2; i < v.size(); ++i) bits = step(bits, whole(v[i]));
  return std::to_wstring(bits);
}

bool isOrdered(const Values& v, bool (*holds)(double, double)) {
  if (v.size() != 3) throw Misused();
  return holds(number(v[1]), number(v[2]));
}

OdString variableText(const OdString& name, const OdString& tab) {
  if (equalNoCase(name, L"CTAB")) return tab;
  OdResBuf value;
  if (!getVariableForText(name, value)) throw Misused();
  const SystemVariable* variable = findVariable(name);
  if (value.type == RTPOINT || value.type == RT3DPOINT) {
    const OdGePoint3d p = value.point();
    const OdString flat = shown(p.x) + L"," + shown(p.y);
    return value.type == RTPOINT ? flat : OdString(flat + L"," + shown(p.z));
  }
  if (value.type == RTSTR) return value.text();
  if (variable && (value.type == RTREAL || value.type == RTANG)) return shown(value.real());
  return std::to_wstring(value.integer());
}

// Item `index` of a comma-separated list.
OdString partOf(const OdString& list, int index) {
  size_t from = 0;
  for (; index > 0; --index) {
    from = list.find(L',', from);
    if (from == list.npos) return {};
    ++from;
  }
  return list.substr(from, list.find(L',', from) - from);
}

// $(edtime,$(getvar,date),DDDD","d MONTH YYYY)
OdString dateText(double days, const OdString& pattern) {
  SYSTEMTIME t;
  const OdDbDate date = days > 0 ? OdDbDate{days} : OdDbDate::now();
  date.getTime(t);
  const bool halves = pattern.upper().find(L"AM/PM") != pattern.npos || pattern.upper().find(L"A/P") != pattern.npos;
  const int hour = halves ? (t.wHour + 11) % 12 + 1 : t.wHour;
  const OdString month = dateToText(date, L"MMMM"), day = dateToText(date, L"dddd");
  const std::pair<const wchar_t*, OdString> codes[] = {
      {L"MONTH", month},
      {L"DDDD", day},
      {L"DDD", day.left(3)},
      {L"DD", formatText(L"%02d", int(t.wDay))},
      {L"D", std::to_wstring(t.wDay)},
      {L"MON", month.left(3)},
      {L"MO", formatText(L"%02d", int(t.wMonth))},
      {L"MSEC", formatText(L"%03d", int(t.wMilliseconds))},
      {L"MM", formatText(L"%02d", int(t.wMinute))},
      {L"M", std::to_wstring(t.wMonth)},
      {L"YYYY", formatText(L"%04d", int(t.wYear))},
      {L"YY", formatText(L"%02d", t.wYear % 100)},
      {L"HH", formatText(L"%02d", hour)},
      {L"H", std::to_wstring(hour)},
      {L"SS", formatText(L"%02d", int(t.wSecond))},
      {L"AM/PM", pattern.find(L"am/pm") != pattern.npos ? t.wHour < 12 ? L"am" : L"pm"
                 : t.wHour < 12                         ? L"AM"
                                                        : L"PM"},
      {L"A/P", pattern.find(L"a/p") != pattern.npos ? t.wHour < 12 ? L"a" : L"p"
               : t.wHour < 12                       ? L"A"
                                                    : L"P"},
  };
  OdString out;
  for (size_t at = 0; at < pattern.size();) {
    const auto code = std::find_if(std::begin(codes), std::end(codes), [&](const auto& c) {
      return equalNoCase(std::wstring_view(pattern).substr(at, std::wcslen(c.first)), c.first);
    });
    if (code == std::end(codes)) {
      out += pattern[at++];
    } else {
      out += code->second;
      at += std::wcslen(code->first);
    }
  }
  return out;
}

class Evaluation {
 public:
  Evaluation(std::wstring_view text, const OdString& tab, size_t& letters, int depth = 0)
      : text_(text), tab_(tab), letters_(letters), depth_(depth) {}

  bool isKnown() const { return unknown_ == 0; }
  // Reads to the end of the text or, within a function, to the next comma or closing bracket.
  OdString read(bool isArgument) {
    OdString out;
    bool quoted = false;
    while (at_ < text_.size()) {
      const wchar_t c = text_[at_];
      if (isArgument && c == L'"') {
        const bool isDouble = quoted && text_.substr(at_, 2) == L"\"\"";  // two quotation marks stand for one
        if (isDouble) out += L'"';
        if (!isDouble) quoted = !quoted;
        at_ += isDouble ? 2 : 1;
        continue;
      }
      if (isArgument && !quoted && (c == L',' || c == L')')) break;
      if (!quoted && text_.substr(at_, 2) == L"$(")
        out += function();
      else {
        out += c;
        ++at_;
      }
    }
    return out;
  }

 private:
  OdString function() {
    at_ += 2;
    if (++depth_ > deepest || !letters_) {
      at_ = text_.size();
      return L"$?";
    }
    const size_t start = at_;
    size_t endOfName = 0;
    Values values;
    for (;; ++at_) {
      const int before = unknown_;
      const OdString text = read(true);
      values.push_back({text, unknown_ - before});
      if (!endOfName) endOfName = at_;
      if (at_ >= text_.size() || text_[at_] != L',') break;
    }
    --depth_;
    if (at_ >= text_.size()) return L"$?";  // missing closing bracket
    ++at_;
    const OdString name = OdString(values[0]).trim();
    // Results of calls without nested functions are the same in every drawing.
    const auto isFixed = [&](size_t end) { return text_.substr(start, end - start).find(L"$(") == text_.npos; };
    try {
      if (const auto result = call(name.lower(), values)) {
        const bool isShort = result->size() < letters_;
        letters_ = isShort ? letters_ - result->size() - 1 : 0;
        return isShort ? *result : L"$?";
      }
      unknown_ += isFixed(endOfName);
      return L"$(" + name + L")?\?";
    } catch (const Misused&) {
      unknown_ += isFixed(at_);
      return L"$(" + name + L",?\?)";
    }
  }

  std::optional<OdString> call(const OdString& name, const Values& v) {
    const auto needs = [&](size_t least, size_t most) {
      if (v.size() - 1 < least || v.size() - 1 > most) throw Misused();
    };
    if (name == L"+") return calculate(v, [](double a, double b) { return a + b; });
    if (name == L"-") return calculate(v, [](double a, double b) { return a - b; });
    if (name == L"*") return calculate(v, [](double a, double b) { return a * b; });
    if (name == L"/") return calculate(v, [](double a, double b) { return a / b; });
    if (name == L"=") return shown(isOrdered(v, [](double a, double b) { return a == b; }));
    if (name == L"!=") return shown(isOrdered(v, [](double a, double b) { return a != b; }));
    if (name == L"<") return shown(isOrdered(v, [](double a, double b) { return a < b; }));
    if (name == L">") return shown(isOrdered(v, [](double a, double b) { return a > b; }));
    if (name == L"<=") return shown(isOrdered(v, [](double a, double b) { return a <= b; }));
    if (name == L">=") return shown(isOrdered(v, [](double a, double b) { return a >= b; }));
    if (name == L"and") return combine(v, [](int a, int b) { return a & b; });
    if (name == L"or") return combine(v, [](int a, int b) { return a | b; });
    if (name == L"xor") return combine(v, [](int a, int b) { return a ^ b; });
    if (name == L"eq") {
      needs(2, 2);
      return shown(v[1] == v[2]);
    }
    if (name == L"if") {
      needs(2, 3);
      return take(v, number(v[1]) != 0 ? 2 : 3);
    }
    if (name == L"eval") {
      needs(1, 1);
      return inner(v[1]);
    }
    if (name == L"fix") {
      needs(1, 1);
      return shown(std::trunc(number(v[1])));
    }
    if (name == L"getvar") {
      needs(1, 1);
      return variableText(OdString(v[1]).trim(), tab_);
    }
    // texts in drawings must not read the user's settings
    if (name == L"getenv") {
      needs(1, 1);
      ++unknown_;
      return OdString();
    }
    if (name == L"index") {
      needs(2, 2);
      return partOf(v[2], std::max(whole(v[1]), 0));
    }
    if (name == L"nth") {
      needs(2, 9);
      const int n = whole(v[1]);
      if (n < 0 || size_t(n) + 2 >= v.size()) throw Misused();
      return take(v, size_t(n) + 2);
    }
    if (name == L"strlen") {
      needs(1, 1);
      return OdString(std::to_wstring(v[1].size()));
    }
    if (name == L"substr") {
      needs(2, 3);
      const int start = whole(v[2]), count = v.size() > 3 ? whole(v[3]) : v[1].getLength();
      if (start < 1 || count < 0) throw Misused();
      return v[1].mid(start - 1, count);
    }
    if (name == L"upper") {
      needs(1, 1);
      return v[1].upper();
    }
    if (name == L"linelen") return OdString(L"240");  // width of a status line in characters
    if (name == L"rtos" || name == L"angtos") {
      needs(1, 3);
      const int unit = v.size() > 2 ? whole(v[2]) : -1, precision = v.size() > 3 ? whole(v[3]) : -1;
      return name == L"rtos" ? kvdbRToS(number(v[1]), unit, precision) : kvdbAngToS(number(v[1]), unit, precision);
    }
    if (name == L"edtime") {
      needs(2, 2);
      return dateText(number(v[1]), v[2]);
    }
    return {};
  }

  // Returns argument `taken`; unknown values in the arguments that aren't used don't count.
  OdString take(const Values& v, size_t taken) {
    for (size_t i = 2; i < v.size(); ++i) unknown_ -= i == taken ? 0 : v[i].unknown;
    return taken < v.size() ? OdString(v[taken]) : OdString();
  }

  OdString inner(const OdString& text) {
    if (depth_ + 1 > deepest) return L"$?";
    Evaluation evaluation(text, tab_, letters_, depth_ + 1);
    const OdString result = evaluation.read(false);
    unknown_ += evaluation.unknown_;
    return result;
  }

  const std::wstring_view text_;
  const OdString& tab_;
  int unknown_ = 0;
  size_t at_ = 0;
  size_t& letters_;
  int depth_;
};

}  // namespace

OdString evaluateMacro(std::wstring_view text, const OdString& tab, size_t& letters, bool& isKnown) {
  Evaluation evaluation(text, tab, letters);
  const OdString result = evaluation.read(false);
  isKnown = evaluation.isKnown();
  return result;
}
