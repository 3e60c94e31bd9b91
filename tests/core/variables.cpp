#include "core/variables.h"

#include <gtest/gtest.h>

TEST(Variables, AreFoundByNameInAnyCase) {
  for (const SystemVariable& variable : systemVariables()) {
    EXPECT_EQ(findVariable(OdString(variable.name).lower()), &variable) << utf8(variable.name);
    OdResBuf initial = variable.initialValue();
    EXPECT_TRUE(variable.convert(initial)) << utf8(variable.name);
  }
  EXPECT_FALSE(findVariable(L"NOSUCH"));
}

TEST(Variables, RefuseWhatDoesNotFit) {
  struct {
    const wchar_t* name;
    OdResBuf value;
    bool accepted;
  } const cases[] = {
      {L"PICKBOX", OdResBuf(RTSHORT, 5), true},     {L"pickbox", OdResBuf(RTREAL, 5.0), true},
      {L"PICKBOX", OdResBuf(RTREAL, 5.5), false},   {L"PICKBOX", OdResBuf(RTSTR, L"5"), false},
      {L"PICKBOX", OdResBuf(RTLONG, 40000), false}, {L"OSDISTANCE", OdResBuf(RTSHORT, 0), false},
      {L"OSDISTANCE", OdResBuf(RTSHORT, 2), true},  {L"OSDIVIDE", OdResBuf(RTSHORT, 2), false},
      {L"AREA", OdResBuf(RTREAL, 5.0), false},  // read-only
      {L"NOSUCH", OdResBuf(RTREAL, 5.0), false},
  };
  for (const auto& c : cases) {
    OdResBuf before, after;
    const bool known = kvedGetVar(c.name, before) == RTNORM;
    EXPECT_EQ(kvedSetVar(c.name, c.value) == RTNORM, c.accepted) << utf8(c.name);
    if (!known) continue;
    kvedGetVar(c.name, after);
    EXPECT_EQ(after.type, before.type);
    EXPECT_EQ(after.real(), c.accepted ? c.value.real() : before.real()) << utf8(c.name);
    kvedSetVar(c.name, before);
  }
  EXPECT_EQ(lmutads::setVar(L"AREA", 12.5, true), RTNORM);
  double area = 0;
  EXPECT_EQ(lmutads::getVar(L"AREA", area), RTNORM);
  EXPECT_EQ(area, 12.5);
  int asInteger = 7;
  EXPECT_EQ(lmutads::getVar(L"AREA", asInteger), RTERROR);
  EXPECT_EQ(asInteger, 7);
}
