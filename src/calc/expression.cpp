#include "calc/expression.h"

#include "core/units.h"
#include "core/variables.h"
#include "editor/coordinates.h"
#include "editor/lisp.h"
#include "windows/resources.h"

namespace {

constexpr Text sameTypeNeeded{51007, L"运算符“+”和“-”必须有相同类型的操作数"};
constexpr Text syntaxError{51008, L"表达式语法错误"};
constexpr Text bracketMissing{51009, L"缺少右括号“%s”"};
constexpr Text coordinatesNotReal{51011, L"矢量分量必须是实数"};
constexpr Text badPoint{51012, L"点 (矢量) 语法错误"};
constexpr Text overflow{51013, L"数值溢出"};
constexpr Text divisionByZero{51014, L"除数为 0"};
constexpr Text wrongDivision{51015, L"运算符“/”必须有实数-实数或矢量-实数操作数"};
constexpr Text wrongPower{51016, L"乘方运算符“^”需要实数作为操作数"};
constexpr Text wrongCrossProduct{51017, L"运算符“&”必须有矢量操作数"};
constexpr Text unexpectedEnd{51018, L"意外的表达式结尾"};
constexpr Text illegalCharacter{51019, L"非法字符“%s”"};
constexpr Text integerOutOfRange{51020, L"整数必须介于 %d 和 %d 之间"};
constexpr Text badReal{51021, L"实数“.”错误"};
constexpr Text undefinedVariable{51022, L"未定义全局变量"};
constexpr Text symbolWithoutValue{51023, L"AutoLISP 变量 %s 没有值"};

constexpr std::wstring_view forbidden = L"!:|\\;>{}", operators = L"<()[],+-/^&*@= ";
constexpr double degree = OdaPI / 180;

[[noreturn]] void fail(const OdString& message) { throw CalError{message}; }

// A single character of the list above, or one of these.
enum Kind : wchar_t { kValue = L'v', kFunction = L'f', kWorld = L'w', kLastPoint = L'l' };
struct Element {
  wchar_t kind;
  OdString text;
  OdResBuf value;
  const CalFunction* function = nullptr;

  bool isReal() const { return value.type == RTREAL; }
  bool isPoint() const { return value.type == RT3DPOINT; }
};
using Elements = std::vector<Element>;

OdString textOf(const OdResBuf& value) {
  if (value.type == RTREAL) return kvdbRToS(value.real(), kDecimal);
  if (value.type != RT3DPOINT) return value.text();
  const OdGePoint3d p = value.point();
  return kvdbRToS(p.x, kDecimal) + L"," + kvdbRToS(p.y, kDecimal) + L"," + kvdbRToS(p.z, kDecimal);
}
Element valueElement(const OdResBuf& value) { return {kValue, textOf(value), value}; }

OdGePoint3d lastPoint() {
  OdGePoint3d point;
  lmutads::getVar(L"LASTPOINT", point);
  return point;
}

// ---- Working out ----

Element reduce(const Elements& elements);

OdResBuf apply(wchar_t sign, const Element& a, const Element& b) {
  const bool reals = a.isReal() && b.isReal(), points = a.isPoint() && b.isPoint();
  const double x = a.value.real(), y = b.value.real();
  const OdGeVector3d u = a.value.point().asVector(), v = b.value.point().asVector();
  const auto finite = [](double value) { return std::isfinite(value) ? calReal(value) : (fail(overflow), OdResBuf()); };
  switch (sign) {
    case L'+':
      return reals ? calReal(x + y) : points ? calPoint(u + v) : (fail(sameTypeNeeded), OdResBuf());
    case L'-':
      return reals ? calReal(x - y) : points ? calPoint(u - v) : (fail(sameTypeNeeded), OdResBuf());
    case L'*':
      if (reals) return finite(x * y);
      if (points) return calReal(u.dotProduct(v));
      if (a.isReal() && b.isPoint()) return calPoint(v * x);
      return a.isPoint() && b.isReal() ? calPoint(u * y) : (fail(syntaxError), OdResBuf());
    case L'/':
      if (b.isReal() && std::abs(y) <= 1e-11) fail(divisionByZero);
      if (reals) return calReal(x / y);
      return a.isPoint() && b.isReal() ? calPoint(u / y) : (fail(wrongDivision), OdResBuf());
    case L'&':
      return points ? calPoint(u.crossProduct(v)) : (fail(wrongCrossProduct), OdResBuf());
    default:
      return reals ? finite(std::pow(x, y)) : (fail(wrongPower), OdResBuf());
  }
}

int precedence(wchar_t kind) {  // 0: no operator between two values
  return kind == L'+' || kind == L'-' ? 1 : kind == L'*' || kind == L'/' || kind == L'&' ? 2 : kind == L'^' ? 3 : 0;
}

// Signs before a value, and directly behind another operator.
void applySigns(Elements& range) {
  for (size_t i = 0; i + 1 < range.size(); ++i) {
    const wchar_t kind = range[i].kind;
    Element& next = range[i + 1];
    if ((kind != L'+' && kind != L'-') || (i > 0 && !precedence(range[i - 1].kind))) continue;
    if (next.kind != kValue || (!next.isReal() && !next.isPoint())) continue;
    if (kind == L'-') {
      next.value = next.isReal() ? calReal(-next.value.real()) : calPoint(-next.value.point().asVector());
      next.text = L"-" + next.text;
    }
    range.erase(range.begin() + ptrdiff_t(i));
  }
}

// Without brackets: from left to right, the stronger operators first.
Element reduceFlat(Elements range) {
  for (Element& element : range) {
    if (element.kind == L'<' || element.kind == L',') fail(syntaxError);
    if (element.kind == kLastPoint) element = valueElement(calPoint(lastPoint()));
  }
  applySigns(range);
  while (range.size() > 1) {
    size_t chosen = 0;
    for (size_t i = 0; i < range.size(); ++i) {
      const int rank = precedence(range[i].kind);
      if (!rank) continue;
      if (i == 0 || i + 1 == range.size() || range[i - 1].kind != kValue || range[i + 1].kind != kValue) {
        fail(syntaxError);
      }
      if (!chosen || rank > precedence(range[chosen].kind)) chosen = i;
    }
    if (!chosen) fail(syntaxError);
    const auto at = range.begin() + ptrdiff_t(chosen);
    *(at - 1) = valueElement(apply(at->kind, *(at - 1), *(at + 1)));
    range.erase(at, at + 2);
  }
  if (range.empty()) fail(syntaxError);
  return range[0];
}

// What stands between the separators outside of inner brackets.
struct Part {
  Elements elements;
  wchar_t separator;  // behind it; 0 at the end
};
std::vector<Part> partsOf(const Elements& contents, std::wstring_view separators) {
  std::vector<Part> parts{{}};
  int depth = 0;
  for (const Element& element : contents) {
    depth += (element.kind == L'(' || element.kind == L'[') - (element.kind == L')' || element.kind == L']');
    if (depth == 0 && separators.find(element.kind) != separators.npos) {
      parts.back().separator = element.kind;
      parts.push_back({});
    } else {
      parts.back().elements.push_back(element);
    }
  }
  return parts;
}

Element groupOrCall(const CalFunction* function, const Elements& contents) {
  CalValues arguments;
  if (!contents.empty()) {
    for (const Part& part : partsOf(contents, L",")) {
      if (part.elements.empty()) fail(syntaxError);
      const Element value = reduce(part.elements);
      if (value.kind != kValue) fail(syntaxError);
      arguments.push_back({value.value, value.text});
    }
  }
  if (function) return valueElement(function->body(arguments));
  if (arguments.size() != 1) fail(syntaxError);
  return {kValue, arguments[0].text, arguments[0].value};
}

// [x,y,z] [distance<angle,z] [distance<angle<angle], with @ relative to the last point, with * in the WCS.
Element pointLiteral(Elements contents) {
  bool relative = false, world = false;
  while (!contents.empty() && (contents[0].kind == L'@' || contents[0].kind == kWorld)) {
    (contents[0].kind == L'@' ? relative : world) = true;
    contents.erase(contents.begin());
  }
  OdString pattern;
  double n[3] = {};
  size_t count = 0;
  for (const Part& part : partsOf(contents, L",<")) {
    const Element value = part.elements.empty() ? valueElement(calReal(0)) : reduce(part.elements);
    if (value.kind != kValue) fail(syntaxError);
    if (!value.isReal()) fail(coordinatesNotReal);
    if (count < 3) n[count] = value.value.real();
    ++count;
    if (part.separator) pattern += part.separator;
  }
  const double a = n[1] * degree, b = n[2] * degree;
  OdGePoint3d point;
  if (pattern.empty() || pattern == L"," || pattern == L",,") {
    point = {n[0], n[1], n[2]};
  } else if (pattern == L"<" || pattern == L"<,") {
    point = {n[0] * std::cos(a), n[0] * std::sin(a), n[2]};
  } else if (pattern == L"<<") {
    point = {n[0] * std::cos(b) * std::cos(a), n[0] * std::cos(b) * std::sin(a), n[0] * std::sin(b)};
  } else {
    fail(pattern == L",<" ? badPoint : syntaxError);
  }
  if (relative) point += lastPoint().asVector();
  return valueElement(calPoint(world ? kvdbWcs2Ucs(point) : point));
}

Element reduce(const Elements& elements) {
  Elements flat;
  std::vector<size_t> open;
  for (size_t i = 0; i < elements.size(); ++i) {
    const wchar_t kind = elements[i].kind;
    if (kind == L'(' || kind == L'[') {
      open.push_back(i);
    } else if (kind == L')' || kind == L']') {
      if (open.empty() || elements[open.back()].kind != (kind == L')' ? L'(' : L'[')) fail(syntaxError);
      const size_t begin = open.back();
      open.pop_back();
      if (!open.empty()) continue;
      const Elements contents(elements.begin() + ptrdiff_t(begin) + 1, elements.begin() + ptrdiff_t(i));
      if (kind == L']') {
        flat.push_back(pointLiteral(contents));
      } else if (!flat.empty() && flat.back().kind == kFunction) {
        flat.back() = groupOrCall(flat.back().function, contents);
      } else {
        flat.push_back(groupOrCall(nullptr, contents));
      }
    } else if (open.empty()) {
      flat.push_back(elements[i]);
    }
  }
  if (!open.empty()) fail(formatText(bracketMissing, elements[open.back()].kind == L'(' ? L")" : L"]"));
  return reduceFlat(std::move(flat));
}

// ---- Reading ----

std::vector<OdString> cut(const OdString& text) {
  std::vector<OdString> tokens;
  bool goesOn = false;
  for (wchar_t c : text) {
    const bool isOperator = operators.find(c) != operators.npos;
    if (!goesOn || isOperator) tokens.emplace_back();
    tokens.back() += c;
    goesOn = !isOperator;
  }
  return tokens;
}

// 1E+5 and 1'-3" were cut at their signs.
void joinNumbers(std::vector<OdString>& tokens) {
  for (size_t i = 0; i < tokens.size(); ++i) {
    const bool feet = tokens[i].find(L'\'') != tokens[i].npos;
    if (!feet && tokens[i].find(L'E') == tokens[i].npos) continue;
    for (size_t more = feet ? 6 : 2; more >= 2; --more) {
      if (i + more >= tokens.size()) continue;
      OdString whole;
      for (size_t k = i; k <= i + more; ++k) whole += tokens[k];
      double value;
      if (kvdbDisToF(whole, feet ? kEngineering : kScientific, value) != RTNORM) continue;
      tokens[i] = whole;
      tokens.erase(tokens.begin() + ptrdiff_t(i) + 1, tokens.begin() + ptrdiff_t(i + more) + 1);
      break;
    }
  }
  std::erase(tokens, L" ");
}

bool readNumber(const OdString& token, int& unit, double& value) {
  if (kvdbDisToF(token, kDecimal, value) == RTNORM) {
    if (token.find_first_of(L"'\"") != token.npos) unit = kEngineering;
    return true;
  }
  if (token.find_first_of(L"0123456789") == token.npos) return false;  // E and S are names, not ways to go
  if (std::ranges::count(token, L'.') > 1 && token.find_first_of(L"D'\"") == token.npos) return false;  // 1.2.3
  double angle;
  if (kvdbRawAngToF(token, kDegMinSec, angle) != RTNORM) return false;
  const double base = realVariable(L"ANGBASE");
  value = (shortVariable(L"ANGDIR") == 1 ? base - angle : angle - base) / degree;
  return true;
}

OdResBuf copyOfValue(const OdResBuf& value) {
  if (value.type == RT3DPOINT) return value;
  const bool isNumber = value.type == RTREAL || value.type == RTSHORT || value.type == RTLONG;
  return isNumber ? calReal(value.real()) : OdResBuf();
}

Element variableElement(const OdString& name, const CalVariables& variables) {
  auto at = name[0] == L'$' ? variables.find(name) : variables.end();
  if (at == variables.end()) fail(undefinedVariable);
  if (at->second.type == RTVOID) fail({});
  return {kValue, name, at->second};
}

Element operandElement(const OdString& token, const CalVariables& variables, int& unit) {
  if (const size_t at = token.find_first_of(forbidden); at != token.npos) {
    fail(formatText(illegalCharacter, OdString(1, token[at])));
  }
  if (token == L"PI") return {kValue, token, calReal(OdaPI)};
  double number;
  if (readNumber(token, unit, number)) {
    if (token.find_first_of(L".E") == token.npos && (number > INT32_MAX || number < INT32_MIN)) {
      fail(formatText(integerOutOfRange, INT32_MAX, INT32_MIN));
    }
    return {kValue, token, calReal(number)};
  }
  if (token.find(L'.') != token.npos) fail(badReal);
  if (const CalFunction* function = CalFunction::find(token)) return {kFunction, token, {}, function};
  if (token.find(L'$') != token.npos) return variableElement(token, variables);

  if (OdResBufList symbol; kvedGetSym(token, symbol) == RTNORM && symbol.size() == 1) {
    const int type = symbol[0].type;
    if (type == RT3DPOINT || type == RTREAL) return {kValue, token, symbol[0]};
    if (type == RTSHORT || type == RTLONG) return {kValue, token, calReal(symbol[0].real())};
  }
  OdResBuf value;
  double unused;
  const bool isUnit = std::iswalpha(token[0]) && kvutCvUnit(0, token, token, unused) == RTNORM;
  if (kvedGetVar(token.c_str(), value) == RTNORM || isUnit) return {kValue, token, {RTSTR, token}};
  fail(std::iswdigit(token[0]) ? OdString(syntaxError) : formatText(symbolWithoutValue, token));
}

Elements read(const OdString& text, const CalVariables& variables, int& unit) {
  std::vector<OdString> tokens = cut(text);
  joinNumbers(tokens);
  Elements elements;
  for (const OdString& token : tokens) {
    const wchar_t before = elements.empty() ? 0 : elements.back().kind;
    const bool startsPoint = before == L'[' || before == L'@';
    if (token.size() > 1 || operators.find(token[0]) == operators.npos) {
      elements.push_back(operandElement(token, variables, unit));
    } else if (token[0] == L'*' && startsPoint) {
      elements.push_back({kWorld, token, {}});
    } else if (token[0] == L'@' && before != L'[') {
      elements.push_back({kLastPoint, token, {}});
    } else {
      elements.push_back({token[0], token, {}});
    }
  }
  constexpr std::wstring_view open = L"([+-/^&*@w";
  if (!elements.empty() && open.find(elements.back().kind) != open.npos) fail(unexpectedEnd);
  for (size_t i = 0; i < elements.size(); ++i) {
    if (elements[i].kind != kFunction || (i + 1 < elements.size() && elements[i + 1].kind == L'(')) continue;
    elements.insert(elements.begin() + ptrdiff_t(i) + 1, {{L'(', L"(", {}}, {L')', L")", {}}});
  }
  return elements;
}

void checkName(const OdString& name) {
  const bool isSymbol = name[0] >= L'A' && name[0] <= L'Z';
  if (name.find_first_of(forbidden) != name.npos || name.find_first_of(operators) != name.npos ||
      name.find_first_of(L".'\"") != name.npos || name == L"PI" || CalFunction::find(name) ||
      (name[0] != L'$' && !isSymbol)) {
    fail(syntaxError);
  }
}

}  // namespace

CalValue evaluateStatement(const OdString& statement, CalVariables& variables, int& unit) {
  const size_t equals = statement.find(L'=');
  const bool assigns = equals != statement.npos;
  OdString name = assigns ? statement.left(int(equals)) : OdString();
  name.trim();
  const OdString expression = assigns ? OdString(statement.substr(equals + 1)) : statement;
  if (assigns) {
    if (name.empty() || expression.empty() || expression.find(L'=') != expression.npos) fail(syntaxError);
    checkName(name);
  }
  const Element result = reduce(read(expression, variables, unit));
  if (result.kind != kValue) fail({});
  if (assigns && name[0] == L'$') {
    variables[name] = copyOfValue(result.value);
  } else if (assigns && kvedPutSym(name, {result.value}) != RTNORM) {
    fail(syntaxError);
  }
  return {result.value, result.text};
}
