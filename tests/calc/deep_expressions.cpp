/*
 * Feeds the evaluator 50000 nested parentheses, a chain of 50000 additions and 50000 brackets that
 * are never closed, and limits the time for all three together.
 */
#include <ctime>

#include "../editor/command_line.h"
#include "calc/expression.h"

namespace {

using DeepExpressions = CommandLine;

OdString repeated(const wchar_t* text, int times) {
  OdString result;
  while (times-- > 0) result += text;
  return result;
}

double worked(const OdString& expression) {
  CalVariables variables;
  int unit = 2;
  return evaluateStatement(expression, variables, unit).value.real();
}

// Each level and each operator is looked at once.
TEST_F(DeepExpressions, AreWorkedOutAtOnce) {
  const auto start = std::clock();
  EXPECT_EQ(worked(repeated(L"(", 50000) + L"2" + repeated(L")", 50000)), 2);
  EXPECT_EQ(worked(repeated(L"1+", 50000) + L"1"), 50001);
  // Unclosed brackets must end in an exception that can be caught, not in an exhausted stack.
  EXPECT_THROW(worked(repeated(L"[", 50000) + L"1"), CalError);
  EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC);
}

}  // namespace
