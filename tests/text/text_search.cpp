/*
 * Checks search and replacement in formatted text, where matches are counted on the letters that
 * are read and not on the codes between them. A table pairs contents and options with the expected
 * count and result, and a second test asks where a later match stands once an earlier one has
 * changed its length.
 */
#include "text/text_search.h"

#include <gtest/gtest.h>

TEST(TextSearch, CountsAndReplacesWhatIsRead) {
  const SearchOptions plain, wholeWords{.wholeWords = true}, exact{.matchCase = true}, wild{.wildcards = true},
      accents{.accentsDiffer = true}, widths{.widthsDiffer = true};
  struct {
    const wchar_t *contents, *wanted;
    SearchOptions options;
    int count;
    const wchar_t* replaced;  // all of them by "X\\"
  } const cases[] = {
      {L"aAa b", L"a", plain, 3, L"X\\\\X\\\\X\\\\ b"},
      {L"aAa b", L"a", exact, 2, L"X\\\\AX\\\\ b"},
      {L"one stone one", L"one", wholeWords, 2, L"X\\\\ stone X\\\\"},
      {L"{\\C1;p}u{\\H2x;mp}s", L"pump", plain, 1, L"{\\C1;X\\\\}{\\H2x;}s"},
      {L"a\\Pb", L"C1", plain, 0, L"a\\Pb"},  // codes are no letters
      {L"pipe 12, pipe 7", L"pipe #", wild, 2, L"X\\\\2, X\\\\"},
      {L"wheel well", L"w*", wild, 2, L"X\\\\ X\\\\"},
      {L"C10 %%c10", L"C10", plain, 1, L"X\\\\ %%c10"},  // the sign for a diameter is one letter
      {L"C10 %%c10", L"\x2205", plain, 1, L"C10 X\\\\10"},
      {L"%%uab%%u", L"b", plain, 1, L"%%uaX\\\\%%u"},
      {L"a\\Pb", L"a b", plain, 1, L"X\\\\"},
      {L"a\\Pb c", L"a b", plain, 1, L"X\\\\\\P c"},  // lines stay lines
      {L"caf\x00E9", L"cafe", plain, 1, L"X\\\\"},
      {L"caf\x00E9", L"cafe", accents, 0, L"caf\x00E9"},
      {L"\xFF21\xFF22", L"ab", plain, 1, L"X\\\\"},
      {L"\xFF21\xFF22", L"ab", widths, 0, L"\xFF21\xFF22"},
  };
  for (const auto& c : cases) {
    SearchedText text(c.contents, true);
    EXPECT_EQ(text.find(c.wanted, c.options), c.count) << utf8(c.contents);
    // Match numbers stay valid while earlier matches grow: in "aAa b" each letter becomes three
    // characters, because the backslash of the replacement is stored doubled.
    for (int i = 0; i < text.count(); ++i) text.replace(i, L"X\\");
    EXPECT_EQ(text.contents(), c.replaced) << utf8(c.contents);
  }
}

TEST(TextSearch, TellsWhereAMatchStandsAfterOthersWereReplaced) {
  SearchedText text(L"{\\C1;pump} and pump", true);
  ASSERT_EQ(text.find(L"pump", {}), 2);
  text.replace(0, L"tap");
  // Five characters up to the semicolon, three of "tap" and six of "} and " make 14. The end, 18,
  // is exclusive. Before the replacement the match began at 15.
  EXPECT_EQ(text.placeOf(1), std::pair(size_t(14), size_t(18)));  // {\C1;tap} and pump
}
