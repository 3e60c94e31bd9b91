#include "editor/keywords.h"

#include <gtest/gtest.h>

TEST(Keywords, MatchWhatUsersType) {
  struct {
    const wchar_t *list, *answer, *word;  // null: no match
  } const cases[] = {
      {L"Copy Reference _Copy Reference", L"c", L"Copy"},
      {L"Copy Reference _Copy Reference", L"REFER", L"Reference"},
      {L"Copy Reference _Copy Reference", L"Referencex", nullptr},
      {L"eXit _eXit", L"x", L"eXit"},
      {L"eXit _eXit", L"ex", L"eXit"},
      {L"eXit _eXit", L"e", nullptr},
      {L"multileadeRstyle", L"r", L"multileadeRstyle"},
      {L"STyle Side _STyle Side", L"st", L"STyle"},
      {L"STyle Side _STyle Side", L"s", L"Side"},
      {L"3Points 2Point Ttr", L"2p", L"2Point"},
      {L"3Points 2Point Ttr", L"2", nullptr},
      {L"BOX ALL", L"bo", nullptr},
      {L"BOX ALL", L"box", L"BOX"},
      {L"2DWIREFRAME,2 3DWIREFRAME,3", L"3", L"3DWIREFRAME"},
      {L"2000 1 0 ? * +X", L"+x", L"+X"},
      {L"2000 1 0 ? * +X", L"2000", L"2000"},
      {L"2000 1 0 ? * +X", L"?", L"?"},
      {L"Ja Nein _ Yes No", L"j", L"Yes"},
      {L"Ja Nein_Yes No", L"nein", L"No"},
      {L"Ja Nein_Yes No", L"_y", L"Yes"},
      {L"Ja Nein_Yes No", L"_j", nullptr},
      {L"Ja Nein_Yes No", L"y", L"Yes"},  // also without the underscore when nothing local fits
      {L"F V _ Freeze Vpfreeze", L"v", L"Vpfreeze"},
      {L"dummy  Undo _dummy  Undo", L"dummy", nullptr},
      {L"Center CEntity", L"ce", L"CEntity"},  // a short form beats a beginning
      {L"Fit Fillet", L"fi", L"Fit"},
      {L"", L"a", nullptr},
  };
  for (const auto& c : cases) {
    const KeywordList list(c.list);
    const int i = list.match(c.answer);
    EXPECT_EQ(i < 0 ? OdString(L"-") : list.globalWord(i), c.word ? OdString(c.word) : OdString(L"-"))
        << utf8(c.list) << " / " << utf8(c.answer);
  }
  EXPECT_EQ(KeywordList(L"dummy Undo").match(L"u"), 1);  // placeholders count
}
