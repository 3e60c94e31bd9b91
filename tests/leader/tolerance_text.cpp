#include "leader/tolerance_text.h"

#include <gtest/gtest.h>

static const wchar_t* const texts[] = {
    L"",
    L"{\\Fgdt;j}%%v{\\Fgdt;n}0.5{\\Fgdt;m}%%v%%vA{\\Fgdt;l}%%vB%%v",
    L"%%v%%v%%vA%%v%%v",
    L"{\\Fgdt;t}%%v1%%v2{\\Fgdt;s}%%v%%v%%v\n{\\Fgdt;k}%%v3%%v%%v%%v%%v\n12{\\Fgdt;p}\nD",
    L"%%v1%%v%%v%%v%%v\n12\nD",
};

TEST(ToleranceText, IsWrittenAsItWasRead) {
  for (const wchar_t* text : texts) EXPECT_EQ(ToleranceText::read(text).text(), text);
}

TEST(ToleranceText, TakesWhatOtherProgramsWrite) {
  // Another place for a sign makes it a part of the value, or ends the value.
  const ToleranceText odd = ToleranceText::read(L" {\\Fgdt;j}%%v1{\\Fgdt;n}%%v2{\\Fgdt;s}3{\\Fgdt;m}%%v%%v%%v");
  EXPECT_EQ(odd.rows[0].characteristic, ToleranceText::kNone);
  EXPECT_FALSE(odd.rows[0].limits[0].isDiameter);
  EXPECT_EQ(odd.rows[0].limits[0].value, L"1{\\Fgdt;n}");
  EXPECT_EQ(odd.rows[0].limits[1].value, L"2{\\Fgdt;s}3");
  EXPECT_EQ(odd.rows[0].limits[1].condition, 0);
  // A third row takes the place of the second.
  const ToleranceText three = ToleranceText::read(L"%%v1%%v%%v%%v%%v\n%%v2%%v%%v%%v%%v\n%%v3%%v%%v%%v%%v");
  EXPECT_EQ(three.rows[1].limits[0].value, L"3");
}
