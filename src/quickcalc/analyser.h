// Parser and evaluator of the QUICKCALC palette. Numbers keep their unit: degrees, feet and inches.
//
//   QuickExpression expression(L"2*[1,2,0]");
//   if (!expression.check()) return tell(expression.errorText());   // checks brackets and names
//   const QuickValue value = expression.evaluate();
//
// It uses the functions of the geometric calculator (calc/function.h). Points are in UCS, angles in degrees.
#pragma once
#include "core/text.h"
#include "geometry/point.h"

struct QuickValue {
  enum Kind { kNothing = 0, kNumber = 2, kAngle = 3, kFeetInches = 4, kVector = 5 };
  Kind kind = kNothing;
  double number = 0;
  OdGePoint3d vector;

  explicit operator bool() const { return kind != kNothing; }
  bool isVector() const { return kind == kVector; }
  OdString text() const;  // in a form that can be typed again: 2.5 or [1,2,0]
};

class QuickExpression {
 public:
  explicit QuickExpression(const OdString& text);

  bool check();
  bool picksInDrawing() const { return picks_; }  // the expression prompts for points or objects; valid after check()
  QuickValue evaluate();                          // kNothing on an error

  int error() const { return error_; }
  OdString errorText() const;  // empty if the user cancelled a pick

 private:
  struct Token {
    enum Kind { kEnd, kNumber, kName, kSign, kUnknown };
    Kind kind = kEnd;
    wchar_t sign = 0;
    OdString name;
    QuickValue value;
    size_t at = 0, end = 0;
  };
  struct Fault {
    int code;
  };

  void scan();
  Token number(size_t& at) const;
  const Token& token() const { return tokens_[next_]; }
  bool takes(wchar_t sign);
  void need(wchar_t sign, int error);

  QuickValue assignment();
  QuickValue sum();
  QuickValue product(int strength);
  QuickValue operand();
  QuickValue name();
  QuickValue vectorLiteral();
  QuickValue systemVariable();
  QuickValue converted();
  OdString rawArguments();

  OdString text_;
  std::vector<Token> tokens_;
  size_t next_ = 0;
  int error_ = 0;
  OdString reason_;  // error message of a function
  bool picks_ = false;
};

// Removes a heading line "Error:", since the dialog already shows that it is an error.
OdString withoutErrorHeading(const OdString& message);

// Names of units for "cvunit" and the conversion panel. Kinds: lengths, angles, areas, volumes.
const std::vector<OdString>& unitKeys(int kind);

// Calculates with numbers in text objects of the drawing; `operation` is 1 to 16. Returns false if there is no result;
// `error` is the error code, or 0 if a message was shown.
bool calculateTexts(int operation, double& first, int& error);
