/*
 * Runs expressions through the calculator and compares each printed result, or the number of the
 * error, with a table. The rows share one fixture and run from top to bottom, so a variable
 * assigned in one row can be read in a later one. A second test asks parsed expressions whether
 * they need points from the drawing.
 */
#include "quickcalc/analyser.h"

#include "../editor/command_line.h"

namespace {

using QuickExpressions = CommandLine;

// Evaluates only what check() accepted. A failed check and a failed evaluation both leave a value
// that tests false, so error() of the same expression reports either. Since %g doesn't hide a tiny
// remainder, sin(180) has to give exactly 0 and not 1.22e-16.
OdString worked(const wchar_t* text) {
  QuickExpression expression(text);
  const QuickValue value = expression.check() ? expression.evaluate() : QuickValue();
  if (!value) return formatText(L"error %d", expression.error());
  if (value.isVector()) return formatText(L"%g,%g,%g", value.vector.x, value.vector.y, value.vector.z);
  return formatText(L"%g", value.number) + (value.kind == QuickValue::kNumber ? L""
                                            : value.kind == 3                 ? L" deg"
                                                                              : L" in");
}

TEST_F(QuickExpressions, AreWorkedOut) {
  // Some rows pin down unusual rules. Powers group from the left, so 2^3^2 is 8^2 = 64, and a
  // leading minus binds tighter than a power, so -2^2 is 4. Spaces vanish, which turns "1 2" into
  // 12. Feet and inches add up to inches: 5*12+6 = 66. The row a+b+1 needs a=b=4 before it: 4+4+1
  // = 9.
  const std::pair<const wchar_t*, const wchar_t*> cases[] = {{L"2+3*4", L"14"},
                                                             {L"2^3^2", L"64"},
                                                             {L"-2^2", L"4"},
                                                             {L"-(2)+3", L"1"},
                                                             {L".5 + 1 2", L"12.5"},
                                                             {L"30d15'", L"30.25 deg"},
                                                             {L"5'-6\"", L"66 in"},
                                                             {L"5'-0", L"60 in"},
                                                             {L"1.5e-3*2E+5", L"300"},
                                                             {L"100g", L"90 deg"},
                                                             {L"[1,2,3]+[1,1]", L"2,3,3"},
                                                             {L"[5<0,2]", L"5,0,2"},
                                                             {L"2*[1,0,0]&[0,1,0]", L"0,0,2"},
                                                             {L"[1,0]*[0,1]", L"0"},
                                                             {L"sin(30)", L"0.5"},
                                                             {L"sin(180)", L"0"},
                                                             {L"dist([0,0],[3,4])", L"5"},
                                                             {L"cvunit(1,in,cm)", L"2.54"},
                                                             {L"getvar(LUPREC)*2", L"8"},
                                                             {L"a=b=4", L"4"},
                                                             {L"a+b+1", L"9"},
                                                             {L"(1+2", L"error 13"},
                                                             {L"1/0", L"error 14"},
                                                             {L"2x", L"error 15"},
                                                             {L"nothing+1", L"error 1"},
                                                             {L"[1,2,3]+1", L"error 12"},
                                                             {L"log(-1)", L"error 4"},
                                                             {L"sin(1,2)", L"error 6"},
                                                             {L"cvunit(1,in,degree)", L"error 3"},
                                                             {L"tang(90)", L"error 10"},
                                                             {L"10^400", L"error 23"},
                                                             {L"30d15", L"error 19"}};
  for (const auto& [text, result] : cases) EXPECT_EQ(worked(text), result) << utf8(text);
}

TEST_F(QuickExpressions, TellWhetherTheyPick) {
  QuickExpression pick(L"dee/2"), plain(L"2*pi");
  // Both must parse before they are asked, so a failed check ends the test here.
  ASSERT_TRUE(pick.check() && plain.check());
  EXPECT_TRUE(pick.picksInDrawing());
  EXPECT_FALSE(plain.picksInDrawing());
}

}  // namespace
