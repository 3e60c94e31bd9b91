#include <chrono>

#include "calc/calculator.h"

#include "../editor/command_line.h"

namespace {

using DeepExpressions = CommandLine;

OdString repeated(const wchar_t* text, int times) {
  OdString result;
  while (times-- > 0) result += text;
  return result;
}

// Each level and each operator is looked at once.
TEST_F(DeepExpressions, AreWorkedOutAtOnce) {
  CalContext* calculator = getCurrentCalContext();
  ASSERT_TRUE(calculator);
  const auto start = std::chrono::steady_clock::now();
  OdResBuf value;
  ASSERT_TRUE(calculator->evaluate(repeated(L"(", 50000) + L"2" + repeated(L")", 50000), value));
  EXPECT_EQ(value.real(), 2);
  ASSERT_TRUE(calculator->evaluate(repeated(L"1+", 50000) + L"1", value));
  EXPECT_EQ(value.real(), 50001);
  EXPECT_FALSE(calculator->evaluate(repeated(L"[", 50000) + L"1", value));
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(10));
}

}  // namespace
