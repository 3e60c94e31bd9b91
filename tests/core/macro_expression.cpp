#include "core/macro_expression.h"

#include <gtest/gtest.h>

#include "core/variables.h"

TEST(MacroExpression, WorksOutItsFunctions) {
  const TemporaryVariable places(L"LUPREC", 5);
  const std::pair<const wchar_t*, const wchar_t*> cases[] = {
      {L"plain (text), $5", L"plain (text), $5"},
      {L"$(+,1,2,3.5) and $(-,10,3) $(*,2,3) $(/,1,4)", L"6.5 and 7 6 0.25"},
      {L"$(if,$(=,$(getvar,luprec),5),yes,no)$(if,0,yes)", L"yes"},
      {L"$(eq,a,a)$(<,1,2)$(>=,1,2)$(and,6,3)$(xor,6,3)", L"11025"},
      {L"$(substr,Hello,2,3) $(upper,ab) $(strlen,abc) $(fix,3.9)", L"ell AB 3 3"},
      {L"$(index,1,\"a,b,c\") $(nth,1,x,y,z)", L"b y"},
      {L"$(eval,\"$(+,1,\"\"2\"\")\")", L"3"},
      {L"$(rtos,1.26,2,1) $(angtos,3.141592653589793,0,0)", L"1.3 180"},
      {L"$(edtime,2460311.5,\"D MONTH YYYY\")", L"1 January 2024"},
      {L"$(=,$(edtime,$(getvar,date),YYYY),$(edtime,0,YYYY))", L"1"},
      // Whoever wrote the text gets the drawing back, and nothing of the user's with it.
      {L"$(getvar,area)$(getvar,inetlocation)$(getvar,tempprefix)", L"$(getvar,?\?)$(getvar,?\?)$(getvar,?\?)"},
      {L"$(getenv,TemplatePath)", L""},
      {L"$(foo,1)", L"$(foo)??"},
      {L"$(/,1,0)$(+,a,1)$(getvar,nothing)", L"$(/,?\?)$(+,?\?)$(getvar,?\?)"},
      {L"$(+,1,2", L"$?"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(evaluateMacro(text), expected) << utf8(OdString(text));
}

TEST(MacroExpression, KnowsWhatOnlyOthersCanTell) {
  const std::pair<const wchar_t*, bool> cases[] = {
      {L"$(if,$(=,$(getvar,luprec),99),$(getvar,nothing),$(nth,1,$(foo),$(strlen,ab)))", true},
      {L"$(if,1,Scale)$(if,0,$(/,1,0))", true},
      {L"$(if,$(getvar,nothing),a,b)", false},
      {L"$(strlen,$(if,1,$(getvar,nothing),$(foo)))", false},
      {L"$(eval,\"$(getvar,nothing)\")$(if,0,$(foo))", false},
  };
  for (const auto& [text, expected] : cases) {
    size_t letters = mostResultLetters;
    bool isKnown;
    evaluateMacro(text, {}, letters, isKnown);
    EXPECT_EQ(isKnown, expected) << utf8(OdString(text));
  }
}

// A few letters would be worked out for years.
TEST(MacroExpression, EndsWhateverItMakesOfItself) {
  const TemporaryVariable twice(
      L"DIMPOST", OdResBuf(RTSTR, OdString(L"$(if,0,$(eval,$(getvar,DIMPOST))$(eval,$(getvar,DIMPOST)))")));
  EXPECT_NE(evaluateMacro(L"$(eval,$(getvar,DIMPOST))x$(getvar,DIMPOST)").find(L"$?"), OdString::npos);
}

TEST(MacroExpression, EndsWhateverItsDepth) {
  OdString deep;
  for (int i = 0; i < 100000; ++i) deep += L"$(+,1,";
  EXPECT_NE(evaluateMacro(deep).find(L"$?"), OdString::npos);
}
