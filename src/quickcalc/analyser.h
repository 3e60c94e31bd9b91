// Expressions as the calculator window and its panels take them. Numbers keep their unit: degrees, feet and inches.
//
//   QuickExpression expression(L"2*[1,2,0]");
//   if (!expression.check()) return tell(expression.errorText());   // brackets and names
//   const QuickValue value = expression.evaluate();
//
// It calls the functions of the geometric calculator (calc/function.h). Points are in the UCS, angles in degrees.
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
  OdString text() const;  // as it can be typed again: 2.5 or [1,2,0]
};

class QuickExpression {
 public:
  explicit QuickExpression(const OdString& text);

  bool check();
  bool picksInDrawing() const { return picks_; }  // known after check
  QuickValue evaluate();                          // kNothing when it failed

  int error() const { return error_; }
  OdString errorText() const;  // empty when the user gave up a pick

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
  OdString reason_;  // of a function that failed
  bool picks_ = false;
};

// Of "Error:" on a line of its own only what follows: the window says as much.
OdString withoutErrorHeading(const OdString& message);

// "cvunit" and the conversion panel know these: lengths, angles, areas, volumes.
const std::vector<OdString>& unitKeys(int kind);

// Works with numbers that stand in texts of the drawing: `operation` 1 to 16. False: nothing came of it; the code says
// why (0: it was told).
bool calculateTexts(int operation, double& first, int& error);
