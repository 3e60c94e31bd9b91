#include "graphics/edited_text.h"

#include <gtest/gtest.h>

TEST(EditedText, KeepsFormatsWhileItIsWritten) {
  EditedText text(2.5, L"One {\\C1;red\\Pline} \\\\ a\\S1/2;");
  EXPECT_EQ(text.contents(), L"One {\\C1;red\\Pline} \\\\ a\\S1/2;");
  ASSERT_EQ(text.count(), 17);  // the fraction is one, and so is the backslash
  text.select(7, 7);
  text.type(L"dish");  // as the letter before
  EXPECT_EQ(text.contents(), L"One {\\C1;reddish\\Pline} \\\\ a\\S1/2;");
  text.select(0, 12);
  EXPECT_EQ(text.selectedText(), L"One reddish\n");
  text.type(L"{a}\n");
  EXPECT_EQ(text.contents(), L"\\{a\\}\\P{\\C1;line} \\\\ a\\S1/2;");
  EXPECT_TRUE(text.undo());
  EXPECT_EQ(text.selectedText(), L"One reddish\n");
  EXPECT_TRUE(text.redo());
  text.select(0, text.count());
  text.erase(1);
  EXPECT_EQ(text.contents(), L"");
}

TEST(EditedText, LooksOfSelectedLettersAndOfThoseTypedNext) {
  EditedText text(2.5, L"wide");
  text.select(0, 2);
  text.setCode('H', L"\\H5;");
  EXPECT_EQ(text.contents(), L"{\\H5;wi}de");
  text.select(4, 4);
  text.setCode('L', L"\\L");
  text.type(L"r");
  EXPECT_EQ(text.contents(), L"{\\H5;wi}de{\\Lr}");
  text.select(0, 5);
  text.setCode('H', L"\\H3;");
  text.setCode('L', {});
  EXPECT_EQ(text.contents(), L"\\H3;wider");  // all alike
}

TEST(EditedText, FieldsAndSigns) {
  EditedText text(2.5, L"");
  text.type(L"%<\\AcVar Date>% 5%%d");
  EXPECT_EQ(text.contents(), L"%<\\AcVar Date>% 5%%d");
  text.erase(-1);  // the sign is one letter
  EXPECT_EQ(text.contents(), L"%<\\AcVar Date>% 5");
}

TEST(EditedText, KnowsWhereItsLettersStand) {
  const OdString contents = L"ab cd\\P\\Pe";
  const EditedText text(1, contents);
  TextFormat format;
  format.width = 2.2;  // each word has a line
  format.tellsPlaces = true;
  const auto places = text.placesIn(layOutText(format, text.layoutContents()));
  ASSERT_EQ(places.size(), 9u);
  const std::vector<size_t> lines{0, 0, 0, 1, 1, 1, 2, 3, 3};  // the blank ends the first line
  for (size_t i = 0; i < places.size(); ++i) EXPECT_EQ(places[i].line, lines[i]) << i;
  EXPECT_EQ(places[3].base.x, 0);
  EXPECT_GT(places[4].base.x, places[3].base.x);
  EXPECT_GT(places[5].base.x, places[4].base.x);
  EXPECT_LT(places[7].base.y, places[6].base.y);
}
