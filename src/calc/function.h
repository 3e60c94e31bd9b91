// The functions that expressions of the calculator can call. Each is announced beside its code:
//
//   const CalFunction squareRoot{L"SQRT", [](const CalValues& given) { … return calReal(std::sqrt(x)); }};
#pragma once
#include <functional>

#include "core/resbuf.h"

// Whole numbers come from variables of LISP.
inline bool isCalNumber(const OdResBuf& value) {
  return value.type == RTREAL || value.type == RTSHORT || value.type == RTLONG;
}

struct CalValue {
  OdResBuf value;  // a number, RT3DPOINT, or RTSTR for a name
  OdString text;   // as it was typed
  bool isReal() const { return isCalNumber(value); }
  bool isPoint() const { return value.type == RT3DPOINT; }
};
using CalValues = std::vector<CalValue>;

// Ends the evaluation. Without a text nothing is shown: the user broke off a pick.
struct CalError {
  static constexpr size_t nowhere = size_t(-1);
  OdString text;
  size_t at = nowhere;  // in the expression
};

// Told before a function asks for something in the drawing: the window in the way can step aside.
extern std::function<void()> beforeCalAsks;

inline OdResBuf calReal(double value) { return {RTREAL, value}; }
inline OdResBuf calPoint(const OdGePoint3d& point) { return {RT3DPOINT, point}; }
inline OdResBuf calPoint(const OdGeVector3d& vector) { return {RT3DPOINT, vector.asPoint()}; }

class CalFunction {
 public:
  using Body = OdResBuf(const CalValues& given);
  CalFunction(const wchar_t* name, Body* body);
  static const CalFunction* find(std::wstring_view name);  // in capitals

  const wchar_t* const name;
  Body* const body;

 private:
  const CalFunction* const next_;
};

// One digit for each argument: 1 a real, 2 a point, 3 a name, 4 anything else.
int calSignature(const CalValues& given);
// Throws the message that tells how the function is used, unless the signature is one of these.
void calRequire(const CalValues& given, std::initializer_list<int> signatures, const wchar_t* usage);
// … for functions of one argument, which are told by their name.
void calRequireOne(const CalValues& given, int signature, const wchar_t* name);
