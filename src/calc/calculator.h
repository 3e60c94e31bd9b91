// The geometric calculator, used by CAL: evaluates expressions with numbers, points, functions and variables.
//
//   OdString text;
//   if (CalContext* calculator = getCurrentCalContext(); calculator && calculator->evaluateToText(L"2*PI", text)) …
//
// Points are in UCS, angles in degrees.
#pragma once
#include "app/module_part.h"
#include "core/resbuf.h"

class CalContext final : public ModulePart {
 public:
  CalContext();
  ~CalContext() override;

  // The result is a real or a point, or a string for a name that has no value. If it returns false, errorText()
  // contains the message; it is empty if there is nothing to report.
  bool evaluate(const OdString& expression, OdResBuf& result);
  const OdString& errorText() const { return error_; }
  // Two lines to print after an error message: the expression and a marker under the position of the error. May be
  // empty.
  OdString faultPlace() const;
  // Formats the result, followed by a line break. On an error, `text` becomes the message, or is unchanged if there is
  // none.
  bool evaluateToText(const OdString& expression, OdString& text);
  // The last result with full precision, as input for other commands. (The text for users has only nine digits.)
  OdString resultText(double slack = 0) const;

 private:
  OdString numberText(double value) const;

  std::map<OdString, OdResBuf> variables_;  // e.g. "$A"; shared by all drawings
  OdString error_, expression_;
  std::vector<double> result_;
  size_t fault_;
  int unit_;
  bool busy_ = false;  // guards against reentrance: a function may prompt the user during the evaluation
};

// Formats a number with 15 digits; uses up to 17 if the relative error would exceed `slack`.
OdString exactNumberText(double value, double slack = 0);
constexpr double sumSlack = 4e-16;  // hides rounding errors: 0.1 + 0.2 gives "0.3"

CalContext* getCurrentCalContext();  // null before the module has started and after it was stopped
