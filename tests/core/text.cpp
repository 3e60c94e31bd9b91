#include "core/text.h"

#include <gtest/gtest.h>

#include <ctime>

TEST(Text, Formats) {
  struct {
    OdString got, expected;
  } cases[] = {
      {formatText(L"%d of %s", 3, L"line"), L"3 of line"},
      {formatText(L"%-5s|%5.2f|%05d|%x", L"ab", 1.005, -42, 255u), L"ab   | 1.00|-0042|ff"},
      {formatText(L"%.*f %*d", 1, 2.25, 4, 7), L"2.2    7"},
      {formatText(L"100%% of %s and %s", L"it"), L"100% of it and %s"},
      {formatText(L"stray % here%"), L"stray % here%"},
      {formatText(L"%s %d", OdString(L"wide"), L"text where a number belongs"), L"wide text where a number belongs"},
      {formatText(L"%u %lld", uint32_t(-1), int64_t(1) << 40), L"4294967295 1099511627776"},
  };
  for (auto& c : cases) EXPECT_EQ(c.got, c.expected) << utf8(c.got);
}

TEST(Text, LineEndsOfLargeFilesAreReplacedAtOnce) {
  OdString small = L"aXbXX";
  EXPECT_EQ(small.replace(L"X", L"XY"), 3);
  EXPECT_EQ(small, L"aXYbXYXY");
  OdString text;
  for (int i = 0; i < 500'000; ++i) text += L"group\n";
  const auto start = std::clock();
  EXPECT_EQ(text.replace(L"\n", L"\r\n"), 500'000);
  EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC);
  EXPECT_EQ(text.size(), 500'000 * 7u);
}

TEST(Text, BrokenUtf8IsReplaced) {
  EXPECT_EQ(fromUtf8("a\xC3\xA4\xE4\xBD\xA0\xF0\x9F\x98\x80"), L"aä你\x1F600");
  EXPECT_EQ(fromUtf8("x\xC3(\xFF\xC0\x80"), L"x\xFFFD(\xFFFD\xFFFD\xFFFD");
}
