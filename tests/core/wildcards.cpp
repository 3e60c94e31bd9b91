#include "core/wildcards.h"

#include <gtest/gtest.h>

TEST(Wildcards, Match) {
  struct {
    const wchar_t *text, *pattern;
    bool matches;
  } const cases[] = {
      {L"LWPOLYLINE", L"*POLYLINE", true},
      {L"POLYLINE", L"*POLYLINE", true},
      {L"Mtext", L"TEXT,MTEXT", true},
      {L"TEXTX", L"TEXT,MTEXT", false},
      {L"abc", L"a?c", true},
      {L"ac", L"a?c", false},
      {L"12.5", L"*@*,*.*", true},
      {L"125", L"*@*,*.*", false},
      {L"1e5", L"*@*,*.*", true},
      {L"", L"*", true},
      {L"", L"", true},
      {L"a", L"", false},
      {L"wall", L"~door*", true},
      {L"door1", L"~door*", false},
      {L"door1", L"~~~door*", false},
      {L"A7", L"[AB]#", true},
      {L"C7", L"[AB]#", false},
      {L"C7", L"[~AB]#", true},
      {L"a*b", L"a`*b", true},
      {L"axb", L"a`*b", false},
      {L"aXbXc", L"a*b*c", true},
      {L"墙体", L"墙*", true},
  };
  for (const auto& c : cases)
    EXPECT_EQ(kvutWcMatchEx(c.text, c.pattern), c.matches) << utf8(c.text) << " " << utf8(c.pattern);
  EXPECT_FALSE(kvutWcMatchEx(L"ABC", L"abc", false));
}

TEST(Wildcards, NameThatLooksLikePattern) {
  const auto isThere = [](const OdString& name) { return name == L"P#1" || name == L"A,B"; };
  const auto fits = [&](const wchar_t* name, const wchar_t* typed) {
    return kvutWcMatchEx(name, patternForNames(typed, isThere));
  };
  EXPECT_TRUE(fits(L"P#1", L"P#1") && fits(L"P#1", L"Q,P#1") && fits(L"P12", L"P#1,P#2") && fits(L"A,B", L"A,B"));
  EXPECT_FALSE(fits(L"P11", L"P#1") || fits(L"P11", L"P#1,P#2") || fits(L"A", L"A,B"));
}
