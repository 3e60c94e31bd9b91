#include <gtest/gtest.h>

#include "windows/font.h"
#include "windows/resources.h"

namespace {

TEST(Texts, ComeInTheChosenLanguage) {
  constexpr Text yes{20000, L"是"}, prompt{20008, L""}, missing{1, L"built in"}, tooLarge{85536, L"built in"};
  EXPECT_EQ(OdString(yes), L"Yes");
  EXPECT_TRUE(OdString(prompt).starts_with(L"\nEnter"));  // line breaks are real ones
  EXPECT_EQ(OdString(missing), L"built in");
  EXPECT_EQ(OdString(tooLarge), L"built in");  // 85536 is 20000 in 16 bits
  ASSERT_TRUE(setLanguage("none"));
  EXPECT_EQ(OdString(yes), L"是");
  EXPECT_FALSE(setLanguage("tlh"));
  EXPECT_EQ(OdString(yes), L"是");
}

TEST(Texts, WrapAtBlanksAndBetweenChineseLetters) {
  const CFont font;
  const auto width = [&](std::wstring_view text) { return textExtent(font, text).cx; };
  EXPECT_EQ(wrapText(font, L"two words\nmore", width(L"two word")), (std::vector<OdString>{L"two", L"words", L"more"}));
  EXPECT_EQ(wrapText(font, L"图层管理器", width(L"图层管")), (std::vector<OdString>{L"图层管", L"理器"}));
  EXPECT_EQ(wrapText(font, L"unbreakable", width(L"unbre")).at(0), L"unbre");
  int underlined;
  EXPECT_EQ(withoutMnemonic(L"Lines && &Arrows", &underlined), L"Lines & Arrows");
  EXPECT_EQ(underlined, 8);
}

}  // namespace
