// Evaluates expressions with lengths in feet and inches, angles with units, and vectors. It is offered to other modules
// as CLmExpressionAnalyser. All binary operators except + and - have the same precedence: 2*3^2 is 36.
//
//   expreAnalyse analyser(L"5'3\" * 2");
//   if (analyser.analyse() && !analyser.result().isError) …
#pragma once
#include "calc/function.h"
#include "services/analyser_value.h"

class expreAnalyse {
 public:
  explicit expreAnalyse(const OdString& expression, int depth = 0);
  // Returns false if the expression can't be read to its end. Other errors are in the result.
  bool analyse();
  const AnalyserValue& result() const { return result_; }

 private:
  // Other tokens are single characters.
  enum TokenCode : int { kName = 0, kNumber = 1, kEnd = 2 };

  void tokenize();
  OdString numberToken(size_t& at) const;
  int nextToken();
  void need(wchar_t token, const wchar_t* error);
  AnalyserValue part(const OdString& text, const wchar_t* error) const;

  AnalyserValue parseSum();
  AnalyserValue parseProduct();
  AnalyserValue parsePrimary();
  AnalyserValue parseNumber() const;
  AnalyserValue parseAngle() const;
  AnalyserValue parseFeetInches() const;
  AnalyserValue parseVector();
  AnalyserValue parseName();
  AnalyserValue convertUnit();
  AnalyserValue callFunction(const OdString& name, bool hasParentheses);

  OdString expression_;  // upper case
  AnalyserValue result_;
  std::vector<OdString> tokens_;  // an empty one separates expressions
  size_t next_ = 0;
  int code_ = kEnd;  // of the current token
  OdString text_;
  int depth_;  // of nested expressions
};
