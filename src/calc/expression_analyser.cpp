#include "calc/expression_analyser.h"

#include <cmath>

#include "app/registration.h"
#include "core/scoped_value.h"
#include "core/translation.h"
#include "core/units.h"
#include "core/variables.h"
#include "editor/coordinates.h"
#include "editor/lisp.h"
#include "geometry/plane.h"
#include "services/module_interfaces.h"

namespace {

constexpr Text illegalCharacter{26788, L"\nInvalid character \"\\\""};
constexpr Text unexpectedEnd{26789, L"Error:\nUnexpected end of expression.\n"};
constexpr Text textLeft{26790, L"Error:\nExpression syntax error.\n"};
constexpr Text syntaxError{26792, L"Error:\nExpression syntax error.\n"};
constexpr Text wrongType{26791, L"\nWrong type."}, parenthesisMissing{26793, L"\nMissing \")\"."};
constexpr Text unitsRefused{26794, L"Error:\nCVUNIT unit conversion failed.\n"};
constexpr Text operandMissing{26795, L"\nError: Expression syntax error."};
constexpr Text hasNoValue{26796, L"\nError:\nThe LISP variable %s has no value."};
constexpr Text wrongVariable{26797,
                             L"\nError:\nThe value of the LISP variable %s must be a point, real or integer."};
constexpr Text wrongExpression{26798, L"Error:\nExpression error.\n"};
constexpr Text wrongList{26799, L"\nError:\nUnexpected argument list of function %s."};
constexpr Text notSeparated{26814, L"Error:\nVector components must be real numbers.\n"};
constexpr Text bracketMissing{26815, L"\nMissing \"]\"."}, badVector{26816, L"\nVector syntax error."};
constexpr Text badAngle{26817, L"Error:\nAngles must have the form <degrees>d<minutes>'<seconds>\".\n"};
constexpr Text coincide{26823, L"\nError:\nNumeric overflow."};
constexpr Text unknownVariable{26824, L"\nError:\nUnknown %s system variable %s."};
constexpr Text variableRefused{26825,
                               L"Error:\nOnly %s system variables of type real, integer or point are accepted.\n"};
constexpr Text cancelled{26828, L"*Cancel*"};
constexpr Text sameEnds{26831, L"\nError:\tThe points \"p1\" and \"p2\" in function PLD(p1,p2,dist) coincide."};
constexpr Text unknownFunction{26849, L"\nInvalid function."};
constexpr Text commaMissing{26851, L"Error:\nVector syntax error: a \",\" may be missing.\n"};
constexpr Text badSecondAngle{26852, L"Error:\nVector syntax error: the second angle has a wrong format.\n"};
constexpr Text badZ{26853, L"Error:\nVector syntax error: the Z coordinate must be a real number.\n"};

constexpr double degree = OdaPI / 180;
constexpr int deepest = 500;

// Functions -----------------------------------------------------------------------------------------------------------

double x(const CalValues& given) { return given[0].value.real(); }
OdGePoint3d p(const CalValues& given, size_t i) { return given[i].value.point(); }

OdResBuf calculated(const wchar_t* name, const CalValues& given) { return CalFunction::find(name)->body(given); }
OdResBuf ofTwoPoints(const wchar_t* name, const CalValues& given, const wchar_t* error) {
  if (p(given, 0).distanceTo(p(given, 1)) < 1e-6) throw CalError{error};
  return calculated(name, given);
}
OdResBuf rotated(CalValues given) {
  given.back().value = calReal(given.back().value.real() / degree);
  return calculated(L"ROT", given);
}
OdResBuf angle(const OdGeVector3d& from, const OdGeVector3d& to, const OdGeVector3d& up = OdGeVector3d::kZAxis) {
  return calReal(from.angleTo(to, up));
}
OdResBuf turnedLeft(const OdGeVector3d& v) { return calPoint(OdGeVector3d(-v.y, v.x, v.z)); }

// The arguments of each form of a function: N a number, V a point or vector. Without a body the function is that of the
// geometric calculator.
struct Function {
  const wchar_t *name, *arguments;
  CalFunction::Body* body = nullptr;
};
const Function functions[] = {
    {L"SIN", L"N"},
    {L"COS", L"N"},
    {L"TANG", L"N"},
    {L"ASIN", L"N", [](const CalValues& v) { return calReal(calculated(L"ASIN", v).real() * degree); }},
    {L"ACOS", L"N", [](const CalValues& v) { return calReal(calculated(L"ACOS", v).real() * degree); }},
    {L"ATAN", L"N", [](const CalValues& v) { return calReal(std::atan(x(v))); }},
    {L"LN", L"N"},
    {L"LOG", L"N"},
    {L"EXP", L"N"},
    {L"EXP10", L"N"},
    {L"SQR", L"N"},
    {L"SQRT", L"N"},
    {L"ABS", L"N"},
    {L"ROUND", L"N", [](const CalValues& v) { return calReal(std::trunc(x(v) + 0.5)); }},
    {L"TRUNC", L"N"},
    {L"R2D", L"N"},
    {L"D2R", L"N"},
    {L"ABS", L"V"},
    {L"VEC", L"VV", [](const CalValues& v) { return ofTwoPoints(L"VEC", v, coincide); }},
    {L"VEC1", L"VV", [](const CalValues& v) { return ofTwoPoints(L"VEC1", v, coincide); }},
    {L"W2U", L"V"},
    {L"U2W", L"V"},
    {L"XYOF", L"V"},
    {L"XZOF", L"V"},
    {L"YZOF", L"V"},
    {L"XOF", L"V"},
    {L"YOF", L"V"},
    {L"ZOF", L"V"},
    {L"CUR", L""},
    {L"LASTPT", L"", [](const CalValues&) { return calPoint(pointVariable(L"LASTPOINT")); }},
    {L"END", L""},
    {L"INS", L""},
    {L"INT", L""},
    {L"MID", L""},
    {L"CEN", L""},
    {L"NEA", L""},
    {L"NOD", L""},
    {L"QUA", L""},
    {L"PER", L""},
    {L"TAN", L""},
    {L"PLD", L"VVN", [](const CalValues& v) { return ofTwoPoints(L"PLD", v, sameEnds); }},
    {L"PLT", L"VVN", [](const CalValues& v) { return ofTwoPoints(L"PLT", v, sameEnds); }},
    {L"ROT", L"VVN", [](const CalValues& v) { return rotated(v); }},
    {L"ROT", L"VVVN", [](const CalValues& v) { return rotated(v); }},
    {L"ILL", L"VVVV"},
    {L"DIST", L"VV"},
    {L"DPL", L"VVV"},
    {L"RAD", L""},
    {L"DPP", L"VVVV"},
    {L"ANG", L"V", [](const CalValues& v) { return angle(p(v, 0).asVector(), OdGeVector3d::kXAxis); }},
    {L"ANG", L"VV", [](const CalValues& v) { return angle(p(v, 1) - p(v, 0), OdGeVector3d::kXAxis); }},
    {L"ANG", L"VVV", [](const CalValues& v) { return angle(p(v, 1) - p(v, 0), p(v, 2) - p(v, 0)); }},
    {L"ANG", L"VVVV",
     [](const CalValues& v) { return angle(p(v, 1) - p(v, 0), p(v, 2) - p(v, 0), p(v, 3) - p(v, 0)); }},
    {L"NOR", L""},
    {L"NOR", L"V", [](const CalValues& v) { return turnedLeft(p(v, 0).asVector()); }},
    {L"NOR", L"VV", [](const CalValues& v) { return turnedLeft(p(v, 1) - p(v, 0)); }},
    {L"NOR", L"VVV"},
    {L"DEE", L""},
    {L"ILLE", L""},
    {L"MEE", L""},
    {L"NEE", L"",
     [](const CalValues&) {
       const OdGeVector3d v = pickCalEnds(L"NEE").along().normal();
       return turnedLeft({v.x, v.y, 0});
     }},
    {L"PLDEE", L"N"},
    {L"PLTEE", L"N"},
    {L"VEE", L""},
    {L"VEE1", L""},
};

const Function* findFunction(const OdString& name) {
  const auto found = std::ranges::find_if(functions, [&](const Function& function) { return name == function.name; });
  return found == std::end(functions) ? nullptr : found;
}

// Errors for a wrong number and for wrong types of arguments.
struct Demand {
  std::wstring_view arguments;
  Text count, types;
};
constexpr Text oneNeeded{26801, L"\nError:\nFunction %s needs one argument."};
constexpr Text twoNeeded{26803, L"\nError:\nFunction %s needs two arguments."};
constexpr Text threeNeeded{26805, L"\nError:\nFunction %s needs three arguments."};
constexpr Text fourNeeded{26809, L"\nError:\nFunction %s needs four arguments."};
constexpr Text noneNeeded{26800, L"\nError:\nFunction %s takes no arguments."};
constexpr Demand demands[] = {
    {L"", noneNeeded, noneNeeded},
    {L"N", oneNeeded, {26850, L"\nError:\nFunction %s needs a real number as argument."}},
    {L"V", oneNeeded, {26802, L"\nError:\nFunction %s needs a vector as argument."}},
    {L"VV", twoNeeded, {26804, L"\nError:\nFunction %s needs two vectors as arguments."}},
    {L"VVN", threeNeeded, {26808, L"\nError:\nFunction %s needs two vectors and a real number as arguments."}},
    {L"VVV", threeNeeded, {26806, L"\nError:\nFunction %s needs three vectors as arguments."}},
    {L"VVVN", fourNeeded, {26810, L"\nError:\nFunction %s needs three vectors and a real number as arguments."}},
    {L"VVVV", fourNeeded, {26807, L"\nError:\nFunction %s needs four vectors as arguments."}}};

[[noreturn]] void refuseArguments(const Function& function, size_t count) {
  const auto* demand = std::ranges::find(demands, function.arguments, &Demand::arguments);
  throw CalError{formatText(count == demand->arguments.size() ? demand->types : demand->count, function.name)};
}

// Values --------------------------------------------------------------------------------------------------------------

// The index is that of the units of drawings, minus 1.
constexpr const wchar_t* units[] = {L"INCH",        L"FEET",       L"MILE",         L"MM",        L"CM",
                                    L"M",           L"KM",         L"MICROINCH",    L"MILS",      L"YARDS",
                                    L"ANGSTROM",    L"NM",         L"MICRONS",      L"DM",        L"DEKAMETERS",
                                    L"HECTOMETERS", L"GIGAMETERS", L"ASTRONOMICAL", L"LIGHTYEARS"};

int unitNamed(const OdString& name) {
  const auto* unit =
      std::ranges::find(units, std::wstring_view(name), [](const wchar_t* u) { return std::wstring_view(u); });
  if (unit == std::end(units)) throw CalError{unitsRefused};
  return int(unit - units) + 1;
}

// A number or a point; otherwise throws the error.
AnalyserValue valueOf(const OdResBuf& value, const OdString& error) {
  if (isCalNumber(value)) return value.real();
  if (value.type == RT3DPOINT) return value.point();
  if (value.type == RTPOINT) return {AnalyserValue::kPoint2d, value.point().x, value.point().y};
  throw CalError{error};
}

AnalyserValue systemVariable(const OdString& name) {
  OdResBuf value;
  if (kvedGetVar(name.c_str(), value) != RTNORM) throw CalError{formatText(unknownVariable, productName(), name)};
  const AnalyserValue result = valueOf(value, formatText(variableRefused, productName()));
  return result.isPoint() ? result.toPoint() : result;
}

AnalyserValue variable(const OdString& name) {
  OdResBufList value;
  if (kvedGetSym(name, value) == RTNORM && !value.empty()) {
    return valueOf(value.size() == 1 ? value[0] : OdResBuf(), formatText(wrongVariable, name));
  }
  if (name != L"PI") throw CalError{formatText(hasNoValue, name)};
  return OdaPI;
}

AnalyserValue assign(const OdString& name, const AnalyserValue& value) {
  const OdGePoint3d point = value.toPoint();
  const OdResBuf stored = value.kind == AnalyserValue::kPoint2d ? OdResBuf(RTPOINT, point)
                          : value.isPoint()                     ? calPoint(point)
                                                                : calReal(value.toReal());
  if (kvedPutSym(name, {stored}) != RTNORM) throw CalError{syntaxError};
  return value;
}

bool isDigit(wchar_t c) { return c >= L'0' && c <= L'9'; }

double decimal(std::wstring_view text, const wchar_t* error) {
  if (text.find_first_not_of(L"0123456789.") != text.npos || std::ranges::count(text, L'.') > 1) throw CalError{error};
  return std::wcstod(OdString(text).c_str(), nullptr);
}

// Removes the text up to the character and returns it without the character. Returns nothing if it isn't there.
OdString takeUntil(wchar_t end, OdString& text) {
  const size_t at = text.find(end);
  if (at == text.npos) return {};
  const OdString before = text.substr(0, at);
  text.erase(0, at + 1);
  return before;
}

constexpr std::wstring_view signs = L"&()*+,-/;=[]^", endsOfNames = L"+-*/^&,;=()[]'\"@ ";

}  // namespace

// Scanner -------------------------------------------------------------------------------------------------------------

expreAnalyse::expreAnalyse(const OdString& expression, int depth) : expression_(expression.upper()), depth_(depth) {}

void expreAnalyse::tokenize() {
  for (size_t at = 0; at < expression_.size();) {
    const wchar_t c = expression_[at];
    if (c == L' ') {
      ++at;
    } else if (signs.find(c) != signs.npos) {
      tokens_.emplace_back(1, c);
      ++at;
    } else if (isDigit(c) || c == L'.' || c == L'@') {
      tokens_.push_back(numberToken(at));
    } else {
      const size_t end = std::min(expression_.find_first_of(endsOfNames, at), expression_.size());
      tokens_.push_back(expression_.substr(at, end - at));
      at = std::max(end, at + 1);
    }
  }
}

// Also reads lengths with a fraction: 5'-3 1/2" becomes 5'-3+1/2".
OdString expreAnalyse::numberToken(size_t& at) const {
  OdString token;
  for (; at < expression_.size(); ++at) {
    const wchar_t c = expression_[at];
    const bool hasFeet = token.find(L'\'') != token.npos;
    if (c == L' ' && hasFeet) {
      const wchar_t next = at + 1 < expression_.size() ? expression_[at + 1] : L'\0';
      if (next == L' ') throw CalError{wrongExpression};
      if (!isDigit(next)) break;
      token += L'+';
    } else if (isDigit(c) || wcschr(L".D'\"<GR@", c) || (hasFeet && (c == L'/' || c == L'-'))) {
      token += c;
    } else {
      break;
    }
    if (c == L'"') {  // complete: 5'3"/2 is a division
      ++at;
      break;
    }
  }
  return token;
}

int expreAnalyse::nextToken() {
  text_ = next_ < tokens_.size() ? tokens_[next_++] : OdString();
  const wchar_t first = text_.empty() ? L'\0' : text_[0];
  if (!first) {
    code_ = kEnd;
  } else if (signs.find(first) != signs.npos) {
    code_ = first;
  } else {
    code_ = isDigit(first) || first == L'.' || first == L'@' ? kNumber : kName;
  }
  return code_;
}

void expreAnalyse::need(wchar_t token, const wchar_t* error) {
  if (code_ != token) throw CalError{error};
  nextToken();
}

// Evaluator -----------------------------------------------------------------------------------------------------------

bool expreAnalyse::analyse() {
  if (expression_ == L"?") return false;
  try {
    if (expression_.find(L'\\') != expression_.npos) throw CalError{illegalCharacter};
    tokenize();
    if (tokens_.empty() && !expression_.empty()) throw CalError{unexpectedEnd};
  } catch (const CalError& error) {
    result_ = AnalyserValue::makeError(error.text);
    return false;
  }
  while (next_ < tokens_.size() && nextToken() != kEnd) {
    try {
      result_ = parseSum();
    } catch (const CalError& error) {
      result_ = AnalyserValue::makeError(error.text);
      while (code_ != kEnd) nextToken();
    }
    if (code_ == kEnd) continue;
    result_ = AnalyserValue::makeError(textLeft);
    return false;
  }
  return true;
}

// Value of an expression within this one.
AnalyserValue expreAnalyse::part(const OdString& text, const wchar_t* error) const {
  expreAnalyse inner(text, depth_ + 1);
  if (depth_ > deepest || !inner.analyse()) throw CalError{error};
  if (inner.result_.isError) throw CalError{inner.result_.text};
  return inner.result_;
}

static AnalyserValue orThrow(AnalyserValue value) {
  if (value.isError) throw CalError{value.text};
  return value;
}

AnalyserValue expreAnalyse::parseSum() {
  AnalyserValue sum = parseProduct();
  while (code_ == L'+' || code_ == L'-') {
    const bool isPlus = code_ == L'+';
    nextToken();
    const AnalyserValue right = parseProduct();
    sum = orThrow(isPlus ? sum.add(right) : sum.subtract(right));
  }
  return sum;
}

AnalyserValue expreAnalyse::parseProduct() {
  AnalyserValue product = parsePrimary();
  while (code_ == L'&' || code_ == L'*' || code_ == L'/' || code_ == L'^') {
    const int sign = code_;
    nextToken();
    const AnalyserValue right = parsePrimary();
    if (sign == L'&' && right.kind != AnalyserValue::kPoint) throw CalError{wrongType};
    if (sign == L'/' && right.equals(0.0)) throw CalError{L"divide by 0"};
    product = orThrow(sign == L'&'   ? product.componentProduct(right)
                      : sign == L'*' ? product.multiply(right)
                      : sign == L'/' ? product.divide(right)
                                     : product.power(right));
  }
  return product;
}

AnalyserValue expreAnalyse::parsePrimary() {
  const ScopedValue depth(depth_, depth_ + 1);
  if (depth_ > deepest) throw CalError{syntaxError};
  AnalyserValue value;
  switch (code_) {
    case kName:
      return parseName();
    case kNumber:
      value = parseNumber();
      nextToken();
      return value;
    case L'(':
      nextToken();
      value = parseSum();
      need(L')', parenthesisMissing);
      return value.toReal();
    case L'+':
    case L'*':
      nextToken();
      return parsePrimary();
    case L'-':
      nextToken();
      return parsePrimary().negate();
    case L'[':
      return parseVector();
    case L']':
      return {};
  }
  throw CalError{operandMissing};
}

AnalyserValue expreAnalyse::parseName() {
  const OdString name = text_;
  nextToken();
  if (code_ == L'=') {
    nextToken();
    return assign(name, parseSum());
  }
  const bool hasParentheses = code_ == L'(';
  if (hasParentheses && name == L"GETVAR") {
    nextToken();
    const OdString wanted = text_;
    nextToken();
    need(L')', parenthesisMissing);
    return systemVariable(wanted);
  }
  if (hasParentheses && name == L"CVUNIT") return convertUnit();
  if (findFunction(name)) return callFunction(name, hasParentheses);
  if (hasParentheses) throw CalError{unknownFunction};
  return variable(name);
}

AnalyserValue expreAnalyse::convertUnit() {
  nextToken();
  const double value = parseSum().toReal();
  nextToken();
  const int from = unitNamed(text_);
  nextToken();
  nextToken();
  const int to = unitNamed(text_);
  nextToken();
  need(L')', parenthesisMissing);
  return value * kvdbGetUnitsConversion(from, to);
}

AnalyserValue expreAnalyse::callFunction(const OdString& name, bool hasParentheses) {
  const Function* function = findFunction(name);
  CalValues given;
  OdString types;
  bool isFeetInches = false;
  if (hasParentheses) {
    do {
      if (nextToken() == L')') break;
      const AnalyserValue value = parseSum();
      given.push_back({value.isPoint() ? calPoint(value.toPoint()) : calReal(value.toReal()), {}});
      types += value.isPoint() ? L'V' : L'N';
      isFeetInches |= value.isFeetInches;
    } while (code_ == L',');
    need(L')', formatText(wrongList, name).c_str());
    const auto* fitting = std::ranges::find_if(
        functions, [&](const Function& form) { return name == form.name && types == form.arguments; });
    if (fitting != std::end(functions)) function = fitting;
  }
  if (types != function->arguments) refuseArguments(*function, given.size());
  try {
    const OdResBuf result = function->body ? function->body(given) : calculated(function->name, given);
    AnalyserValue value = valueOf(result, wrongType);
    value.isFeetInches = isFeetInches;
    return value;
  } catch (const CalError& error) {
    if (!error.text.empty()) throw;
    throw CalError{name == L"RAD" || name == L"NOR" ? L"subcancel" : cancelled};
  }
}

// Literals ------------------------------------------------------------------------------------------------------------

AnalyserValue expreAnalyse::parseNumber() const {
  if (text_ == L"@") return pointVariable(L"LASTPOINT");
  if (text_.find_first_of(L"DGR") != text_.npos) return parseAngle();
  if (text_.find_first_of(L"'\"") != text_.npos) return parseFeetInches();
  if (text_.find(L'<') != text_.npos) return {};  // polar coordinates need brackets
  return decimal(text_, syntaxError);
}

AnalyserValue expreAnalyse::parseAngle() const {
  OdString rest = text_;
  if (rest.find(L'D') != rest.npos) {
    const double degrees = decimal(takeUntil(L'D', rest), badAngle);
    const double minutes = decimal(takeUntil(L'\'', rest), badAngle);
    const double seconds = decimal(takeUntil(L'"', rest), badAngle);
    if (!rest.empty()) throw CalError{badAngle};
    return {AnalyserValue::kDegrees, degrees, minutes, seconds};
  }
  const bool isGrads = rest.find(L'G') != rest.npos;
  const double angle = decimal(takeUntil(isGrads ? L'G' : L'R', rest), syntaxError);
  if (!rest.empty()) throw CalError{syntaxError};
  return {isGrads ? AnalyserValue::kGrads : AnalyserValue::kRadians, angle};
}

AnalyserValue expreAnalyse::parseFeetInches() const {
  OdString rest = text_;
  const double feet = part(takeUntil(L'\'', rest), syntaxError).toReal();
  const bool hasMark = rest.find(L'"') != rest.npos;
  OdString inches = hasMark ? takeUntil(L'"', rest) : std::exchange(rest, {});
  if (!rest.empty()) throw CalError{syntaxError};
  if (inches.starts_with(L'-')) inches.erase(0, inches.starts_with(L"--") ? 2 : 1);  // 5'-3"
  AnalyserValue length{AnalyserValue::kFeetInches, feet, part(inches, syntaxError).toReal()};
  length.isFeetInches = true;
  return length;
}

// [x,y,z], [distance<angle], [distance<angle,z] or [distance<angle<angle]. "@" is relative to the last point, "*" means
// WCS, as in the geometric calculator.
AnalyserValue expreAnalyse::parseVector() {
  OdString rest;
  while (nextToken() != L']') {
    if (next_ == tokens_.size()) throw CalError{bracketMissing};
    rest += text_;
  }
  nextToken();
  const wchar_t mark = rest.starts_with(L'@') || rest.starts_with(L'*') ? rest[0] : L'\0';
  if (mark) rest.erase(0, 1);

  bool isFeetInches = false;
  const auto number = [&](const OdString& text, const wchar_t* error) {
    const AnalyserValue value = part(text, error);
    isFeetInches |= value.isFeetInches;
    return value.toReal();
  };
  OdGePoint3d point;
  if (rest.find(L'<') == rest.npos) {
    double coordinates[3] = {};
    const auto count = std::ranges::count(rest, L',');
    if (count > 2) throw CalError{badVector};
    rest += L',';
    for (int i = 0; i <= count; ++i) coordinates[i] = number(takeUntil(L',', rest), notSeparated);
    point = {coordinates[0], coordinates[1], coordinates[2]};
  } else {
    const double distance = number(takeUntil(L'<', rest), notSeparated);
    const bool isSpherical = rest.find(L'<') != rest.npos, isCylindrical = !isSpherical && rest.find(L',') != rest.npos;
    const OdString first = isSpherical     ? takeUntil(L'<', rest)
                           : isCylindrical ? takeUntil(L',', rest)
                                           : std::exchange(rest, {});
    const double a = number(first, commaMissing) * degree;
    const double b = isSpherical ? number(rest, badSecondAngle) * degree : 0;
    const double z = isCylindrical ? number(rest, badZ) : distance * std::sin(b);
    point = {distance * std::cos(b) * std::cos(a), distance * std::cos(b) * std::sin(a), z};
  }
  if (mark == L'@') point += pointVariable(L"LASTPOINT").asVector();
  AnalyserValue vector = mark == L'*' ? kvdbWcs2Ucs(point) : point;
  vector.isFeetInches = isFeetInches;
  return vector;
}

// For other modules ---------------------------------------------------------------------------------------------------

namespace {

struct CKvExpressionAnalyser final : CLmExpressionAnalyser {
  bool analyse(const OdString& expression, AnalyserValue& result) override {
    expreAnalyse analyser(expression);
    const bool isRead = analyser.analyse();
    result = analyser.result();
    return isRead;
  }
};
REGISTER_CLASS(CKvExpressionAnalyser, CLmUnknown);

}  // namespace
