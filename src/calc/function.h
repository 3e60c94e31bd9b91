// Functions of the geometric calculator. Each registers itself with a static object:
//
//   const CalFunction squareRoot{L"SQRT", [](const CalValues& given) { … return calReal(std::sqrt(x)); }};
#pragma once
#include <functional>

#include "core/resbuf.h"

// Integers may come from LISP variables.
inline bool isCalNumber(const OdResBuf& value) {
  return value.type == RTREAL || value.type == RTSHORT || value.type == RTLONG;
}

struct CalValue {
  OdResBuf value;  // a number, RT3DPOINT, or RTSTR for a name without a value
  OdString text;   // as typed
  bool isReal() const { return isCalNumber(value); }
  bool isPoint() const { return value.type == RT3DPOINT; }
};
using CalValues = std::vector<CalValue>;

// Thrown to abort the evaluation. An empty text means that the user cancelled a pick; no message is shown.
struct CalError {
  static constexpr size_t nowhere = size_t(-1);
  OdString text;
  size_t at = nowhere;  // position in the expression
};

// Called before a function prompts for input in the drawing, so that a dialog can hide itself.
extern std::function<void()> beforeCalAsks;

inline OdResBuf calReal(double value) { return {RTREAL, value}; }
inline OdResBuf calPoint(const OdGePoint3d& point) { return {RT3DPOINT, point}; }
inline OdResBuf calPoint(const OdGeVector3d& vector) { return {RT3DPOINT, vector.asPoint()}; }

class CalFunction {
 public:
  using Body = OdResBuf(const CalValues& given);
  CalFunction(const wchar_t* name, Body* body);
  static const CalFunction* find(std::wstring_view name);  // name in upper case

  const wchar_t* const name;
  Body* const body;

 private:
  const CalFunction* const next_;
};

// Prompts for two different endpoints, in UCS. The prompts contain the name of the function.
struct CalEnds {
  OdGePoint3d first, second;
  OdGeVector3d along() const { return second - first; }
};
CalEnds pickCalEnds(const wchar_t* name);

// Types of the arguments, one decimal digit each: 1 a real, 2 a point, 3 a name, 4 anything else.
int calSignature(const CalValues& given);
// Throws a CalError with the usage text unless the arguments have one of these signatures.
void calRequire(const CalValues& given, std::initializer_list<int> signatures, const wchar_t* usage);
// The same for functions with one argument; the message contains the function's name.
void calRequireOne(const CalValues& given, int signature, const wchar_t* name);
