// The geometric calculator: one-line expressions over numbers and points, with functions and variables.
//
//   OdString text;
//   if (CalContext* calculator = getCurrentCalContext(); calculator && calculator->evaluateToText(L"2*PI", text)) …
//
// Points are in the UCS, angles in degrees.
#pragma once
#include "app/module_part.h"
#include "core/resbuf.h"

class CalContext final : public ModulePart {
 public:
  CalContext();
  ~CalContext() override;

  // The result: a real or a point; a text for a bare name that stands for no value. False: errorText() tells why, or is
  // empty when there is nothing to tell.
  bool evaluate(const OdString& expression, OdResBuf& result);
  const OdString& errorText() const { return error_; }
  // The expression and a mark below the place of the fault, two lines to print behind the message; or empty.
  OdString faultPlace() const;
  // As text with a line break at its end. When it fails the text is the message; left alone when there is none.
  bool evaluateToText(const OdString& expression, OdString& text);
  // The numbers of the last result that became a text, for what goes on with them: a person reads nine digits, these
  // have as many as they need.
  OdString resultText(double slack = 0) const;

 private:
  OdString numberText(double value) const;

  std::map<OdString, OdResBuf> variables_;  // "$A"; they live as long as the module, for all drawings
  OdString error_, expression_;
  std::vector<double> result_;
  size_t fault_;
  int unit_;
  bool busy_ = false;  // a function of the running evaluation may ask the user for something
};

// 15 digits, more only where these are another number, by more than this part of it.
OdString exactNumberText(double value, double slack = 0);
constexpr double sumSlack = 4e-16;  // 0.1 + 0.2 reads 0.3, and three times the text of 1/3 is 1

CalContext* getCurrentCalContext();  // null before the module starts and after it stops
