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
  text.type(L"2^J");  // no line end
  EXPECT_EQ(EditedText(2.5, text.contents()).count(), 3);
}

// Looking for the end of each anew took hours.
TEST(EditedText, LongTextsOfSignsAndFieldsWithoutAnEndCanBeWritten) {
  OdString contents;
  for (int i = 0; i < 100000; ++i) contents += L"%<\\\\%%d";
  EditedText text(2.5, contents);
  EXPECT_EQ(text.count(), 400000);
  text.type(L"!");
  EXPECT_EQ(text.contents().size(), contents.size() + 1);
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

// They grow with the text.
TEST(EditedText, HeightsStayPartsOfThatOfTheText) {
  EditedText text(2.5, L"m\\H0.7x;\\S2^ ;\\H1.4285714286x; net");
  text.select(0, 0);
  text.type(L"k");
  EXPECT_EQ(text.contents(), L"km{\\H0.7x;\\S2^ ;} net");
}

TEST(EditedText, FieldsSignsAndFractionsAreOneLetterEach) {
  const auto valueOf = [](const OdString& code) { return code.find(L"Date") != code.npos ? L"1 May" : L"7"; };
  EditedText text(2.5, L"Of {\\C1;%<\\AcVar Date>%}", valueOf);
  EXPECT_EQ(text.count(), 4);
  EXPECT_EQ(text.layoutContents(), L"Of {\\C1;{1 May}}");
  for (wchar_t c : OdString(L" %<\\AcExpr (%<\\_ObjId 5>%)>%5%%d\\S3/4;")) text.type({&c, 1});
  EXPECT_EQ(text.contents(), L"Of {\\C1;%<\\AcVar Date>% %<\\AcExpr (%<\\_ObjId 5>%)>%5%%d}{\\C1;\\A1;\\S3/4;}");
  EXPECT_EQ(text.count(), 9);
  text.select(3, 9);
  EXPECT_EQ(text.selectedText(), L"1 May 75\u00B03/4");
  const EditedText::Letters copied = text.selected();
  text.select(0, 9);
  text.insert(copied);
  EXPECT_EQ(text.contents(), L"{\\C1;%<\\AcVar Date>% %<\\AcExpr (%<\\_ObjId 5>%)>%5%%d}{\\C1;\\A1;\\S3/4;}");
  text.stack();  // back again
  text.erase(-1);
  text.type(L"8");
  text.stack();
  text.type(L"in");
  EXPECT_TRUE(text.contents().ends_with(L"5%%d}{\\C1;\\A1;\\S3/8;}{\\C1;in}"));
}

TEST(EditedText, RaisesAndLowersSingleNumbers) {
  EditedText text(2.5, L"");
  for (wchar_t c : OdString(L"m2^")) text.type({&c, 1});
  text.stack();
  text.type(L" CO");
  for (wchar_t c : OdString(L"^2")) text.type({&c, 1});
  EXPECT_EQ(text.contents(), L"m{\\H0.7x;\\A1;\\S2^ ;} CO^2");
  text.stack();
  EXPECT_EQ(text.contents(), L"m{\\H0.7x;\\A1;\\S2^ ;} CO{\\H0.7x;\\A1;\\S^ 2;}");
  text.stack();
  EXPECT_EQ(text.contents(), L"m{\\H0.7x;\\A1;\\S2^ ;} CO^2");
}

TEST(EditedText, TakesBackWordsAndWholeChanges) {
  EditedText text(2.5, L"");
  for (wchar_t c : OdString(L"two words")) text.type({&c, 1});
  text.type(L"\npasted lines");
  for (int i = 0; i < 5; ++i) text.erase(-1);
  const OdString steps[] = {L"two words\\Ppasted ", L"two words\\Ppasted lines", L"two words", L"two ", L""};
  for (const OdString& step : steps) {
    EXPECT_EQ(text.contents(), step);
    EXPECT_EQ(text.undo(), !step.empty());
  }
  for (int i = 3; i >= 0; --i) {
    EXPECT_TRUE(text.redo());
    EXPECT_EQ(text.contents(), steps[i]);
  }
  EXPECT_FALSE(text.redo());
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
