/*
 * Steps a table of attribute texts once through nextValue and compares the results, covering
 * numbers, letters and formatting codes in three modes.
 */
#include "attribute/numbering.h"

#include <gtest/gtest.h>

TEST(AttributeNumbers, GoOn) {
  struct {
    Numbered mode;
    const wchar_t* value;
    int step;
    // kLast steps the last number or letter, so "AZ" becomes "AA" without a carry, while "009"
    // keeps its width as "010"; kFirst leaves "abc" alone, as it has no number.
    const wchar_t* next;
  } const cases[] = {
      {Numbered::kLast, L"A1", 1, L"A2"},
      {Numbered::kLast, L"Room 9 (east)", 1, L"Room 9 (easu)"},
      {Numbered::kLast, L"z", 2, L"b"},
      {Numbered::kLast, L"AZ", 1, L"AA"},
      {Numbered::kLast, L"01", 1, L"02"},
      {Numbered::kLast, L"009", 1, L"010"},
      {Numbered::kLast, L"00", 1, L"01"},
      {Numbered::kLast, L"0.5", 1, L"1.5"},
      {Numbered::kLast, L"3.50 m - 7)", 10, L"3.50 m - 17)"},
      {Numbered::kLast, L"1.2.3", 1, L"1.2.4"},
      {Numbered::kLast, L"99999999999999999999", 1, L"100000000000000000000"},
      {Numbered::kLast, L"--", 1, L"--"},
      {Numbered::kFirst, L"1-1", 1, L"2-1"},
      {Numbered::kFirst, L"abc", 1, L"abc"},
      {Numbered::kFirst, L"\\A1;\\H2.5x;7 and 8", 1, L"\\A1;\\H2.5x;8 and 8"},
      {Numbered::kEach, L"9-99", 1, L"10-100"},
  };
  for (const auto& c : cases) EXPECT_EQ(nextValue(c.value, {c.step, c.mode, {}}), OdString(c.next));
}
