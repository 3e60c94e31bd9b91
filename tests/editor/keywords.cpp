/*
 * Tests how an answer finds its word in a keyword list, from plain abbreviations to the texts that
 * a translated prompt shows. A list is parsed once and then asked for matches; the result is the
 * word's position, or negative where nothing fits. The last tests go the other way and read
 * options and defaults out of a prompt's text.
 */
#include "editor/keywords.h"

#include <gtest/gtest.h>

TEST(Keywords, MatchWhatUsersType) {
  // An answer has to cover the capitals of a word: "s" can't mean STyle, whose short form is ST,
  // so it goes to Side, and "2" is too short for 2Point. It may also be the capitals alone, as "x"
  // for eXit. With words on both sides of the underscore, the position links them: "j" finds Ja,
  // the first, and gives Yes.
  struct {
    const wchar_t *list, *answer, *word;  // null: no match
  } const cases[] = {
      {L"Copy Reference", L"c", L"Copy"},
      {L"Copy Reference", L"REFER", L"Reference"},
      {L"Copy Reference", L"Referencex", nullptr},
      {L"eXit", L"x", L"eXit"},
      {L"eXit", L"ex", L"eXit"},
      {L"eXit", L"e", nullptr},
      {L"multileadeRstyle", L"r", L"multileadeRstyle"},
      {L"STyle Side", L"st", L"STyle"},
      {L"STyle Side", L"s", L"Side"},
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
      {L"dummy  Undo", L"dummy", nullptr},
      {L"Center CEntity", L"ce", L"CEntity"},  // a short form beats a beginning
      {L"Fit Fillet", L"fi", L"Fit"},
      {L"", L"a", nullptr},
  };
  for (const auto& c : cases) {
    const KeywordList list(c.list);
    const int i = list.match(c.answer);
    // A dash stands for no match on both sides, so misses are compared like words.
    EXPECT_EQ(i < 0 ? OdString(L"-") : list.globalWord(i), c.word ? OdString(c.word) : OdString(L"-"))
        << utf8(c.list) << " / " << utf8(c.answer);
  }
  EXPECT_EQ(KeywordList(L"dummy Undo").match(L"u"), 1);  // placeholders count
}

TEST(Keywords, ClicksAnswerWhereAnyTextIsTaken) {
  struct {
    const wchar_t *option, *answer;
  } const cases[] = {{L"ByLayer", L"ByLayer"},
                     {L"User defined", L"User"},
                     {L"+X", L"+X"},
                     {L"是(Y)", L"Y"},
                     {L"= (block=output file)", L"="}};
  // No list is given, so the answer comes from the option's text: the letters in parentheses where
  // there are some, otherwise the first word.
  for (const auto& c : cases) EXPECT_EQ(KeywordList().clicked(c.option, {}), c.answer);
}

TEST(Keywords, MatchWhatThePromptShows) {
  // With the prompt at hand, the shown text of an option is an answer too. Its letters in
  // parentheses or its capitals lead to the keyword, and an option that the prompt doesn't show
  // gives -1.
  struct {
    const wchar_t *list, *prompt, *answer;
    int word;
  } const cases[] = {
      {L"X Y Z ZAxis", L"[X/Y/Z/Z 轴(ZA)]: ", L"Z 轴(ZA)", 3},
      {L"Undo Close 2P", L"下一点或 [放弃(U)/闭合(C)/两点(2P)]: ", L"闭合", 1},
      {L"Undo Close 2P", L"下一点或 [放弃(U)/闭合(C)/两点(2P)]: ", L"两点(2P)", 2},
      {L"Undo Close 2P", L"下一点或 [放弃(U)]: ", L"闭合", -1},
      {L"N T _Name Type-it", L"[名称(N)/键入(T)]", L"键入", 1},
      {L"Reference Previous", L"[Reference/reference to Previous]", L"reference to Previous", 1},
      {L"Turns turnHeight", L"[Turns/turn Height]", L"height", 1},  // the word that has the capitals
      {L"draW DRaw", L"[draW boundary/DRaw order]", L"DRaw order", 1},
      {L"draW DRaw", L"", L"_DRaw", 1},
      {L"Select Boundaries", L"[Select objects/remove Boundaries]", L"remove Boundaries", 1},
  };
  for (const auto& c : cases) EXPECT_EQ(KeywordList(c.list).match(c.answer, c.prompt), c.word) << utf8(c.answer);
}

TEST(Keywords, TranslatedPromptsTranslateTheirDefault) {
  const KeywordList words(L"ON OFf Aspect");
  // The default Aspect has the short form A, which the prompt shows behind its translated name, so
  // that name takes its place. Where the options aren't translated, the text stays as it is.
  EXPECT_EQ(words.withShownDefault(L"[开(ON)/关(OFF)/纵横向间距(A)] <Aspect>: "),
            L"[开(ON)/关(OFF)/纵横向间距(A)] <纵横向间距>: ");
  EXPECT_EQ(words.withShownDefault(L"[ON/OFf/Aspect] <Aspect>: "), L"[ON/OFf/Aspect] <Aspect>: ");
}

TEST(Keywords, NamesInAQuestionAreNoOptions) {
  using Options = std::vector<std::wstring_view>;
  // The bracket in the layer's name is never closed by itself and must not swallow the question;
  // the options are those of the last list.
  EXPECT_EQ(shownOptions(L"Layer Walls[(command\"ERASE\") is current. Turn it off? [Yes/No] <No>: "),
            (Options{L"Yes", L"No"}));
  // Here the brackets behind the list belong to the default, a file name between angle brackets,
  // and are no options.
  EXPECT_EQ(shownOptions(L"Save as [Version] <plan [N(Y)].dxf>: "), Options{L"Version"});
  // The keyword list is empty, so the parentheses are plain text. Taking the letters from them
  // would turn a click on No into Yes.
  EXPECT_EQ(withLettersOfOption(L"No", L"Approved [No(Yes)]: ", {}), L"No") << "an attribute's own question";
}
